/*
 * Counts the late frames while a large photo is enlarged and dragged in the gallery, and sets them
 * against those of a bare canvas under the same touches. Each measurement opens its own browser
 * context, is led to its picture by the function it is given, and then sends touches through a
 * DevTools session. The two take turns for five rounds, and their medians are divided.
 */
import type { Browser, Page } from 'playwright-core';
import { specialCases } from '../../sample-shop/catalog/special-cases.ts';
import { phoneScreen, startBuiltApplication } from './_built-application.ts';
import { lateFrames } from './_late-frames.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const rounds = 5;
/** Between two places that a hand tells. */
const stepMs = 6;
const steps = 40;

type Place = readonly [x: number, y: number];

async function measure(browser: Browser, address: string, toPhoto: (page: Page) => Promise<void>) {
  const context = await browser.newContext({ ...phoneScreen, hasTouch: true, isMobile: true });
  const page = await context.newPage();
  await page.goto(address);
  await toPhoto(page);
  const session = await context.newCDPSession(page);
  // Set after the way to the photo, so that only the gestures are slowed; it lasts until the
  // context closes.
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  // A finger is known by its place in the list, so the order must stay the same throughout a
  // gesture. The protocol wants an empty list at touchEnd.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', places: readonly Place[]) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: places.map(([x, y], id) => ({ x, y, id })),
    });
  // The part runs from 0 at the first touch to 1 after 40 steps.
  const move = async (at: (part: number) => readonly Place[]) => {
    await touch('touchStart', at(0));
    for (let step = 1; step <= steps; step++) {
      await touch('touchMove', at(step / steps));
      await page.waitForTimeout(stepMs);
    }
    await touch('touchEnd', []);
  };
  /** Enlarges the photo with two fingers, moves it about with one, and makes it small again. */
  const look = async () => {
    // The fingers go from 40 pixels apart to about 179, an enlargement of some 4.5 times.
    await move((part) => [
      [160 - 60 * part, 390 - 40 * part],
      [200 + 60 * part, 390 + 40 * part],
    ]);
    // Both sines begin at 0, so the finger starts at 180, 390 and keeps within 120 pixels of it
    // each way.
    await move((part) => [[180 + 120 * Math.sin(6 * part), 390 + 120 * Math.sin(12 * part)]]);
    // From 240 pixels apart to 40, a sixth, which more than undoes the enlargement.
    await move((part) => [
      [60 + 100 * part, 390],
      [300 - 100 * part, 390],
    ]);
  };
  // Done once before tracing, so that the costs of a first touch stay out of the count.
  await look();
  await browser.startTracing(page, { categories: ['toplevel', 'benchmark'] });
  for (let time = 0; time < 3; time++) await look();
  const late = lateFrames(await browser.stopTracing());
  await context.close();
  return late;
}

async function toLargePhoto(page: Page): Promise<void> {
  await page.getByRole('navigation').getByText('جستجو', { exact: true }).tap();
  const field = page.locator('input[type=search]:not([readonly])').filter({ visible: true });
  await field.fill(specialCases.largePhoto.part);
  const tile = page.getByRole('listitem').filter({ hasText: specialCases.largePhoto.part, visible: true });
  await tile.first().tap({ position: { x: 60, y: 60 } });
  await page.getByRole('button', { name: /^تصویر 1 از/ }).tap();
  // The button that closes the photos shows that the gallery has opened.
  await page.getByRole('button', { name: 'بستن تصاویر' }).waitFor();
  await page.waitForTimeout(2500); // until the photo has come
}

/**
 * A photo of 12 megapixels in the application's gallery, enlarged and moved by hand on a processor slowed four times,
 * in turns with a canvas of that size that is moved by a transform.
 */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const { browser, address } = application;
  const bare = await application.serveBare('bare-photo');
  const photo: number[] = [];
  const canvas: number[] = [];
  for (let round = 0; round < rounds; round++) {
    photo.push(await measure(browser, address, toLargePhoto));
    canvas.push(await measure(browser, bare, (page) => page.waitForTimeout(1000)));
  }
  if (process.env.BENCH_DETAILS) console.log({ photo, canvas });
  const median = (late: readonly number[]) =>
    late.toSorted((a, b) => a - b)[Math.floor(late.length / 2)] ?? 0;
  console.log('A photo of 12 megapixels in the gallery, under two fingers, against a bare canvas:');
  // The divisor is at least 1, so a canvas without late frames does not divide by zero: 3 against
  // 0 gives 3, and 2 against 4 gives 0.5.
  return [{ name: 'photo-late-frames', value: median(photo) / Math.max(1, median(canvas)), goal: 1 }];
}

export default { name: 'photo-frames', run } satisfies Benchmark;
