import { readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { Browser, Page } from 'playwright-core';
import { phoneScreen, startBuiltApplication } from './_built-application.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const rounds = 15;
const tile = '[data-product]';

interface FirstTile {
  /** Milliseconds since the page was asked for. */
  readonly at: number;
  readonly scripts: readonly string[];
}

/** Tells when the first tile was painted, with its texts: those that still wait for their font do not count. */
function watch(tile: string): void {
  new PerformanceObserver((list) => {
    const paint = list.getEntriesByName('first-contentful-paint')[0];
    if (!paint) return;
    if (!document.querySelector(tile)) throw new Error('Something else was painted first');
    const scripts = performance
      .getEntriesByType('resource')
      .filter(({ name, startTime }) => name.endsWith('.js') && startTime < paint.startTime);
    console.debug(JSON.stringify({ at: paint.startTime, scripts: scripts.map(({ name }) => name) }));
  }).observe({ type: 'paint', buffered: true });
}

async function start(browser: Browser, address: string): Promise<FirstTile> {
  const page = await openPage(browser);
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await page.addInitScript(watch, `${tile}, [data-first-look]`);
  // Asking the page itself would cost it more than drawing the tile.
  const told = page.waitForEvent('console', (message) => message.text().startsWith('{"at"'));
  await page.goto(address, { waitUntil: 'commit' });
  const first = JSON.parse((await told).text()) as FirstTile;
  await page.context().close();
  return first;
}

async function openPage(browser: Browser): Promise<Page> {
  const context = await browser.newContext(phoneScreen);
  return context.newPage();
}

/**
 * The application starts with what it kept, on a processor slowed four times, beside a page that holds
 * nothing but React; then its hub gives notice of nothing.
 */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const { browser, address } = application;
  const empty = await application.serveBare('empty-react');
  const notices = await application.serveBare('hub-notice', {
    resolve: { alias: { 'react-dom/client': 'react-dom/profiling' } },
  });
  const renders = await countRenders(browser, notices);

  const times: { application: number[]; empty: number[] } = { application: [], empty: [] };
  let scripts: readonly string[] = [];
  for (let round = 0; round < rounds; round++) {
    const first = await start(browser, address);
    scripts = first.scripts;
    times.application.push(first.at);
    times.empty.push((await start(browser, empty)).at);
  }
  if (process.env.BENCH_DETAILS) console.log(times, scripts);
  const bytes = scripts.map(
    (name) => gzipSync(readFileSync(join(application.folder, 'assets', basename(name)))).length,
  );
  return [
    { name: 'cold-start', value: median(times.application) / median(times.empty), goal: 1 },
    { name: 'cold-start-kilobytes', value: bytes.reduce((a, b) => a + b, 0) / 1000, goal: 90 },
    { name: 'idle-notice-renders', value: renders, goal: 0 },
  ];
}

/** Also leaves behind what the application keeps for its next start. */
async function countRenders(browser: Browser, address: string): Promise<number> {
  const page = await openPage(browser);
  await page.goto(address);
  await page.waitForSelector(`${tile} :is(img, canvas)`);
  await page.waitForTimeout(3000); // until everything that begins by itself has come to rest
  const { renders, drawn } = await page.evaluate(async () => {
    const counter = window as unknown as { rendersAfterNotice(): Promise<number>; drawn(): number };
    return { renders: await counter.rendersAfterNotice(), drawn: counter.drawn() };
  });
  if (drawn === 0) throw new Error('React counts nothing in this build');
  await page.context().close();
  return renders;
}

function median(values: readonly number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

export default { name: 'cold-start', run } satisfies Benchmark;
