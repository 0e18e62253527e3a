/*
 * Runs the message center against a simulated phone and shop, and checks which rows stand after
 * paging, renewing, searching and failing. Each test opens a phone of its own; `onRequest` and the
 * planned faults decide how the shop answers, and a second center on the same phone plays the next
 * start.
 */
import { expect, test } from 'vitest';
import { deferred } from '../../base/deferred.ts';
import { ConnectionError } from '../../base/errors.ts';
import type { JsonValue } from '../../base/json.ts';
import { MessagePhone } from './message-phone.testing.ts';

test('conversations come page by page; the next start shows the first ones without the shop', async () => {
  const phone = await MessagePhone.open();
  const ids = Array.from({ length: 15 }, () => phone.converse());
  const center = phone.center();
  const seen = new Set<string>();
  // Notes the label at every notification that finds rows. A single entry in the set proves that
  // the schema was in place before the first row showed.
  center.addListener(() => void (center.items.length > 0 && seen.add(center.schema.statusLabel('open'))));
  await center.initialize();
  expect([center.items.length, center.hasMore, center.schema.canCreate]).toEqual([12, true, true]);
  // What their states are called comes with them.
  expect([...seen]).toEqual(['در انتظار پاسخ']);
  // One of the second page comes to the front, so the next page repeats one of the first.
  phone.answer(ids[0] ?? 0, 'پاسخ');
  // The first page held the 12 newest. With ids[0] now in front, the second holds ids[3], ids[2]
  // and ids[1]; ids[3] is there already, so 12 + 3 - 1 = 14, and ids[0] itself is still missing.
  await center.loadMore();
  expect([center.items.length, center.hasMore]).toEqual([14, false]);
  expect(new Set(center.items.map(({ id }) => id)).size).toBe(14);

  phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
  const next = phone.center();
  await next.initialize();
  expect(next).toMatchObject({ offline: true, error: 'اتصال کامل نشد. دوباره تلاش کنید.' });
  // 12 and not 14: the record is written when the first page is read, and `loadMore` leaves it
  // alone.
  expect([next.items.length, next.schema.statusLabel('open')]).toEqual([12, 'در انتظار پاسخ']);
});

test('an old conversation that was read, and one that has an answer, leave the list whole', async () => {
  const phone = await MessagePhone.open();
  const ids = Array.from({ length: 30 }, () => phone.converse()).toReversed();
  const [read = 0, answered = 0] = ids.slice(20);
  phone.answer(read, 'پاسخ');
  phone.answer(answered, 'پاسخ');
  // Answered from the oldest to the newest, these twenty keep their order and push `answered` and
  // `read` down to places 21 and 22, on the second page of twelve.
  for (const id of ids.slice(0, 20).toReversed()) phone.answer(id, 'پاسخ');
  const center = phone.center();
  await center.initialize();
  for (let page = 2; page <= 3; page++) await center.loadMore();
  const listed = () => center.items.map(({ id }) => Number(id));
  const unread = (id: number) => center.items.find((item) => Number(item.id) === id)?.unread_count;
  const before = listed();
  expect([before.length, unread(read), unread(answered)]).toEqual([30, 1, 1]);

  await phone.openThread(read);
  // `renew` does not bring this row again, so without this call it would go on showing 1 unread.
  center.markRead(read);
  phone.answer(answered, 'پاسخی دیگر');
  await center.renew();
  // `answered` moves to the front without leaving a second row behind, and the rows from later
  // pages stay in their order.
  expect(listed()).toEqual([answered, ...before.filter((id) => id !== answered)]);
  expect([unread(read), unread(answered)]).toEqual([0, 2]);
});

test('an answer without a readable list does not say that there are no conversations', async () => {
  const phone = await MessagePhone.open();
  phone.converse();
  const center = phone.center();
  await center.initialize();
  // The status is a success, but `items` is an object where a list belongs; taken as an empty list
  // it would wipe the row that is there.
  const body = { items: { 1: { id: 5 } } };
  phone.shop.faults.plan('GET /app-api/account/messages', { kind: 'refuse', status: 200, body }, 1);
  await center.refresh();
  expect(center).toMatchObject({ error: 'اتصال کامل نشد. دوباره تلاش کنید.', loading: false });
  expect(center.items).toHaveLength(1);
});

test('a conversation without a readable number stays until the next page', async () => {
  const phone = await MessagePhone.open();
  const center = phone.center();
  const answer = (...ids: JsonValue[]) => {
    const body = { items: ids.map((id) => ({ id })), pagination: { has_more: true } };
    phone.shop.faults.plan('GET /app-api/account/messages', { kind: 'refuse', status: 200, body }, 1);
  };
  answer(5, 'x', 4);
  await center.initialize();
  expect(center.items.map(({ id }) => id)).toEqual([5, 'x', 4]);
  answer(null, '4', 3);
  await center.loadMore();
  // Merging goes by id: 'x' and null yield no key and drop out, while '4' has the same key as 4
  // and takes over its place.
  expect(center.items.map(({ id }) => id)).toEqual([5, '4', 3]);
});

test('a search never shows the rows of another one, and is not remembered', async () => {
  const phone = await MessagePhone.open();
  for (let count = 0; count < 13; count++) phone.converse();
  const center = phone.center();
  await center.initialize();
  const remembered = phone.record('list');
  const late = deferred<void>();
  phone.onRequest = async (_, ask) => {
    await late.promise;
    return ask();
  };
  // Not awaited: the old rows have to be gone as soon as the query changes, while the answer is
  // still held back.
  const older = center.refresh('پرسش');
  expect(center.items).toEqual([]);
  phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
  await center.refresh(' 1..2 ');
  // The first search is answered only now, after the second has failed. Were its answer taken,
  // `offline` would turn false again.
  late.resolve();
  await older;
  expect(center).toMatchObject({ items: [], query: '1..2', offline: true, hasMore: false });
  // Empties the names gathered so far, so that the next check speaks for `loadMore` alone.
  phone.takeNames();
  await center.loadMore();
  expect(phone.takeNames()).toEqual([]);
  phone.onRequest = (_, ask) => ask();
  // The query is the same, so the list is not started over, only read again. No error means that
  // the two dots got through in their encoded form.
  await center.refresh('1..2');
  expect([center.error, center.items]).toEqual([undefined, []]);
  // A search takes over the schema but skips the write, so the record still holds the unfiltered
  // first page.
  expect(phone.record('list')).toEqual(remembered);
});
