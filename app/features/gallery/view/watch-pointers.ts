import { PressContender } from '../../../toolkit/gestures/press-contest.ts';
import { swallowClick } from '../../../toolkit/gestures/swallow-click.ts';
import type { Point } from '../photo-transform.ts';

export interface PointerNews {
  readonly type: 'down' | 'move' | 'up' | 'cancel';
  /** In the element, as it lay when the first pointer came down. */
  readonly local: Point;
  readonly event: PointerEvent;
}

/** The pointers on an element, as whoever watches them sees them. */
export interface WatchedPointers {
  /** The press is a gesture of ours: it opens no menu and presses nothing. */
  claim(): void;
  stop(): void;
}

/**
 * Pointer capture for several fingers: tells everything that the pointers do that come down on an element, wherever
 * they go, until the last has left. A menu that opens under a resting finger takes them away.
 */
export function watchPointers(element: HTMLElement, tell: (news: PointerNews) => void): WatchedPointers {
  const ids = new Map<number, PointerEvent>();
  let corner: Point = { x: 0, y: 0 };
  let press: AbortController | undefined;
  let isClaimed = false;

  const send = (type: PointerNews['type'], event: PointerEvent) =>
    tell({ type, event, local: { x: event.clientX - corner.x, y: event.clientY - corner.y } });
  const end = () => {
    contender.leave();
    press?.abort();
    press = undefined;
    isClaimed = false;
  };
  const lose = () => {
    const lost = [...ids.values()];
    ids.clear();
    end();
    for (const event of lost) send('cancel', event);
  };
  const contender = new PressContender(lose);

  const follow = (event: PointerEvent) => {
    if (!ids.has(event.pointerId)) return;
    if (event.type === 'pointermove') {
      send('move', event);
      return;
    }
    ids.delete(event.pointerId);
    send(event.type === 'pointerup' ? 'up' : 'cancel', event);
    if (ids.size === 0) end();
  };
  const come = (event: PointerEvent) => {
    if (!isMeant(element, event)) return;
    if (!press) {
      press = new AbortController();
      contender.join();
      corner = element.getBoundingClientRect();
      const options = { capture: true, signal: press.signal };
      for (const type of ['pointermove', 'pointerup', 'pointercancel'] as const) {
        window.addEventListener(type, follow, options);
      }
    }
    ids.set(event.pointerId, event);
    send('down', event);
  };
  element.addEventListener('pointerdown', come);
  return {
    claim() {
      if (isClaimed || !press) return;
      isClaimed = true;
      contender.win();
      swallowClick();
    },
    stop() {
      element.removeEventListener('pointerdown', come);
      lose();
    },
  };
}

/** A button on the element, such as one to load a photo again, keeps its presses. */
function isMeant(element: HTMLElement, { target }: PointerEvent): boolean {
  const control = target instanceof Element ? target.closest('button, a') : null;
  return !control || control.contains(element);
}
