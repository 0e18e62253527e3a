/*
 * Whether a tap counts. A phone presses whatever lies under a finger when it is lifted, read or not. Here:
 *
 * 1. A tap presses what lay under the finger when it came down, and not what has come there since.
 * 2. Of quick taps on one spot only the first counts, whatever stands there by then.
 * 3. What is switched on and off takes each tap: boxes to tick, switches, choices and buttons with `aria-pressed`.
 *    So do other buttons with `data-repeats`, and all that lies in an element with it.
 * 4. What orders, pays, sends, deletes or saves for all is `decisive`: it takes no tap before it can have been read.
 * 5. A line that moves up takes none, as long as another one leaves the list above it (`data-leaving`).
 * 6. Keys and screen readers press what they mean, and so do taps in a text field.
 * 7. Taps that come before the application can act are held: the last one counts then (`held-taps.ts`).
 *
 * Whoever follows pointers instead of clicks asks `isBlindPress`.
 */
import { noteBlindPress } from './blind-press.ts';
import { decisiveControl } from './decisive.ts';
import { DecisiveControls } from './decisive-controls.ts';
import { control } from './held-taps.ts';
import { productOf, TouchedThing } from './touched-thing.ts';

/** A tap that follows so soon after another one was aimed before its result could be seen. */
const blindMs = 300;
/** Longest pause within a double tap, whose second tap does not count. */
const twiceMs = 600;

/** What the finger touched last while it could see. */
interface SeenTap extends Pick<MouseEvent, 'clientX' | 'clientY'> {
  readonly lifted: number;
  readonly aim: Element;
  /** All that it was on. */
  readonly path: readonly EventTarget[];
  readonly isDecisive: boolean;
  readonly repeats: boolean;
  readonly product: string | undefined;
  readonly place: DOMRect | undefined;
}

/** Drops the taps that do not count. Returns the function that stops it. */
export function judgeTaps(): () => void {
  /** The press whose tap is still to come, and what it began on. */
  let press: PointerEvent | undefined;
  let touched: TouchedThing | undefined;
  let seen: SeenTap | undefined;
  let lifted = Number.NEGATIVE_INFINITY;
  const decisive = new DecisiveControls();
  decisiveControl.ref = decisive.watch;

  /** Whether it is one more tap of a finger that has not seen what the first one did. */
  const isOneMore = (tap: MouseEvent, { timeStamp, pointerType }: PointerEvent, target: Element): boolean => {
    if (!seen || !isSameSpot(tap, seen) || !isWithin(tap, seen.place)) return false;
    const pressed = pressedBy(target);
    const aim = pressed ?? target;
    const repeats = takesEachTap(aim);
    const isSame = aim === seen.aim && productOf(aim) === seen.product;
    if (isSame && (isField(aim) || (repeats && seen.repeats))) return false;
    // Two clicks of a mouse belong together when the system says so, which it does only once they are clicks.
    if (pointerType === 'mouse' && tap.type !== 'pointerdown' && tap.detail <= 1) return false;
    if (!repeats && timeStamp - seen.lifted < twiceMs) return true;
    // Who goes on tapping, however evenly, does not read what has come in between.
    return timeStamp - lifted < (seen.isDecisive || decisive.has(pressed) ? twiceMs : blindMs);
  };
  /** What the finger sees stays that of its first tap as long as more come too soon. */
  const note = (tap: MouseEvent, target: Element, isHasty: boolean): void => {
    lifted = tap.timeStamp;
    if (isHasty) return;
    const { clientX, clientY } = tap;
    const pressed = pressedBy(target);
    const aim = pressed ?? target;
    seen = {
      clientX,
      clientY,
      lifted,
      aim,
      path: tap.composedPath(),
      isDecisive: decisive.has(pressed),
      repeats: takesEachTap(aim),
      product: productOf(aim),
      place: pressed?.getBoundingClientRect(),
    };
  };

  const stop = new AbortController();
  const options = { capture: true, signal: stop.signal };
  const begin = (event: PointerEvent) => {
    const { target } = event;
    press = event;
    touched = new TouchedThing(event);
    if (seen && target instanceof Element && isOneMore(event, event, target))
      noteBlindPress(event, seen.path);
  };
  const lift = (event: PointerEvent) => {
    const { target } = event;
    // A disabled control raises no click, yet the finger has tapped.
    if (press && target instanceof Element && target.closest(':disabled'))
      note(event, target, isOneMore(event, press, target));
  };
  /** Of a finger it comes with the click: one more tap takes neither the focus nor the keyboard from what has come. */
  const touch = (event: MouseEvent) => {
    const { target } = event;
    if (press?.pointerType !== 'touch' || !(target instanceof Element)) return;
    if (touched?.under(target) !== target || (seen?.place && isOneMore(event, press, target)))
      event.preventDefault();
  };
  const click = (event: MouseEvent) => {
    const { target, detail } = event;
    // Keys and screen readers press what they mean. After a label its field hears of the same tap.
    if (detail === 0 || !press || !(target instanceof Element)) return;
    const begun = press;
    press = undefined;
    const meant = touched?.under(target);
    const isHasty = touched?.wasMoving === true || isOneMore(event, begun, target);
    note(event, target, isHasty || meant !== target);
    const counts = !isHasty && !decisive.isUnread(pressedBy(target), begun.timeStamp);
    if (counts && meant === target) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (counts) meant?.dispatchEvent(new PointerEvent('click', event));
  };
  window.addEventListener('pointerdown', begin, options);
  window.addEventListener('pointerup', lift, options);
  window.addEventListener('mousedown', touch, options);
  window.addEventListener('click', click, options);
  return () => stop.abort();
}

/** Beside a dialog, a touch closes it. */
const pressable = `${control}, [data-part=scrim]`;

/** A label and what it stands for are one; a button that lies in a field is one of its own. */
function pressedBy(target: Element): Element | null {
  const pressed = target.closest(pressable);
  const label = target.closest('label');
  return pressed && pressed !== label?.control && label?.contains(pressed) ? pressed : (label ?? pressed);
}

/** In a text field one tap sets the cursor, and the next one marks a word. */
function isField(pressed: Element): boolean {
  const field = pressed instanceof HTMLLabelElement ? pressed.control : pressed;
  return field?.matches('textarea, input:not([type=checkbox], [type=radio])') ?? false;
}

function takesEachTap(pressed: Element): boolean {
  const control = pressed instanceof HTMLLabelElement ? pressed.control : pressed;
  return control?.closest('[data-repeats], [aria-pressed], [type=checkbox], [type=radio]') != null;
}

/** Farther away a tap was aimed anew, however soon it came. */
function isSameSpot(tap: MouseEvent, { clientX, clientY }: SeenTap): boolean {
  return Math.hypot(tap.clientX - clientX, tap.clientY - clientY) <= 24;
}

function isWithin({ clientX: x, clientY: y }: MouseEvent, place: DOMRect | undefined): boolean {
  return !place || (x >= place.left && x <= place.right && y >= place.top && y <= place.bottom);
}
