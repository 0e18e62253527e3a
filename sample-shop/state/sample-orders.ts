/*
 * Makes up past orders out of the products in the catalogue. `sampleOrders` chooses the goods, the
 * accounts and the dates. `makeOrder` takes a status by the order's place and derives invoice and
 * payment from it, and `lineOf` turns a product into an order line. Sums are counted as numbers
 * and written into the order as strings.
 */
import type { JsonObject } from '../../app/base/json.ts';
import type { Catalog } from '../catalog/catalog.ts';
import { chance } from '../catalog/chance.ts';
import { isVariable, type ShopProduct } from '../catalog/shop-product.ts';
import { webPayment } from './web-payment.ts';

const day = 86_400_000;

interface Kind {
  readonly status: string;
  readonly method: string;
}

const money = new Intl.NumberFormat('fa');

/** How a sum in Toman is to be transferred, as the order of somebody who still has to do it says. */
export const bankTransfer = (sum: number): JsonObject => ({
  status: 'awaiting_bank_transfer',
  instructions: `<p><strong>${money.format(sum)} تومان</strong> به یکی از حساب‌های زیر واریز کنید و <strong>شماره سفارش</strong> را در شرح واریز بنویسید.</p>\n<p>پس از تأیید واریز، سفارش آماده و ارسال می‌شود.</p>`,
  bank_accounts: [
    {
      bank_name: 'بانک نمونه',
      account_name: 'فروشگاه زلورا',
      account_number: '0100200300400',
      iban: 'IR000000000000100200300400',
    },
    {
      bank_name: 'بانک آزمایشی',
      account_name: 'فروشگاه زلورا',
      account_number: '11-22-333444-5',
      sort_code: '1402',
    },
  ],
});

const card = 'پرداخت اینترنتی';
const transfer = 'کارت‌به‌کارت یا واریز بانکی';

/** Every state for which the list of orders has a word, the newest first; then they come round again. */
const kinds: readonly Kind[] = [
  { status: 'on-hold', method: transfer },
  { status: 'pending', method: card },
  { status: 'processing', method: card },
  { status: 'completed', method: card },
  { status: 'completed', method: card },
  { status: 'completed', method: transfer },
  { status: 'cancelled', method: card },
  { status: 'refunded', method: card },
  { status: 'failed', method: card },
];

/** The orders that a new shop remembers: many of one shopper, a few of another. */
export function sampleOrders(
  catalog: Catalog,
  now: number,
): { readonly account: number; readonly content: JsonObject; readonly placedAt: number }[] {
  // Totals are in IRT, so goods in another currency would falsify them. A product without a price
  // of its own is judged by its first model.
  const goods = catalog.list.filter(
    ({ currency, price, models }) => currency === 'IRT' && (price ?? models[0]?.price) !== undefined,
  );
  if (goods.length === 0) return [];
  // Places 3 to 5 give the second shopper completed orders only, 28 to 46 days old.
  const orders = [
    ...Array.from({ length: 34 }, (_, place) => ({ account: 101, place })),
    ...Array.from({ length: 3 }, (_, place) => ({ account: 103, place: place + 3 })),
  ];
  // The oldest is placed first.
  return orders.toReversed().map(({ account, place }) => ({
    account,
    content: makeOrder(goods, `${account}/${place}`, place),
    placedAt: now - (place * 9 + 1) * day,
  }));
}

function makeOrder(goods: readonly ShopProduct[], name: string, place: number): JsonObject {
  const kind = kinds[place % kinds.length] ?? { status: 'completed', method: card };
  // Squaring favours short orders of the possible one to six lines: a draw of 0.5 gives 0.25 × 6 =
  // 1.5, so two lines.
  const count = 1 + Math.floor(chance(name, 'lines') ** 2 * 6);
  const lines = Array.from({ length: count }, (_, line) => {
    const product = goods[Math.floor(chance(name, line) * goods.length)];
    // The cube pulls quantities down further: 0.5 gives 0.125 × 12 = 1.5, so two pieces out of at
    // most twelve.
    return product ? lineOf(product, 1 + Math.floor(chance(name, line, 'count') ** 3 * 12)) : {};
  });
  // Added up from the lines, so that the order agrees with them; an empty line counts as 0.
  const total = lines.reduce((sum, line) => sum + Number(line.total ?? 0), 0);
  // A refunded order was paid once, so it keeps its invoice number.
  const isPaid = !['pending', 'failed', 'cancelled', 'on-hold'].includes(kind.status);
  return {
    status: kind.status,
    total: String(total),
    currency: 'IRT',
    ...(isPaid && { invoice_number: `ZV-${1400 + place}-${Math.floor(chance(name) * 9000 + 1000)}` }),
    payment_method_title: kind.method,
    line_items: lines,
    ...(['pending', 'failed'].includes(kind.status) && { payment: webPayment() }),
    ...(kind.status === 'on-hold' && { payment: bankTransfer(total) }),
  };
}

function lineOf(product: ShopProduct, quantity: number): JsonObject {
  // A variable product is sold as its first model, which then gives name, article number and
  // price. A simple one gets `variation_id` 0.
  const model = isVariable(product) ? product.models[0] : undefined;
  const { name, sku, price = 0 } = model ?? product;
  // The ampersand must be escaped first, or the one brought in by escaping the less-than sign
  // would be escaped again.
  return {
    product_id: product.id,
    variation_id: model?.id ?? 0,
    name: name.replaceAll('&', '&amp;').replaceAll('<', '&lt;'),
    sku,
    quantity,
    total: String(price * quantity),
  };
}
