/*
 * Checks the pure step that turns products, cart lines and inbox pages into the short texts of the
 * widgets. Each test mixes fit entries with ones that fail for a single reason, then compares the
 * whole result, so a wrong order, a missing limit or an entry let through shows up at once. Prices
 * and counts are expected in Persian digits.
 */
import { expect, test } from 'vitest';
import type { JsonObject, JsonValue } from '../../base/json.ts';
import { CartLine } from '../../data/cart-line.ts';
import { sampleProduct } from '../../data/scripted-shop.testing.ts';
import { Product } from '../../domain/product.ts';
import { WidgetRows } from './widget-rows.ts';

const prices = { price: '1250000', currency_code: 'IRT', currency_minor_unit: 0 };

function product(id: number, more: JsonObject = {}) {
  return new Product(sampleProduct(id, { prices, ...more }));
}

test('featured products stand once each, under a clean title, with a price that a shopper can trust', () => {
  const range = { min_amount: '1250000', max_amount: '2000000' };
  // The second product 1 is a repetition. The first product 2 has a title of nothing but control
  // signs, yet its id already counts as seen, so 'Board two' does not appear either. Products 4 to
  // 8 keep their row and lose only the price.
  const rows = WidgetRows.products([
    product(1, { name: '  Board\u202e one\n\ttwo ' }),
    product(1, { name: 'Board again' }),
    product(2, { name: '\u2067\u0001' }),
    product(2, { name: 'Board two' }),
    product(0),
    product(3, { type: 'variable', prices: { ...prices, price_range: range } }),
    product(4, { prices: { ...prices, currency_code: 'USD' } }),
    product(5, { prices: { ...prices, currency_minor_unit: 7 } }),
    product(6, { prices: { ...prices, currency_minor_unit: '0' } }),
    product(7, { prices: { ...prices, price: '0' } }),
    product(8, { is_in_stock: false }),
    product(9, { name: '👩‍🔧'.repeat(101) }),
  ]);
  expect(rows.map(({ id, price }) => [id, price])).toEqual([
    [1, '۱٬۲۵۰٬۰۰۰ تومان'],
    [3, 'از ۱٬۲۵۰٬۰۰۰ تومان'],
    [4, undefined],
    [5, undefined],
    [6, undefined],
    [7, undefined],
    [8, undefined],
    [9, '۱٬۲۵۰٬۰۰۰ تومان'],
  ]);
  expect(rows[0]?.name).toBe('Board one two');
  // One such sign is several code points joined together. The cut from 101 to 100 must count whole
  // signs, or the last one would fall apart.
  expect(rows.at(-1)?.name).toBe('👩‍🔧'.repeat(100));
  expect(WidgetRows.products(Array.from({ length: 20 }, (_, at) => product(at + 1)))).toHaveLength(12);
});

test('of favourites and cart the first four with a title are shown', () => {
  const named = (id: number, name: string) => product(id, { name });
  const products = ['A', '\u0007', 'B', 'C', 'D', 'E'].map((name, at) => named(at + 1, name));
  expect(WidgetRows.favorites(products)).toEqual(['A', 'B', 'C', 'D']);
  // The quantity is the id times 1000, except that 'B' with id 3 gets zero. 'B' and the untitled
  // id 2 drop out before the limit of four applies, which lets 'E' with id 6 in.
  const lines = products.map((each) => new CartLine(each, each.id === 3 ? 0 : each.id * 1000));
  expect(WidgetRows.cart(lines)).toEqual(['A × ۱٬۰۰۰', 'C × ۴٬۰۰۰', 'D × ۵٬۰۰۰', 'E × ۶٬۰۰۰']);
});

test('each order is told once, by its newest event', () => {
  const event = (order: number, number: string, more: JsonObject = {}): JsonObject => ({
    kind: 'order.updated',
    order_id: order,
    event_id: `wp-panel:${number}`,
    read: false,
    created_at: '2026-12-30T08:00:00Z',
    status: 'processing',
    ...more,
  });
  const orders = (...items: JsonValue[]) => WidgetRows.orders({ items, unread_count: 0 });
  // The first two event numbers differ by one above 2^53, where a plain number cannot tell them
  // apart. 12:00 at +03:30 is 08:30 UTC, so order 2 comes before order 1 at 08:00. Order 3 has an
  // unknown state and gets the general label; order 4 is one too many.
  expect(
    orders(
      event(1, '9007199254740993', { status: 'wc-shipped' }),
      event(1, '9007199254740992'),
      event(2, '1', { created_at: '2026-12-30T12:00:00+03:30', status: 'on-hold' }),
      event(3, '5', { created_at: '2026-12-29T08:00:00Z', status: 'lost' }),
      event(4, '6', { created_at: '2026-12-28T08:00:00Z' }),
    ),
  ).toEqual(['در انتظار تأیید پرداخت', 'تحویل شده', 'وضعیت تازه']);

  // Each entry spoils one field of an event that would otherwise be shown, so that field alone
  // explains the refusal.
  const unfit: JsonObject[] = [
    { kind: 'message.created' },
    { order_id: 0 },
    { order_id: '5' },
    { event_id: 'wp-panel:05' },
    { event_id: 'wp-panel:12345678901234567' },
    { read: 1 },
    { created_at: 'yesterday' },
    { status: '' },
  ];
  expect(orders('text', null, ...unfit.map((more) => event(5, '7', more)))).toEqual([]);
  // A spoilt item is skipped quietly, but a page without a list or without a whole number as its
  // count is an error.
  const pages: JsonObject[] = [
    { items: [] },
    { items: {}, unread_count: 0 },
    { items: [], unread_count: '0' },
  ];
  for (const page of pages) expect(() => WidgetRows.orders(page)).toThrow('Unexpected inbox page');
});
