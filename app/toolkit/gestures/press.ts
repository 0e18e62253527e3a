/*
 * What a press turns out to be: a tap, a double tap, a long press, a swipe along the row, a pinch, or a scroll
 * that is the browser's. Only the gestures that a view wishes for are looked for.
 */

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface PressWishes {
  /** How long a finger rests until it presses long. */
  readonly longPressMs?: number | undefined;
  /** Leaves the second mouse button and the menu keys, which press long too, to the views around. */
  readonly fingersOnly?: boolean;
  /** Every tap then waits for a second one. */
  readonly doubleTap?: boolean;
  readonly swipe?: boolean;
  readonly pinch?: boolean;
}

interface PointerEvent<Type> extends Point {
  readonly type: Type;
  readonly id: number;
  readonly at: number;
}

type DownEvent = PointerEvent<'down'> & { readonly pointer: 'finger' | 'mouse' | 'second mouse button' };

export type PressEvent =
  | DownEvent
  | PointerEvent<'move'>
  | PointerEvent<'up'>
  /** The browser has taken the pointer, to scroll with it. */
  | { type: 'lost'; id: number }
  /** Another view has won the press. */
  | { type: 'yield' }
  /** What the browser makes of a short press, of the Enter key, or of a screen reader's wish; never of a gesture. */
  | ({ type: 'click'; at: number } & Point)
  /** The menu key, Shift and F10, or a screen reader. */
  | ({ type: 'menu key' } & Point)
  /** The moment of `wakeAt` has come. */
  | { type: 'time'; at: number };

export type PressNews =
  | ({ type: 'tap' | 'double tap' } & Point)
  /** `held`: the finger is still down, and its way is told from now on. */
  | ({ type: 'long press'; held: boolean } & Point)
  | ({ type: 'hold move' | 'hold end' } & Point)
  | { type: 'hold cancel' }
  | ({ type: 'swipe start' } & Point)
  /** `by` since the last news; `along` since the finger came down. */
  | { type: 'swipe move'; by: number; along: number }
  /** `speed` in points a second, with the sign of its direction. */
  | { type: 'swipe end'; speed: number }
  | { type: 'swipe cancel' }
  /** `scale` against the beginning; `x` and `y` in the middle of both fingers. */
  | ({ type: 'pinch start' | 'pinch move'; scale: number } & Point)
  | { type: 'pinch end' };

interface Pointer extends Point {
  readonly id: number;
  readonly from: Point;
}

interface Moment extends Point {
  readonly at: number;
}

export interface PressState {
  /** `over`: a press that means nothing here; it lasts until the last finger has gone. */
  readonly phase: 'none' | 'open' | 'second button' | 'hold' | 'swipe' | 'pinch' | 'over';
  readonly pointers: readonly Pointer[];
  readonly downAt: number | undefined;
  /** When an open press becomes a long one. */
  readonly holdAt: number | undefined;
  /** The latest places of a swipe, for its speed. */
  readonly trail: readonly Moment[];
  /** The distance of the fingers when the pinch began. */
  readonly spread: number;
  /** A tap that may still become a double one. */
  readonly tap: Moment | undefined;
}

export const noPress: PressState = {
  phase: 'none',
  pointers: [],
  downAt: undefined,
  holdAt: undefined,
  trail: [],
  spread: 0,
  tap: undefined,
};

/** A finger that goes farther does not rest; one that goes so far sideways swipes. */
const restSlop = 18;
const swipeSlop = 10;
const doubleTapMs = 300;
const doubleTapSlop = 32;
/** The speed of a swipe is that of its last moment. */
const trailMs = 100;

type Step = readonly [PressState, ...PressNews[]];

/** The state machine of gestures: the state after an event, and what there is to tell. */
export function followPress(state: PressState, event: PressEvent, wishes: PressWishes): Step {
  switch (event.type) {
    case 'down':
      return comeDown(state, event, wishes);
    case 'move':
      return move(state, event, wishes);
    case 'up':
      return lift(state, event);
    case 'lost': {
      const pointers = state.pointers.filter(({ id }) => id !== event.id);
      if (pointers.length === state.pointers.length) return [state];
      return [{ ...noPress, phase: pointers.length > 0 ? 'over' : 'none', pointers }, ...breakOff(state)];
    }
    case 'yield':
      if (state.phase === 'none') return [state];
      return [{ ...noPress, phase: 'over', pointers: state.pointers }, ...breakOff(state)];
    case 'click':
      return click(state, event, wishes);
    case 'menu key':
      return [state, { type: 'long press', x: event.x, y: event.y, held: false }];
    case 'time':
      return wake(state, event.at);
  }
}

/** When the next timeout is due, to be sent as `time`; nothing when none is. */
export function wakeAt({ holdAt, tap, pointers }: PressState): number | undefined {
  return pointers.length > 0 ? holdAt : tap && tap.at + doubleTapMs;
}

function comeDown(state: PressState, event: DownEvent, wishes: PressWishes): Step {
  const { id, x, y, at, pointer } = event;
  const pointers = [...state.pointers, { id, x, y, from: { x, y } }];
  const [first, second, third] = pointers;
  if (!second) {
    const phase = pointer === 'second mouse button' ? 'second button' : 'open';
    const { longPressMs } = wishes;
    const holdAt = pointer === 'finger' && longPressMs !== undefined ? at + longPressMs : undefined;
    return [{ ...noPress, phase, pointers, downAt: at, holdAt, trail: [{ x, y, at }], tap: state.tap }];
  }
  const next: PressState = { ...noPress, phase: 'over', pointers };
  if (!wishes.pinch || state.phase !== 'open' || !first || third) return [next, ...breakOff(state)];
  const spread = Math.max(1, distance(first, second));
  return [
    { ...next, phase: 'pinch', spread },
    ...tapOf(state),
    { type: 'pinch start', scale: 1, ...middle(first, second) },
  ];
}

function move(state: PressState, event: PointerEvent<'move'>, wishes: PressWishes): Step {
  const { id, x, y, at } = event;
  const before = state.pointers.find((pointer) => pointer.id === id);
  if (!before) return [state];
  const pointers = state.pointers.map((pointer) => (pointer.id === id ? { ...pointer, x, y } : pointer));
  const trail = [...state.trail.filter((moment) => at - moment.at <= trailMs), { x, y, at }];
  const next: PressState = { ...state, pointers, trail };
  const along = x - before.from.x;
  const across = y - before.from.y;
  switch (state.phase) {
    case 'open': {
      const decided: PressState = { ...next, tap: undefined, holdAt: undefined };
      if (wishes.swipe && Math.abs(along) >= swipeSlop && Math.abs(along) > Math.abs(across)) {
        return [
          { ...decided, phase: 'swipe' },
          ...tapOf(state),
          { type: 'swipe start', ...before.from },
          { type: 'swipe move', by: along - Math.sign(along) * swipeSlop, along },
        ];
      }
      if (Math.hypot(along, across) <= restSlop) return [next];
      return [{ ...decided, phase: 'over' }, ...tapOf(state)];
    }
    case 'hold':
      return [next, { type: 'hold move', x, y }];
    case 'swipe':
      return [next, { type: 'swipe move', by: x - before.x, along }];
    case 'pinch': {
      const [first, second] = pointers;
      if (!first || !second) return [next];
      const scale = distance(first, second) / state.spread;
      return [next, { type: 'pinch move', scale, ...middle(first, second) }];
    }
    default:
      return [next];
  }
}

function lift(state: PressState, event: PointerEvent<'up'>): Step {
  const { id, x, y, at } = event;
  const pointers = state.pointers.filter((pointer) => pointer.id !== id);
  if (pointers.length === state.pointers.length) return [state];
  const { phase, tap, downAt, trail } = state;
  const next: PressState =
    pointers.length > 0 ? { ...noPress, phase: 'over', pointers } : { ...noPress, tap, downAt };
  if (phase === 'second button') return [next, { type: 'long press', x, y, held: false }];
  if (phase === 'hold') return [next, { type: 'hold end', x, y }];
  if (phase === 'swipe') return [next, { type: 'swipe end', speed: speedAt(trail, at) }];
  return phase === 'pinch' ? [next, { type: 'pinch end' }] : [next];
}

function click(state: PressState, event: PressEvent & { type: 'click' }, wishes: PressWishes): Step {
  const { x, y, at } = event;
  const { tap, downAt = at } = state;
  const next: PressState = { ...state, downAt: undefined };
  if (!wishes.doubleTap) return [next, { type: 'tap', x, y }];
  if (tap && downAt - tap.at <= doubleTapMs && distance(tap, event) <= doubleTapSlop) {
    return [
      { ...next, tap: undefined },
      { type: 'double tap', x, y },
    ];
  }
  return [{ ...next, tap: { x, y, at } }, ...tapOf(state)];
}

function wake(state: PressState, at: number): Step {
  if (at < (wakeAt(state) ?? Infinity)) return [state];
  const next: PressState = { ...state, tap: undefined, holdAt: undefined };
  const [pointer] = state.pointers;
  if (!pointer) return [next, ...tapOf(state)];
  return [{ ...next, phase: 'hold' }, ...tapOf(state), { type: 'long press', ...pointer.from, held: true }];
}

/** The tap that was no double one after all. */
function tapOf({ tap }: PressState): PressNews[] {
  return tap ? [{ type: 'tap', x: tap.x, y: tap.y }] : [];
}

function breakOff(state: PressState): PressNews[] {
  if (state.phase === 'hold') return [{ type: 'hold cancel' }];
  if (state.phase === 'swipe') return [{ type: 'swipe cancel' }];
  return state.phase === 'pinch' ? [{ type: 'pinch end' }] : tapOf(state);
}

function speedAt(trail: readonly Moment[], at: number): number {
  const recent = trail.filter((moment) => at - moment.at <= trailMs);
  const [first, last] = [recent[0], recent.at(-1)];
  if (!first || !last || last.at <= first.at) return 0;
  return ((last.x - first.x) / (last.at - first.at)) * 1000;
}

function distance(a: Point, b: Point): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}

function middle(a: Point, b: Point): Point {
  return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 };
}
