import { randomUUID } from 'node:crypto';
import type { Page } from 'playwright-core';
import { objectList } from '../../app/base/json.ts';
import type { Shop } from '../../sample-shop/shop.ts';
import { Walker } from '../walk/walker.ts';
import { type BuiltApplication, type BuiltPhone, phoneScreen } from './_built-application.ts';

export interface Belongings {
  readonly favorites: number;
  readonly cartLines: number;
  /** Each comes with a notice. */
  readonly orders?: number;
  /** Of each of these orders. */
  readonly orderLines?: number;
  readonly addresses?: number;
  /** Products that she has looked at on another phone. */
  readonly viewed?: number;
}

export interface SignedInPhone extends BuiltPhone {
  readonly page: Page;
  /** Every call that the page makes of its phone, with the length of its message. */
  onCall: ((call: PhoneCall) => void) | undefined;
  /** Ends when the application has asked the shop for nothing for so long. */
  rest(quietMs?: number): Promise<void>;
}

export interface ShoppersPhone extends SignedInPhone {
  readonly account: number;
}

export interface PhoneCall {
  /** Such as "preferences set". */
  readonly name: string;
  readonly bytes: number;
}

const mostChangesAtOnce = 40;
/** Has ordered before, and lends the others an order. */
const experienced = 101;
let shoppers = 0;

/**
 * A new phone on which a new shopper signs in whose account holds so much already. What the phone keeps of that, the
 * application has stored itself.
 */
export async function signInLargeAccount(
  application: BuiltApplication,
  belongings: Belongings,
): Promise<ShoppersPhone> {
  const { shop, browser } = application;
  const number = `912555${String(++shoppers).padStart(4, '0')}`;
  const name = `خریدار ${shoppers}`;
  const account = shop.shop.accounts.create(`+98${number}`, name);
  collect(shop.shop, account, belongings);
  const { host, address } = await application.serveNewPhone();
  const stopListening = shop.shop.textMessages.listen(
    ({ code }) => void host.channels.emit('zelvora/otp', code),
  );
  const context = await browser.newContext({ ...phoneScreen, hasTouch: true, isMobile: true });
  const phone = await openPage({ host, address }, await context.newPage());
  await new Walker(phone.page, host, async () => undefined).signIn(`0${number}`, name);
  stopListening();
  await phone.rest();
  return Object.assign(phone, { account });
}

/** Starts the application of a phone in a page that is still empty. */
export async function openPage({ host, address }: BuiltPhone, page: Page): Promise<SignedInPhone> {
  let lastRequest = performance.now();
  const phone: SignedInPhone = {
    host,
    address,
    page,
    onCall: undefined,
    rest: async (quietMs = 3000) => {
      while (performance.now() - lastRequest < quietMs) await page.waitForTimeout(100);
    },
  };
  page.on('websocket', (socket) =>
    socket.on('framesent', ({ payload }) => {
      // Bytes follow the message in which they belong.
      const text = String(payload);
      const [, service = '', name = ''] = /"service":"(\w+)","name":"(\w+)"/.exec(text.slice(0, 200)) ?? [];
      if (service === 'http' && name === 'send') lastRequest = performance.now();
      phone.onCall?.({ name: `${service} ${name}`, bytes: Buffer.byteLength(payload) });
    }),
  );
  await page.goto(address);
  await page.getByRole('navigation').waitFor();
  // The offer of order notices comes to whoever has a cart, and lies over what is tapped next.
  await page.addLocatorHandler(page.getByRole('button', { name: 'فعلاً نه' }), (later) => later.tap(), {
    noWaitAfter: true,
  });
  return phone;
}

function collect(
  shop: Shop,
  account: number,
  { favorites, cartLines, orders = 0, orderLines, addresses = 0, viewed = 0 }: Belongings,
): void {
  const { database, catalog, carts } = shop;
  const products = catalog.list.filter(
    ({ stock, price, models }) => stock > 1 && price && models.length === 0,
  );
  const ids = products.map(({ id }) => id);
  if (ids.length < Math.max(favorites, cartLines)) throw new Error('The shop has too few products');
  database.transaction(() => {
    database.run(
      'INSERT OR REPLACE INTO favorites (account, items, revision) VALUES (?, ?, 1)',
      account,
      JSON.stringify(ids.slice(ids.length - favorites)),
    );
    const lines = ids.slice(0, cartLines).map((id) => ({ id, quantity: 1, baseQuantity: 0 }));
    for (let from = 0; from < lines.length; from += mostChangesAtOnce)
      carts.change(carts.ofAccount(account), randomUUID(), lines.slice(from, from + mostChangesAtOnce));
    for (const [place, id] of ids.slice(cartLines, cartLines + viewed).entries()) {
      database.run(
        'INSERT INTO viewed_products (account, product, viewed_at) VALUES (?, ?, ?)',
        account,
        id,
        Date.now() - place * 60_000,
      );
    }
    const [order = {}] = shop.orders.page(experienced, 1).items;
    const { id: _, number: __, ...content } = order;
    if (orderLines !== undefined && Array.isArray(content.items)) {
      const { items } = content;
      content.items = Array.from({ length: orderLines }, (_, line) => items[line % items.length] ?? null);
    }
    for (let more = 0; more < orders; more++) shop.orders.place(account, content);
    const [address = {}] = objectList(shop.addressBooks.document(experienced).items);
    for (let base = 0; base < addresses; base++)
      shop.addressBooks.write(account, randomUUID(), { kind: 'add', base, address });
  });
}
