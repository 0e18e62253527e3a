import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build, type InlineConfig, preview } from 'vite';
import { findChromium } from '../chromium.ts';
import type { Benchmark, Figure } from './benchmark.ts';

interface Frames {
  readonly all: number;
  readonly late: number;
  readonly blank: number;
}

const rounds = 6;
/** Down the list at growing speed, and back. */
const flings = [1, 1, 1, 1, 1, -1, -1, 1, 1];
const lateMs = 25;

/** Records every frame from now on: how long it took, and whether the view had outrun its tiles. */
function record(lateMs: number): void {
  const frames = { all: 0, late: 0, blank: 0, pace: 0 };
  let offset = 0;
  const isTile = (x: number, y: number) => document.elementFromPoint(x, y)?.closest('.tile');
  // Heard before the list hears of it: what stands here now is what the screen has shown until now.
  document.addEventListener(
    'scroll',
    (event) => {
      const now = (event.target as HTMLElement).scrollTop;
      frames.pace = Math.max(frames.pace, Math.abs(now - offset));
      offset = now;
      // Two points, since one may fall between two lines.
      const covered = [2, 400, 740].every((y) => isTile(90, y) ?? isTile(90, y + 30));
      if (!covered) frames.blank++;
    },
    { capture: true, passive: true },
  );
  let last = performance.now();
  const tick = (now: number) => {
    frames.all++;
    if (now - last > lateMs) frames.late++;
    last = now;
    requestAnimationFrame(tick);
  };
  requestAnimationFrame(tick);
  Object.assign(window, { frames });
}

/** A finger flings the list again and again; like a real one it lets go at full speed. */
async function fling(page: Page): Promise<Frames> {
  const session = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ms: number, y?: number) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      timestamp: began + ms / 1000,
      touchPoints: y === undefined ? [] : [{ x: 180, y }],
    });
  let began = 0;
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await page.evaluate(record, lateMs);
  for (const direction of flings) {
    began = Date.now() / 1000;
    const from = 400 + direction * 280;
    const sent = [touch('touchStart', 0, from)];
    for (let step = 1; step <= 9; step++) {
      await page.waitForTimeout(8);
      sent.push(touch('touchMove', step * 8, from - direction * step * 55));
    }
    sent.push(touch('touchEnd', 80));
    await Promise.all(sent);
    await page.waitForTimeout(400);
  }
  const frames = await page.evaluate(() => (window as unknown as { frames: Frames }).frames);
  await session.detach();
  return frames;
}

async function openList(browser: Browser, address: string): Promise<Page> {
  const page = await browser.newPage({
    viewport: { width: 360, height: 780 },
    hasTouch: true,
    isMobile: true,
    deviceScaleFactor: 2,
  });
  await page.goto(address);
  await page.waitForSelector('.tile');
  await page.waitForTimeout(500);
  return page;
}

/** 5,000 tiles with pictures are flung on a processor slowed four times, beside another list with the same tiles. */
async function run(): Promise<readonly Figure[]> {
  const outDir = mkdtempSync(join(tmpdir(), 'zelvora-bench-'));
  const root = join(import.meta.dirname, 'pages/list-frames');
  const options: InlineConfig = { root, configFile: false, logLevel: 'warn', plugins: [react()] };
  await build({ ...options, build: { outDir, emptyOutDir: true, target: 'chrome111' } });
  const server = await preview({ ...options, build: { outDir }, preview: { port: 0, host: '127.0.0.1' } });
  const browser = await chromium.launch({ executablePath: findChromium() });
  const sums = { ours: { all: 0, late: 0, blank: 0 }, theirs: { all: 0, late: 0, blank: 0 } };
  try {
    const address = server.resolvedUrls?.local[0] ?? '';
    for (let round = 0; round < rounds; round++) {
      for (const list of ['ours', 'theirs'] as const) {
        const page = await openList(browser, `${address}#${list}`);
        const frames = await fling(page);
        await page.close();
        if (process.env['BENCH_DETAILS']) console.log(list, frames);
        const sum = sums[list];
        sum.all += frames.all;
        sum.late += frames.late;
        sum.blank += frames.blank;
      }
    }
  } finally {
    await browser.close();
    await server.close();
    rmSync(outDir, { recursive: true, force: true });
  }
  const { ours, theirs } = sums;
  return [
    { name: 'list-late-frames', value: ours.late / ours.all / (theirs.late / theirs.all), goal: 0.7 },
    { name: 'list-blank-frames', value: ours.blank, goal: 0 },
  ];
}

export default { name: 'list-frames', run } satisfies Benchmark;
