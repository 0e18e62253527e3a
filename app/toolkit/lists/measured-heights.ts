import type { ItemKey, LazySection } from './lazy-section.ts';

/** Tells a section how high its built rows are, before they are painted and whenever they change. */
export class MeasuredHeights<T> {
  private readonly _keys = new WeakMap<Element, ItemKey>();
  private readonly _observer: ResizeObserver;

  constructor(section: LazySection<T>, onChange: () => void) {
    this._observer = new ResizeObserver((entries) => {
      let changed = false;
      for (const { target, borderBoxSize } of entries) {
        const key = this._keys.get(target);
        const height = borderBoxSize[0]?.blockSize;
        // A row of a hidden page has no height.
        if (key === undefined || height === undefined || !target.isConnected || target.clientWidth === 0)
          continue;
        if (section.measure(key, height)) changed = true;
      }
      if (changed) onChange();
    });
  }

  observe(element: Element, key: ItemKey): () => void {
    this._keys.set(element, key);
    this._observer.observe(element);
    return () => this._observer.unobserve(element);
  }
}
