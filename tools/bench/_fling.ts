import type { Browser, CDPSession, Page } from 'playwright-core';
import { lateFrames } from './_late-frames.ts';

/** How a flung list looked on the screen. */
export interface Flight {
  /** Frames of the screen for which the list was still at work on an earlier one. */
  readonly late: number;
  /** Moments at which part of the view had no tile. */
  readonly blank: number;
  /** Points that the list went. */
  readonly way: number;
}

/** A thumb tells its place so often, and goes so far in between. */
const stepMs = 8;
const stepLength = 50;
const steps = 9;
/** Until the list stands still. */
const flightMs = 1900;

/** Down (1) and up (-1). */
const warmUp = [1, 1, 1];
const watched = [1, 1, -1];
const timed = [1, 1, 1, -1, 1];

/** Flings the list under the middle of the page, on a processor slowed four times. */
export async function flingList(browser: Browser, page: Page): Promise<Flight> {
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  // At its very top the list shows what stands above the products, and what comes is not loaded yet.
  for (const direction of warmUp) await fling(page, session, direction);
  await page.evaluate(watchTiles);
  for (const direction of watched) await fling(page, session, direction);
  const { blank, way } = await page.evaluate(() => (window as unknown as Watching).endWatch());

  await browser.startTracing(page, { categories: ['toplevel', 'benchmark'] });
  for (const direction of timed) await fling(page, session, direction);
  const late = lateFrames(await browser.stopTracing());
  await session.detach();
  return { late, blank, way };
}

async function fling(page: Page, session: CDPSession, direction: number): Promise<void> {
  const from = direction > 0 ? 640 : 240;
  const began = Date.now();
  // Each event bears the time at which a thumb would have made it, however late a busy machine delivers it.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', step: number) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: type === 'touchEnd' ? [] : [{ x: 180, y: from - direction * step * stepLength }],
      timestamp: (began + step * stepMs) / 1000,
    });
  const events = [touch('touchStart', 0)];
  for (let step = 1; step < steps; step++) events.push(touch('touchMove', step));
  events.push(touch('touchEnd', steps));
  await Promise.all(events);
  await page.waitForTimeout(flightMs);
}

interface Watching {
  endWatch(): { readonly blank: number; readonly way: number };
}

/** Runs in the page: looks at every movement whether the list has outrun its tiles. */
function watchTiles(): void {
  const heights = [0.25, 0.5, 0.8].map((part) => part * window.innerHeight);
  const isTile = (y: number) => document.elementFromPoint(90, y)?.closest('[role="listitem"], .tile') != null;
  const places = new Map<Element, number>();
  let blank = 0;
  let way = 0;
  // Heard before the list hears of it: what stands here now is what the screen has shown until now.
  const look = ({ target }: Event) => {
    if (!(target instanceof Element)) return;
    way += Math.abs(target.scrollTop - (places.get(target) ?? target.scrollTop));
    places.set(target, target.scrollTop);
    // Two points each, since one may fall between two lines.
    if (!heights.every((y) => isTile(y) || isTile(y + 30))) blank++;
  };
  document.addEventListener('scroll', look, { capture: true, passive: true });
  (window as unknown as Watching).endWatch = () => {
    document.removeEventListener('scroll', look, { capture: true });
    return { blank, way };
  };
}
