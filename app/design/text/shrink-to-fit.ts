interface Shrunk {
  readonly content: HTMLElement;
  readonly inHeight: boolean;
}

/** What must fit, by what is observed for it: the content itself and what holds it. */
const observed = new WeakMap<Element, Shrunk>();
let observer: ResizeObserver | undefined;

/**
 * Draws an element smaller as a whole where it is wider (or, with `inHeight`, higher) than its parent. All
 * share one observer, which is told after the page was laid out, so that a list full of them costs no layout
 * of its own.
 */
export function shrinkToFit(content: HTMLElement, { inHeight = false } = {}): () => void {
  observer ??= new ResizeObserver((changes) => {
    const changed = new Set(
      changes.map(({ target }) => observed.get(target)).filter((one) => one !== undefined),
    );
    // First every size is read, then every scale is written.
    const scales = [...changed].map((one) => [one.content, scaleOf(one)] as const);
    for (const [element, scale] of scales) element.style.scale = scale < 1 ? String(scale) : '';
  });
  const sizes = observer;
  const shrunk = { content, inHeight };
  const elements = [content, content.parentElement].filter((element) => element !== null);
  for (const element of elements) {
    observed.set(element, shrunk);
    sizes.observe(element);
  }
  return () => {
    for (const element of elements) sizes.unobserve(element);
  };
}

function scaleOf({ content, inHeight }: Shrunk): number {
  const { clientWidth = 0, clientHeight = 0 } = content.parentElement ?? {};
  const fitsInHeight = inHeight ? clientHeight / content.offsetHeight : 1;
  return Math.min(1, clientWidth / content.offsetWidth, fitsInHeight);
}
