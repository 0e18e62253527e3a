/*
 * Plays lists of finger events through `followHand` and checks where the photo ends up, how fast
 * it leaves the hand and that it never jumps. Each event is a tuple of time, x and y, with finger
 * 1 unless another id is given. `play` feeds every step's state and transform into the next event,
 * as a caller has to.
 */
import { expect, test } from 'vitest';
import { followHand, type HandEvent, noHand } from './photo-hand.ts';
import { atRest, isZoomed, type PhotoTransform, type Point, sceneAt } from './photo-transform.ts';

type Place = readonly [at: number, x: number, y: number];
const event =
  (type: 'down' | 'move' | 'up') =>
  ([at, x, y]: Place, id = 1): HandEvent => ({ type, id, at, x, y });
const [down, move, up] = [event('down'), event('move'), event('up')];
const viewport = { width: 300, height: 600 };

function play(events: readonly HandEvent[], start: PhotoTransform = atRest) {
  let transform = start;
  let state = noHand;
  let speed: Point | undefined;
  const seen: PhotoTransform[] = [];
  for (const given of events) {
    // `mayPan` is worked out anew for each event, so one finger can move the photo as soon as a
    // pinch has enlarged it.
    const step = followHand(state, given, { transform, viewport, mayPan: isZoomed(transform) });
    state = step.state;
    speed = step.speed;
    transform = step.transform ?? transform;
    seen.push(transform);
  }
  return { transform, speed, seen };
}

test('two fingers enlarge the photo and keep what lies under them, within the limits', () => {
  const pinch = (spread: number) =>
    play([down([0, 100, 300]), down([5, 200, 300], 2), move([20, 200 + spread, 300], 2)]).transform;
  const enlarged = pinch(50);
  expect(enlarged.scale).toBeCloseTo(1.5);
  // The middle of the fingers has moved from 150 to 175, and the photo with it.
  expect(sceneAt(enlarged, { x: 175, y: 300 })).toEqual({ x: 150, y: 300 });
  // Fingers 100 apart that close to 40 would give a scale of 0.4; the limit holds it at 1.
  expect([pinch(9000).scale, pinch(-60).scale]).toEqual([5, 1]);
});

test('one finger moves an enlarged photo up to its edges and back at once; a small one stays', () => {
  const drag = [down([0, 150, 300]), move([10, 160, 300]), move([20, 900, 300]), move([30, 890, 300])];
  expect(play(drag).transform).toEqual(atRest);
  const { seen } = play(drag, { scale: 2, x: -100, y: -300 });
  // The first move of 10 passes the slop and only takes hold; 740 more stops at the edge, and 10
  // back counts at once.
  expect(seen.map(({ x }) => x)).toEqual([-100, -100, 0, -10]);
});

test('nothing jumps when a finger joins or leaves', () => {
  const { seen } = play([
    down([0, 100, 300]),
    down([5, 200, 300], 2),
    move([20, 260, 300], 2),
    up([30, 100, 300]),
    move([40, 259, 300], 2),
    down([50, 20, 500], 3),
    move([60, 258, 300], 2),
  ]);
  const jumps = seen
    .slice(3)
    .map(({ x, y }, at) => Math.hypot(x - (seen[at + 2]?.x ?? 0), y - (seen[at + 2]?.y ?? 0)));
  expect(Math.max(...jumps)).toBeLessThan(2);
});

test('a photo that a button has enlarged beyond the limits does not jump back under two fingers', () => {
  const { transform } = play([down([0, 100, 300]), down([5, 200, 300], 2), move([20, 201, 300], 2)], {
    scale: 8,
    x: -900,
    y: -900,
  });
  // A spread of 100 growing to 101 asks for 8.08, but the starting scale is the upper limit here.
  expect(transform.scale).toBeCloseTo(8);
});

test('a photo that is let go in motion goes on; one that was held still does not', () => {
  const large = { scale: 3, x: -200, y: -300 };
  const fling = [down([0, 150, 300]), move([10, 160, 300]), move([26, 180, 300]), move([42, 200, 300])];
  // From 160 at 10 ms to 200 at 42 ms: 40 points in 0.032 seconds.
  expect(play([...fling, up([45, 200, 300])], large).speed?.x).toBeCloseTo(1250, -2);
  expect(play([...fling, up([400, 200, 300])], large).speed).toBeUndefined();
});
