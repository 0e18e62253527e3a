/*
 * Checks the history state against a test phone and its shop: paging, the stored list when the
 * shop can't be reached, a failed write and answers of an odd shape. openHistory fills the shop,
 * opens a history and waits for its restore, so each test starts after the first page was asked
 * for. Faults are then planned on the shop or the phone before the next load.
 */
import { expect, test, vi } from 'vitest';
import { ConnectionError } from '../../../base/errors.ts';
import type { JsonObject } from '../../../base/json.ts';
import { NotStored } from '../../../data/not-stored.ts';
import { AuthRequestGateway } from '../request-gateway.ts';
import { RequestPhone } from '../request-phone.testing.ts';
import { RequestHistoryState } from './request-history-state.ts';

async function openHistory(requests: number) {
  const phone = await RequestPhone.open();
  const ask = () =>
    phone.shop.requests.submit(phone.account, crypto.randomUUID(), {
      form_type: 'foreign',
      schema_revision: 'foreign-2',
      fields: {},
    });
  for (let count = 0; count < requests; count++) ask();
  // Each call gives a new state over the same store, as if the page were opened again later.
  const open = () => new RequestHistoryState(new AuthRequestGateway(phone.auth), phone.store);
  const history = open();
  await history.restore();
  return { phone, ask, open, history };
}

test('pages follow each other, and what moved on to the next one is shown once', async () => {
  const { history, ask } = await openHistory(30);
  expect([history.items.length, history.hasMore]).toEqual([12, true]);
  // The new request pushes the others back by one, so the twelfth, already shown, comes again on
  // the second page. The shop now has 31, but the list ends at 30 without a double: 12, then 11
  // new, then 7.
  ask();
  while (history.hasMore) await history.load({ more: true });
  expect(history.items).toHaveLength(30);
  expect(new Set(history.items.map(({ id }) => id)).size).toBe(30);
  // A load without `more` starts over and drops the later pages.
  await history.load();
  expect(history.items).toHaveLength(12);
});

test('without the shop the last list stays, and another try begins with the first page', async () => {
  const { phone, open } = await openHistory(14);
  // The history opened above has already stored its first twelve, which the next one recalls.
  phone.onRequest = () => Promise.reject(new ConnectionError('offline'));
  const history = open();
  await history.restore();
  expect(history).toMatchObject({ cached: true, error: 'دریافت درخواست‌ها انجام نشد.' });
  expect(history.items).toHaveLength(12);
  await history.load({ more: true }); // as every movement near the end asks
  // Asking for more while the stored list shows must not clear the error.
  expect(history.error).toBe('دریافت درخواست‌ها انجام نشد.');
  phone.onRequest = (_, ask) => ask();
  // Empties the record of names, so that only what retry asks for is compared below.
  phone.takeNames();
  await history.retry();
  // retry asks for more only if the list is not the stored one; here it is, so page 1 comes first.
  expect(phone.takeNames()).toEqual(['GET /account/requests?page=1']);
  expect(history).toMatchObject({ cached: false, error: undefined, hasMore: true });
});

test('a full phone shows the list, and says that it could not be stored', async () => {
  const { phone, history } = await openHistory(2);
  vi.spyOn(phone.secureStore, 'write').mockRejectedValue(new Error('disk full'));
  await history.load();
  // The list is stored without load waiting for it, so the error can come after load has ended.
  await vi.waitFor(() => expect(history.error).toBe(new NotStored(undefined).message));
  expect(history.items).toHaveLength(2);
});

test('an answer without a readable list does not say that nothing was asked for', async () => {
  const { phone, history } = await openHistory(2);
  // The status is 200, yet `items` is an object and not a list, so the answer has to count as a
  // failure.
  const body = { items: { 1: { id: 5 } } };
  phone.shop.faults.plan('GET /app-api/account/requests', { kind: 'refuse', status: 200, body }, 1);
  await history.load();
  expect(history).toMatchObject({ error: 'دریافت درخواست‌ها انجام نشد.' });
  expect(history.items).toHaveLength(2);
  // The stored list must outlive the bad answer, too.
  expect(await phone.store.history(phone.account)).toHaveLength(2);
});

test('a shop that names the same page again has no more, and the phone remembers a hundred', async () => {
  const { phone, open } = await openHistory(1);
  const items: JsonObject[] = Array.from({ length: 150 }, (_, id) => ({ id }));
  // next_page names the page just read, which outweighs has_more: true. Following it would ask for
  // page 1 without end.
  const answer = { items, pagination: { next_page: 1, has_more: true } };
  phone.shop.faults.plan('GET /app-api/account/requests', { kind: 'refuse', status: 200, body: answer }, 1);
  const history = open();
  await history.restore();
  expect([history.items.length, history.hasMore]).toEqual([150, false]);
  const stored = await phone.secureStore.read(`zelvora.request-history.${phone.account}`);
  // All 150 are shown, but only ids 0 to 99 are stored, in the shape in which the shop sent them.
  expect(JSON.parse(stored ?? '')).toEqual(items.slice(0, 100));
});
