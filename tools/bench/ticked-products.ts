import type { Page } from 'playwright-core';
import { startBuiltApplication } from './_built-application.ts';
import { signInLargeAccount } from './_large-account.ts';
import { slowDown } from './_page-work.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const least = 500;

declare global {
  interface Window {
    readonly longTasks: { readonly start: number; readonly ms: number }[];
  }
}

/** Keeps how long each task took that held up the page. */
function watchTasks(): void {
  const longTasks: { start: number; ms: number }[] = [];
  new PerformanceObserver((list) => {
    for (const { startTime: start, duration: ms } of list.getEntries()) longTasks.push({ start, ms });
  }).observe({ type: 'longtask' });
  Object.assign(window, { longTasks });
}

/** Ticks everything that the list shows once it is so long. */
async function tick(page: Page): Promise<number> {
  await page.locator('[data-product]:visible').first().click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'انتخاب چند کالا' }).tap();
  const bar = page.getByRole('group', { name: 'کالاهای انتخاب‌شده' });
  const all = bar.getByRole('checkbox');
  await page.mouse.move(180, 400);
  let ticked = 0;
  while (ticked < least) {
    await page.mouse.wheel(0, 2000);
    await page.waitForTimeout(300);
    if (!(await all.isChecked())) await all.dispatchEvent('click');
    ticked = Number.parseInt(await bar.getByRole('status').innerText(), 10);
  }
  return ticked;
}

/** A shopper puts some hundred ticked products into her cart with one press. */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const phone = await signInLargeAccount(application, { favorites: 10, cartLines: 10 });
  const { page } = phone;
  await phone.rest(12_000); // the offline catalog is renewed ten seconds after a start
  await page.getByRole('navigation').getByText('جستجو', { exact: true }).tap();
  await page.waitForTimeout(1500);
  const ticked = await tick(page);
  await phone.rest();
  await page.evaluate(watchTasks);
  let written = 0;
  const kinds = new Map<string, number>();
  phone.onCall = ({ name, bytes }) => {
    if (!/^(?:preferences set|secureStore write|databases (?:run|batch))$/.test(name)) return;
    written += bytes / 1000;
    kinds.set(name, (kinds.get(name) ?? 0) + bytes);
  };
  // Looked for now: the page would do it with its own time.
  const add = await page.getByRole('button', { name: 'افزودن کالاهای قابل خرید به سبد' }).elementHandle();
  await slowDown(page);
  await add?.evaluate((button) => button instanceof HTMLElement && button.click());
  await page.waitForTimeout(2000); // the edits set out in half a second
  await phone.rest(5000);
  const tasks = await page.evaluate(() => window.longTasks);
  if (process.env.BENCH_DETAILS) console.log(ticked, tasks, kinds);
  return [
    { name: 'ticked-products-kilobytes-written', value: written, goal: 600 },
    { name: 'ticked-products-longest-task', value: Math.max(0, ...tasks.map(({ ms }) => ms)), goal: 100 },
  ];
}

export default { name: 'ticked-products', run } satisfies Benchmark;
