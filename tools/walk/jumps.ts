import type { BrowserContext, Page } from 'playwright-core';

/** In the browser's measure: the part of the screen that has moved, times the part of it that it has moved by. */
const smallest = 0.05;

/** Tells what stands elsewhere from one frame to the next, in each window of a phone, and what was pressed before. */
export async function watchJumps(context: BrowserContext, tell: (jump: string) => void): Promise<void> {
  await context.exposeFunction('tellJump', tell);
  await context.addInitScript((smallest) => {
    const nameOf = (node: Node | null) => {
      const element = node instanceof Element ? node : node?.parentElement;
      const [label, css] = ['aria-label', 'class'].map((name) => element?.getAttribute(name));
      return `«${(label || element?.textContent || css || '').trim().replace(/\s+/g, ' ').slice(0, 30)}»`;
    };
    let pressed = 'the start';
    addEventListener('pointerdown', ({ target }) => (pressed = nameOf(target as Node)), true);

    // What changes out of sight moves for nobody, yet the browser counts it in the first frame that shows it again.
    const hidden = new WeakSet<Element>();
    const newUntil = new WeakMap<Element, number>();
    new MutationObserver((changes) => {
      for (const { target } of changes) {
        const element = target as Element;
        if (getComputedStyle(element).getPropertyValue('content-visibility') === 'hidden') {
          hidden.add(element);
        } else if (hidden.delete(element)) {
          newUntil.set(element, Number.POSITIVE_INFINITY);
          requestAnimationFrame(() => requestAnimationFrame(() => newUntil.set(element, performance.now())));
        }
      }
    }).observe(document, { subtree: true, attributeFilter: ['class'] });
    const isNew = (node: Node | null, time: number) => {
      let element = node instanceof Element ? node : node?.parentElement;
      while (element && !(time < (newUntil.get(element) ?? 0))) element = element.parentElement;
      return Boolean(element);
    };

    const partOfScreen = ({ width, height }: DOMRect) => (width * height) / (innerWidth * innerHeight);
    const take = (entries: PerformanceEntryList) => {
      for (const { value, startTime, sources } of entries as unknown as readonly LayoutShift[]) {
        // What was out of sight has only come: nobody was about to touch it.
        const moved = sources.filter(
          ({ node, previousRect }) => previousRect.width > 0 && !isNew(node, startTime),
        );
        // It has its part in the value, so that what stands beside it seems to move far.
        const most = moved.reduce(
          (sum, { previousRect: from, currentRect: to }) => sum + partOfScreen(from) + partOfScreen(to),
          0,
        );
        if (Math.min(value, most) < smallest) continue;
        const moves = moved.map(({ node, previousRect: from, currentRect: to }) => {
          const [across, down] = [Math.round(to.x - from.x), Math.round(to.y - from.y)];
          return `${nameOf(node)} by ${across ? `${across} across and ` : ''}${down}`;
        });
        void tellJump(`jump of ${value.toFixed(2)} after ${pressed}: ${moves.join(', ')}`);
      }
    };
    const observer = new PerformanceObserver((entries) => take(entries.getEntries()));
    observer.observe({ type: 'layout-shift', buffered: true });
    globalThis.tellJumpsNow = () => take(observer.takeRecords());
  }, smallest);
}

/** Whatever has jumped so far has been told after this. */
export async function settleJumps(page: Page): Promise<void> {
  await page.evaluate(() => globalThis.tellJumpsNow?.());
}

interface LayoutShift extends PerformanceEntry {
  readonly value: number;
  readonly sources: readonly { node: Node | null; previousRect: DOMRect; currentRect: DOMRect }[];
}

declare global {
  var tellJump: (jump: string) => Promise<void>;
  var tellJumpsNow: (() => void) | undefined;
}
