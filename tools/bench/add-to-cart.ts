import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build, type InlineConfig } from 'vite';
import { Host } from '../../host/host.ts';
import { HostServer } from '../../host/host-server.ts';
import { builtPage } from '../../host/page-files.ts';
import { shopNames } from '../../host/shop-names.ts';
import { startSampleShop } from '../../sample-shop/server.ts';
import { findChromium } from '../chromium.ts';
import { iconSprite } from '../icon-sprite.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const rounds = 20;
/** How long a finger stays on the glass. */
const fingerMs = 90;
const buy = '[data-product] button[aria-label="افزودن"]:visible';

/** Keeps how long the browser took from each tap until it had drawn the next frame. */
function watchTaps(): void {
  const taps: number[] = [];
  new PerformanceObserver((list) => {
    for (const { name, duration } of list.getEntries()) if (name === 'click') taps.push(duration);
  }).observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit);
  Object.assign(window, { taps });
}

async function openPage(browser: Browser, address: string): Promise<Page> {
  const context = await browser.newContext({
    viewport: { width: 360, height: 780 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
  });
  const page = await context.newPage();
  await page.addInitScript(watchTaps);
  await page.goto(address);
  return page;
}

/** Slowed for the tap alone: what comes after it need not take four times as long. */
async function timeTap(page: Page, target: string): Promise<number> {
  const element = page.locator(target).first();
  await element.scrollIntoViewIfNeeded();
  await page.waitForTimeout(600);
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  const box = await element.boundingBox();
  if (!box) throw new Error(`${target} is not on the screen`);
  const finger = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [finger] });
  await page.waitForTimeout(fingerMs);
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await page.waitForTimeout(400);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  const taps = await page.evaluate(() => (window as unknown as { taps: number[] }).taps.splice(0));
  return taps[0] ?? 16; // faster ones are not told
}

/** A shopper puts product after product in the cart, on a processor slowed four times, beside a button that does nothing. */
async function run(): Promise<readonly Figure[]> {
  const scratch = mkdtempSync(join(tmpdir(), 'zelvora-bench-'));
  await using ends = new AsyncDisposableStack();
  ends.defer(() => rmSync(scratch, { recursive: true, force: true }));
  const shop = await startSampleShop({ folder: join(scratch, 'shop') });
  ends.defer(() => shop.close());
  const host = new Host({ folder: join(scratch, 'data'), names: shopNames(shop.port) });
  ends.defer(() => host.close());
  await host.stores.preferencesService().set({ key: 'welcomed', value: true });
  const serve = async (name: string, config: InlineConfig): Promise<string> => {
    const outDir = join(scratch, name);
    await build({ logLevel: 'error', ...config, build: { outDir, target: 'chrome111' } });
    const files = builtPage(() => server, outDir);
    const server: HostServer = new HostServer(host, files.handler, async () => '');
    ends.defer(() => server.close());
    return `http://127.0.0.1:${await server.listen(0)}/`;
  };
  const application = await serve('application', { root: join(import.meta.dirname, '../..') });
  const button = await serve('button', {
    root: join(import.meta.dirname, 'pages/idle-button'),
    configFile: false,
    plugins: [react(), iconSprite()],
  });
  const browser = await chromium.launch({ executablePath: findChromium() });
  ends.defer(() => browser.close());

  const shopping = await openPage(browser, application);
  await shopping.locator('nav').getByRole('button', { name: 'جستجو' }).tap();
  await shopping.waitForSelector(buy);
  await shopping.waitForTimeout(3000); // until everything that begins by itself has come to rest
  const idle = await openPage(browser, button);
  const times: { buying: number[]; nothing: number[] } = { buying: [], nothing: [] };
  for (let round = 0; round < rounds; round++) {
    times.buying.push(await timeTap(shopping, buy));
    times.nothing.push(await timeTap(idle, 'button'));
  }
  if (process.env['BENCH_DETAILS']) console.log(times);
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
