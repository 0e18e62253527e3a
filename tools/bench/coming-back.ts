import type { Page } from 'playwright-core';
import type { Shop } from '../../sample-shop/shop.ts';
import { type BuiltApplication, startBuiltApplication } from './_built-application.ts';
import { type Belongings, type SignedInPhone, signInLargeAccount } from './_large-account.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const accounts: readonly (Belongings & { readonly name: string })[] = [
  { name: 'empty-account', favorites: 0, cartLines: 0 },
  { name: '300-cart-lines', favorites: 0, cartLines: 300 },
  { name: '900-favorites', favorites: 900, cartLines: 300 },
];
/** What belongs to the shopper, and each product that is read by itself for it. */
const belonging = /\/api\/(account\/(profile|favorites|recently-viewed)|cart|products\/\d+(\?|$))/;
const product = '[data-product]:visible';

/** Where the shopper may be when she leaves: a tab, and what she does there. */
const places: readonly (readonly [name: string, tab: string, act?: (page: Page) => Promise<void>])[] = [
  ['home', 'خانه'],
  ['search', 'جستجو', (page) => page.locator('input[type=search]:not([readonly]):visible').fill('10k')],
  ['cart', 'سبد خرید'],
  ['favorites', 'علاقه‌ها'],
  ['account', 'حساب من'],
  [
    'product',
    'علاقه‌ها',
    (page) =>
      page
        .locator(product)
        .first()
        .tap({ position: { x: 60, y: 60 } }),
  ],
];

/** How often the shop was asked for what fits the name. */
function count({ line }: BuiltApplication, name = /./): number {
  const asked = [...line.traffic].filter(([request]) => name.test(request));
  if (process.env.BENCH_DETAILS)
    console.log(asked.map(([request, { requests }]) => `${requests} ${request}`));
  return asked.reduce((sum, [, { requests }]) => sum + requests, 0);
}

/** Five seconds in another application, and back. Pictures count as well. */
async function comeBack(
  application: BuiltApplication,
  { host, page, rest }: SignedInPhone,
  meanwhile: () => void = () => undefined,
): Promise<number> {
  await rest(12_000); // the offline catalog is renewed ten seconds after a start
  await host.device.change({ state: 'paused' });
  await page.waitForTimeout(4000);
  meanwhile();
  await page.waitForTimeout(1000);
  application.line.restart();
  await host.device.change({ state: 'resumed' });
  await page.waitForTimeout(1000);
  await rest();
  return count(application);
}

/** The first product on the screen. */
async function productIn(page: Page): Promise<number> {
  return Number(await page.locator(product).evaluateAll(([first]) => first?.getAttribute('data-product')));
}

/** A piece of each of these, and one that nobody looks at. */
function sell({ catalog }: Shop, seen: ReadonlySet<number>): void {
  const sold = catalog.list.filter(({ id }, place) => seen.has(id) || place === 0);
  for (const { id, stock } of sold) catalog.change(id, { stock: stock + 1 });
}

async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const { line, shop } = application;
  const figures: Figure[] = [];
  for (const { name, ...belongings } of accounts) {
    line.restart();
    const phone = await signInLargeAccount(application, belongings);
    const { page } = phone;
    const open = (tab: string) => page.getByRole('navigation').getByText(tab, { exact: true }).tap();
    figures.push({ name: `requests-after-sign-in-${name}`, value: count(application, belonging), goal: 20 });
    await open('خانه');
    figures.push({ name: `requests-on-return-${name}`, value: await comeBack(application, phone), goal: 10 });
    for (const [place, tab, act] of belongings.favorites > 0 ? places : []) {
      await open(tab);
      await page.waitForTimeout(1500);
      const before = await productIn(page); // it may be the one that is opened
      await act?.(page);
      await page.waitForTimeout(1500);
      const seen = new Set([before, await productIn(page)]);
      const value = await comeBack(application, phone, () => sell(shop.shop, seen));
      figures.push({ name: `requests-on-return-busy-shop-${place}`, value, goal: 10 });
    }
    await page.context().close();
  }
  return figures;
}

export default { name: 'coming-back', run } satisfies Benchmark;
