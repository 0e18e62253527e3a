/*
 * Compares the work of the checkout's next step for a cart of 300 lines with that for a cart of
 * 10, and gives each cost as large divided by small. Both phones use one application and one
 * measured line, so they take turns within a round. A round presses forward, ticks the visible
 * checkbox and presses back, which puts the phone where the next round expects it.
 */
import { startBuiltApplication } from './_built-application.ts';
import { goToDelivery, press, stepMs } from './_checkout.ts';
import { signInLargeAccount } from './_large-account.ts';
import { median, watchWork } from './_page-work.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const rounds = 5;

/** An order of 300 lines is reviewed beside one of 10, which just fills the screen. */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const { line } = application;
  const phones = [
    await signInLargeAccount(application, { favorites: 0, cartLines: 10, addresses: 1 }),
    await signInLargeAccount(application, { favorites: 0, cartLines: 300, addresses: 1 }),
  ];
  for (const phone of phones) await goToDelivery(phone);
  const steps = phones.map((): number[] => []);
  const ticks = phones.map((): number[] => []);
  const photos: number[] = [];
  for (let round = 0; round < rounds; round++) {
    for (const [index, phone] of phones.entries()) {
      // Both phones share this line, so it starts afresh here to let the photo names counted below
      // belong to this phone's step.
      line.restart();
      const step = await watchWork(phone.page);
      await press(phone, 'ادامه');
      steps[index]?.push(await step());
      // One entry for each phone, in the order of the phones, is what growth needs.
      if (round === 0)
        photos.push([...line.traffic.keys()].filter((name) => /\.(webp|jpe?g|png)/.test(name)).length);
      const tick = await watchWork(phone.page);
      await phone.page.locator('input[type=checkbox]:visible').dispatchEvent('click');
      await phone.page.waitForTimeout(stepMs);
      ticks[index]?.push(await tick());
      await press(phone, 'ویرایش مرحله قبل');
    }
  }
  if (process.env.BENCH_DETAILS) console.log({ steps, ticks, photos });
  return [
    { name: 'review-of-300-work', value: growth(steps.map(median)), goal: 1.3 },
    { name: 'terms-of-300-work', value: growth(ticks.map(median)), goal: 1.3 },
    { name: 'review-of-300-photos', value: growth(photos), goal: 1.3 },
  ];
}

/**
 * Expects the small order first: medians of 40 and 50 give 1.25. A small figure of 0 gives
 * Infinity, or NaN when both are 0.
 */
function growth([small = 0, large = 0]: readonly number[]): number {
  return large / small;
}

export default { name: 'long-checkout', run } satisfies Benchmark;
