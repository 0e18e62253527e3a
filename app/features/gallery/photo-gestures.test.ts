/*
 * Feeds made-up pointer events to followGesture and checks the acts that come back. play() is the
 * small gallery around it: it hands the returned state to the next event and applies to the scene
 * those acts that later events depend on. The tables check first which acts follow a gesture, then
 * the limits of distance and speed at which a page turns or the gallery closes. Times are in
 * milliseconds and places in points, all chosen by hand, so no real clock or browser event is
 * involved.
 */
import { expect, test } from 'vitest';
import {
  followGesture,
  noGesture,
  type PhotoAct,
  type PhotoEvent,
  type PhotoScene,
} from './photo-gestures.ts';
import { atRest } from './photo-transform.ts';

type Place = readonly [at: number, x: number, y: number];
type Pointer = 'touch' | 'mouse';

/**
 * Both positions are the same here, as if the photo's area began at the screen's corner.
 */
const spot = ([at, x, y]: Place, id: number) => ({ id, at, position: { x, y }, local: { x, y } });
/**
 * The fields in more are spread last, so a case can replace any default, such as isPrimary for a
 * second mouse button.
 */
const down = (place: Place, id = 1, pointer: Pointer = 'touch', more: object = {}): PhotoEvent => ({
  type: 'down',
  ...spot(place, id),
  pointer,
  isPrimary: true,
  control: false,
  isBlind: false,
  ...more,
});
const move = (place: Place, id = 1): PhotoEvent => ({ type: 'move', ...spot(place, id) });
const up = (place: Place, id = 1): PhotoEvent => ({ type: 'up', ...spot(place, id) });
const cancel = (id = 1): PhotoEvent => ({ type: 'cancel', id });
/**
 * The finger stays for 60 ms, so a tap at 0 followed by one at 200 leaves 140 ms between them.
 */
const tap = (at: number, x = 100, y = 100) => [down([at, x, y]), up([at + 60, x, y])];

/**
 * The middle one of three photos at rest, so that there is a page to turn to on both sides.
 */
const phone: PhotoScene = {
  transform: atRest,
  viewport: { width: 300, height: 700 },
  screenWidth: 300,
  controlsHidden: false,
  count: 3,
  index: 1,
  page: 1,
  pageWidth: 300,
};
const scaled = (scale: number) => ({ transform: { scale, x: 0, y: 0 } });

/** What a gallery does, whose pages follow the finger from right to left; without the stops at each pointer. */
function play(events: readonly PhotoEvent[], start: Partial<PhotoScene> = {}): readonly PhotoAct[] {
  let scene = { ...phone, ...start };
  let state = noGesture;
  const done: PhotoAct[] = [];
  for (const event of events) {
    const [next, ...acts] = followGesture(state, event, scene);
    state = next;
    for (const act of acts) {
      // Stops are left out of the record, so the expected lists hold just the acts that a case is
      // about.
      if (act.act !== 'stop') done.push(act);
      // Needed for sequences: a downward pull pushes the gallery away only once an earlier tap has
      // hidden the controls.
      if (act.act === 'toggle controls') scene = { ...scene, controlsHidden: !scene.controlsHidden };
      // Points become a share of a page: 90 points on a page 300 wide move it by 0.3.
      if (act.act === 'drag pages') scene = { ...scene, page: (scene.page ?? 0) + act.by / scene.pageWidth };
    }
  }
  return done;
}
const names = (...given: Parameters<typeof play>) => play(...given).map(({ act }) => act);

// Rows compare the names of acts and not their values. Several come in pairs around a limit: a
// second tap 20 points away still zooms and one 40 away does not. The tablet row hides the
// controls as well, so that the screen's width alone can explain why nothing happens.
test.each<[string, readonly PhotoEvent[], Partial<PhotoScene>, readonly PhotoAct['act'][]]>([
  ['a tap', tap(0), {}, ['toggle controls']],
  ['two taps near in time and place', [...tap(0), ...tap(200, 120)], {}, ['toggle controls', 'zoom']],
  ['two taps too far apart', [...tap(0), ...tap(200, 140)], {}, ['toggle controls', 'toggle controls']],
  ['two taps with a pause', [...tap(0), ...tap(400)], {}, ['toggle controls', 'toggle controls']],
  [
    'a tap that belongs to nothing before',
    [...tap(0), { type: 'clear tap' }, ...tap(200)],
    {},
    ['toggle controls', 'toggle controls'],
  ],
  ['a finger that rests', [down([0, 100, 100]), up([350, 100, 100])], {}, []],
  ['the second mouse button', [down([0, 9, 9], 1, 'mouse', { isPrimary: false }), up([50, 9, 9])], {}, []],
  ['a mouse that goes sideways', [down([0, 9, 9], 1, 'mouse'), move([50, 99, 9]), up([60, 99, 9])], {}, []],
  ['one photo, sideways', [down([0, 9, 9]), move([50, 99, 9]), up([60, 99, 9])], { count: 1 }, []],
  ['down, with the controls in sight', [down([0, 9, 9]), move([40, 9, 200]), up([50, 9, 200])], {}, []],
  [
    'down, after a tap has hidden them',
    [...tap(0), down([600, 9, 9]), move([640, 9, 200]), up([650, 9, 200])],
    {},
    ['toggle controls', 'push away', 'let go'],
  ],
  [
    'down on a tablet',
    [down([0, 9, 9]), move([40, 9, 200]), up([50, 9, 200])],
    { controlsHidden: true, screenWidth: 800 },
    [],
  ],
  ['a zoomed photo', [down([0, 9, 9]), move([40, 99, 9]), up([50, 99, 9])], scaled(1.5), []],
  [
    'a second finger while the pages move',
    [down([0, 9, 9]), move([40, 99, 9]), down([60, 50, 50], 2), move([80, 120, 9]), up([90, 120, 9])],
    {},
    ['take pages', 'drag pages', 'give pages back'],
  ],
  [
    'a page that the browser takes away',
    [down([0, 9, 9]), move([40, 99, 9]), cancel(), ...tap(500)],
    {},
    ['take pages', 'drag pages', 'push away', 'give pages back', 'toggle controls'],
  ],
  [
    'two fingers that tap',
    [down([0, 9, 9]), down([5, 99, 9], 2), up([50, 9, 9]), up([55, 99, 9], 2)],
    {},
    [],
  ],
])('%s', (_, events, scene, expected) => {
  expect(names(events, scene)).toEqual(expected);
});

// Either speed or distance turns the page. 30 points in 50 ms are fast enough, in 100 ms they are
// not; at 900 ms it takes 48 points, and 47 fall back to page 1. 19 points in 10 ms are fast but
// too short to count.
test.each([
  [30, 50, 2], // 0.6 points a millisecond
  [30, 100, 1],
  [-30, 50, 0],
  [48, 900, 2],
  [47, 900, 1],
  [19, 10, 1],
])('pages that a finger takes %i points in %i ms turn to %i', (way, ms, page) => {
  // The finger arrives 5 ms before it lifts and lifts in the same place, so the whole way is
  // covered by one move.
  const events = [down([0, 100, 100]), move([ms - 5, 100 + way, 100]), up([ms, 100 + way, 100])];
  expect(play(events).at(-1)).toEqual({ act: 'turn to', page });
});

test('beyond the last photo there is no page to turn to', () => {
  // 100 points in 50 ms would turn a page elsewhere; at index 2 of three photos the answer stays
  // 2.
  const events = [down([0, 9, 9]), move([40, 109, 9]), up([50, 109, 9])];
  expect(play(events, { index: 2, page: 2 }).at(-1)).toEqual({ act: 'turn to', page: 2 });
});

// Slowly, 110 points are enough and 109 are not. Upward counts too: 40 points in 60 ms are fast
// enough, while 30 in 10 ms are too short despite their speed.
test.each([
  [110, 900, true],
  [109, 900, false],
  [-40, 60, true],
  [30, 10, false],
])('a gallery that is pushed %i points in %i ms leaves: %s', (way, ms, dismiss) => {
  const events = [down([0, 100, 300]), move([ms - 5, 100, 300 + way]), up([ms, 100, 300 + way])];
  // The controls start hidden, since a vertical pull does nothing while they are in sight.
  expect(play(events, { controlsHidden: true })).toEqual([
    { act: 'push away', by: way },
    { act: 'let go', dismiss },
  ]);
});

test('a double tap enlarges a small photo where it was tapped, and makes a large one small again', () => {
  // The first tap also toggles the controls, so only the last act is looked at.
  const zoomAt = (scale: number) => play([...tap(0), ...tap(200)], scaled(scale)).at(-1);
  expect(zoomAt(2)).toEqual({ act: 'zoom', to: 1, anchor: { x: 100, y: 100 } });
  expect(zoomAt(1.5)).toEqual({ act: 'zoom', to: 2.5, anchor: { x: 100, y: 100 } });
});

test('a finger that stays down after a double tap zooms: up enlarges, down shrinks', () => {
  const zoomBy = (events: readonly PhotoEvent[]) => {
    const last = play(events, scaled(2)).at(-1);
    // Any other act is returned whole, so that a failure shows what came instead of a zoom. The
    // scale is rounded to two places for comparing.
    return last?.act === 'zoom' ? [last.to.toFixed(2), last.anchor, last.fixedScene] : last;
  };
  // First the anchor on the screen, then the point of the photo beneath it: at scale 2 without an
  // offset, 100 / 2 = 50.
  const fixed = [
    { x: 100, y: 100 },
    { x: 50, y: 50 },
  ] as const;
  const second = down([200, 100, 100]);
  // No finger is lifted here; the zoom already follows from the move. 50 points up multiply the
  // scale 2 by about 1.82, and 50 down divide it by the same, giving 1.10.
  expect(zoomBy([...tap(0), second, move([300, 100, 50])])).toEqual(['3.64', ...fixed]);
  // The 90 points sideways change neither scale nor anchor; only the vertical way counts.
  expect(zoomBy([...tap(0), second, move([300, 190, 150])])).toEqual(['1.10', ...fixed]);
  // With control set, a mouse zooms from its first press, without a tap before it.
  const mouse = down([0, 100, 100], 1, 'mouse', { control: true });
  expect(zoomBy([mouse, move([300, 100, 50])])).toEqual(['3.64', ...fixed]);
});
