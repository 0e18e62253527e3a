import { isInteger, isJsonObject } from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';
import { Uri } from '../../base/uri.ts';

const mostItems = 500;
const largestAmount = 2n ** 63n - 1n;

/** One line of an order as the shopper reviews it. */
export class CheckoutItem {
  readonly quantity: number;
  readonly name: string;
  /** May be empty. */
  readonly sku: string;
  /** In the smallest unit of the currency, as the shop has written it. */
  readonly total: string;
  readonly image: string | undefined;

  private constructor(quantity: number, name: string, total: string, sku: unknown, image: unknown) {
    this.quantity = quantity;
    this.name = name;
    this.total = total;
    this.sku = typeof sku === 'string' ? sku : '';
    this.image = typeof image === 'string' && isPicture(Uri.parse(image)) ? image : undefined;
    Object.freeze(this);
  }

  /** The lines of an order; nothing when a single one of them can't be trusted. */
  static parseSnapshot(value: unknown): readonly CheckoutItem[] | undefined {
    if (!Array.isArray(value) || value.length < 1 || value.length > mostItems) return undefined;
    const items = value.flatMap((entry) => CheckoutItem._parse(entry) ?? []);
    return items.length === value.length ? Object.freeze(items) : undefined;
  }

  private static _parse(entry: unknown): CheckoutItem | undefined {
    if (!isJsonObject(entry)) return undefined;
    const { product_id: id, variation_id: model, quantity, name: title, line_total: total } = entry;
    const name = typeof title === 'string' ? plainText(title).trim() : '';
    const isKnown = isInteger(id) && id >= 1 && isInteger(model) && model >= 0 && name !== '';
    const isPriced = isAmount(entry.unit_price) && isAmount(entry.line_subtotal) && isAmount(total);
    if (!isKnown || !isPriced || !isInteger(quantity) || quantity < 1) return undefined;
    return new CheckoutItem(quantity, name, total, entry.sku, entry.image);
  }
}

function isAmount(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9]+$/.test(value) && BigInt(value) <= largestAmount;
}

function isPicture(uri: Uri | undefined): boolean {
  return uri?.scheme === 'https' && uri.host !== '';
}
