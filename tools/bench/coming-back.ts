import { type BuiltApplication, startBuiltApplication } from './_built-application.ts';
import { type Belongings, type SignedInPhone, signInLargeAccount } from './_large-account.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const accounts: readonly (Belongings & { readonly name: string })[] = [
  { name: 'empty-account', favorites: 0, cartLines: 0 },
  { name: '300-cart-lines', favorites: 0, cartLines: 300 },
  { name: '900-favorites', favorites: 900, cartLines: 300 },
];
/** What belongs to the shopper, and each product that is read by itself for it. */
const belonging = /\/api\/(account\/(profile|favorites|recently-viewed)|cart|products\/\d)/;
const picture = /\.(webp|jpg|png|svg)/;

/** How often the shop was asked, for pictures apart, and only for what fits the name. */
function count({ line }: BuiltApplication, name = /./): number {
  const asked = [...line.traffic].filter(([request]) => name.test(request) && !picture.test(request));
  if (process.env.BENCH_DETAILS)
    console.log(asked.map(([request, { requests }]) => `${requests} ${request}`));
  return asked.reduce((sum, [, { requests }]) => sum + requests, 0);
}

/** Two seconds in another application, and back. */
async function comeBack(
  application: BuiltApplication,
  { host, page, rest }: SignedInPhone,
  meanwhile = () => undefined,
): Promise<number> {
  await rest(12_000); // the offline catalog is renewed ten seconds after a start
  await host.device.change({ state: 'paused' });
  await page.waitForTimeout(2000);
  meanwhile();
  await page.waitForTimeout(500);
  application.line.restart();
  await host.device.change({ state: 'resumed' });
  await page.waitForTimeout(1000);
  await rest();
  return count(application);
}

async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const { line, shop } = application;
  const figures: Figure[] = [];
  for (const { name, ...belongings } of accounts) {
    line.restart();
    const phone = await signInLargeAccount(application, belongings);
    figures.push({ name: `requests-after-sign-in-${name}`, value: count(application, belonging), goal: 20 });
    await phone.page.getByRole('navigation').getByText('خانه', { exact: true }).tap();
    figures.push({ name: `requests-on-return-${name}`, value: await comeBack(application, phone), goal: 10 });
    if (belongings.favorites > 0) {
      const sell = () => {
        const [product] = shop.shop.catalog.list;
        if (product) shop.shop.catalog.change(product.id, { stock: product.stock + 1 });
      };
      figures.push({
        name: 'requests-on-return-busy-shop',
        value: await comeBack(application, phone, () => void sell()),
        goal: 10,
      });
    }
    await phone.page.context().close();
  }
  return figures;
}

export default { name: 'coming-back', run } satisfies Benchmark;
