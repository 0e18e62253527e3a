export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** How a photo lies in its view: enlarged by `scale` from its upper left corner, which then stands at (x, y). */
export interface PhotoTransform extends Point {
  readonly scale: number;
}

export const atRest: PhotoTransform = { scale: 1, x: 0, y: 0 };

/** Between these a hand can zoom. */
export const leastScale = 1;
export const mostScale = 5;

/** A photo that is hardly larger counts as not zoomed. */
export function isZoomed({ scale }: PhotoTransform): boolean {
  return scale > 1.01;
}

export function clamp(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(value, most));
}

/** The point of the photo that is seen at a point of the view. */
export function sceneAt({ scale, x, y }: PhotoTransform, at: Point): Point {
  return { x: (at.x - x) / scale, y: (at.y - y) / scale };
}

/** The photo at this scale with `scene` under the point `at`, unless that would open a gap at an edge. */
export function placeScene(scale: number, scene: Point, at: Point, view: Size): PhotoTransform {
  const along = (length: number, from: number, to: number) =>
    // A small photo stands in the middle.
    scale < 1 ? (length * (1 - scale)) / 2 : clamp(to - from * scale, length * (1 - scale), 0) || 0;
  return { scale, x: along(view.width, scene.x, at.x), y: along(view.height, scene.y, at.y) };
}

/** The photo moved by so much, up to its edges. */
export function moved({ scale, x, y }: PhotoTransform, by: Point, view: Size): PhotoTransform {
  return placeScene(scale, { x: 0, y: 0 }, { x: x + by.x, y: y + by.y }, view);
}

/** What lies between two transforms; `part` from 0 to 1. */
export function between(from: PhotoTransform, to: PhotoTransform, part: number): PhotoTransform {
  const along = (a: number, b: number) => a + (b - a) * part;
  return { scale: along(from.scale, to.scale), x: along(from.x, to.x), y: along(from.y, to.y) };
}
