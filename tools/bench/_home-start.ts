import type { Browser, BrowserContextOptions, Page } from 'playwright-core';

/**
 * As wide as a phone, and so high that the first line of products stands on it: below the shelves a tile would
 * count before anybody could see it.
 */
const tallScreen: BrowserContextOptions = {
  viewport: { width: 360, height: 1480 },
  deviceScaleFactor: 2,
  hasTouch: true,
  isMobile: true,
};

const tile = '[data-product]';

/** Milliseconds since the page was asked for. */
export interface HomeStart {
  /** The first product tile was painted, on the screen and with its texts. */
  readonly tile: number;
  /** So was the first photo. */
  readonly photo: number;
  /** The scripts that were asked for until the first tile was there. */
  readonly scripts: readonly string[];
}

/** Runs in the page. It tells in the console, once, when tile and photo were painted. */
function watch(tile: string): void {
  const start: { tile?: number; photo?: number; paint?: number; scripts?: readonly string[] } = {};
  const tell = () => {
    if (!start.tile || !start.photo || !start.paint) return;
    // Texts that still wait for their font are not painted yet.
    console.debug(JSON.stringify({ ...start, tile: Math.max(start.tile, start.paint) }));
  };
  /** Calls back with the time after the frame that shows the element. */
  const shown = (element: Element, then: (at: number, scripts: readonly string[]) => void) => {
    const observer = new ResizeObserver(() => {
      const { top, bottom, left, right, width, height } = element.getBoundingClientRect();
      const isOnScreen = top < innerHeight && bottom > 0 && left < innerWidth && right > 0;
      if (!isOnScreen || width === 0 || height === 0) return;
      observer.disconnect();
      // What this frame sets off counts no more.
      const resources = performance.getEntriesByType('resource').map(({ name }) => name);
      const scripts = resources.filter((name) => name.endsWith('.js'));
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => {
        then(performance.now(), scripts);
        tell();
      };
      port2.postMessage(undefined);
    });
    observer.observe(element);
  };

  new PerformanceObserver((list) => {
    start.paint ??= list.getEntriesByName('first-contentful-paint')[0]?.startTime;
    tell();
  }).observe({ type: 'paint', buffered: true });

  const tiles = new MutationObserver(() => {
    const first = document.querySelector(tile);
    if (!first) return;
    tiles.disconnect();
    shown(first, (at, scripts) => {
      start.tile = at;
      start.scripts = scripts;
    });
  });
  tiles.observe(document, { childList: true, subtree: true });

  // Only what has its pixels is a photo: a canvas that is drawn on, or an image that is loaded, which most are before
  // they come into the page.
  const taken = new WeakSet<Element>();
  const take = (picture: Element) => {
    if (taken.has(picture)) return;
    taken.add(picture);
    shown(picture, (at) => {
      start.photo ??= at;
    });
  };
  const { drawImage } = CanvasRenderingContext2D.prototype;
  CanvasRenderingContext2D.prototype.drawImage = function (...drawing: unknown[]) {
    (drawImage as (...drawing: unknown[]) => void).apply(this, drawing);
    take(this.canvas);
  };
  const takeLoaded = () => {
    if (start.photo) images.disconnect();
    for (const image of document.images) {
      if (/^(?:blob:|data:image\/webp)/.test(image.src) && image.complete && image.naturalWidth > 0)
        take(image);
    }
  };
  const images = new MutationObserver(takeLoaded);
  images.observe(document, { childList: true, subtree: true });
  document.addEventListener('load', takeLoaded, true);
}

/** Starts the application in a new window, on a processor slowed so many times. */
export async function startHome(browser: Browser, address: string, slowdown = 4): Promise<HomeStart> {
  const page = await openSlowed(browser, slowdown);
  await page.addInitScript(watch, tile);
  // Asking the page itself would cost it more than drawing the tile.
  const told = page.waitForEvent('console', {
    predicate: (message) => message.text().startsWith('{"'),
    timeout: 60_000,
  });
  await page.goto(address, { waitUntil: 'commit' });
  const start = JSON.parse((await told).text()) as HomeStart;
  await page.context().close();
  return start;
}

/** Touches the first tile as soon as it is there; fails unless that opens its product. */
export async function touchFirstTile(browser: Browser, address: string): Promise<void> {
  const page = await openSlowed(browser, 4);
  await page.goto(address, { waitUntil: 'commit' });
  const box = await (await page.waitForSelector(tile)).boundingBox();
  if (!box) throw new Error('The first tile is not on the screen');
  await page.touchscreen.tap(box.x + box.width / 2, box.y + 40);
  await page.locator('[data-kind=page]').nth(1).waitFor({ timeout: 20_000 });
  await page.context().close();
}

/** When a page that holds nothing but React has painted its one word. */
export async function startEmpty(browser: Browser, address: string): Promise<number> {
  const page = await openSlowed(browser, 4);
  await page.addInitScript(() => {
    new PerformanceObserver((list) => {
      const paint = list.getEntriesByName('first-contentful-paint')[0];
      if (paint) console.debug(`painted ${paint.startTime}`);
    }).observe({ type: 'paint', buffered: true });
  });
  const told = page.waitForEvent('console', (message) => message.text().startsWith('painted'));
  await page.goto(address, { waitUntil: 'commit' });
  const at = Number((await told).text().split(' ')[1]);
  await page.context().close();
  return at;
}

async function openSlowed(browser: Browser, slowdown: number): Promise<Page> {
  const context = await browser.newContext(tallScreen);
  const page = await context.newPage();
  const session = await context.newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
  return page;
}
