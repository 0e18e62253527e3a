/*
 * Tests the editing of titles and rates through `NativeManagement` against the sample shop. Each
 * test gets a new shop with a fake clock and two signed-in phones. Trouble is staged by replacing
 * `phone.onRequest` or planning a fault in the shop. Outcomes are judged by what the shop holds,
 * by the log of request names and by the edit kept in the secure store. A rate is published only
 * as the clock moves, so those tests advance it between an edit and a check.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import { NotStored } from '../../data/not-stored.ts';
import type { StoreRates } from '../../domain/store-rates.ts';
import type { HttpResponse } from '../../platform/platform.ts';
import { type AdminPhone, BackOffice } from './back-office.testing.ts';

let office: BackOffice;
let phone: AdminPhone;
let other: AdminPhone;
// Both phones use the same account, but each has its own controller and secure store, so what one
// changes reaches the other through the shop.
beforeEach(async () => {
  office = new BackOffice();
  phone = await office.open();
  other = await office.open();
});

/** Loses the next request to a path, or only its answer. */
function lose(what: 'request' | 'answer', path: string): void {
  phone.onRequest = async (name, ask) => {
    if (name !== path) return ask();
    // Passing requests on is restored before the failure, so the reading that follows a lost write
    // gets through.
    phone.onRequest = (_, next) => next();
    // For a lost answer the shop has carried out the request before the error; for a lost request
    // it never hears of it.
    if (what === 'answer') await ask();
    throw new ConnectionError('Lost');
  };
}

describe('a title', () => {
  let path: string;
  beforeEach(() => {
    // Set for each test, because the product's id comes from the new shop.
    path = `/admin/products/${office.product}/title`;
  });
  // The default is evaluated at each call, so it is the phone of the running test.
  const read = (who = phone) => who.management.readAdminTitle(office.product);

  test('is written from what was read last, and can be written again from the answer', async () => {
    const base = await read();
    expect(base).toMatchObject({ id: office.product, title: office.title });
    // The blanks around the text are cut before it is sent, as the shop's title shows.
    const next = await phone.management.editAdminTitle(base, '  برد تازه ');
    expect(office.title).toBe('برد تازه');
    // The first write has put `next` in the place of `base`, so `base` is refused. That refusal
    // comes before the ledger is cleared, and `next` stays usable.
    await expect(phone.management.editAdminTitle(base, 'دیگر')).rejects.toMatchObject({ status: 409 });
    await phone.management.editAdminTitle(next, 'برد تازه‌تر');
    expect(office.title).toBe('برد تازه‌تر');
  });

  test('that somebody else has changed meanwhile is not overwritten, and must be read again', async () => {
    // Both start from the same revision, which the colleague's write then makes stale.
    const [mine, theirs] = [await read(), await read(other)];
    await other.management.editAdminTitle(theirs, 'از همکار');
    await expect(phone.management.editAdminTitle(mine, 'از من')).rejects.toMatchObject({
      status: 409,
      message: 'اطلاعات تغییر کرده است. دوباره بخوانید و تأیید کنید.',
    });
    expect(office.title).toBe('از همکار');
    // This second refusal comes from the phone itself: the failed write left no title to start
    // from. The log below therefore has one PUT, and no GET after it, since 409 needs no settling.
    await expect(phone.management.editAdminTitle(mine, 'از من')).rejects.toMatchObject({ status: 409 });
    expect(phone.requests).toEqual([`GET ${path}`, `PUT ${path}`]);
  });

  test('is written once when the answer is lost, and the shop tells whether it was', async () => {
    // Set before the title is read; the GET has another name and passes.
    lose('answer', `PUT ${path}`);
    await phone.management.editAdminTitle(await read(), 'نوشته شد');
    // The last GET is the one that settles the lost PUT.
    expect(phone.requests).toEqual([`GET ${path}`, `PUT ${path}`, `GET ${path}`]);

    // This time the shop never got the PUT, so the settling GET finds the old title and the edit
    // ends in 503.
    lose('request', `PUT ${path}`);
    const base = await read();
    await expect(phone.management.editAdminTitle(base, 'گم شد')).rejects.toMatchObject({ status: 503 });
    expect(office.title).toBe('نوشته شد');
    await expect(phone.management.editAdminTitle(base, 'گم شد')).rejects.toMatchObject({ status: 409 });
  });

  test('counts as written only by an answer to this very request', async () => {
    const base = await read();
    // Title and revision of the answer are right and only its `request_id` is not, so the edit
    // goes on to a GET, which this rewriting leaves alone.
    phone.rewrite(`PUT ${path}`, (body) => ({ ...body, request_id: 'another' }));
    await phone.management.editAdminTitle(base, 'تازه');
    expect(phone.requests.at(-1)).toBe(`GET ${path}`);
  });

  // The headers replace those of the same name in the shop's answer. Without `no-store`, or with
  // an age above zero, the answer is refused as 502; the last row shows that upper and lower case
  // do not matter.
  test.each([
    [{ 'cache-control': 'no-cache' }, 502],
    [{ age: '3' }, 502],
    [{ 'cache-control': 'Private, NO-STORE', age: '0' }, undefined],
  ])('read with %o', async (headers, status) => {
    phone.rewrite('GET', (body) => body, headers);
    const outcome = await read().then(
      () => undefined,
      (error) => error.status,
    );
    expect(outcome).toBe(status);
  });

  // The limit is 512 code points. The 512 plugs take 1024 UTF-16 units and still pass, while 513
  // letters do not. The blanks are trimmed to an empty title.
  test.each([
    ['x'.repeat(513), 400],
    ['🔌'.repeat(512), undefined],
    ['یک\nدو', 400],
    ['a<b', 400],
    ['   ', 400],
  ])('of another form: %#', async (text, status) => {
    const outcome = await phone.management.editAdminTitle(await read(), text).then(
      () => undefined,
      (error) => error.status,
    );
    expect(outcome).toBe(status);
  });

  test('is read by one at a time, beside the rates', async () => {
    // Not awaited: the busy mark is set before the first await inside, so the second reading meets
    // it and gets 423. The rates do not look at that mark.
    const first = read();
    await expect(read()).rejects.toMatchObject({ status: 423 });
    await phone.management.readAdminCurrency();
    await first;
  });

  test('read before the account has changed must be read again, by who still has the right', async () => {
    const base = await read();
    // The account keeps its right, so the edit fails with 409 for its outdated start and not with
    // 403; reading again is enough.
    phone.auth.accountInvalidated('order.updated');
    await expect(phone.management.editAdminTitle(base, 'تازه')).rejects.toMatchObject({ status: 409 });
    await phone.management.editAdminTitle(await read(), 'تازه');
  });

  test('is closed to who loses the right while the shop answers', async () => {
    const base = await read();
    phone.onRequest = async (_, ask) => {
      const answer = await ask();
      // The shop has already answered by now, so the right ends between the answer and its use.
      phone.auth.setNativeAccountForeground(false);
      return answer;
    };
    await expect(phone.management.editAdminTitle(base, 'تازه')).rejects.toMatchObject({ status: 403 });
    // The id 0 is wrong as well, but the right is checked first. Once the right is back, the same
    // call gives 400. Neither call sends anything, so the handler above does not take the right
    // away again.
    await expect(phone.management.readAdminTitle(0)).rejects.toMatchObject({ status: 403 });
    phone.auth.setNativeAccountForeground(true);
    await phone.auth.refreshProfile();
    await expect(phone.management.readAdminTitle(0)).rejects.toMatchObject({ status: 400 });
    await phone.signIn();
    await expect(phone.management.editAdminTitle(base, 'تازه')).rejects.toMatchObject({ status: 409 });
  });
});

describe('a rate', () => {
  const read = (who = phone) => who.management.readAdminCurrency();
  const edit = (base: StoreRates, amount = 140_000, who = phone) =>
    who.management.editAdminCurrency('USD', amount, '2026-12-30', base);
  const check = (who = phone) => who.management.checkAdminCurrency();
  // Read by the other phone, which keeps the log and the open edit of the first one out of it.
  const dollar = async () => (await read(other)).rates[0]?.priceToman;

  test('is kept until the shop has published it, and the next edit starts from the new rates', async () => {
    const before = await read();
    // While the edit is open, the result carries the rates that it started from.
    expect(await edit(before)).toEqual({ outcome: 'pending', rates: before });
    expect(phone.management.adminCurrencyPending).toBe(true);
    await expect(edit(before)).rejects.toMatchObject({ status: 423 });
    // After 1500 the shop is still at work, after 3500 in all it has published. Other tests
    // advance by 4000 or more to be past that.
    await office.clock.advance(1500);
    expect(await check()).toMatchObject({ outcome: 'pending' });
    await office.clock.advance(2000);
    const { outcome, rates } = await check();
    expect(outcome).toBe('confirmed');
    expect(rates.rates[0]).toMatchObject({ priceToman: 140_000, effectiveDate: '2026-12-30' });
    expect(phone.journal).toBeUndefined();
    // The rates from the check serve as the next start, without another reading.
    expect(await edit(rates, 141_000)).toMatchObject({ outcome: 'pending' });
  });

  test('is asked for after a restart, and never sent twice', async () => {
    const before = await read();
    await edit(before);
    // The new run has a new controller over the same stored texts.
    phone.restart();
    await phone.auth.restore();
    await phone.auth.refreshProfile();
    // Nothing is known of the edit until the store has been read, which the next `read()` does
    // without a request.
    expect(phone.management.adminCurrencyPending).toBe(false);
    // Emptied after the first POST, so a POST found at the end would be a second sending.
    phone.requests.splice(0);
    expect(await read()).toEqual(expect.objectContaining({ revision: before.revision }));
    expect(phone.requests).toEqual([]);
    expect(phone.management.adminCurrencyPending).toBe(true);
    await office.clock.advance(4000);
    expect(await check()).toMatchObject({ outcome: 'confirmed' });
    expect(phone.requests.filter((name) => name.startsWith('POST'))).toEqual([]);
  });

  test('whose request never arrived is settled, and can no longer arrive', async () => {
    let late: (() => Promise<HttpResponse>) | undefined;
    const before = await read();
    phone.onRequest = async (name, ask) => {
      if (!name.startsWith('POST')) return ask();
      // Keeps the undelivered request, so that it can be delivered after the edit is settled.
      late = ask;
      throw new ConnectionError('Lost');
    };
    expect(await edit(before)).toEqual({ outcome: 'conflict', rates: before });
    expect(phone.journal).toBeUndefined();
    // The shop refuses the latecomer, and the dollar stays at 129_500 however far the clock moves.
    expect((await late?.())?.status).toBe(409);
    await office.clock.advance(10_000);
    expect(await dollar()).toBe(129_500);
  });

  test('whose answer was lost goes on', async () => {
    lose('answer', 'POST /admin/currency');
    // The shop has the edit although the phone saw an error, so it is open and not a conflict as
    // in the test before.
    expect(await edit(await read())).toMatchObject({ outcome: 'pending' });
    await office.clock.advance(4000);
    expect(await check()).toMatchObject({ outcome: 'confirmed' });
  });

  test('of two administrators at once: the second one hears of the first', async () => {
    const [mine, theirs] = [await read(), await read(other)];
    await edit(mine);
    // Both edits name the same revision as their start. The second is taken as pending and becomes
    // a conflict once the first is published.
    expect(await edit(theirs, 150_000, other)).toMatchObject({ outcome: 'pending' });
    await office.clock.advance(5000);
    expect(await check(other)).toMatchObject({ outcome: 'conflict' });
    expect(await check()).toMatchObject({ outcome: 'confirmed' });
    expect(await dollar()).toBe(140_000);
  });

  test('that was published and changed again before anybody asked is settled too', async () => {
    await edit(await read());
    await office.clock.advance(5000);
    // The colleague starts from the published 140_000. When the first phone asks, the rates show
    // 150_000, which is not its edit, so it can not be confirmed.
    await edit(await read(other), 150_000, other);
    await office.clock.advance(5000);
    expect(await check()).toMatchObject({ outcome: 'conflict' });
    expect((await read()).rates[0]?.priceToman).toBe(150_000);
  });

  test('is not sent when it can not be kept', async () => {
    const before = await read();
    // Filled after the reading. The log shows that an edit is stored before it is sent: there is
    // no POST.
    phone.storeIsFull = true;
    await expect(edit(before)).rejects.toThrow(NotStored);
    expect(phone.requests).toEqual(['GET /admin/currency']);
  });

  // Each row is laid over answers that would confirm the edit, as the empty last row shows.
  test.each([
    [{ state: 'pending', status: 'failed' }, 'unknown'],
    [{ state: null, status: 'running' }, 'pending'],
    [{ state: 'cancelled' }, 'failed'],
    [{ state: 'superseded' }, 'conflict'],
    [{ state: 'soon' }, 'unknown'],
    [{ state: 'publishing', request_id: 'another' }, 'unknown'],
    [{ state: 'confirmed', committed_state_revision: `sha256:${'0'.repeat(64)}` }, 'unknown'],
    [{ yuan_price: 1 }, 'unknown'], // it has published more than the edit
    [{}, 'confirmed'],
  ])('of which the shop says %o', async (answer, outcome) => {
    await edit(await read());
    await office.clock.advance(5000);
    // The beginning of the name covers the rates and the paths below them, so `yuan_price` also
    // changes the fresh rates that the edit is compared with.
    phone.rewrite('GET /admin/currency', (body) => ({ ...body, ...answer }));
    expect(await check()).toMatchObject({ outcome });
    // A settled edit leaves the store; one that is pending or unknown stays to be asked about
    // again.
    expect(phone.journal === undefined).toBe(['failed', 'conflict', 'confirmed'].includes(outcome));
  });

  // 409 and 412 settle the edit, while 404 and 500 prove nothing about it and leave it open.
  test.each([
    [404, 'unknown'],
    [409, 'conflict'],
    [412, 'conflict'],
    [500, 'unknown'],
  ])('for which the shop answers with %i', async (status, outcome) => {
    await edit(await read());
    // The shop's own paths begin with `/app-api`, which the names in the phone's log leave out.
    office.shop.faults.plan('GET /app-api/admin/currency/requests/*', { kind: 'refuse', status });
    expect(await check()).toMatchObject({ outcome });
    expect(phone.journal === undefined).toBe(outcome === 'conflict');
  });

  test('that can not be, or is none, is not sent', async () => {
    const base = await read();
    // The first amount is one above the highest, 9_999_999_999. The second date does not exist in
    // the calendar. The third row is the rate that the shop already has.
    for (const [amount, date] of [
      [10_000_000_000, '2026-12-30'],
      [140_000, '2025-02-30'],
      [129_500, '2026-12-21'],
    ] as const) {
      const sent = phone.management.editAdminCurrency('USD', amount, date, base);
      await expect(sent).rejects.toMatchObject({ status: 400 });
    }
    expect(phone.requests).toEqual(['GET /admin/currency']);
  });

  test('kept in a form that nobody can read stays, and closes the rates', async () => {
    await edit(await read());
    const [key = ''] = [...phone.texts.keys()].filter((name) => name.startsWith('zelvora.admin-currency.'));
    // After a restart the edit is taken from the store, so `read()` meets the text that is put
    // there.
    phone.restart();
    await phone.auth.restore();
    await phone.auth.refreshProfile();
    // This is JSON but lacks what an edit needs, which gives 502; the text below is no JSON at all
    // and gives 503.
    phone.texts.set(key, '{"id":"x"}');
    await expect(read()).rejects.toMatchObject({ status: 502 });
    phone.texts.set(key, 'x');
    await expect(read()).rejects.toMatchObject({ status: 503 });
    expect(phone.journal).toBe('x');
  });
});
