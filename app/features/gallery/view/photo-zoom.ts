import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { motionless } from '../../../toolkit/lists/scroll-position.ts';
import { followHand, type HandEvent, noHand } from '../photo-hand.ts';
import {
  atRest,
  between,
  clamp,
  isZoomed,
  leastScale,
  mostScale,
  moved,
  type PhotoTransform,
  type Point,
  placeScene,
  type Size,
  sceneAt,
} from '../photo-transform.ts';
import { FrameMotion } from './frame-motion.ts';

const zoomMs = 180;
/** A photo that was let go in motion loses its speed to a third in this time. */
const glideMs = 130;

/** Zoom and pan of a photo, by fingers and by buttons. Gives notice of every change, also within a motion. */
export class PhotoZoom extends ChangeNotifier {
  private _viewport: Size = { width: 0, height: 0 };
  private _transform = atRest;
  private _hand = noHand;
  private readonly _motion = new FrameMotion();
  /** The scale at which the motion under way will end. */
  private _goal: number | undefined;

  /** The size of the view that shows the photo. */
  get viewport(): Size {
    return this._viewport;
  }

  set viewport(size: Size) {
    const { width, height } = this._viewport;
    if (size.width === width && size.height === height) return;
    this._viewport = size;
    if (width === 0 || this._transform === atRest) return;
    // A phone that is turned keeps the middle of what was seen.
    const { scale } = this._transform;
    const scene = sceneAt(this._transform, { x: width / 2, y: height / 2 });
    const share = { x: (scene.x / width) * size.width, y: (scene.y / height) * size.height };
    this.transform = placeScene(scale, share, centre(size), size);
  }

  get transform(): PhotoTransform {
    return this._transform;
  }

  set transform(next: PhotoTransform) {
    const { scale, x, y } = this._transform;
    if (next.scale === scale && next.x === x && next.y === y) return;
    this._transform = next;
    this.notifyListeners();
  }

  get scale(): number {
    return this._transform.scale;
  }

  get zoomed(): boolean {
    return isZoomed(this._transform);
  }

  /** Where the zoom under way will end, or the present scale. */
  get zoomTarget(): number {
    return this._goal ?? this.scale;
  }

  /** Fingers hold the photo: they have begun to move it. */
  get isHeld(): boolean {
    return this._hand.holds;
  }

  /**
   * Zooms to a scale, from the middle or from `anchor`. `fixedScene` is the point of the photo that shall lie there;
   * then there is no motion. `original` may go beyond what a hand can do.
   */
  zoom(
    value: number,
    { anchor, fixedScene, original = false }: { anchor?: Point; fixedScene?: Point; original?: boolean } = {},
  ): void {
    const scale = original ? value : clamp(value, leastScale, mostScale);
    const at = anchor ?? centre(this._viewport);
    const from = this._transform;
    const to = placeScene(scale, fixedScene ?? sceneAt(from, at), at, this._viewport);
    this.stop();
    if (fixedScene) {
      this.transform = to;
      return;
    }
    this._goal = scale;
    void this._motion.run(zoomMs, (part) => {
      if (part === 1) this._goal = undefined;
      this.transform = part === 1 ? to : between(from, to, part);
    });
  }

  /** One pixel of the photo on one of the screen. */
  actualSize(raster: Size | undefined): void {
    const { width, height } = this._viewport;
    if (!raster || width <= 0 || height <= 0) return;
    const fitted = Math.min(width, (height * raster.width) / raster.height);
    const scale = raster.width / (fitted * devicePixelRatio);
    if (Number.isFinite(scale) && scale > 0) this.zoom(scale, { original: true });
  }

  /** What fingers do. `mayPan`: one of them moves the photo. */
  follow(event: HandEvent, { mayPan }: { mayPan: boolean }): void {
    if (event.type === 'down') this.stop();
    const scene = { transform: this._transform, viewport: this._viewport, mayPan };
    const { state, transform, speed } = followHand(this._hand, event, scene);
    this._hand = state;
    if (transform) this.transform = transform;
    if (speed) this._glide(speed);
  }

  /** What two fingers on a trackpad do, which comes as the turn of a wheel. */
  pinch(turn: number, anchor: Point): void {
    const scale = this.scale * Math.exp(-turn / 100);
    this.zoom(scale, { anchor, fixedScene: sceneAt(this._transform, anchor) });
  }

  /** Moves the photo by so much, up to its edges. */
  pan(by: Point): void {
    this.transform = moved(this._transform, by, this._viewport);
  }

  /** Whatever moves stands still where it is. */
  stop(): void {
    this._goal = undefined;
    this._motion.stop();
  }

  /** Another photo begins, or this one anew. */
  reset(): void {
    this.stop();
    this._hand = noHand;
    this.transform = atRest;
  }

  private _glide({ x, y }: Point): void {
    if (motionless()) return;
    const from = this._transform;
    const seconds = glideMs / 1000;
    const lasting = 5 * glideMs;
    void this._motion.run(
      lasting,
      (part) => {
        const way = seconds * (1 - Math.exp((-part * lasting) / glideMs));
        this.transform = moved(from, { x: x * way, y: y * way }, this._viewport);
      },
      (part) => part,
    );
  }
}

function centre({ width, height }: Size): Point {
  return { x: width / 2, y: height / 2 };
}
