import type { Page } from 'playwright-core';
import { phoneScreen, startBuiltApplication } from './_built-application.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const rounds = 20;
/** How long a finger stays on the glass. */
const fingerMs = 90;
const buy = '[data-product] button[aria-label="افزودن"]:visible';

declare global {
  interface Window {
    readonly tapped: TappedPage;
  }
}

interface TappedPage {
  readonly taps: number[];
  /** What is tapped now never hears of it. */
  deaf: boolean;
}

/** Keeps how long the browser took from each tap until it had drawn the next frame. */
function watchTaps(): void {
  const page: TappedPage = { taps: [], deaf: false };
  new PerformanceObserver((list) => {
    for (const { name, duration } of list.getEntries()) if (name === 'click') page.taps.push(duration);
  }).observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit);
  window.addEventListener('click', (event) => page.deaf && event.stopImmediatePropagation(), true);
  Object.assign(window, { tapped: page });
}

/** Slowed for the tap alone: what comes after it need not take four times as long. */
async function timeTap(page: Page, deaf: boolean): Promise<number> {
  const element = page.locator(buy).first();
  await element.scrollIntoViewIfNeeded();
  await page.evaluate((deaf) => {
    window.tapped.deaf = deaf;
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  }, deaf);
  await page.waitForTimeout(600);
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  const box = await element.boundingBox();
  if (!box) throw new Error('Nothing to buy on the screen');
  const finger = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [finger] });
  await page.waitForTimeout(fingerMs);
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await page.waitForTimeout(400);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  const [tap = 16] = await page.evaluate(() => window.tapped.taps.splice(0)); // faster ones are not told
  return tap;
}

/**
 * A shopper puts product after product in the cart, on a processor slowed four times. Every second tap is on a
 * button that looks pressed and does nothing.
 */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const { browser, address } = application;
  const context = await browser.newContext({ ...phoneScreen, hasTouch: true, isMobile: true });
  const page = await context.newPage();
  await page.addInitScript(watchTaps);
  await page.goto(address);
  // A tap by the test library would leave listeners behind that cost every later tap time.
  await page.locator('nav').getByRole('button', { name: 'جستجو' }).dispatchEvent('click');
  await page.waitForSelector(buy);
  await page.waitForTimeout(3000); // until everything that begins by itself has come to rest
  const times: { buying: number[]; nothing: number[] } = { buying: [], nothing: [] };
  for (let round = 0; round < rounds; round++) {
    times.nothing.push(await timeTap(page, true));
    times.buying.push(await timeTap(page, false));
  }
  if (process.env.BENCH_DETAILS) console.log(times);
  const value = middleMean(times.buying) / middleMean(times.nothing);
  return [{ name: 'add-to-cart', value, goal: 1.1 }];
}

/** The browser tells time in steps of 8 ms: the mean of the middle half lies between them. */
function middleMean(values: readonly number[]): number {
  const quarter = Math.floor(values.length / 4);
  const middle = [...values].sort((a, b) => a - b).slice(quarter, -quarter);
  return middle.reduce((sum, value) => sum + value, 0) / middle.length;
}

export default { name: 'add-to-cart', run } satisfies Benchmark;
