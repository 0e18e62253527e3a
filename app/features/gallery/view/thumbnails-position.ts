import { afterFrame } from '../../../toolkit/frames.ts';
import { ScrollPosition } from '../../../toolkit/lists/scroll-position.ts';

/** From one thumbnail to the next, and from the beginning of the last one to the end of the row. */
const step = 68;
const end = 84;

/** The row of thumbnails below the large photo. */
export class ThumbnailsPosition extends ScrollPosition {
  constructor() {
    super('horizontal');
  }

  /** For the row's `ref`. */
  readonly bind = (row: HTMLElement | null) => (row ? this.attach(row) : undefined);

  /** Brings a thumbnail into view, once it is there. */
  reveal(index: number): void {
    afterFrame(() => {
      const { offset, viewport, maxOffset, element } = this;
      if (!element) return;
      const start = step * index;
      const wanted = start < offset ? start : Math.max(offset, start + end - viewport);
      const next = Math.max(0, Math.min(wanted, maxOffset));
      if (Math.abs(next - offset) >= 0.5) void this.animateTo(next, 180);
    });
  }
}
