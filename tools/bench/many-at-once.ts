import type { Shop } from '../../sample-shop/shop.ts';
import { type BuiltApplication, startBuiltApplication } from './_built-application.ts';
import { type ShoppersPhone, signInLargeAccount } from './_large-account.ts';
import { slowDown, watchWork } from './_page-work.ts';
import type { Benchmark, Figure } from './benchmark.ts';

/** Longer than the application waits for the end of a price list. */
const quietMs = 9000;
const products = 5000;

interface Cost {
  /** Milliseconds of the processor's time. */
  readonly work: number;
  /** Kilobytes written to the phone's preferences. */
  readonly written: number;
  /** How often the phone was given something to keep or to forget. */
  readonly writes: number;
}

/** What follows on each of the phones, and what all of them together ask of the shop. */
async function follow(
  { line }: BuiltApplication,
  phones: readonly ShoppersPhone[],
  happen: () => void,
): Promise<{ readonly costs: readonly Cost[]; readonly requests: number }> {
  await line.rest(quietMs);
  line.restart();
  const watches = await Promise.all(
    phones.map(async (phone) => {
      let written = 0;
      let writes = 0;
      phone.onCall = ({ name, bytes }) => {
        if (/^(?:preferences (?:set|remove)|databases (?:run|batch))$/.test(name)) writes++;
        if (name === 'preferences set') written += bytes / 1000;
      };
      const work = await watchWork(phone.page);
      return async (): Promise<Cost> => ({ work: await work(), written, writes });
    }),
  );
  happen();
  await line.rest(quietMs);
  const costs = await Promise.all(watches.map((end) => end()));
  if (process.env.BENCH_DETAILS) console.log(costs, line.traffic);
  return { costs, requests: count(line, /^[A-Z]+ /) };
}

function count({ traffic }: BuiltApplication['line'], name: RegExp): number {
  return [...traffic].reduce((sum, [asked, { requests }]) => sum + (name.test(asked) ? requests : 0), 0);
}

/** A new price for everything that has one. */
function changePrices({ catalog, database }: Shop): void {
  database.transaction(() => {
    for (const { id, price, models } of catalog.list)
      if (price && models.length === 0) catalog.change(id, { price: price + 1000 });
  });
}

function withdraw({ catalog, database }: Shop, count: number): void {
  database.transaction(() => {
    for (const { id } of catalog.list.slice(-count)) catalog.remove(id);
  });
}

/** As the shop takes an order: first from its stock, then out of the cart. */
function orderCart({ catalog, carts, orders, database }: Shop, account: number): void {
  database.transaction(() => {
    const cart = carts.ofAccount(account);
    const lines = carts.quantities(cart);
    for (const [id, quantity] of lines) {
      const { stock = 0 } = catalog.product(id) ?? {};
      catalog.change(id, { stock: stock - quantity });
    }
    carts.take(cart, lines);
    orders.place(account, { status: 'pending', total: '0', line_items: [] });
  });
}

/** The shop changes a great many things in one moment, of which a shopper can see a few. */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication({}, { products });
  const { line, shop } = application;
  const small = await signInLargeAccount(application, { favorites: 10, cartLines: 10 });
  line.restart();
  const large = await signInLargeAccount(application, { favorites: 900, cartLines: 300, viewed: 30 });
  const viewed = shop.shop.database
    .all('SELECT product FROM viewed_products WHERE account = ?', large.account)
    .map((row) => row.product);
  const unseen = count(line, new RegExp(`/products/(?:${viewed.join('|')})\\b`));

  const phones = [small, large];
  const open = async (tab: string) => {
    for (const { page } of phones) {
      await page.getByRole('navigation').getByText(tab, { exact: true }).tap();
      await page.waitForTimeout(1500);
    }
  };
  await small.rest(12_000); // the offline catalog is renewed ten seconds after a start
  await open('خانه');
  const home = await follow(application, phones, () => changePrices(shop.shop));
  await open('جستجو');
  const list = await follow(application, phones, () => changePrices(shop.shop));
  await open('سبد خرید');
  await small.page.close();
  const cart = await follow(application, [large], () => changePrices(shop.shop));
  const order = await follow(application, [large], () => orderCart(shop.shop, large.account));
  await slowDown(large.page);
  const leaving = await follow(application, [large], () => withdraw(shop.shop, 1000));
  const [a = { work: 0 }, b = { work: 0, written: 0 }] = list.costs;
  return [
    { name: 'viewed-elsewhere-requests', value: unseen, goal: 0 },
    { name: 'price-list-kilobytes-written', value: b.written, goal: 100 },
    { name: 'price-list-at-home-kilobytes-written', value: home.costs[1]?.written ?? 0, goal: 100 },
    { name: 'price-list-requests', value: list.requests / phones.length, goal: 20 },
    { name: 'price-list-work', value: b.work / a.work, goal: 1.3 },
    { name: 'price-list-cart-of-300-requests', value: cart.requests, goal: 20 },
    { name: 'order-of-300-requests', value: order.requests, goal: 10 },
    { name: 'thousand-leave-writes', value: leaving.costs[0]?.writes ?? 0, goal: 12 },
    { name: 'thousand-leave-milliseconds', value: leaving.costs[0]?.work ?? 0, goal: 500 },
  ];
}

export default { name: 'many-at-once', run } satisfies Benchmark;
