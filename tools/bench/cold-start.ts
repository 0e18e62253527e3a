import { readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { Browser } from 'playwright-core';
import { preactForReact } from '../preact.ts';
import { phoneScreen, startBuiltApplication } from './_built-application.ts';
import { startEmpty, startHome, touchFirstTile } from './_home-start.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const rounds = 9;

/**
 * The application as a shopper starts it, on a processor slowed four times, beside a page that holds nothing but
 * React: with what it kept from the last time, and on a phone that has never seen the shop.
 */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const { browser, address, folder } = application;
  const empty = await application.serveBare('empty-react');
  const renders = await countRenders(
    browser,
    await application.serveBare('hub-notice', { plugins: [preactForReact()] }),
  );
  await touchFirstTile(browser, address);

  const times: Record<'empty' | 'tile' | 'photo' | 'newPhone', number[]> = {
    empty: [],
    tile: [],
    photo: [],
    newPhone: [],
  };
  let scripts: readonly string[] = [];
  for (let round = 0; round < rounds; round++) {
    times.empty.push(await startEmpty(browser, empty));
    const start = await startHome(browser, address);
    scripts = start.scripts;
    times.tile.push(start.tile);
    times.photo.push(start.photo);
    const newPhone = await application.serveNewPhone();
    times.newPhone.push((await startHome(browser, newPhone.address)).tile);
  }
  await touchFirstTile(browser, address);
  if (process.env.BENCH_DETAILS) console.log(times, scripts);
  // Whatever else the machine does makes a start slower, and none quicker.
  const ratio = (name: keyof typeof times) => Math.min(...times[name]) / Math.min(...times.empty);
  const bytes = scripts.map((name) => gzipSync(readFileSync(join(folder, 'assets', basename(name)))).length);
  return [
    { name: 'start-tile', value: ratio('tile'), goal: 2 },
    { name: 'start-photo', value: ratio('photo'), goal: 3 },
    { name: 'first-start-tile', value: ratio('newPhone'), goal: 3 },
    { name: 'start-kilobytes', value: bytes.reduce((a, b) => a + b, 0) / 1000, goal: 110 },
    { name: 'idle-notice-renders', value: renders, goal: 0 },
  ];
}

/** Also leaves behind what the application keeps for its next start. */
async function countRenders(browser: Browser, address: string): Promise<number> {
  const context = await browser.newContext(phoneScreen);
  const page = await context.newPage();
  await page.goto(address);
  await page.waitForSelector('[data-product] :is(img, canvas)');
  await page.waitForTimeout(3000); // until everything that begins by itself has come to rest
  const { renders, drawn } = await page.evaluate(async () => {
    const counter = window as unknown as { rendersAfterNotice(): Promise<number>; drawn(): number };
    return { renders: await counter.rendersAfterNotice(), drawn: counter.drawn() };
  });
  if (drawn === 0) throw new Error('Nothing is counted in this build');
  await context.close();
  return renders;
}

export default { name: 'cold-start', run } satisfies Benchmark;
