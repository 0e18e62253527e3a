import type { ItemKey, LazySection } from './lazy-section.ts';

/** Measures the built rows of a section: new ones before anything is painted, all whenever they change. */
export class MeasuredHeights<T> {
  private readonly _section: LazySection<T>;
  private readonly _onChange: (isReported: boolean) => void;
  private readonly _keys = new Map<Element, ItemKey>();
  private readonly _observer: ResizeObserver;
  private _new: Element[] = [];

  /** `onChange` hears whether the browser is just reporting heights. */
  constructor(section: LazySection<T>, onChange: (isReported: boolean) => void) {
    this._section = section;
    this._onChange = onChange;
    this._observer = new ResizeObserver((entries) => {
      this._take(
        entries.map(({ target, borderBoxSize }) => [target, borderBoxSize[0]?.blockSize]),
        true,
      );
    });
  }

  observe(element: Element, key: ItemKey): () => void {
    this._keys.set(element, key);
    this._observer.observe(element);
    // Once all that is being drawn has its nodes: the page is laid out for the first one that is asked.
    if (!this._section.isMeasured(key) && this._new.push(element) === 1)
      queueMicrotask(() => {
        const rows = this._new;
        this._new = [];
        this._take(
          rows.map((row) => [row, Number.parseFloat(getComputedStyle(row).height)]),
          false,
        );
      });
    return () => {
      this._keys.delete(element);
      this._observer.unobserve(element);
    };
  }

  private _take(heights: readonly [Element, number | undefined][], isReported: boolean): void {
    let changed = false;
    for (const [element, height] of heights) {
      const key = this._keys.get(element);
      // A row of a hidden page has no height.
      if (key !== undefined && height !== undefined && element.clientWidth > 0)
        changed = this._section.measure(key, height) || changed;
    }
    if (changed) this._onChange(isReported);
  }
}
