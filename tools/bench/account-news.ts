/*
 * Measures how many requests a phone sends and how much it stores when the shop changes a
 * shopper's orders in bulk. The first phone goes through a timed first change on a weak line, a
 * bulk change with an order open, and an outage; a second one stands at the bank meanwhile. Each
 * bulk case runs through `follow`, which clears the line's counters and takes over `phone.onCall`,
 * so the cases must run one after another.
 */
import type { JsonValue } from '../../app/base/json.ts';
import { type BuiltApplication, startBuiltApplication } from './_built-application.ts';
import { goToBank, goToDelivery } from './_checkout.ts';
import { type ShoppersPhone, signInLargeAccount } from './_large-account.ts';
import { goodLine, weakLine } from './_measured-line.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const orders = 200;
/** Longer than anything that is read a little later. */
const quietMs = 5000;
/**
 * A request needs 400 ms to the shop on the weak line, so further changes come while one is still
 * under way.
 */
const eventMs = 400;

/** What the phone asks of the shop and writes down until everything has settled. Then the shopper may go on. */
async function follow(
  { line }: BuiltApplication,
  phone: ShoppersPhone,
  happen: () => unknown,
  goOn: () => unknown = () => undefined,
) {
  // Requests left over from earlier steps would otherwise be counted here.
  await phone.rest(quietMs);
  line.restart();
  let written = 0;
  phone.onCall = ({ name, bytes }) => {
    if (/^(preferences set|secureStore write)$/.test(name)) written += bytes / 1000;
  };
  await happen();
  // `rest` looks only at the time since the last HTTP call, which is already long enough ago:
  // without this wait it could end before the application reacts.
  await phone.page.waitForTimeout(quietMs);
  await phone.rest(quietMs);
  // Still counted, with whatever it sets off.
  await goOn();
  await phone.page.waitForTimeout(quietMs);
  phone.onCall = undefined;
  if (process.env.BENCH_DETAILS) console.log(written, line.traffic);
  // Websocket messages are left out: with 40 of them and 3 GETs, 3 requests count.
  const asked = [...line.traffic].filter(([name]) => !name.startsWith('message'));
  return { written, requests: asked.reduce((sum, [, { requests }]) => sum + requests, 0) };
}

/** So many milliseconds after the first of many changes the open list of orders shows it, on a weak line. */
async function firstSight(
  { line, shop }: BuiltApplication,
  { page, account }: ShoppersPhone,
): Promise<number> {
  const [order] = shop.shop.orders.page(account, 1).items;
  // No connection is dropped, so the time does not hang on which request would be lost.
  line.weather = { ...weakLine, losesEvery: Infinity };
  let invoice = 0;
  const change = () => shop.shop.orders.change(Number(order?.id), { invoice_number: `ZV-${++invoice}` });
  const begun = performance.now();
  const events = setInterval(change, eventMs);
  // The interval first fires after 400 ms; this change starts the clock's case at once.
  change();
  await page.getByText(/^ZV-/).first().waitFor();
  const took = performance.now() - begun;
  clearInterval(events);
  line.weather = goodLine;
  return took;
}

/** The shop works off what an account has ordered, and its shopper looks on. */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const { shop } = application.shop;
  const phone = await signInLargeAccount(application, { favorites: 0, cartLines: 0, orders });
  const press = async (name: RegExp) => {
    const button = phone.page.getByRole('button', { name }).filter({ visible: true }).first();
    // Reaches the button even if something lies over it.
    await button.dispatchEvent('click');
    await phone.rest();
  };
  const changeAll = ({ account } = phone, spared?: JsonValue) => {
    shop.database.transaction(() => {
      for (let page = 1, hasMore = true; hasMore; page++) {
        const { items, ...rest } = shop.orders.page(account, page);
        for (const { id } of items)
          if (id !== spared) shop.orders.change(Number(id), { status: 'completed' });
        hasMore = rest.hasMore;
      }
    });
  };
  await press(/^سفارش‌های من/);
  const sight = await firstSight(application, phone);
  await press(/^سفارش [0-9]/);
  const back = () => phone.host.device.back();
  const open = await follow(application, phone, () => changeAll(), back);
  await press(/^سفارش [0-9]/);
  const loseLine = async () => {
    phone.host.network.online = false;
    // Five rounds over 200 orders make 1000 changes while the phone is offline; the catching up
    // falls within the measurement.
    for (let round = 0; round < 5; round++) changeAll();
    await phone.page.waitForTimeout(quietMs);
    phone.host.network.online = true;
  };
  const outage = await follow(application, phone, loseLine, back);
  // The line's counters do not tell phones apart, so an open page could add to the buyer's
  // figures.
  await phone.page.close();
  const buyer = await signInLargeAccount(application, { favorites: 0, cartLines: 300, addresses: 1, orders });
  await goToDelivery(buyer);
  await goToBank(buyer);
  const [unpaid] = shop.orders.page(buyer.account, 1).items;
  // The order being paid for keeps its status; the others change around it.
  const paying = await follow(application, buyer, () => changeAll(buyer, unpaid?.id));
  return [
    { name: 'orders-change-requests', value: open.requests, goal: 10 },
    { name: 'orders-change-kilobytes-written', value: open.written, goal: 100 },
    { name: 'orders-change-at-the-bank-requests', value: paying.requests, goal: 5 },
    { name: 'orders-change-at-the-bank-kilobytes-written', value: paying.written, goal: 100 },
    { name: 'thousand-notices-after-an-outage-requests', value: outage.requests, goal: 30 },
    { name: 'first-change-on-a-weak-line-ms', value: sight, goal: 2000 },
  ];
}

export default { name: 'account-news', run } satisfies Benchmark;
