/*
 * Turns shop data into the few short texts that fit on a home screen widget. Everything here is a
 * pure function: the controller passes in products, rates, cart lines or an inbox page and sends
 * the result on to the phone. Entries that cannot be shown are dropped before the limits apply, so
 * they never use up a place. Only an inbox page of the wrong shape throws, which the controller
 * takes as having no orders to show.
 */
import { FormatError } from '../../base/errors.ts';
import { firstCharacters } from '../../base/first-characters.ts';
import { parseInstant } from '../../base/instant.ts';
import { isInteger, isJsonObject, type JsonObject, type JsonValue, textForm } from '../../base/json.ts';
import { persianDecimal } from '../../base/persian-decimal.ts';
import type { CartLine } from '../../data/cart-line.ts';
import { orderKind } from '../../data/live/event-kinds.ts';
import type { Product } from '../../domain/product.ts';
import type { StoreRates } from '../../domain/store-rates.ts';
import { noticeNumber } from '../notices/notice-number.ts';
import { OrderNotice } from '../notices/order-notice.ts';
import { orderStates } from '../orders/order-states.ts';

export interface WidgetProduct {
  readonly id: number;
  readonly name: string;
  readonly price?: string;
}

const mostProducts = 12;
const mostPersonal = 4;
const mostOrders = 3;
const longestTitle = 100;

/** What the widgets on the home screen show, line by line. */
export const WidgetRows = {
  products(products: readonly Product[]): readonly WidgetProduct[] {
    const rows: WidgetProduct[] = [];
    const seen = new Set<number>();
    for (const product of products) {
      if (!product.isPublicCatalogItem || seen.has(product.id)) continue;
      // Marked before the title is looked at: a later product with the same id is skipped even
      // when this one yields no row.
      seen.add(product.id);
      const name = titleOf(product);
      if (name === '') continue;
      // Without a usable price the row stays and the key is left out altogether.
      const price = priceOf(product);
      rows.push({ id: product.id, name, ...(price !== undefined && { price }) });
      if (rows.length === mostProducts) break;
    }
    return rows;
  },

  rates({ rates }: StoreRates): Readonly<Record<string, string>> {
    return Object.fromEntries(
      rates.flatMap(({ code, priceToman, displayDate }) => {
        // A code such as USD gives two entries, usd with the price and usdDate with its day.
        const key = code.toLowerCase();
        return [
          [key, persianDecimal(priceToman)],
          [`${key}Date`, displayDate],
        ];
      }),
    );
  },

  /** How the last orders stand, as the account's notifications tell it. Fails when they are no such page. */
  orders({ items, unread_count: unread }: JsonObject): readonly string[] {
    if (!Array.isArray(items) || !isInteger(unread)) throw new FormatError('Unexpected inbox page');
    // Latest first; at the same time the greater event number leads. The numbers are bigints,
    // whose difference is no valid result for sort, hence the comparisons.
    const events = items
      .map(readOrderEvent)
      .filter((event) => event !== undefined)
      .sort((a, b) => b.time - a.time || (a.number < b.number ? 1 : a.number > b.number ? -1 : 0));
    // The first event met for an order is its newest. A Map keeps the order of insertion, so the
    // orders stay sorted by that event when the list is cut to three.
    const newest = new Map<number, string>();
    for (const { orderId, label } of events) if (!newest.has(orderId)) newest.set(orderId, label);
    return [...newest.values()].slice(0, mostOrders);
  },

  favorites(products: readonly Product[]): readonly string[] {
    return products
      .filter((product) => product.isPublicCatalogItem)
      .map(titleOf)
      .filter((title) => title !== '')
      .slice(0, mostPersonal);
  },

  // Lines with no quantity left are dropped first. Title 'C' with 4000 pieces becomes 'C × ۴٬۰۰۰'.
  cart(lines: readonly CartLine[]): readonly string[] {
    return lines
      .filter(({ product, quantity }) => quantity > 0 && product.isPublicCatalogItem)
      .map(({ product, quantity }) => ({ title: titleOf(product), quantity }))
      .filter(({ title }) => title !== '')
      .slice(0, mostPersonal)
      .map(({ title, quantity }) => `${title} × ${persianDecimal(quantity)}`);
  },
};

/** On one line, without signs that turn the writing around on somebody else's screen. */
function titleOf({ name }: Product): string {
  // Signs become spaces instead of vanishing, so that words around a line break stay apart; the
  // runs are then joined into one. Joiners inside emoji and Persian words are not in the set and
  // survive.
  const title = name
    .replace(/[\0-\x1f\x7f\u202a-\u202e\u2066-\u2069]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  return firstCharacters(title, longestTitle);
}

/**
 * Undefined unless the price is above zero, in IRT or IRR, with a whole minor unit from 0 to 6.
 * The text '0' is refused as a unit, just as 7 is.
 */
function priceOf({ price, prices, formattedPrice }: Product): string | undefined {
  const { currency_code: currency, currency_minor_unit: minorUnit } = prices;
  if (price === undefined || price <= 0 || (currency !== 'IRT' && currency !== 'IRR')) return undefined;
  if (!isInteger(minorUnit) || minorUnit < 0 || minorUnit > 6) return undefined;
  return formattedPrice;
}

interface OrderEvent {
  readonly time: number;
  /**
   * A bigint, because ids such as 9007199254740993 exceed what a number holds exactly.
   */
  readonly number: bigint;
  readonly orderId: number;
  readonly label: string;
}

/**
 * Undefined for whatever is not a complete order event; one bad field costs that item, not the
 * page.
 */
function readOrderEvent(item: JsonValue): OrderEvent | undefined {
  if (!isJsonObject(item) || item.kind !== orderKind || typeof item.read !== 'boolean') return undefined;
  const { order_id: orderId, event_id: eventId, status } = item;
  const time = parseInstant(item.created_at);
  const number = OrderNotice.validEvent(textForm(eventId)) ? noticeNumber(eventId) : undefined;
  if (!isInteger(orderId) || orderId <= 0 || number === undefined || time === undefined) return undefined;
  if (typeof status !== 'string' || status === '') return undefined;
  // 'wc-shipped' and 'shipped' find the same entry. A state that is unknown or has no widget text
  // gets a general label instead of its raw name.
  const label = orderStates.get(status.replace(/^wc-/, ''))?.widget ?? 'وضعیت تازه';
  return { time, number: BigInt(number), orderId, label };
}
