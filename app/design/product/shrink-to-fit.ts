let observer: ResizeObserver | undefined;
/** The contents, by what is observed for them: they themselves and what holds them. */
const contents = new WeakMap<Element, HTMLElement>();
const alsoInHeight = new WeakSet<Element>();

/**
 * Draws an element smaller as a whole where it is wider (or, with `inHeight`, higher) than its parent. All share one observer, which is
 * told after the page was laid out, so that a list full of them costs no layout of its own.
 */
export function shrinkToFit(content: HTMLElement, { inHeight = false } = {}): () => void {
  if (inHeight) alsoInHeight.add(content);
  observer ??= new ResizeObserver((changed) => {
    const changedContents = new Set(changed.map(({ target }) => contents.get(target)));
    const fits = [...changedContents]
      .filter((element) => element !== undefined)
      .map((element) => {
        const { clientWidth = 0, clientHeight = 0 } = element.parentElement ?? {};
        const inWidth = clientWidth / element.offsetWidth;
        const fit = alsoInHeight.has(element)
          ? Math.min(inWidth, clientHeight / element.offsetHeight)
          : inWidth;
        return { element, scale: Math.min(1, fit) };
      });
    for (const { element, scale } of fits) element.style.scale = scale < 1 ? String(scale) : '';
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
