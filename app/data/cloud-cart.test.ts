import { validateHeaderValue } from 'node:http';
import { beforeEach, describe, expect, test } from 'vitest';
import { productDetail } from '../../sample-shop/catalog/product-json.ts';
import { ConnectionError } from '../base/errors.ts';
import { type JsonObject, objectList } from '../base/json.ts';
import { Product } from '../domain/product.ts';
import { CartScene } from './cart/cart-scene.testing.ts';
import { CartSnapshots } from './cart/cart-snapshots.ts';
import { CartLine } from './cart-line.ts';
import { AuthFailure } from './session/auth-failure.ts';

let phone: CartScene;
let first: number;
let second: number;
let third: number;
beforeEach(() => {
  phone = new CartScene();
  phone.shop.faults.clear();
  [first = 0, second = 0, third = 0] = phone.onSale;
});

const offlineMessage = 'تغییرات سبد پس از اتصال هماهنگ می‌شوند.';

describe('the cart follows the account', () => {
  test('an edit shows at once, waits for the next tap and reaches the other device', async () => {
    await phone.open();
    const tablet = await new CartScene({ account: phone.account }).open();
    phone.set(first, 1);
    await phone.clock.advance(300);
    phone.set(first, 2);
    expect(phone.cart).toMatchObject({ pending: true, checkoutReady: false });
    expect(phone.cart.pendingItem(first)).toBe(true);
    await phone.clock.advance(300);
    expect(phone.takeNames()).toEqual([]);
    await phone.clock.advance(200);
    expect(phone.takeNames()).toEqual(['GET /cart', 'PATCH /cart']);
    expect(phone.cart).toMatchObject({ pending: false, message: undefined, checkoutReady: true });
    tablet.cart.invalidate();
    await tablet.clock.advance(0);
    expect([phone.atShop, tablet.quantities]).toEqual([{ [first]: 2 }, { [first]: 2 }]);
    expect(tablet.cart.hasPersonalLines).toBe(true);
  });

  test('45 lines go in batches of 40 and 5, in the order in which they were edited, also after a restart', async () => {
    await phone.open();
    const ids = phone.onSale.slice(0, 45).toReversed();
    phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
    for (const id of ids) phone.set(id, 1);
    phone.set(ids[0] ?? 0, 2);
    await phone.clock.advance(0);
    phone.restart();
    phone.onRequest = (_, ask) => ask();
    await Promise.all([phone.cart.initialize(), phone.auth.restore()]);
    await phone.clock.advance(0);
    const batches = () => phone.requests.filter(({ name }) => name === 'PATCH /cart').map(({ body }) => body);
    const idsOf = (batch: JsonObject) => objectList(batch.items).map(({ id }) => id);
    expect(batches()).toHaveLength(1);
    await phone.clock.advance(80);
    expect(batches().map(idsOf)).toEqual([ids.slice(0, 40), ids.slice(40)]);
    expect(batches()[0]?.items).toContainEqual({ id: ids[0], quantity: 2, base_quantity: 0 });
    expect(Object.keys(phone.atShop)).toHaveLength(45);
  });

  test('with the shop not offering it, edits are kept and nothing is sent', async () => {
    phone.syncAllowed = false;
    await phone.cart.initialize();
    phone.set(first, 1);
    await phone.clock.advance(60_000);
    expect(phone.takeNames()).toEqual([]);
    expect(phone.cart).toMatchObject({ pending: true, checkoutReady: false, stored: true });
  });
});

describe('when something breaks', () => {
  test('a batch without an answer is repeated unchanged and counts once, even over a restart', async () => {
    await phone.open();
    const tablet = await new CartScene({ account: phone.account }).open();
    phone.onRequest = async (name, ask) => {
      const answer = await ask();
      if (name === 'PATCH /cart') throw new ConnectionError('Answer lost');
      return answer;
    };
    phone.set(first, 2);
    await phone.clock.advance(450);
    expect(phone.cart).toMatchObject({ message: offlineMessage, pending: true });
    expect(phone.cart.pendingItem(first)).toBe(true);
    const [, sent] = phone.requests.splice(0);
    // The other device takes the line out again: what is repeated must not bring it back.
    await tablet.cart.sync();
    tablet.set(first, 0);
    await tablet.clock.advance(450);

    phone.restart();
    phone.onRequest = (_, ask) => ask();
    await Promise.all([phone.cart.initialize(), phone.auth.restore()]);
    await phone.clock.advance(0);
    expect(phone.requests.map(({ name }) => name)).toEqual(['PATCH /cart']);
    expect(phone.requests[0]?.body).toEqual(sent?.body);
    expect([phone.quantities, phone.atShop]).toEqual([{}, {}]);
  });

  test.each([400, 413, 422, 500])(
    'a shop that answers %i to everything for a minute loses no edit',
    async (status) => {
      await phone.open();
      phone.set(first, 2);
      await phone.clock.advance(450);
      phone.shop.faults.plan('/app-api/cart', { kind: 'refuse', status, body: { message: 'نشد' } }, 1000);
      phone.set(first, 0);
      phone.set(second, 1);
      phone.set(third, 1);
      await phone.clock.advance(30_000);
      expect(phone.cart).toMatchObject({ message: 'نشد', pending: true });
      phone.set(second, 3);
      phone.set(third, 0);
      await phone.clock.advance(30_000);
      phone.shop.faults.clear();
      await phone.clock.advance(48_000);
      expect([phone.quantities, phone.atShop]).toEqual([{ [second]: 3 }, { [second]: 3 }]);
      expect(phone.cart).toMatchObject({ message: undefined, checkoutReady: true });
    },
  );

  test('a line that the shop never takes keeps no other back, and is in the way until it is undone', async () => {
    await phone.open();
    const [strange = 0, ...others] = phone.onSale.slice(0, 45);
    phone.set(strange, 1000);
    for (const id of others) phone.set(id, 1);
    await phone.clock.advance(600_000);
    const arrived = Object.keys(phone.atShop).length;
    expect([arrived >= 40, phone.cart.checkoutReady]).toEqual([true, false]);
    phone.set(strange, 0);
    await phone.clock.advance(60_000);
    expect(phone.atShop).toEqual(Object.fromEntries(others.map((id) => [id, 1])));
    expect(phone.cart.checkoutReady).toBe(true);
  });

  test.each([400, 413, 422])(
    'a batch that is refused with %i goes back behind what waits',
    async (status) => {
      await phone.open();
      const [strange = 0, ...others] = phone.onSale.slice(0, 45);
      phone.onRequest = (_, ask) =>
        JSON.stringify(phone.requests.at(-1)?.body ?? null).includes(`:${strange},`)
          ? Promise.reject(new AuthFailure(status, 'no'))
          : ask();
      phone.set(strange, 1);
      for (const id of others) phone.set(id, 1);
      await phone.clock.advance(600_000);
      expect(Object.keys(phone.atShop).length).toBeGreaterThan(0);
    },
  );

  test('failures in a row are waited for longer and longer, and a success begins anew', async () => {
    await phone.open();
    phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
    phone.set(first, 1);
    await phone.clock.advance(450);
    for (const seconds of [3, 6, 12, 24, 48, 48]) {
      phone.requests.length = 0;
      await phone.clock.advance(seconds * 1000 - 1);
      expect(phone.takeNames()).toEqual([]);
      await phone.clock.advance(1);
      expect(phone.takeNames()).toEqual(['GET /cart']);
    }
    phone.onRequest = (_, ask) => ask();
    await phone.cart.sync();
    phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
    await phone.cart.sync();
    phone.requests.length = 0;
    await phone.clock.advance(3000);
    expect(phone.takeNames()).toEqual(['GET /cart']);
  });

  test('a batch that could not be stored is stored before it is sent', async () => {
    await phone.open();
    phone.set(first, 1);
    await phone.clock.advance(0);
    phone.failingWrites = 2;
    await phone.clock.advance(450);
    expect(phone.takeNames()).toEqual(['GET /cart']);
    await phone.clock.advance(3000);
    expect(phone.takeNames()).toEqual([]);
    await phone.clock.advance(6000);
    expect(phone.takeNames()).toEqual(['PATCH /cart']);
    expect(phone.atShop).toEqual({ [first]: 1 });
  });

  test('an edit that could not be stored is told and goes with the next one', async () => {
    await phone.open();
    phone.failingWrites = 1;
    phone.set(first, 1);
    await phone.clock.advance(1000);
    expect(phone.cart.message).toBe('ذخیره تغییرات سبد انجام نشد. دوباره تلاش کنید.');
    expect(phone.takeNames()).toEqual([]);
    phone.set(second, 1);
    await phone.clock.advance(450);
    expect(phone.atShop).toEqual({ [first]: 1, [second]: 1 });
  });

  test('an edit that can not be stored is never promised for later', async () => {
    await phone.open();
    phone.set(first, 1);
    await phone.clock.advance(0);
    phone.failingWrites = Number.POSITIVE_INFINITY;
    phone.set(second, 1);
    await phone.clock.advance(10_000);
    expect(phone.cart.message).toBe('ذخیره تغییرات سبد انجام نشد. دوباره تلاش کنید.');
    phone.failingWrites = 0;
    phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
    await phone.clock.advance(48_000);
    expect(phone.cart.message).toBe(offlineMessage);
    phone.restart();
    await Promise.all([phone.cart.initialize(), phone.auth.restore()]);
    expect(phone.quantities).toEqual({ [first]: 1, [second]: 1 });
  });

  test('a start that could not read the store is tried again by the next synchronisation', async () => {
    await phone.open();
    phone.set(first, 1);
    await phone.clock.advance(450);
    phone.restart();
    phone.failingReads = 1;
    await phone.cart.initialize();
    await phone.auth.restore();
    expect(phone.cart).toMatchObject({
      initialized: false,
      message: 'آماده‌سازی سبد انجام نشد. دوباره تلاش کنید.',
    });
    phone.set(second, 3);
    expect(phone.cart).toMatchObject({ pending: true });
    await phone.cart.sync();
    await phone.clock.advance(80);
    expect(phone.atShop).toEqual({ [first]: 1, [second]: 3 });
    expect(phone.quantities).toEqual({ [first]: 1, [second]: 3 });
  });

  test('after a start that could not read the store, an edit is not left in memory alone', async () => {
    phone.syncAllowed = false;
    phone.failingReads = 1;
    await phone.cart.initialize();
    phone.set(first, 1);
    await phone.clock.advance(0);
    expect(phone.cart.message).toBeUndefined();
    phone.restart();
    await phone.cart.initialize();
    expect(phone.quantities).toEqual({ [first]: 1 });
  });

  test('a tap before the stored cart has been read adds to what is there', async () => {
    await phone.open();
    phone.set(first, 3);
    await phone.clock.advance(450);
    phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
    phone.set(second, 2);
    await phone.clock.advance(450);
    phone.restart();
    phone.onRequest = (_, ask) => ask();
    await phone.auth.restore();
    phone.set(first, 1);
    phone.set(second, 1);
    phone.set(second, 2);
    await phone.cart.initialize();
    expect(phone.quantities).toEqual({ [first]: 4, [second]: 4 });
    await phone.clock.advance(1000);
    expect([phone.atShop, phone.cart.conflicts]).toEqual([{ [first]: 4, [second]: 4 }, []]);
  });

  test('without the network a line shows what the cart knows, not an older page of the catalog', async () => {
    await phone.open();
    phone.set(first, 1);
    await phone.clock.advance(450);
    const page = [phone.product(first)];
    phone.shop.catalog.change(first, { stock: 0 });
    await phone.cart.sync();
    phone.restart();
    phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
    phone.products.recall(page);
    await phone.auth.restore();
    await phone.cart.initialize();
    const isOnSale = () => phone.lines.get(first)?.product.purchasable;
    expect(isOnSale()).toBe(false);
    phone.products.recall(page); // the next list that was kept
    await phone.cart.sync();
    expect(isOnSale()).toBe(false);
    phone.products.remember(page); // the shop has it again
    expect(isOnSale()).toBe(true);
    phone.onRequest = (_, ask) => ask();
    await phone.clock.advance(50_000);
    phone.products.remember([phone.product(first, { is_in_stock: false })]);
    phone.cart.flush();
    await phone.clock.advance(0);
    phone.restart();
    await phone.auth.restore();
    await phone.cart.initialize();
    expect(isOnSale()).toBe(false);
  });

  test('a stored cart that is no text of ours any more gives way to a new one', async () => {
    phone.texts.set('zelvora.cloud-cart', '{"accounts":{"guest":');
    await phone.cart.initialize();
    phone.set(first, 1);
    await phone.clock.advance(0);
    phone.restart();
    await phone.cart.initialize();
    expect([phone.quantities, phone.cart.message]).toEqual([{ [first]: 1 }, undefined]);
  });

  test.each<[string, number, JsonObject, string]>([
    ['a refusal is told in the words of the shop', 403, { message: 'بسته است' }, 'بسته است'],
    ['an answer without lines confirms nothing', 200, {}, 'تغییر سبد هنوز تأیید نشده است.'],
    ['a conflict without rows is a refusal', 409, { message: 'نشد' }, 'نشد'],
    ['a refused session is not the matter of the cart', 401, { message: 'وارد شوید' }, offlineMessage],
  ])('%s', async (_, status, body, message) => {
    await phone.open();
    phone.set(first, 1);
    phone.shop.faults.plan('PATCH /app-api/cart', { kind: 'refuse', status, body });
    await phone.clock.advance(450);
    expect(phone.cart).toMatchObject({ message, pending: true });
    await phone.clock.advance(3000);
    expect(phone.atShop).toEqual({ [first]: 1 });
  });
});

describe('the guest and the account', () => {
  test('lines of the time before carts were stored become additions, once', async () => {
    phone.restart({}, [new CartLine(phone.product(first), 2)]);
    const start = phone.cart.initialize();
    phone.set(second, 1); // while the carts are being read
    await start;
    expect((await phone.stored('guest')).pending).toMatchObject({
      [first]: { id: first, quantity: 2, base_quantity: 0 },
      [second]: { id: second, quantity: 1, base_quantity: 0 },
    });
    await phone.signIn();
    await phone.cart.sync();
    expect(phone.atShop).toEqual({ [first]: 2, [second]: 1 });
  });

  test('a guest who signs in brings the cart along, once, however often the answer is lost', async () => {
    const tablet = await new CartScene({ account: phone.account }).open();
    tablet.set(first, 1);
    await tablet.clock.advance(450);
    await phone.cart.initialize();
    phone.set(first, 2);
    await phone.clock.advance(450);
    let lost = 2;
    phone.onRequest = async (name, ask) => {
      if (name === 'POST /cart/claim' && lost === 2 && lost--) throw new ConnectionError('Request lost');
      const answer = await ask();
      if (name === 'POST /cart/claim' && lost > 0 && lost--) throw new ConnectionError('Answer lost');
      return answer;
    };
    phone.requests.length = 0;
    await phone.signIn();
    await phone.clock.advance(10_000);
    const claims = phone.requests.filter(({ name }) => name === 'POST /cart/claim');
    expect(claims[0]?.body).toEqual(claims[1]?.body);
    expect(claims[0]?.headers['X-Zelvora-Cart']).toBe(claims[1]?.headers['X-Zelvora-Cart']);
    expect([phone.atShop, phone.quantities]).toEqual([{ [first]: 3 }, { [first]: 3 }]);
    expect(await phone.stored('guest')).toEqual({ items: [], pending: {} });
  });

  test('a cart that the shop names anew with each answer is moved by one claim', async () => {
    await phone.cart.initialize();
    phone.set(first, 2);
    await phone.clock.advance(450);
    phone.requests.length = 0;
    phone.onRequest = (name, ask) => {
      if (name === 'POST /cart/claim') throw new ConnectionError('Answer lost');
      const body = { items: [{ id: first, quantity: 2 }], cart_token: `name ${phone.requests.length}` };
      if (name === 'GET /cart')
        phone.shop.faults.plan('/app-api/cart', { kind: 'refuse', status: 200, body });
      return ask();
    };
    await phone.signIn();
    await phone.clock.advance(10_000);
    const [claim, ...others] = phone.requests.filter(({ name }) => name === 'POST /cart/claim');
    expect(others.map(({ body }) => body)).toEqual([claim?.body, claim?.body]);
  });

  test('a guest’s cart moves at once, also when it is long', async () => {
    await phone.cart.initialize();
    const ids = phone.onSale.slice(0, 50);
    phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
    for (const id of ids) phone.set(id, 1);
    await phone.clock.advance(450);
    phone.onRequest = (_, ask) => ask();
    await phone.signIn();
    await phone.cart.sync();
    expect(phone.cart.message).toBeUndefined();
    expect(phone.atShop).toEqual(Object.fromEntries(ids.map((id) => [id, 1])));
  });

  test('what the shop never takes from a guest goes on in the account, where she can take it out', async () => {
    await phone.cart.initialize();
    phone.onRequest = (_, ask) => {
      const isStrange = objectList(phone.requests.at(-1)?.body.items).some(({ id }) => id === first);
      if (isStrange) phone.shop.faults.plan('PATCH /app-api/cart', { kind: 'refuse', status: 422 });
      return ask();
    };
    phone.set(first, 1);
    phone.set(second, 1);
    await phone.signIn();
    await phone.clock.advance(10_000);
    expect([phone.cart.owner, phone.quantities]).toEqual([
      String(phone.account),
      { [first]: 1, [second]: 1 },
    ]);
    phone.set(first, 0);
    await phone.clock.advance(30_000);
    expect([phone.atShop, phone.cart.checkoutReady]).toEqual([{ [second]: 1 }, true]);
  });

  test('an edit that waits in the account outlives what the guest has taken out', async () => {
    await phone.signIn();
    await phone.cart.initialize();
    phone.onRequest = () => Promise.reject(new ConnectionError('offline'));
    phone.set(first, 1);
    await phone.clock.advance(1000);
    await phone.auth.logout();
    phone.onRequest = (_, ask) => ask();
    phone.set(first, 3);
    await phone.clock.advance(10_000);
    phone.shop.faults.plan('PATCH /app-api/cart', { kind: 'refuse', status: 422 }, 2);
    phone.set(first, 0);
    await phone.clock.advance(1000);
    await phone.signIn();
    await phone.clock.advance(10_000);
    expect(phone.quantities).toEqual({ [first]: 1 });
  });

  test("what a guest adds after a broken move is a cart of its own, and goes to nobody else's account", async () => {
    await phone.cart.initialize();
    phone.set(first, 1);
    await phone.clock.advance(450);
    phone.onRequest = async (name, ask) => {
      const answer = await ask();
      if (name === 'POST /cart/claim') throw new ConnectionError('Answer lost');
      return answer;
    };
    await phone.signIn();
    await phone.auth.logout();
    phone.onRequest = (_, ask) => ask();
    await phone.cart.sync();
    phone.set(second, 1);
    await phone.clock.advance(450);
    await phone.signIn(phone.newAccount());
    await phone.cart.sync();
    expect(phone.quantities).toEqual({});
    await phone.auth.logout();
    await phone.signIn();
    await phone.cart.sync();
    expect(phone.atShop).toEqual({ [first]: 1, [second]: 1 });
  });

  test('a guest who leaves an account before the move has begun may take the cart into another', async () => {
    await phone.cart.initialize();
    phone.set(first, 1);
    await phone.clock.advance(450);
    const answered = Promise.withResolvers<void>();
    phone.onRequest = async (_, ask) => {
      await answered.promise;
      return ask();
    };
    await phone.signIn();
    phone.onRequest = (_, ask) => ask();
    await phone.auth.logout();
    answered.resolve();
    await phone.clock.advance(1000);
    await phone.signIn(phone.newAccount());
    await phone.cart.sync();
    expect(phone.quantities).toEqual({ [first]: 1 });
  });

  test('an answer that comes after the sign-out is dropped', async () => {
    await phone.open();
    phone.set(first, 1);
    const answered = Promise.withResolvers<void>();
    phone.onRequest = async (name, ask) => {
      if (name === 'GET /cart') await answered.promise;
      return ask();
    };
    await phone.clock.advance(450);
    phone.onRequest = (_, ask) => ask();
    await phone.auth.logout();
    expect(phone.cart.owner).toBe('guest');
    answered.resolve();
    await phone.clock.advance(1000);
    expect(phone.cart).toMatchObject({ message: undefined, pending: false });
    expect([phone.quantities, phone.atShop]).toEqual([{}, {}]);
    await phone.signIn();
    await phone.clock.advance(100);
    expect(phone.atShop).toEqual({ [first]: 1 });
  });

  test('a hosted mini-app keeps its edits to itself', async () => {
    phone = new CartScene({ options: { kind: 'mini-app' } });
    await phone.cart.initialize();
    await phone.signIn();
    phone.set(first, 1);
    await phone.clock.advance(450);
    expect(phone.takeNames()).toEqual([]);
    expect(phone.cart).toMatchObject({ owner: 'guest', pending: true, checkoutReady: false });
    expect(phone.cart.message).toContain('هنوز فعال نیست');
    await expect(phone.cart.resolveConflict(true)).rejects.toMatchObject({ status: 403 });
    await expect(phone.cart.checkoutRequest('GET', '/checkout')).rejects.toMatchObject({ status: 401 });
  });
});

describe('a cart that the shop has forgotten', () => {
  /** The shop answers so to whoever names the cart, but for a claim where that `isKnown`, until it gives a new one. */
  function forget(status = 404, isKnown = false): void {
    let isForgotten = true;
    phone.onRequest = (name, ask) => {
      isForgotten &&= phone.requests.at(-1)?.headers['X-Zelvora-Cart'] !== undefined;
      const body = { message: 'سبد پیدا نشد.' };
      if (isForgotten && !(isKnown && name === 'POST /cart/claim'))
        phone.shop.faults.plan('/app-api/cart*', { kind: 'refuse', status, body });
      return ask();
    };
  }

  test.each(['guest', 'account'])(
    'and one whose name no header can carry are begun anew: %s',
    async (owner) => {
      if (owner === 'guest') await phone.cart.initialize();
      else await phone.open();
      phone.set(first, 2);
      await phone.clock.advance(450);
      const body = { items: [{ id: first, quantity: 2 }], cart_token: 'a\0' };
      phone.shop.faults.plan('/app-api/cart', { kind: 'refuse', status: 200, body }, 1);
      phone.onRequest = (_, ask) => {
        validateHeaderValue('X-Zelvora-Cart', phone.requests.at(-1)?.headers['X-Zelvora-Cart'] ?? '');
        return ask();
      };
      await phone.cart.sync();
      phone.set(second, 1);
      await phone.clock.advance(450);
      if (owner === 'guest') await phone.signIn();
      await phone.cart.sync();
      expect(phone.atShop).toEqual({ [first]: 2, [second]: 1 });
    },
  );

  test('of a guest keeps nothing that she has removed since its batch was lost', async () => {
    await phone.cart.initialize();
    phone.set(second, 1);
    await phone.clock.advance(450);
    phone.onRequest = (name, ask) =>
      name === 'PATCH /cart' ? Promise.reject(new ConnectionError('lost')) : ask();
    phone.set(first, 3);
    await phone.clock.advance(450);
    phone.set(first, 0);
    forget();
    await phone.cart.sync();
    expect(phone.quantities).toEqual({ [second]: 1 });
    await phone.signIn();
    await phone.cart.sync();
    expect(phone.atShop).toEqual({ [second]: 1 });
  });

  test.each([404, 410])('of a guest is whole again after one pass (%i)', async (status) => {
    await phone.cart.initialize();
    for (const id of [first, second, third]) phone.set(id, 2);
    await phone.clock.advance(450);
    forget(status);
    phone.set(first, 3);
    phone.set(second, 0);
    await phone.clock.advance(450);
    const wanted = { [first]: 3, [third]: 2 };
    expect(phone.cart).toMatchObject({ message: undefined, pending: false });
    expect(phone.quantities).toEqual(wanted);
    await phone.signIn();
    await phone.cart.sync();
    expect(phone.atShop).toEqual(wanted);
  });

  test('of an account is what the shop now says, with her unsent edits', async () => {
    await phone.open();
    const tablet = await new CartScene({ account: phone.account }).open();
    phone.set(first, 2);
    phone.set(second, 2);
    await phone.clock.advance(450);
    await tablet.cart.sync();
    for (const id of [first, second]) tablet.set(id, 0); // as an order does
    await tablet.clock.advance(450);
    forget();
    phone.set(first, 3);
    await phone.clock.advance(450);
    expect([phone.atShop, phone.quantities, phone.cart.conflicts]).toEqual([
      { [first]: 3 },
      { [first]: 3 },
      [],
    ]);
    expect(phone.cart.checkoutReady).toBe(true);
  });

  test('of an account does not undo what another device has done since a batch was answered in vain', async () => {
    await phone.open();
    const tablet = await new CartScene({ account: phone.account }).open();
    phone.onRequest = async (name, ask) => {
      const answer = await ask();
      if (name === 'PATCH /cart') throw new ConnectionError('Lost');
      return answer;
    };
    phone.set(first, 2);
    await phone.clock.advance(450);
    await tablet.cart.sync();
    tablet.set(first, 5);
    await tablet.clock.advance(450);
    forget();
    await phone.clock.advance(10_000);
    expect([phone.atShop, phone.quantities, phone.cart.pending]).toEqual([
      { [first]: 5 },
      { [first]: 5 },
      false,
    ]);
  });

  test.each<[string, hasCounted: boolean, isKnown: boolean]>([
    ['and the shop knows of it', true, true],
    ['and the shop has forgotten that, too', true, false],
    ['before it arrived', false, false],
  ])('is neither lost nor doubled when a claim broke off, %s', async (_, hasCounted, isKnown) => {
    await phone.cart.initialize();
    phone.set(first, 2);
    await phone.clock.advance(450);
    phone.onRequest = async (name, ask) => {
      if (name !== 'POST /cart/claim') return ask();
      if (hasCounted) await ask();
      throw new ConnectionError('Lost');
    };
    await phone.signIn();
    await phone.clock.advance(0);
    forget(404, isKnown);
    await phone.clock.advance(10_000);
    expect([phone.atShop, phone.quantities]).toEqual([{ [first]: 2 }, { [first]: 2 }]);
    expect(phone.cart).toMatchObject({ message: undefined, checkoutReady: true });
  });
});

describe('when two devices disagree', () => {
  /** Both devices have changed the first line; this one has changed the second once more since. */
  async function disagree(): Promise<void> {
    await phone.open();
    const tablet = await new CartScene({ account: phone.account }).open();
    tablet.set(first, 5);
    await tablet.clock.advance(450);
    phone.set(first, 2);
    phone.set(second, 1);
    await phone.clock.advance(450);
    phone.set(second, 4);
    await phone.clock.advance(60_000);
  }

  test('the shopper is asked, and nothing is sent until then', async () => {
    await disagree();
    expect(phone.takeNames()).toEqual(['GET /cart', 'PATCH /cart']);
    expect(phone.cart.message).toBe('تعداد بعضی کالاها در دستگاه دیگری تغییر کرده است.');
    expect(phone.cart.conflicts).toMatchObject([{ id: first, requested_quantity: 2, current_quantity: 5 }]);
    expect(phone.quantities).toEqual({ [first]: 2, [second]: 4 });
    expect(phone.cart.checkoutReady).toBe(false);
    expect(phone.cart.removeWithUndo(new Set([first]), () => true)).toBeUndefined();
  });

  test.each([
    [true, 2],
    [false, 5],
  ])('this device wins: %s; a later edit stays either way', async (keepLocal, quantity) => {
    await disagree();
    const [, refused] = phone.requests.splice(0);
    await Promise.all([phone.cart.resolveConflict(keepLocal), phone.cart.resolveConflict(!keepLocal)]);
    await phone.clock.advance(0);
    const wanted = { [first]: quantity, [second]: 4 };
    expect([phone.atShop, phone.quantities]).toEqual([wanted, wanted]);
    const [, sent] = phone.requests;
    expect(sent?.body.operation_id).not.toBe(refused?.body.operation_id);
    expect(phone.cart).toMatchObject({ conflicts: [], message: undefined, checkoutReady: true });
  });

  test('what is sold out is blamed on no other device, whatever else the shop says of it', async () => {
    await phone.open();
    phone.set(first, 2);
    const conflicts = [{ id: first, requested_quantity: 2, current_quantity: 0 }];
    const body = { conflicts, items: [], revision: 2 };
    phone.shop.faults.plan('PATCH /app-api/cart', { kind: 'refuse', status: 409, body });
    await phone.clock.advance(450);
    expect(phone.cart).toMatchObject({ message: 'تعداد بعضی کالاها نیاز به بازبینی دارد.', conflicts });
  });

  test('a conflict stops all that waits, also over a restart', async () => {
    await phone.open();
    const ids = phone.onSale.slice(0, 45);
    const [sold = 0, ...others] = ids;
    phone.shop.catalog.change(sold, { stock: 0 });
    for (const id of ids) phone.set(id, 2);
    await phone.clock.advance(60_000);
    phone.restart();
    await Promise.all([phone.cart.initialize(), phone.auth.restore()]);
    await phone.clock.advance(60_000);
    expect(phone.takeNames()).toEqual(['GET /cart', 'PATCH /cart']);
    expect(phone.cart.conflicts).toMatchObject([{ id: sold }]);
    await phone.cart.resolveConflict(false);
    await phone.clock.advance(1000);
    expect(Object.keys(phone.atShop)).toEqual(others.slice(39).map(String));
  });

  test("a guest's refused lines are settled while they move into the account", async () => {
    await phone.cart.initialize();
    phone.set(first, 999);
    await phone.signIn();
    await phone.cart.sync();
    expect(phone.cart.conflicts).toMatchObject([{ id: first, requested_quantity: 999 }]);
    await phone.cart.resolveConflict(false);
    phone.set(first, 1);
    await phone.clock.advance(450);
    expect([phone.atShop, phone.cart.conflicts]).toEqual([{ [first]: 1 }, []]);
  });
});

describe('removing with a way back', () => {
  beforeEach(async () => {
    await phone.open();
    for (const id of [first, second, third]) phone.set(id, 2);
    await phone.clock.advance(450);
  });
  const remove = (...ids: number[]) => phone.cart.removeWithUndo(new Set(ids), () => true);

  test('the lines come back where they stood, and stay there', async () => {
    const undo = remove(first, second);
    expect(phone.quantities).toEqual({ [third]: 2 });
    await phone.clock.advance(450);
    expect(phone.atShop).toEqual({ [third]: 2 });
    expect(undo?.()).toBe(true);
    expect([...phone.lines.keys()]).toEqual([first, second, third]);
    expect(undo?.()).toBe(false);
    await phone.clock.advance(450);
    expect([...phone.lines.keys()]).toEqual([first, second, third]);
    expect(phone.atShop).toEqual({ [first]: 2, [second]: 2, [third]: 2 });
    expect((await phone.stored(phone.account)).display_order).toEqual([first, second, third]);
  });

  test('only the five newest removals can be undone', () => {
    const ids = phone.onSale.slice(0, 6);
    for (const id of ids) phone.set(id, 1);
    const undos = ids.map((id) => remove(id));
    expect(undos.map((undo) => undo?.())).toEqual([false, true, true, true, true, true]);
  });

  const change = (more: JsonObject) => phone.products.remember([phone.product(first, more)]);
  test.each<[string, () => unknown]>([
    ['a line was added again', () => phone.set(first, 1)],
    ['too few are left', () => change({ stock_quantity: 1 })],
    ['it is another product now', () => change({ type: 'variation' })],
    ['it can no longer be bought', () => change({ is_in_stock: false })],
  ])('nothing comes back when %s', (_, happens) => {
    const undo = remove(first, second);
    happens();
    expect([undo?.(), phone.lines.has(second)]).toEqual([false, false]);
  });

  test('nothing comes back into the cart of somebody else', async () => {
    const undo = remove(first, second);
    await phone.auth.logout();
    expect(undo?.()).toBe(false);
    expect(phone.lines.has(second)).toBe(false);
  });

  test('refuses what is not in the cart', () => {
    expect(remove()).toBeUndefined();
    expect(remove(first, 1)).toBeUndefined();
    expect(phone.lines.has(first)).toBe(true);
  });
});

describe('the lines', () => {
  test('of an account are awaited until the shop has told of them', async () => {
    await phone.cart.initialize();
    phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
    await phone.signIn();
    await phone.clock.advance(0);
    expect([phone.cart.awaited, phone.cart.message]).toEqual([true, expect.any(String)]);
    phone.onRequest = (_, ask) => ask();
    await phone.cart.sync();
    expect([phone.cart.awaited, phone.cart.message]).toEqual([false, undefined]);
  });

  test('of a guest are awaited in the account until they have moved there', async () => {
    await phone.open();
    await phone.signIn();
    await phone.cart.sync();
    await phone.auth.logout();
    phone.set(first, 1);
    await phone.clock.advance(450);
    phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
    await phone.signIn();
    await phone.clock.advance(0);
    expect([phone.cart.awaited, phone.lines.size]).toEqual([true, 0]);
    phone.onRequest = (_, ask) => ask();
    await phone.cart.sync();
    expect([phone.cart.awaited, phone.lines.has(first)]).toEqual([false, true]);
  });

  test('show what has left the shop, and the newest copy of everything else', async () => {
    await phone.open();
    phone.set(first, 1);
    phone.set(second, 1);
    await phone.clock.advance(450);
    phone.onRequest = async (_, ask) => {
      const answer = await ask();
      // The catalog changes while the answer is on its way.
      phone.cart.catalogInvalidated();
      phone.products.remember([phone.product(first, { name: 'Newest' }), phone.product(third)]);
      return answer;
    };
    phone.shop.catalog.remove(second);
    await phone.cart.sync();
    expect(phone.lines.get(first)?.product.name).toBe('Newest');
    expect(phone.lines.has(third)).toBe(false);
    phone.onRequest = (_, ask) => ask();
    await phone.cart.sync();
    expect(phone.lines.get(second)?.product).toMatchObject({ inStock: false, purchasable: false });
  });

  test('bring new prices, and never wipe out the photos and texts that a page has read', async () => {
    await phone.open();
    const { catalog } = phone.shop;
    const [board] = catalog.list.filter(({ id, photoCount }) => photoCount > 1 && phone.onSale.includes(id));
    if (!board) throw new Error('No product with several photos is on sale');
    const page = new Product(productDetail(catalog, board, phone.clock.now()));
    phone.products.remember([page], { by: 'page' });
    phone.set(page.id, 1, page);
    await phone.clock.advance(450);
    catalog.change(page.id, { price: 4321 });
    await phone.cart.sync();
    const known = phone.products.get(page.id);
    expect(known).toMatchObject({ price: 4321, description: page.description, images: page.images });
    expect([page.images.length > 1, page.description !== '']).toEqual([true, true]);
    expect(phone.lines.get(page.id)?.product).toBe(known);
  });

  test('keep apart what the shop names by the products alone', () => {
    const snapshots = new CartSnapshots();
    const row = (id: number) => ({ quantity: 1, product: { id, name: `کالای ${id}` } });
    const asked = snapshots.invalidate();
    snapshots.catalogRow(row(2), snapshots.generation);
    expect(snapshots.catalogRow(row(1), asked)).toEqual(row(1));
  });
});

describe('the way to the checkout', () => {
  test('is open for a confirmed cart of an account, and carries its token', async () => {
    await phone.cart.initialize();
    await expect(phone.cart.checkoutRequest('GET', '/checkout')).rejects.toMatchObject({ status: 401 });
    await phone.open();
    phone.shop.faults.plan('POST /app-api/checkout/quote', {
      kind: 'refuse',
      status: 200,
      body: { quote: 1 },
    });
    expect(await phone.cart.checkoutRequest('POST', '/checkout/quote', { coupons: [] })).toEqual({
      quote: 1,
    });
    const { token } = await phone.stored(phone.account);
    expect(phone.requests.at(-1)).toMatchObject({
      headers: { 'X-Zelvora-Cart': token },
      body: { coupons: [] },
    });
    phone.set(first, 1);
    await expect(phone.cart.checkoutRequest('GET', '/checkout')).rejects.toMatchObject({
      status: 409,
      message: 'ابتدا تغییرات سبد را هماهنگ کنید.',
    });
    // What has become of an order can be asked all the same.
    await expect(phone.cart.checkoutRequest('GET', '/checkout/operations/none')).rejects.toMatchObject({
      status: 404,
    });
  });
});
