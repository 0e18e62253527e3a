import type { Browser, Page } from 'playwright-core';
import { phoneScreen, startBuiltApplication } from './_built-application.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const rounds = 20;
const field = 'input[type=search]:not([readonly])';

/** Keeps how long the browser took from each letter until it had drawn the next frame. */
function watchLetters(): void {
  const letters: number[] = [];
  new PerformanceObserver((list) => {
    for (const { name, duration } of list.getEntries()) if (name === 'keydown') letters.push(duration);
  }).observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit);
  Object.assign(window, { letters });
}

async function openPage(browser: Browser, address: string): Promise<Page> {
  const context = await browser.newContext(phoneScreen);
  const page = await context.newPage();
  await page.addInitScript(watchLetters);
  await page.goto(address);
  return page;
}

/** Slowed for the letter alone: what the list does after it need not take four times as long. */
async function timeLetter(page: Page): Promise<number> {
  await page.locator(field).fill('');
  await page.waitForTimeout(1200);
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await page.locator(field).press('e');
  await page.waitForTimeout(300);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  await session.detach();
  const letters = await page.evaluate(() => (window as unknown as { letters: number[] }).letters.splice(0));
  return letters[0] ?? 16; // faster ones are not told
}

/** The first letter of a search, while all products are on the screen, beside a letter in an empty page. */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const { browser, address } = application;
  const shopping = await openPage(browser, address);
  await shopping.locator('nav').getByRole('button', { name: 'جستجو' }).click();
  await shopping.waitForSelector('[data-product]:visible');
  await shopping.waitForTimeout(3000); // until everything that begins by itself has come to rest
  const empty = await openPage(browser, 'data:text/html,<input type=search>');
  const times: { searching: number[]; nothing: number[] } = { searching: [], nothing: [] };
  for (let round = 0; round < rounds; round++) {
    times.searching.push(await timeLetter(shopping));
    times.nothing.push(await timeLetter(empty));
  }
  if (process.env.BENCH_DETAILS) console.log(times);
  return [{ name: 'search-letter', value: median(times.searching) / median(times.nothing), goal: 2 }];
}

function median(values: readonly number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

export default { name: 'search-letter', run } satisfies Benchmark;
