import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { type Browser, chromium } from 'playwright-core';
import { build, type InlineConfig, preview } from 'vite';
import { findChromium } from '../chromium.ts';
import type { Benchmark, Figure } from './benchmark.ts';

interface Frames {
  readonly all: number;
  readonly late: number;
  readonly blank: number;
}

const rounds = 4;
const warmUp = [1];
const flings = [1, 1, -1];
const lateMs = 25;

/**
 * Flings the list down (1) and up (-1), as fast as a thumb does, and counts the frames in which it had outrun
 * its tiles. Runs in the page.
 */
async function fling(directions: readonly number[]): Promise<number> {
  const list = [...document.querySelectorAll('div')].find(
    (element) => element.scrollHeight > 10_000 && /auto|scroll/.test(getComputedStyle(element).overflowY),
  );
  if (!list) throw new Error('No list');
  let blank = 0;
  const isTile = (y: number) => document.elementFromPoint(90, y)?.closest('.tile');
  // Heard before the list hears of it: what stands here now is what the screen has shown until now.
  const look = () => {
    // Two points each, since one may fall between two lines.
    if (![2, 400, 740].every((y) => isTile(y) ?? isTile(y + 30))) blank++;
  };
  document.addEventListener('scroll', look, { capture: true, passive: true });
  for (const direction of directions) {
    let last = performance.now();
    for (let pace = 9; pace > 0.2; pace *= 0.97) {
      const now = await new Promise(requestAnimationFrame);
      performance.mark('frame');
      // A late frame finds the list farther on; how busy the machine is otherwise must not count.
      list.scrollTop += direction * pace * Math.min(now - last, 50);
      last = now;
    }
  }
  document.removeEventListener('scroll', look, { capture: true });
  return blank;
}

interface TraceEvent {
  readonly name: string;
  readonly ph: string;
  readonly pid: number;
  readonly tid: number;
  readonly ts: number;
  readonly dur?: number;
  /** What the thread itself worked, without waiting for a processor. */
  readonly tdur?: number;
}

/** The work of the page's main thread from each mark to the next one, in milliseconds. */
function workOfFrames(trace: Buffer): number[] {
  const { traceEvents } = JSON.parse(trace.toString()) as { traceEvents: readonly TraceEvent[] };
  const marks = traceEvents.filter(({ name }) => name === 'frame').sort((a, b) => a.ts - b.ts);
  const tasks = traceEvents
    .filter(({ ph, pid, tid }) => ph === 'X' && pid === marks[0]?.pid && tid === marks[0].tid)
    .sort((a, b) => a.ts - b.ts || (b.dur ?? 0) - (a.dur ?? 0));
  const work = marks.map(() => 0);
  let frame = 0;
  let ended = 0;
  for (const { ts, dur = 0, tdur = 0 } of tasks) {
    if (ts < ended) continue; // part of the task before
    ended = ts + dur;
    while ((marks[frame + 1]?.ts ?? Number.POSITIVE_INFINITY) <= ended) frame++;
    work[frame] = (work[frame] ?? 0) + tdur / 1000;
  }
  return work.slice(1, -1);
}

async function measure(browser: Browser, address: string): Promise<Frames> {
  const viewport = { width: 360, height: 780 };
  const page = await browser.newPage({ viewport, hasTouch: true, isMobile: true, deviceScaleFactor: 2 });
  await page.goto(address);
  await page.waitForSelector('.tile');
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await page.evaluate(fling, warmUp);
  await browser.startTracing(page, { categories: ['toplevel', 'blink.user_timing'] });
  const blank = await page.evaluate(fling, flings);
  const work = workOfFrames(await browser.stopTracing());
  await page.close();
  return { all: work.length, late: work.filter((ms) => ms > lateMs).length, blank };
}

/** 5,000 tiles with pictures are flung on a processor slowed four times, beside another list with the same tiles. */
async function run(): Promise<readonly Figure[]> {
  const outDir = mkdtempSync(join(tmpdir(), 'zelvora-bench-'));
  const root = join(import.meta.dirname, 'pages/list-frames');
  const options: InlineConfig = { root, configFile: false, logLevel: 'warn', plugins: [react()] };
  await build({ ...options, build: { outDir, emptyOutDir: true, target: 'chrome111' } });
  const server = await preview({ ...options, build: { outDir }, preview: { port: 0, host: '127.0.0.1' } });
  const browser = await chromium.launch({ executablePath: findChromium() });
  const lists = { ours: [] as Frames[], theirs: [] as Frames[] };
  try {
    const address = server.resolvedUrls?.local[0] ?? '';
    for (let round = 0; round < rounds; round++) {
      lists.ours.push(await measure(browser, `${address}#ours`));
      lists.theirs.push(await measure(browser, `${address}#theirs`));
    }
  } finally {
    await browser.close();
    await server.close();
    rmSync(outDir, { recursive: true, force: true });
  }
  if (process.env.BENCH_DETAILS) console.log(lists);
  const sum = (list: readonly Frames[], name: keyof Frames) =>
    list.reduce((total, frames) => total + frames[name], 0);
  const lateShare = (list: readonly Frames[]) => sum(list, 'late') / sum(list, 'all');
  return [
    { name: 'list-late-frames', value: lateShare(lists.ours) / lateShare(lists.theirs), goal: 0.7 },
    { name: 'list-blank-frames', value: sum(lists.ours, 'blank'), goal: 0 },
  ];
}

export default { name: 'list-frames', run } satisfies Benchmark;
