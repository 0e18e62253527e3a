let observer: ResizeObserver | undefined;
/** The contents, by what is observed for them: they themselves and what holds them. */
const contents = new WeakMap<Element, HTMLElement>();

/**
 * Draws an element smaller as a whole where it is wider than its parent. All share one observer, which is
 * told after the page was laid out, so that a list full of them costs no layout of its own.
 */
export function shrinkToFit(content: HTMLElement): () => void {
  observer ??= new ResizeObserver((changed) => {
    const changedContents = new Set(changed.map(({ target }) => contents.get(target)));
    const fits = [...changedContents].map((element) => ({
      element,
      scale: Math.min(1, (element?.parentElement?.clientWidth ?? 0) / (element?.offsetWidth ?? 0)),
    }));
    for (const { element, scale } of fits) if (element) element.style.scale = scale < 1 ? String(scale) : '';
  });
  const sizes = observer;
  const observed = [content, content.parentElement].filter((element) => element !== null);
  for (const element of observed) {
    contents.set(element, content);
    sizes.observe(element);
  }
  return () => {
    for (const element of observed) sizes.unobserve(element);
  };
}
