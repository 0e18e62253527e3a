import { meansObject } from './object-press.ts';
import { followPress, noPress, type PressEvent, type PressNews, type PressWishes, wakeAt } from './press.ts';
import { claimPress, PressContender } from './press-contest.ts';
import { swallowClick } from './swallow-click.ts';

/**
 * Recognises gestures on an element: taps, long presses, swipes, pinches. Of views within each other the innermost
 * has its wishes first, and whoever recognises a gesture wins the press. Returns the function that stops it.
 */
export function watchPresses(
  element: HTMLElement,
  wishes: PressWishes,
  tell: (news: PressNews) => void,
): () => void {
  let state = noPress;
  /** What is left to this view of the press under way. */
  let granted = wishes;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let press: AbortController | undefined;
  const stop = new AbortController();
  const { signal } = stop;

  const send = (event: PressEvent) => {
    const [next, ...news] = followPress(state, event, granted);
    state = next;
    clearTimeout(timer);
    const at = wakeAt(state);
    if (at !== undefined) {
      // Whoever hears late that a finger is down does not know yet whether it still is: that comes right behind.
      const heard = 'at' in event ? Math.min(event.at, performance.now()) : performance.now();
      timer = setTimeout(() => send({ type: 'time', at }), Math.max(0, at - heard));
    }
    for (const item of news) {
      if (isWon(item)) win();
      tell(item);
    }
    if (state.pointers.length === 0) endPress();
  };

  const lose = () => send({ type: 'yield' });
  const contender = new PressContender(lose);
  const win = () => {
    contender.win();
    swallowClick();
    // Until now the finger might have scrolled; from now on it must not.
    element.addEventListener('touchmove', hold, { passive: false, signal: press?.signal ?? signal });
  };
  const endPress = () => {
    contender.leave();
    press?.abort();
    press = undefined;
  };

  const come = (event: PointerEvent) => {
    const { pointerType, button, pointerId: id, clientX: x, clientY: y, timeStamp: at } = event;
    if (pointerType === 'mouse' && button !== 0 && (button !== 2 || wishes.fingersOnly)) return;
    if (state.pointers.length === 0) {
      granted = claimPress(event, wishes);
      press = new AbortController();
      contender.join();
      const options = { capture: true, signal: press.signal };
      window.addEventListener('pointermove', follow, options);
      window.addEventListener('pointerup', follow, options);
      window.addEventListener(
        'pointercancel',
        ({ pointerId }) => send({ type: 'lost', id: pointerId }),
        options,
      );
    }
    const isSecond = pointerType === 'mouse' && button === 2;
    const pointer = isSecond ? 'second mouse button' : pointerType === 'mouse' ? 'mouse' : 'finger';
    send({ type: 'down', id, x, y, at, pointer });
  };
  const follow = ({ type, pointerId: id, clientX: x, clientY: y, timeStamp: at }: PointerEvent) =>
    send({ type: type === 'pointerup' ? 'up' : 'move', id, x, y, at });

  const openMenu = (event: MouseEvent) => {
    const isWanted = wishes.longPressMs !== undefined && !wishes.fingersOnly;
    if (!isWanted || event.defaultPrevented || isText(event.target)) return;
    event.preventDefault();
    // Without any button it was the menu key, Shift and F10, or a screen reader.
    if (event.button !== -1 || (event as PointerEvent).pointerType === 'touch') return;
    const { x, y, width, height } = element.getBoundingClientRect();
    send({ type: 'menu key', x: x + width / 2, y: y + height / 2 });
  };
  const click = (event: MouseEvent) => {
    if (event.defaultPrevented || !meansObject(event)) return;
    send({ type: 'click', x: event.clientX, y: event.clientY, at: event.timeStamp });
  };

  element.addEventListener('pointerdown', come, { signal });
  element.addEventListener('contextmenu', openMenu, { signal });
  element.addEventListener('click', click, { signal });
  return () => {
    lose();
    clearTimeout(timer);
    endPress();
    stop.abort();
  };
}

function isWon({ type, ...news }: PressNews): boolean {
  return (
    type === 'swipe start' || type === 'pinch start' || (type === 'long press' && 'held' in news && news.held)
  );
}

function hold(event: TouchEvent): void {
  if (event.cancelable) event.preventDefault();
}

function isText(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('input, textarea, [contenteditable]') !== null;
}
