/*
 * A wheel, or two fingers on a trackpad, turn the pages sideways. Browsers tell both with the same event; a pinch on
 * a trackpad comes as a wheel with a Control key that nobody holds.
 */
import type { Point } from './photo-transform.ts';

export interface WheelState {
  /** What the wheel has gone sideways since it last stood still or turned a page. */
  readonly travel: number;
  readonly lastAt: number | undefined;
  readonly lastPageAt: number | undefined;
}

export const wheelAtRest: WheelState = { travel: 0, lastAt: undefined, lastPageAt: undefined };

const pauseMs = 180;
const pageMs = 320;
const pageTravel = 28;

/** The state after a turn of the wheel, and by how many photos to the right (1) or to the left (-1) that leads. */
export function followWheel(state: WheelState, delta: Point, at: number): readonly [WheelState, -1 | 0 | 1] {
  const isLevel = Math.abs(delta.x) > 1 && Math.abs(delta.x) > 1.15 * Math.abs(delta.y);
  if (!isLevel) return [{ ...state, travel: 0 }, 0];
  const goesOn = isWithin(state.lastAt, at, pauseMs) && Math.sign(state.travel) === Math.sign(delta.x);
  const travel = delta.x + (goesOn ? state.travel : 0);
  const next = { ...state, travel, lastAt: at };
  if (Math.abs(travel) < pageTravel || isWithin(state.lastPageAt, at, pageMs)) return [next, 0];
  return [{ travel: 0, lastAt: at, lastPageAt: at }, delta.x > 0 ? 1 : -1];
}

function isWithin(then: number | undefined, now: number, ms: number): boolean {
  return then !== undefined && now - then <= ms;
}
