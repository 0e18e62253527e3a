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
        if (!previous?.isActive || !(focused instanceof HTMLElement)) return;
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
    if (inside) inside.focus({ preventScroll: true });
    else if (isNew && route.isFirst) afterFrame(() => this._focusFirst(layer));
    else focusPage(layer);
  }

  /** The first page is to be seen before it is laid out for the focus, which nobody has yet. */
  private _focusFirst(layer: HTMLElement): void {
    if (layer.isConnected && !layer.inert && document.activeElement === document.body) focusPage(layer);
  }
}

/**
 * A screen reader then says the title of the page, and not all that stands on it: also a title that is drawn
 * later. The page bears it only as long as it has the focus, for it may show something else afterwards.
 */
export function focusPage(page: HTMLElement): void {
  const title = titleOf(page);
  page.ariaLabel = title ?? null;
  page.focus({ preventScroll: true });
  const late = new MutationObserver(() => {
    if (titleOf(page) === undefined) return;
    page.blur(); // a name is only said with the focus
    focusPage(page);
  });
  if (title === undefined) late.observe(page, { childList: true, subtree: true });
  const onBlur = () => {
    late.disconnect();
    page.ariaLabel = null;
  };
  page.addEventListener('blur', onBlur, { once: true });
}

function titleOf(page: HTMLElement): string | undefined {
  const title = [...page.querySelectorAll('h1')].find((heading) => heading.checkVisibility());
  // It may be a picture, such as the shop's name on the front page.
  return title && (title.textContent || (title.querySelector('[aria-label]')?.ariaLabel ?? ''));
}
