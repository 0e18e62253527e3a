import type { BrowserContext, Page } from 'playwright-core';

/** In the browser's measure: the part of the screen that has moved, times the part of it that it has moved by. */
const smallest = 0.05;

/** Tells what stands elsewhere from one frame to the next, in each window of a phone, and what was pressed before. */
export async function watchJumps(context: BrowserContext, tell: (jump: string) => void): Promise<void> {
  await context.exposeFunction('tellJump', tell);
  await context.addInitScript((smallest) => {
    const nameOf = (node: Node | null) => {
      const element = node instanceof Element ? node : node?.parentElement;
      const name = element?.getAttribute('aria-label') || element?.textContent || element?.className;
      return `«${String(name).trim().replace(/\s+/g, ' ').slice(0, 30)}»`;
    };
    let pressed = 'the start';
    addEventListener('pointerdown', ({ target }) => (pressed = nameOf(target as Node)), true);

    const take = (entries: PerformanceEntryList) => {
      for (const { value, sources } of entries as unknown as readonly LayoutShift[]) {
        if (value < smallest) continue;
        const moves = sources.map(({ node, previousRect: from, currentRect: to }) => {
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
  await page.evaluate(() => tellJumpsNow());
}

interface LayoutShift {
  readonly value: number;
  readonly sources: readonly { node: Node | null; previousRect: DOMRect; currentRect: DOMRect }[];
}

declare global {
  var tellJump: (jump: string) => Promise<void>;
  var tellJumpsNow: () => void;
}
