/*
 * Tests the press recogniser as a pure function: followPress takes a state, an event and the
 * wishes, and returns the next state followed by the news. No real clock is involved. `follow`
 * plays a list of events, asks wakeAt after each step when the recogniser wants to be woken, and
 * sends `time` events for that. The tests then compare the news, mostly by type alone.
 */
import { expect, test } from 'vitest';
import { followPress, noPress, type PressEvent, type PressNews, type PressWishes, wakeAt } from './press.ts';

/**
 * Used wherever a test gives no wishes of its own. With a double tap wished for, a single tap
 * can't be told until the time for a second one is over.
 */
const all: PressWishes = { longPressMs: 500, doubleTap: true, swipe: true, pinch: true };

type Move = readonly [at: number, x: number, y: number];
const down = ([at, x, y]: Move, id = 1): PressEvent => ({ type: 'down', id, at, x, y, pointer: 'finger' });
const move = ([at, x, y]: Move, id = 1): PressEvent => ({ type: 'move', id, at, x, y });
const up = ([at, x, y]: Move, id = 1): PressEvent => ({ type: 'up', id, at, x, y });
const click = ([at, x, y]: Move): PressEvent => ({ type: 'click', at, x, y });

/** Sends the events, and `time` whenever it is asked for before the next of them. */
function follow(events: readonly PressEvent[], wishes: PressWishes = all): readonly PressNews[] {
  const news: PressNews[] = [];
  let state = noPress;
  const send = (event: PressEvent) => {
    const [next, ...told] = followPress(state, event, wishes);
    state = next;
    news.push(...told);
  };
  // The far-off `time` at the end lets everything still due run out, such as a tap that waits for
  // a second one. It is not sent itself.
  for (const event of [...events, { type: 'time', at: Number.MAX_SAFE_INTEGER } as const]) {
    // Events without a time, such as `lost` or `yield`, count as 0, so they don't set off what is
    // due later.
    const at = 'at' in event ? event.at : 0;
    // What is due comes before the event: a finger that goes down at 0 and moves at 700 has its
    // long press first. A `time` event must clear or postpone what was due, or this would loop
    // forever.
    for (let due = wakeAt(state); due !== undefined && due <= at; due = wakeAt(state)) {
      send({ type: 'time', at: due });
    }
    if (event.type !== 'time') send(event);
  }
  return news;
}

const types = (events: readonly PressEvent[], wishes?: PressWishes) =>
  follow(events, wishes).map(({ type }) => type);

/**
 * A touch of 80 ms, with the click 5 ms after it. Two of them starting at 0 and 250 leave a pause
 * of 170 ms, which still makes a double tap; starting at 0 and 450 they leave 370 ms, which is too
 * long.
 */
const shortPress = (at: number, x = 50): PressEvent[] => [
  down([at, x, 50]),
  up([at + 80, x, 50]),
  click([at + 85, x, 50]),
];

// Each row holds a name, the events, the types of news expected in order and, if need be, the
// wishes; left out, these are `all`.
test.each<[string, readonly PressEvent[], readonly PressNews['type'][], PressWishes?]>([
  ['a tap', shortPress(0), ['tap']],
  ['two taps in time and near', [...shortPress(0), ...shortPress(250)], ['double tap']],
  ['two taps too far apart', [...shortPress(0), ...shortPress(250, 120)], ['tap', 'tap']],
  ['two taps with a pause', [...shortPress(0), ...shortPress(450)], ['tap', 'tap']],
  ['three taps', [...shortPress(0), ...shortPress(200), ...shortPress(400)], ['double tap', 'tap']],
  [
    'two taps where nobody waits for a double one',
    [...shortPress(0), ...shortPress(200)],
    ['tap', 'tap'],
    {},
  ],
  ['Enter', [click([0, 0, 0])], ['tap']],
  [
    'a finger that rests, moves and lifts',
    [down([0, 50, 50]), move([100, 55, 60]), move([700, 90, 20]), up([800, 90, 20])],
    ['long press', 'hold move', 'hold end'],
  ],
  [
    'Enter soon after a long press',
    [down([0, 50, 50]), up([600, 50, 50]), click([900, 0, 0])],
    ['long press', 'hold end', 'tap'],
  ],
  [
    'a tap, then a finger that rests',
    [...shortPress(0), down([200, 50, 50]), up([900, 50, 50])],
    ['tap', 'long press', 'hold end'],
  ],
  ['a finger that goes up or down', [down([0, 50, 50]), move([50, 52, 80]), move([900, 90, 80])], []],
  ['a finger with which the browser scrolls', [down([0, 50, 50]), { type: 'lost', id: 1 }], []],
  [
    'a swipe',
    [down([0, 50, 50]), move([50, 70, 55]), move([90, 90, 80]), up([95, 90, 80])],
    ['swipe start', 'swipe move', 'swipe move', 'swipe end'],
  ],
  [
    'a swipe that the browser ends',
    [down([0, 50, 50]), move([50, 70, 55]), { type: 'lost', id: 1 }, ...shortPress(500)],
    ['swipe start', 'swipe move', 'swipe cancel', 'tap'],
  ],
  [
    'a press that another view wins',
    [down([0, 50, 50]), { type: 'yield' }, move([50, 90, 55]), up([900, 90, 55])],
    [],
  ],
  [
    'a second finger during a hold',
    [down([0, 50, 50]), down([600, 90, 90], 2), up([700, 50, 50]), up([720, 90, 90], 2), ...shortPress(900)],
    ['long press', 'hold cancel', 'tap'],
  ],
  [
    'two fingers, then one',
    [
      down([0, 50, 50]),
      down([30, 50, 150], 2),
      move([60, 50, 250], 2),
      up([90, 50, 250], 2),
      move([99, 150, 50]),
    ],
    ['pinch start', 'pinch move', 'pinch end'],
  ],
  ['the menu key', [{ type: 'menu key', x: 5, y: 5 }], ['long press']],
])('%s', (_, events, expected, wishes) => {
  expect(types(events, wishes)).toEqual(expected);
});

test('the second mouse button presses long where it is let go; the first one never does', () => {
  const button = (pointer: 'mouse' | 'second mouse button') =>
    follow([{ type: 'down', id: 1, at: 0, x: 5, y: 5, pointer }, move([700, 9, 9]), up([800, 9, 9])]);
  // The place is that of letting go, 9 and 9, not of the press at 5 and 5. `held` is false, and no
  // hold news follows.
  expect(button('second mouse button')).toEqual([{ type: 'long press', x: 9, y: 9, held: false }]);
  // Even 800 ms make no long press with the first button, and no tap is told either, since no
  // click was sent.
  expect(button('mouse')).toEqual([]);
});

test('a swipe tells its way without the first slack, and the speed of its last moment', () => {
  const start = [down([0, 100, 50]), move([20, 88, 50])];
  // The finger goes from 100 to 88: `along` is the whole way, -12, while `by` leaves out a slack
  // of 10 and is -2. Later moves count in full, 88 to 60 being -28. The speed is taken from 88 at
  // 20 ms to 40 at 100 ms: -48 pixels in 80 ms, or -600 a second.
  expect(follow([...start, move([60, 60, 50]), move([100, 40, 50]), up([110, 40, 50])])).toEqual([
    { type: 'swipe start', x: 100, y: 50 },
    { type: 'swipe move', by: -2, along: -12 },
    { type: 'swipe move', by: -28, along: -40 },
    { type: 'swipe move', by: -20, along: -60 },
    { type: 'swipe end', speed: (-48 / 80) * 1000 },
  ]);
  // A finger that stops before it lifts has no speed.
  expect(follow([...start, move([60, 60, 50]), up([300, 60, 50])]).at(-1)).toEqual({
    type: 'swipe end',
    speed: 0,
  });
});
