/*
 * What one pointer does on a photo of the gallery: tap, double tap, zoom with one finger, turn the page, push the
 * gallery away. Two fingers, and one on a zoomed photo, belong to `photo-hand.ts`.
 */
import { clamp, isZoomed, type PhotoTransform, type Point, type Size, sceneAt } from './photo-transform.ts';

export interface PhotoPointer {
  readonly id: number;
  readonly at: number;
  /** On the screen. */
  readonly position: Point;
  /** In the view of the photo. */
  readonly local: Point;
}

export type PhotoEvent =
  | (PhotoPointer & {
      readonly type: 'down';
      readonly pointer: 'touch' | 'mouse' | 'pen';
      /** Its first button is pressed and no other one. */
      readonly isPrimary: boolean;
      readonly control: boolean;
      /** It was meant for what lay over the photo before: it may move it, but taps on nothing. */
      readonly isBlind: boolean;
    })
  | (PhotoPointer & { readonly type: 'move' | 'up' })
  | { readonly type: 'cancel'; readonly id: number }
  /** Something else has happened to the photo: a tap that is coming does not belong to the last one. */
  | { readonly type: 'clear tap' }
  /** Something else turns the pages. */
  | { readonly type: 'leave pages' };

/** What the gallery looks like at the moment of an event. */
export interface PhotoScene {
  readonly transform: PhotoTransform;
  readonly viewport: Size;
  /** How wide the screen is. */
  readonly screenWidth: number;
  readonly controlsHidden: boolean;
  /** How many photos there are, and which one is shown. */
  readonly count: number;
  readonly index: number;
  /** Where the pages stand, with a fraction between two of them; nothing without pages. */
  readonly page: number | undefined;
  readonly pageWidth: number;
}

/** What the gallery has to do. */
export type PhotoAct =
  /** A pointer takes the photo: what moves stands still. */
  | { readonly act: 'stop' }
  | { readonly act: 'toggle controls' }
  | { readonly act: 'zoom'; readonly to: number; readonly anchor: Point; readonly fixedScene?: Point }
  /** `by` points to the right. */
  | { readonly act: 'take pages' }
  | { readonly act: 'drag pages'; readonly by: number }
  | { readonly act: 'turn to'; readonly page: number }
  | { readonly act: 'give pages back'; readonly page: number }
  | { readonly act: 'push away'; readonly by: number }
  | { readonly act: 'let go'; readonly dismiss: boolean };

export type PhotoAxis = 'pending' | 'page' | 'dismiss' | 'quickZoom' | 'pan';

export interface PhotoGesture {
  readonly down: PhotoPointer & { readonly pointer: 'touch' | 'mouse' | 'pen' };
  readonly startScale: number;
  readonly scenePoint: Point;
  readonly secondTap: boolean;
  readonly modifier: boolean;
  readonly isBlind: boolean;
  readonly axis: PhotoAxis;
  readonly lastDelta: Point;
}

export interface GestureState {
  readonly pointers: readonly number[];
  readonly gesture: PhotoGesture | undefined;
  /** The last single tap, which a second one may make a double one. */
  readonly lastTap: (Point & { readonly at: number }) | undefined;
  /** The page at which a finger took the pages. */
  readonly pageDragStart: number | undefined;
}

export const noGesture: GestureState = {
  pointers: [],
  gesture: undefined,
  lastTap: undefined,
  pageDragStart: undefined,
};

const slop = 8;
const tapMs = 350;
const doubleTapMs = 330;
const doubleTapSlop = 32;
/** A gesture goes along an axis when it goes so much farther along it than across. */
const steepness = 1.15;
const narrowScreen = 600;

type Step = readonly [GestureState, ...PhotoAct[]];

export function followGesture(state: GestureState, event: PhotoEvent, scene: PhotoScene): Step {
  switch (event.type) {
    case 'down':
      return comeDown(state, event, scene);
    case 'move':
      return move(state, event, scene);
    case 'up':
      return lift(state, event, scene);
    case 'cancel':
      return cancel(state, event.id);
    case 'clear tap':
      return [{ ...state, lastTap: undefined }];
    case 'leave pages':
      return [{ ...state, pageDragStart: undefined }, ...giveBack(state)];
  }
}

/** One finger zooms here, so that it does not move the photo as well. */
export function zoomsAlone({ gesture }: GestureState): boolean {
  return gesture !== undefined && (gesture.secondTap || gesture.modifier);
}

/** Something is being done to the photo by hand. */
export function isUnderWay({ pointers, gesture }: GestureState): boolean {
  return pointers.length > 1 || (gesture !== undefined && gesture.axis !== 'pending');
}

function comeDown(state: GestureState, event: PhotoEvent & { type: 'down' }, scene: PhotoScene): Step {
  const { id, at, position, local, pointer, isPrimary, control, isBlind } = event;
  const { lastTap } = state;
  const pointers = [...state.pointers.filter((other) => other !== id), id];
  const next: GestureState = { pointers, gesture: undefined, lastTap: undefined, pageDragStart: undefined };
  if (pointers.length !== 1 || !isPrimary) return [next, { act: 'stop' }, ...giveBack(state)];
  const secondTap =
    lastTap !== undefined &&
    at - lastTap.at < doubleTapMs &&
    Math.hypot(position.x - lastTap.x, position.y - lastTap.y) <= doubleTapSlop;
  const gesture: PhotoGesture = {
    down: { id, at, position, local, pointer },
    startScale: scene.transform.scale,
    scenePoint: sceneAt(scene.transform, local),
    secondTap,
    modifier: pointer === 'mouse' && control,
    isBlind,
    axis: 'pending',
    lastDelta: { x: 0, y: 0 },
  };
  return [{ ...next, gesture }, { act: 'stop' }];
}

function move(state: GestureState, event: PhotoPointer, scene: PhotoScene): Step {
  const { gesture } = state;
  if (!gesture || gesture.down.id !== event.id) return [state];
  const delta = distanceOf(gesture, event);
  const axis = gesture.axis === 'pending' ? axisOf(gesture, delta, scene) : gesture.axis;
  if (axis === 'pending') return [state];
  const begins = gesture.axis === 'pending' && axis === 'page';
  const next: GestureState = {
    ...state,
    gesture: { ...gesture, axis, lastDelta: delta },
    ...(begins && { pageDragStart: scene.index }),
  };
  switch (axis) {
    case 'page':
      return [
        next,
        ...(begins ? [{ act: 'take pages' } as const] : []),
        { act: 'drag pages', by: delta.x - gesture.lastDelta.x },
      ];
    case 'dismiss':
      return [next, { act: 'push away', by: delta.y }];
    case 'quickZoom': {
      const to = gesture.startScale * Math.exp(-0.012 * delta.y);
      return [next, { act: 'zoom', to, anchor: gesture.down.local, fixedScene: gesture.scenePoint }];
    }
    case 'pan':
      return [next];
  }
}

function axisOf({ down, startScale, secondTap, modifier }: PhotoGesture, { x, y }: Point, scene: PhotoScene) {
  if (Math.hypot(x, y) < slop) return 'pending';
  if (secondTap || modifier) return 'quickZoom';
  if (isZoomed({ ...scene.transform, scale: startScale }) || down.pointer !== 'touch') return 'pan';
  const { screenWidth, controlsHidden, count, page } = scene;
  const isUpright = Math.abs(y) > steepness * Math.abs(x);
  if (screenWidth < narrowScreen && controlsHidden && isUpright) return 'dismiss';
  const isLevel = Math.abs(x) > steepness * Math.abs(y);
  return count >= 2 && isLevel && page !== undefined ? 'page' : 'pending';
}

function lift(state: GestureState, event: PhotoPointer, scene: PhotoScene): Step {
  const { gesture } = state;
  const pointers = state.pointers.filter((other) => other !== event.id);
  if (!gesture || gesture.down.id !== event.id) return [{ ...state, pointers }];
  const next: GestureState = { ...state, pointers, gesture: undefined, pageDragStart: undefined };
  const elapsed = Math.trunc(event.at - gesture.down.at);
  switch (gesture.axis) {
    case 'pan':
    case 'quickZoom':
      return [next];
    case 'dismiss':
      return [next, { act: 'let go', dismiss: isDismissed(gesture.lastDelta.y, elapsed, scene.viewport) }];
    case 'page':
      return [next, ...settlePage(state.pageDragStart, elapsed, scene)];
    case 'pending':
      return tap(next, gesture, event, elapsed, scene);
  }
}

function tap(
  state: GestureState,
  gesture: PhotoGesture,
  event: PhotoPointer,
  elapsed: number,
  { transform }: PhotoScene,
): Step {
  const { x, y } = distanceOf(gesture, event);
  if (gesture.modifier || gesture.isBlind || elapsed >= tapMs || Math.hypot(x, y) >= slop) return [state];
  if (gesture.secondTap)
    return [state, { act: 'zoom', to: transform.scale > 1.65 ? 1 : 2.5, anchor: event.local }];
  return [{ ...state, lastTap: { ...event.position, at: event.at } }, { act: 'toggle controls' }];
}

/** Far enough, or flicked. */
function isDismissed(way: number, elapsed: number, { height }: Size): boolean {
  const distance = Math.abs(way);
  return distance >= clamp(0.18 * height, 64, 110) || isFlick(distance, elapsed, 32, 0.5);
}

function settlePage(start: number | undefined, elapsed: number, scene: PhotoScene): readonly PhotoAct[] {
  const { page, pageWidth, count } = scene;
  if (start === undefined || page === undefined) return [];
  // A fraction of a page is never quite exact.
  const travel = Math.round((page - start) * pageWidth * 100) / 100;
  const distance = Math.abs(travel);
  const turns = distance >= clamp(0.16 * pageWidth, 28, 64) || isFlick(distance, elapsed, 20, 0.45);
  return [{ act: 'turn to', page: clamp(start + (turns ? Math.sign(travel) : 0), 0, count - 1) }];
}

/** `speed` in points a millisecond. */
function isFlick(distance: number, elapsed: number, least: number, speed: number): boolean {
  return distance >= least && elapsed > 0 && distance / elapsed >= speed;
}

function cancel(state: GestureState, id: number): Step {
  const pointers = state.pointers.filter((other) => other !== id);
  const next: GestureState = { ...state, pointers, gesture: undefined, pageDragStart: undefined };
  return [next, { act: 'push away', by: 0 }, ...giveBack(state)];
}

function giveBack({ pageDragStart }: GestureState): readonly PhotoAct[] {
  return pageDragStart === undefined ? [] : [{ act: 'give pages back', page: pageDragStart }];
}

function distanceOf({ down }: PhotoGesture, { position }: PhotoPointer): Point {
  return { x: position.x - down.position.x, y: position.y - down.position.y };
}
