/*
 * Tests how one inbox item becomes an order notice, and how announced events are looked up with
 * retries. The first part calls OrderNotice directly with variations of one good item. The second
 * runs recoverOrderNotices through a helper with scripted pages and a fake clock, and compares the
 * paths, the times and what was handed over.
 */
import { expect, test } from 'vitest';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { OrderNotice } from './order-notice.ts';
import { recoverOrderNotices } from './recover-order-notices.ts';

const eventId = 'wp-panel:41';
/**
 * A complete unread order notification. The changes are spread last, so each row below replaces
 * just the fields it names.
 */
const item = (changes: JsonObject = {}): JsonObject => ({
  event_id: eventId,
  kind: 'order.updated',
  read: false,
  order_id: 12,
  created_at: '2026-12-30T08:00:00Z',
  status: 'wc-processing',
  status_label: 'در حال پردازش',
  ...changes,
});

test('only the ids of order events count', () => {
  // The longer good id has 16 digits, the most that validEvent takes; the third bad one has 17.
  const good = ['1', '4200000000000001'];
  const bad = ['0', '01', '12345678901234567', '12a', ''];
  expect(good.every((id) => OrderNotice.validEvent(`wp-panel:${id}`))).toBe(true);
  expect(bad.some((id) => OrderNotice.validEvent(`wp-panel:${id}`))).toBe(false);
});

// Undefined means no notice at all, while empty texts mean a notice without a readable status or
// label. A known status brings its own Persian word, whatever the label says; a malformed one
// drops the label too.
test.each<[string, JsonObject, [status: string, label: string] | undefined]>([
  ['an ordinary one', {}, ['processing', 'در حال پردازش']],
  ['shipped, whatever its label', { status: 'shipped', status_label: 'x' }, ['shipped', 'تحویل شده']],
  ['completed without a label', { status: 'wc-completed', status_label: null }, ['completed', 'تکمیل شده']],
  ['a malformed status', { status: 'Processing' }, ['', '']],
  ['an object that is no status', { status: 'constructor', status_label: 1 }, ['constructor', '']],
  ['a label with Latin letters', { status_label: 'در حال X' }, ['processing', '']],
  ['a label of 49 letters', { status_label: 'ا'.repeat(49) }, ['processing', '']],
  ['a label of nothing to see', { status_label: '\u200c \u200c' }, ['processing', '']],
  ['read', { read: true }, undefined],
  ['not known to be unread', { read: null }, undefined],
  ['an order id in a text', { order_id: '12' }, undefined],
  ['another event', { event_id: 'wp-panel:42' }, undefined],
  ['no date', { created_at: 'yesterday' }, undefined],
])('a notice from an item: %s', (_, changes, expected) => {
  const notice = OrderNotice.resolve(item(changes), eventId);
  expect(notice && [notice.status, notice.label]).toEqual(expected);
});

async function recover(eventIds: readonly string[], pages: readonly JsonObject[][]) {
  const clock = new FakeClock();
  const began = clock.now();
  const reads: (readonly [path: string, ms: number])[] = [];
  const found: unknown[] = [];
  // Not awaited yet: the retries wait on the fake clock, which moves only in the next step.
  const run = recoverOrderNotices({
    clock,
    isCurrent: () => true,
    eventIds: new Set(eventIds),
    onItems: async (notices) => void found.push(notices.map(({ eventId }) => eventId)),
    readInbox: async (path) => {
      reads.push([path, clock.now() - began]);
      return { items: pages[reads.length - 1] ?? [] };
    },
  });
  await clock.advance(5000);
  await run;
  return { reads, found };
}

test('one event is looked for alone, three times at most', async () => {
  const path = '/account/notifications?before=42&limit=1';
  const { reads, found } = await recover([eventId, 'shop:1'], []);
  // "shop:1" is no valid event, which leaves one id and so the single-event path, before 41 + 1 =
  // 42. The waits of 0, 400 and 800 ms add up to these times.
  expect(reads).toEqual([0, 400, 1200].map((ms) => [path, ms]));
  expect(found).toEqual([]);
  // More than a number can hold exactly.
  const long = await recover(['wp-panel:9999999999999999'], []);
  expect(long.reads[0]?.[0]).toBe('/account/notifications?before=10000000000000000&limit=1');
});

test('several events are looked for together, and each is handed over once', async () => {
  const other = item({ event_id: 'wp-panel:42' });
  const { reads, found } = await recover([eventId, 'wp-panel:42'], [[item()], [item(), other]]);
  expect(reads.map(([path]) => path)).toEqual(Array(2).fill('/account/notifications?limit=30'));
  // The second page repeats event 41, but it is no longer pending and is left out. With 42 found
  // nothing is pending, so there is no third read.
  expect(found).toEqual([[eventId], ['wp-panel:42']]);
});
