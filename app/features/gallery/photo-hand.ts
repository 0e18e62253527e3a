/*
 * What one or two fingers do with a photo that they hold: two zoom and move it, one moves it when it may. The
 * photo stays under the fingers; only its edges and the limits of the scale hold it back.
 */
import {
  clamp,
  leastScale,
  mostScale,
  moved,
  type PhotoTransform,
  type Point,
  placeScene,
  type Size,
  sceneAt,
} from './photo-transform.ts';

export type HandEvent =
  | (Point & { readonly type: 'down' | 'move' | 'up'; readonly id: number; readonly at: number })
  /** The finger is no longer ours. */
  | { readonly type: 'lost'; readonly id: number };

export interface HandScene {
  readonly transform: PhotoTransform;
  readonly viewport: Size;
  /** One finger moves the photo. */
  readonly mayPan: boolean;
}

interface Finger extends Point {
  readonly id: number;
}

interface Moment extends Point {
  readonly at: number;
}

export interface HandState {
  readonly fingers: readonly Finger[];
  /** The middle of the fingers when the photo was last moved. */
  readonly focus: Point | undefined;
  /** The fingers have begun to move the photo. */
  readonly holds: boolean;
  /** How far apart two fingers were, and how large the photo was, when they began. */
  readonly pinch: { readonly spread: number; readonly scale: number } | undefined;
  /** Where the photo was taken during the last moment, for its speed. */
  readonly trail: readonly Moment[];
}

export interface HandStep {
  readonly state: HandState;
  readonly transform?: PhotoTransform;
  /** The photo was let go in full motion: in points a second. */
  readonly speed?: Point;
}

export const noHand: HandState = { fingers: [], focus: undefined, holds: false, pinch: undefined, trail: [] };

/** One finger that goes less far only trembles. */
const slop = 8;
const trailMs = 100;
const leastSpeed = 50;

export function followHand(state: HandState, event: HandEvent, scene: HandScene): HandStep {
  const others = state.fingers.filter(({ id }) => id !== event.id);
  if (event.type === 'lost') return { state: hold(others, scene) };
  if (event.type === 'down') return { state: hold([...others, event], scene, state.holds) };
  if (others.length === state.fingers.length) return { state };
  if (event.type === 'up') {
    const speed =
      others.length === 0 && scene.mayPan && state.holds ? speedOf(state.trail, event.at) : undefined;
    return { state: hold(others, scene, state.holds), ...(speed && { speed }) };
  }
  const fingers = state.fingers.map((finger) => (finger.id === event.id ? event : finger));
  return drag({ ...state, fingers }, event.at, scene);
}

/** The fingers take the photo where it is now. */
function hold(fingers: readonly Finger[], { transform }: HandScene, holds = false): HandState {
  const [first, second] = fingers;
  const pinch = first && second && { spread: Math.max(1, distance(first, second)), scale: transform.scale };
  return {
    fingers,
    focus: middle(fingers),
    holds: fingers.length > 0 && (holds || pinch !== undefined),
    pinch,
    trail: [],
  };
}

function drag(state: HandState, at: number, { transform, viewport, mayPan }: HandScene): HandStep {
  const { fingers, focus: from, pinch, holds } = state;
  const focus = middle(fingers);
  const [first, second] = fingers;
  if (!first || !focus || !from) return { state };
  const trail = [...state.trail.filter((moment) => at - moment.at <= trailMs), { ...focus, at }];
  if (pinch && second) {
    // A photo that a button has taken beyond the limits does not jump back to them.
    const least = Math.min(leastScale, pinch.scale);
    const most = Math.max(mostScale, pinch.scale);
    const scale = clamp((pinch.scale * distance(first, second)) / pinch.spread, least, most);
    const next = placeScene(scale, sceneAt(transform, from), focus, viewport);
    return { state: { ...state, focus, trail }, transform: next };
  }
  if (!mayPan) return { state: { ...state, focus: holds ? focus : from } };
  if (!holds) {
    return {
      state: distance(from, focus) < slop ? { ...state, trail } : { ...state, focus, trail, holds: true },
    };
  }
  const next = moved(transform, { x: focus.x - from.x, y: focus.y - from.y }, viewport);
  return { state: { ...state, focus, trail }, transform: next };
}

function speedOf(trail: readonly Moment[], at: number): Point | undefined {
  const [first] = trail;
  const last = trail.at(-1);
  // A finger that stops before it lifts has no speed.
  if (!first || !last || at - last.at > trailMs / 2 || last.at <= first.at) return undefined;
  const seconds = (last.at - first.at) / 1000;
  const speed = { x: (last.x - first.x) / seconds, y: (last.y - first.y) / seconds };
  return Math.hypot(speed.x, speed.y) >= leastSpeed ? speed : undefined;
}

function middle(fingers: readonly Point[]): Point | undefined {
  const [first, second = first] = fingers;
  return first && second && { x: (first.x + second.x) / 2, y: (first.y + second.y) / 2 };
}

function distance(a: Point, b: Point): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}
