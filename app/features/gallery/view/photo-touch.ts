import { isBlindPress } from '../../../toolkit/taps/blind-press.ts';
import {
  followGesture,
  type GestureState,
  isUnderWay,
  noGesture,
  type PhotoAct,
  type PhotoEvent,
  type PhotoScene,
  zoomsAlone,
} from '../photo-gestures.ts';
import type { Point } from '../photo-transform.ts';
import { followWheel, wheelAtRest } from '../wheel-paging.ts';
import type { PhotoZoom } from './photo-zoom.ts';
import type { PointerNews } from './watch-pointers.ts';

/** What a gallery does for the hand on its photo. */
export interface PhotoTouchTarget {
  readonly zoom: PhotoZoom;
  readonly scene: Omit<PhotoScene, 'transform' | 'viewport'>;
  perform(act: PhotoAct): void;
  /** Turns to the photo that many places to the right of this one. */
  turnRight(by: -1 | 1): void;
}

/** Two events of a trackpad belong to one gesture when no more time lies between them. */
const trackpadPauseMs = 180;

/** Input of a photo: hands pointer and wheel events to the gesture rules, and has the gallery do what follows. */
export class PhotoTouch {
  private readonly _target: PhotoTouchTarget;
  private _state: GestureState = noGesture;
  private _wheel = wheelAtRest;
  private _lastPinchAt = Number.NEGATIVE_INFINITY;
  private _holdsControl = false;

  constructor(target: PhotoTouchTarget) {
    this._target = target;
  }

  /** Something is being done to the photo by hand. */
  get isUnderWay(): boolean {
    return isUnderWay(this._state) || this._target.zoom.isHeld;
  }

  /** The next tap does not belong to the last one. */
  clearTap(): void {
    this._follow({ type: 'clear tap' });
  }

  /** Something else turns the pages. */
  leavePages(): void {
    this._follow({ type: 'leave pages' });
  }

  /** True when the press has become a gesture, which then presses nothing else. */
  follow({ type, local, event }: PointerNews): boolean {
    const { pointerId: id, timeStamp: at, clientX, clientY, pointerType, buttons, ctrlKey } = event;
    const { zoom } = this._target;
    if (type === 'cancel') {
      this._follow({ type, id });
      zoom.follow({ type: 'lost', id }, { mayPan: false });
      return false;
    }
    const spot = { id, at, position: { x: clientX, y: clientY }, local };
    if (type === 'down') {
      const pointer = pointerType === 'touch' || pointerType === 'mouse' ? pointerType : 'pen';
      const isBlind = isBlindPress(event);
      this._follow({ type, ...spot, pointer, isPrimary: buttons === 1, control: ctrlKey, isBlind });
    } else {
      this._follow({ type, ...spot });
    }
    if (type !== 'down' || buttons === 1) {
      zoom.follow({ type, id, at, ...local }, { mayPan: zoom.zoomed && !zoomsAlone(this._state) });
    }
    return this.isUnderWay;
  }

  /** Whether the Control key is held: a pinch on a trackpad looks as if it were. */
  followKey({ key, type }: Pick<KeyboardEvent, 'key' | 'type'>): void {
    if (key === 'Control') this._holdsControl = type === 'keydown';
  }

  wheel(event: WheelEvent, at: Point): void {
    const { zoom, scene } = this._target;
    const { timeStamp, ctrlKey, metaKey, shiftKey } = event;
    if (ctrlKey && !this._holdsControl) {
      this._lastPinchAt = timeStamp;
      zoom.pinch(event.deltaY, at);
      return;
    }
    const delta = inPoints(event, zoom.viewport.height);
    if (ctrlKey || metaKey) {
      this._wheel = { ...this._wheel, travel: 0 };
    } else if (zoom.zoomed) {
      this._wheel = { ...this._wheel, travel: 0 };
      const { x, y } = shiftKey && delta.x === 0 ? { x: delta.y, y: 0 } : delta;
      zoom.stop();
      zoom.pan({ x: -x, y: -y });
    } else if (timeStamp - this._lastPinchAt <= trackpadPauseMs) {
      // What is left of a pinch turns no page.
      this._lastPinchAt = timeStamp;
    } else if (scene.count >= 2) {
      const way = shiftKey && delta.x === 0 ? { x: delta.y, y: 0 } : delta;
      const [state, turn] = followWheel(this._wheel, way, timeStamp);
      this._wheel = state;
      if (turn !== 0) this._target.turnRight(turn);
    }
  }

  private _follow(event: PhotoEvent): void {
    const { zoom, scene } = this._target;
    const { transform, viewport } = zoom;
    const [state, ...acts] = followGesture(this._state, event, { ...scene, transform, viewport });
    this._state = state;
    for (const act of acts) this._target.perform(act);
  }
}

/** Some mice count lines or pages. */
function inPoints({ deltaX: x, deltaY: y, deltaMode }: WheelEvent, page: number): Point {
  const unit = deltaMode === 1 ? 16 : deltaMode === 2 ? page : 1;
  return { x: x * unit, y: y * unit };
}
