import type { PageStackController } from './page-stack.ts';
import type { StackRoute } from './stack-route.ts';

/** Moves the focus into a route that opens, and gives it back to where it was when the route has left. */
export class RouteFocus {
  private readonly _left = new WeakMap<StackRoute, Element>();

  /** Notes where the focus is just before another route covers it. */
  watch(stack: PageStackController): () => void {
    return stack.observe({
      topChanged: (_top, previous) => {
        const focused = document.activeElement;
        if (previous?.isActive && focused) this._left.set(previous, focused);
      },
    });
  }

  enter(layer: HTMLElement): void {
    if (layer.contains(document.activeElement)) return;
    const target = layer.querySelector<HTMLElement>('[data-autofocus]') ?? surface(layer);
    target.focus({ preventScroll: true });
  }

  restore(route: StackRoute, layer: HTMLElement): void {
    const focused = document.activeElement;
    // Somebody outside the stack, such as a message with a button, keeps what they have.
    if (focused && focused !== document.body && !layer.parentElement?.contains(focused)) return;
    const before = this._left.get(route);
    const target = before instanceof HTMLElement && layer.contains(before) ? before : surface(layer);
    target.focus({ preventScroll: true });
  }
}

function surface(layer: HTMLElement): HTMLElement {
  return layer.querySelector<HTMLElement>('[data-part=surface]') ?? layer;
}
