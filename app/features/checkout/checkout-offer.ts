import {
  intValue,
  type JsonObject,
  type JsonValue,
  objectList,
  objectMap,
  textForm,
} from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';
import { moneyText } from '../../domain/currency.ts';
import { CheckoutItem } from './checkout-item.ts';

/** An amount as the shopper reads it, and the code of its currency, which may be empty. */
export interface Money {
  readonly text: string;
  readonly currency: string;
}

/** What is sent as one, in one of these ways. */
export interface ShippingPackage {
  readonly id: string;
  /** May be empty. */
  readonly name: string;
  readonly rates: readonly ShippingRate[];
  /** The id of the rate that the shop proposes. It may be offered no longer. */
  readonly proposedRate: string;
}

interface ShippingRate {
  readonly id: string;
  readonly label: string;
  readonly cost: Money;
}

interface PaymentMethod {
  readonly id: string;
  readonly title: string;
  /** May be empty. */
  readonly description: string;
}

interface PurchaseTerms {
  /** May be empty. */
  readonly text: string;
  /** What the shopper says by accepting them; may be empty. */
  readonly label: string;
  /** Nothing is sold to who has not accepted them. */
  readonly required: boolean;
}

/** What the order comes to, and of what. What the shop does not tell is missing. */
interface CheckoutTotals {
  readonly subtotal: Money | undefined;
  readonly discount: Money | undefined;
  readonly shipping: Money | undefined;
  readonly fees: Money | undefined;
  readonly tax: Money | undefined;
  readonly total: Money | undefined;
}

/** What the shop offers for a cart, parsed from its JSON: the goods, what can be chosen, and what it comes to. */
export class CheckoutOffer {
  /** As the shop has sent it. */
  readonly json: JsonObject;
  /** Nothing when one of the lines can't be trusted. */
  readonly items: readonly CheckoutItem[] | undefined;
  readonly packages: readonly ShippingPackage[];
  readonly paymentMethods: readonly PaymentMethod[];
  /** What stands against an order now, in the shop's words. */
  readonly issues: readonly string[];
  readonly terms: PurchaseTerms;
  readonly totals: CheckoutTotals;
  /** The forms for both addresses, for `AddressField.listOf`. */
  readonly schema: { readonly billing?: JsonValue; readonly shipping?: JsonValue };
  /** The shop's map, for `AddressMapConfig`. */
  readonly addressMap: JsonValue | undefined;
  private readonly _currency: { readonly code: string; readonly symbol: string; readonly digits: number };

  constructor(json: JsonObject) {
    const { code, symbol, minor_unit: digits } = objectMap(json.currency);
    const { text, label, required } = objectMap(json.terms);
    const { subtotal, discount, shipping, fees, tax, total } = objectMap(json.totals);
    this.json = json;
    this._currency = {
      code: textForm(code),
      symbol: textForm(symbol, textForm(code)),
      digits: Math.min(6, Math.max(0, intValue(digits))),
    };
    this.items = CheckoutItem.parseSnapshot(json.items);
    this.packages = objectList(json.shipping_packages).map((parcel) => ({
      id: textForm(parcel.package_id),
      name: plainText(parcel.name),
      rates: objectList(parcel.rates).map((rate) => ({
        id: textForm(rate.id),
        label: plainText(rate.label),
        cost: this.money(rate.cost),
      })),
      proposedRate: textForm(parcel.selected_rate_id),
    }));
    this.paymentMethods = objectList(json.payment_methods).map(({ id, title, description }) => ({
      id: textForm(id),
      title: plainText(title),
      description: plainText(description),
    }));
    this.issues = issueTexts(json.issues);
    this.terms = { text: plainText(text).trim(), label: plainText(label), required: required === true };
    this.totals = {
      subtotal: this._told(subtotal),
      discount: this._told(discount),
      shipping: this._told(shipping),
      fees: this._told(fees),
      tax: this._told(tax),
      total: this._told(total),
    };
    this.schema = objectMap(json.schema);
    this.addressMap = json.address_map;
  }

  /** An amount in the currency of the offer, which the shop counts in its smallest unit. */
  money(value: unknown): Money {
    const { code, symbol, digits } = this._currency;
    const written = textForm(value).trim();
    if (!/^[+-]?[0-9]+$/.test(written)) return { text: '—', currency: code };
    const amount = digits === 0 ? BigInt(written) : Number(written) / 10 ** digits;
    return { text: moneyText(amount, code, symbol), currency: code };
  }

  private _told(value: JsonValue | undefined): Money | undefined {
    return value === undefined || value === null ? undefined : this.money(value);
  }
}

/** What the shop has against an order, in its words. */
export function issueTexts(issues: unknown): string[] {
  return objectList(issues).map(({ message }) => plainText(message).trim());
}
