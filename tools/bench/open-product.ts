import { resolve } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import type { Plugin } from 'vite';
import viteConfig from '../../vite.config.ts';
import { phoneScreen, startBuiltApplication } from './_built-application.ts';
import type { Benchmark, Figure } from './benchmark.ts';
import { toProducts } from './list-frames.ts';

const rounds = 9;
const root = resolve(import.meta.dirname, '../..');

/** The application with nothing on its product page. */
function emptyProductPage(): Plugin {
  const screen = resolve(root, 'app/screens/product/product-screen.tsx');
  return {
    name: 'empty-product-page',
    enforce: 'pre',
    load: (id) => (id === screen ? 'export function ProductScreen() { return null; }' : undefined),
  };
}

/**
 * Runs in the page: the milliseconds from a tap on a tile until the page above the list stands still and, where it
 * has any, its name, its price and the photo of the tile are painted.
 */
function timeOpening({ place, hasContent }: { place: number; hasContent: boolean }): Promise<number> {
  const pages = () => [...document.querySelectorAll<HTMLElement>('[data-kind=page]')];
  const before = pages().length;
  const tile = document.querySelectorAll<HTMLElement>('[data-product]')[place];
  if (!tile) throw new Error('No such tile');
  const isThere = (page: HTMLElement) => {
    const photo = [...page.querySelectorAll('img, canvas')].find((picture) => {
      const { width, height } = picture.getBoundingClientRect();
      return width > 150 && height > 100;
    });
    const hasPixels = photo instanceof HTMLImageElement ? photo.complete && photo.naturalWidth > 0 : photo;
    const hasPrice = /[۰-۹]/.test(page.querySelector('[data-key^=product-purchase]')?.textContent ?? '');
    return Boolean(page.querySelector('h1')?.textContent && hasPrice && hasPixels);
  };
  return new Promise((give) => {
    const began = performance.now();
    tile.click();
    const look = () => {
      const page = pages()[before];
      const stands =
        page !== undefined &&
        !page.hasAttribute('data-awaited') &&
        page.getAnimations().every(({ playState }) => playState !== 'running') &&
        (!hasContent || isThere(page));
      if (!stands) {
        requestAnimationFrame(look);
        return;
      }
      // Comes after this frame has been painted.
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => give(performance.now() - began);
      port2.postMessage(undefined);
    };
    requestAnimationFrame(look);
  });
}

async function open(browser: Browser, address: string): Promise<Page> {
  const context = await browser.newContext({ ...phoneScreen, hasTouch: true, isMobile: true });
  const page = await context.newPage();
  await page.goto(address);
  await toProducts(page);
  await page.waitForTimeout(3000); // until everything that begins by itself has come to rest
  return page;
}

/** Slowed for the opening alone. */
async function measure(page: Page, place: number, hasContent: boolean): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  const time = await page.evaluate(timeOpening, { place, hasContent });
  await session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  await page.waitForTimeout(1000);
  await page.evaluate(() => history.back());
  await page.waitForTimeout(1000);
  return time;
}

/** Product after product is opened from the list, on a processor slowed four times, in turns with an empty page. */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const { browser, address } = application;
  const plugins = [...(viteConfig.plugins ?? []), emptyProductPage()];
  const empty = await open(
    browser,
    await application.serveBare('empty-page', { ...viteConfig, root, plugins }),
  );
  const filled = await open(browser, address);
  const times: { empty: number[]; product: number[] } = { empty: [], product: [] };
  for (let round = 0; round < rounds; round++) {
    times.empty.push(await measure(empty, round % 4, false));
    times.product.push(await measure(filled, round % 4, true));
  }
  if (process.env.BENCH_DETAILS) console.log(times);
  return [{ name: 'open-product', value: median(times.product) / median(times.empty), goal: 1.5 }];
}

function median(values: readonly number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

export default { name: 'open-product', run } satisfies Benchmark;
