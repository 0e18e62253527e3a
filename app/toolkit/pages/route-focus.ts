import { afterFrame } from '../frames.ts';
import type { PageStackController } from './page-stack.ts';
import type { StackRoute } from './stack-route.ts';

/** Moves the focus into a route that opens, and gives it back to where it was when the route has left. */
export class RouteFocus {
  private readonly _layers = new WeakMap<StackRoute, HTMLElement>();
  private readonly _left = new WeakMap<StackRoute, HTMLElement>();

  /** Notes where the focus is just before another route covers it. */
  watch(stack: PageStackController): () => void {
    return stack.observe({
      topChanged: (_top, previous) => {
        const focused = document.activeElement;
        if (!previous.isActive || !(focused instanceof HTMLElement)) return;
        // Right after a menu has closed, the focus may still be on its way back from there.
        if (this._layers.get(previous)?.contains(focused)) this._left.set(previous, focused);
      },
    });
  }

  /** A route has come to the top: for the first time, or again. */
  enter(route: StackRoute, layer: HTMLElement): void {
    const isNew = !this._layers.has(route);
    this._layers.set(route, layer);
    const focused = document.activeElement;
    // A view may have taken the focus by itself; and somebody outside the stack, such as a message with a
    // button, keeps what they have.
    if (layer.contains(focused)) return;
    if (!isNew && focused !== document.body && !layer.parentElement?.contains(focused)) return;
    const before = this._left.get(route);
    const target =
      before && layer.contains(before) && before.checkVisibility()
        ? before
        : layer.querySelector<HTMLElement>('[data-autofocus]');
    const inside = target ?? layer.querySelector<HTMLElement>('[data-part=surface]');
    if (inside || (isNew && !route.isFirst)) (inside ?? layer).focus({ preventScroll: true });
    else afterFrame(() => focusPage(layer));
  }
}

/** The first page is to be seen before it is laid out for the focus; one that comes back may be about to change. */
function focusPage(layer: HTMLElement): void {
  const isInReach = layer.isConnected && !layer.inert;
  if (isInReach && !layer.contains(document.activeElement)) layer.focus({ preventScroll: true });
}
