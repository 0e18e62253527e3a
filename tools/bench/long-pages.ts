/*
 * Measures how much more work a long order and a long address book take to open than short ones.
 * growthOf leads both phones along a way of button names, opens the last page five times on each
 * in turn, and divides the median work of the large account by that of the small. It has to bring
 * the phones back to where they began, since the second way starts there.
 */
import { startBuiltApplication } from './_built-application.ts';
import { type SignedInPhone, signInLargeAccount } from './_large-account.ts';
import { median, watchWork } from './_page-work.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const rounds = 5;
/** Long enough for a page to open and for all that comes with it. */
const openMs = 2500;

/** An order of 300 lines and an address book of 200 open beside those that just fill the screen. */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const belongings = { favorites: 0, cartLines: 0, orders: 1 };
  const phones = [
    await signInLargeAccount(application, { ...belongings, orderLines: 20, addresses: 20 }),
    await signInLargeAccount(application, { ...belongings, orderLines: 300, addresses: 200 }),
  ];
  const growthOf = async (way: readonly (string | RegExp)[]) => {
    // The names before the last are pressed outside the measurement, so only the last page is
    // counted.
    for (const phone of phones) for (const name of way.slice(0, -1)) await press(phone, name);
    const costs = phones.map((): number[] => []);
    for (let round = 0; round < rounds; round++) {
      for (const [index, phone] of phones.entries()) {
        const work = await watchWork(phone.page);
        await press(phone, way.at(-1) ?? '');
        costs[index]?.push(await work());
        await phone.host.device.back();
        await phone.page.waitForTimeout(1000);
      }
    }
    // Each round has already left the last page, so one step back remains for each earlier name:
    // one for a way of two.
    for (const { host } of phones) for (const _ of way.slice(1)) await host.device.back();
    const [small = 0, large = 0] = costs.map(median);
    return large / small;
  };
  return [
    { name: 'order-of-300-lines-work', value: await growthOf([/^سفارش‌های من/, /^سفارش [0-9]/]), goal: 1.3 },
    { name: 'addresses-of-200-work', value: await growthOf(['مشخصات من', 'نشانی‌های من']), goal: 1.3 },
  ];
}

async function press({ page }: SignedInPhone, name: string | RegExp): Promise<void> {
  const button = page.getByRole('button', { name }).filter({ visible: true }).first();
  await button.waitFor();
  await button.dispatchEvent('click');
  await page.waitForTimeout(openMs);
}

export default { name: 'long-pages', run } satisfies Benchmark;
