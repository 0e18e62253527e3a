import type { ProductsInSight } from '../../app-state/catalog/products-in-sight.ts';

/** With these, other parts of a page come onto the screen. */
const movingEvents = ['click', 'resize', 'scroll'];
/** A flung list gives no notice for each of its frames. */
const noticeMs = 150;

/** Finds out which of the built products are on the screen: none is read again where nobody looks. */
export function watchProductsOnScreen(inSight: ProductsInSight): () => void {
  const stop = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const look = () => {
    timer ??= setTimeout(() => {
      timer = undefined;
      inSight.notifyListeners();
    }, noticeMs);
  };
  for (const name of movingEvents) {
    window.addEventListener(name, look, { capture: true, passive: true, signal: stop.signal });
  }
  inSight.onScreen = productsOnScreen;
  return () => {
    stop.abort();
    clearTimeout(timer);
  };
}

/** Without those whose every place in the page lies beyond the screen. */
function productsOnScreen(ids: readonly number[]): readonly number[] {
  const isSeen = new Map<number, boolean>();
  for (const part of document.querySelectorAll<HTMLElement>('[data-product]')) {
    const id = Number(part.dataset.product);
    isSeen.set(id, isSeen.get(id) || isOnScreen(part));
  }
  return ids.filter((id) => isSeen.get(id) ?? true);
}

function isOnScreen(part: HTMLElement): boolean {
  const { top, bottom, left, right } = part.getBoundingClientRect();
  return bottom > 0 && top < innerHeight && right > 0 && left < innerWidth;
}
