import { isBlindPress } from '../taps/blind-press.ts';
import { swallowClick } from './swallow-click.ts';

interface PointerPress {
  readonly pointerId: number;
  readonly pointerType: string;
  readonly button: number;
  readonly currentTarget: EventTarget;
  readonly nativeEvent: Event;
}

/** Controls with a finger on them. */
const held = new WeakSet<EventTarget>();

/**
 * Makes a control act the moment a finger touches it, and only then; mouse, keyboard and screen readers press
 * it as ever: `<button {...onTouchDown(close)}>`. What it opens or uncovers is not pressed by the same touch.
 * Another finger may rest elsewhere, as the thumb does that holds the phone.
 */
export function onTouchDown(action: () => void): {
  onPointerDown: (event: PointerPress) => void;
  onClick: () => void;
  'data-repeats': true;
} {
  return {
    'data-repeats': true,
    onPointerDown: ({ pointerId, pointerType, button, currentTarget, nativeEvent }) => {
      if (pointerType !== 'touch' || button !== 0 || held.has(currentTarget)) return;
      if (isBlindPress(nativeEvent)) return;
      hold(currentTarget, pointerId);
      swallowClick();
      action();
    },
    onClick: action,
  };
}

function hold(control: EventTarget, finger: number): void {
  held.add(control);
  const wait = new AbortController();
  const release = ({ pointerId }: PointerEvent) => {
    if (pointerId !== finger) return;
    held.delete(control);
    wait.abort();
  };
  for (const type of ['pointerup', 'pointercancel'] as const)
    window.addEventListener(type, release, { capture: true, signal: wait.signal });
}
