/*
 * Flings two lists by turns in the same browser, the application's products and bare tiles, and
 * compares the medians of both. Each measurement opens its page, waits until the list is ready,
 * flings it and closes the context again. A run in which the products moved much less than the
 * tiles is refused.
 */
import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { phoneScreen, startBuiltApplication } from './_built-application.ts';
import { type Flight, flingList } from './_fling.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const rounds = 5;
const touchScreen: BrowserContextOptions = { ...phoneScreen, hasTouch: true, isMobile: true };

/** Opens a page with a list and flings that. */
async function measure(browser: Browser, address: string, toList: (page: Page) => Promise<void>) {
  // A context of its own keeps storage and cache of one measurement out of the next.
  const context = await browser.newContext(touchScreen);
  const page = await context.newPage();
  await page.goto(address);
  await toList(page);
  const flight = await flingList(browser, page);
  await context.close();
  return flight;
}

export async function toProducts(page: Page): Promise<void> {
  await page.getByRole('navigation').getByText('جستجو', { exact: true }).tap();
  // Counting starts at zero, so this waits for the fourth visible item.
  await page.getByRole('listitem').filter({ visible: true }).nth(3).waitFor();
  await page.waitForTimeout(1500); // until the tab stands still
}

export async function toBareTiles(page: Page): Promise<void> {
  await page.waitForSelector('.tile');
  await page.waitForTimeout(500);
}

/**
 * The application's own product list is flung by touch on a processor slowed four times, in turns with a
 * known list that holds tiles without any function.
 */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const { browser, address } = application;
  const bare = await application.serveBare('bare-list');
  const products: Flight[] = [];
  const tiles: Flight[] = [];
  for (let round = 0; round < rounds; round++) {
    products.push(await measure(browser, address, toProducts));
    tiles.push(await measure(browser, bare, toBareTiles));
  }
  if (process.env.BENCH_DETAILS) console.log({ products, tiles });
  // Mapping makes a new array, so sorting leaves the flights in their order. Five rounds give
  // index 2, the middle one.
  const median = (flights: readonly Flight[], of: keyof Flight) =>
    flights.map((flight) => flight[of]).sort((a, b) => a - b)[Math.floor(flights.length / 2)] ?? Number.NaN;
  // A list that hardly moves has little to draw and could look smooth. If the tiles travel 10000,
  // products that travel 6900 stop the run, while 7000 passes.
  if (median(products, 'way') < 0.7 * median(tiles, 'way')) throw new Error('The product list was held up');
  console.log(
    'The product list of the built application, flung by touch, against bare tiles in react-virtuoso:',
  );
  return [
    { name: 'list-late-frames', value: median(products, 'late') / median(tiles, 'late'), goal: 1 },
    { name: 'list-blank-frames', value: median(products, 'blank'), goal: 0 },
  ];
}

export default { name: 'list-frames', run } satisfies Benchmark;
