interface Size {
  readonly width: number;
  readonly height: number;
}

const listeners = new WeakMap<Element, (size: Size) => void>();
let observer: ResizeObserver | undefined;

/**
 * Tells how large an element is, and again when that changes: after the page was laid out and before it is
 * drawn. Asking the element itself would have the page laid out at once, for every picture of a moving list.
 */
export function watchSize(element: Element, tell: (size: Size) => void): () => void {
  observer ??= new ResizeObserver((entries) => {
    for (const { target, contentRect } of entries) listeners.get(target)?.(contentRect);
  });
  const sizes = observer;
  listeners.set(element, tell);
  sizes.observe(element);
  return () => sizes.unobserve(element);
}
