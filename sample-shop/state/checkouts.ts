/*
 * Turns an account's cart into an order in two steps. A quote prices the cart as it stands and is
 * stored with an expiry; placing reads it back and holds it against the cart, stock and prices of
 * the moment before anything of the order is written. Refusals and orders are both kept as the
 * answer to an operation, and the reply is then built from that answer and the order's present
 * state. Cart, catalog, orders, settings and profile all come from the one shop object, so a
 * successful order changes each of them in turn.
 */
import { randomBytes } from 'node:crypto';
import { instantText } from '../../app/base/instant.ts';
import { isJsonObject, type JsonObject, objectList, objectMap, textForm } from '../../app/base/json.ts';
import { BadRequest } from '../http/shop-request.ts';
import { ratesOf } from '../routes/rates.ts';
import type { Shop } from '../shop.ts';
import { profileSchema } from './address-schema.ts';
import { type OrderChoices, OrderDraft } from './order-draft.ts';
import { bankTransfer } from './sample-orders.ts';
import { webPayment } from './web-payment.ts';

/**
 * Ten minutes in milliseconds, unless the caller of quote gives another span.
 */
const quoteMs = 600_000;

const terms: JsonObject = {
  required: true,
  label: 'شرایط خرید از زلورا را خواندم و می‌پذیرم',
  text: '<p>کالای سالم تا <strong>۷ روز</strong> پس از تحویل، با بسته‌بندی باز نشده، پس گرفته می‌شود.</p>\n<p>قطعهٔ معیوب تا ۳۰ روز تعویض می‌شود. هزینهٔ برگشت کالای معیوب با فروشگاه است.</p>',
};

/**
 * Checkout: a quote that holds for a while, then an operation that orders by it. Operations are idempotent: the
 * outcome is stored under the operation's id, however often it is sent.
 */
export class Checkouts {
  private readonly _shop: Shop;

  constructor(shop: Shop) {
    this._shop = shop;
    shop.database.define(`CREATE TABLE IF NOT EXISTS checkout_quotes (
      id TEXT PRIMARY KEY, account INTEGER NOT NULL, expires_at INTEGER NOT NULL, content TEXT NOT NULL) WITHOUT ROWID`);
  }

  /** What the account's cart would cost, for an address of its profile. */
  snapshot(account: number): JsonObject {
    const { billing, shipping, address_locations: locations = {} } = this._shop.accounts.profile(account);
    const { country, state } = objectMap(billing);
    // Priced for the billing country and state, as a quote is when no separate shipping address is
    // asked for. No rate or payment method is chosen yet; the coupons are those of the last quote.
    const draft = this._draft(account, {
      country: textForm(country),
      state: textForm(state),
      rates: {},
      paymentMethod: '',
      coupons: this._coupons(account),
    });
    return {
      ...this._document(account, draft),
      profile: { billing: billing ?? {}, shipping: shipping ?? {}, address_locations: locations },
    };
  }

  /** An offer for everything that the shopper has chosen so far. */
  quote(account: number, body: JsonObject, lastsMs = quoteMs): JsonObject {
    // The comparison is strict, so a client must send back the number it got as cart_revision. The
    // carts raise it when a write changes a line, and a mismatch ends here, before a quote or
    // coupons are stored.
    const { revision } = this._shop.carts.document(this._shop.carts.ofAccount(account));
    if (body.cart_revision !== revision) {
      throw new BadRequest(409, 'cart_changed', 'سبد خرید تغییر کرده است.');
    }
    const billing = this._address(account, body, 'billing');
    const shipping =
      body.ship_to_different_address === true ? this._address(account, body, 'shipping') : billing;
    // Country and state come from the shipping address, which is the billing address itself unless
    // the body says true to a different one.
    const choices: OrderChoices = {
      country: textForm(shipping.country),
      state: textForm(shipping.state),
      rates: objectMap(body.shipping_methods),
      paymentMethod: textForm(body.payment_method),
      coupons: Array.isArray(body.coupons) ? body.coupons.map((code) => textForm(code)) : [],
    };
    const draft = this._draft(account, choices);
    this._shop.settings.set(couponsOf(account), draft.coupons);
    const id = randomBytes(16).toString('hex');
    const expiresAt = this._shop.clock.now() + lastsMs;
    // An incomplete quote is stored too, so the shopper sees its totals; isComplete then stops it
    // in _order. The typed part holds the fields as they were sent, apart from billing and
    // shipping, which may have been filled from the address book. Only the typed part goes back
    // into the profile.
    const content = {
      items: draft.items,
      totals: draft.totals,
      isComplete: draft.isComplete && draft.issues.length === 0,
      payment_method: choices.paymentMethod,
      payment_method_title:
        draft.paymentMethods.find((method) => method.id === choices.paymentMethod)?.title ?? '',
      billing,
      shipping,
      typed: {
        billing: body.billing ?? {},
        shipping: body.shipping ?? {},
        points: body.address_locations ?? {},
      },
    };
    // A new quote adds a row and leaves earlier ones open until their own time runs out.
    this._shop.database.run(
      'INSERT INTO checkout_quotes (id, account, expires_at, content) VALUES (?, ?, ?, ?)',
      id,
      account,
      expiresAt,
      JSON.stringify(content),
    );
    return { ...this._document(account, draft), quote_id: id, expires_at: instantText(expiresAt) };
  }

  /** Makes an order of an offer, or says why there is none. */
  place(account: number, operationId: string, body: JsonObject): JsonObject {
    const { quote_id: quoteId = null, terms_accepted: accepted = null } = body;
    const content = [quoteId, accepted];
    // The callback's answer is kept whether it is an order or a refusal. A shopper who was refused
    // therefore needs a new operation id to try again, since the old one keeps its refusal.
    this._shop.answered.once(scopeOf(account), operationId, content, () => {
      const quote = this._shop.database.one(
        'SELECT * FROM checkout_quotes WHERE id = ? AND account = ?',
        textForm(quoteId),
        account,
      );
      // The end is exclusive: a quote made at 1,000,000 expires at 1,600,000 and is already
      // refused at that very millisecond. A quote of another account isn't found and is refused
      // the same way.
      const isOpen = quote !== undefined && Number(quote.expires_at) > this._shop.clock.now();
      if (!isOpen)
        return refused('quote_expired', 'مهلت این پیش‌فاکتور تمام شده است. مبلغ را دوباره بررسی کنید.');
      if (accepted !== true) return refused('terms_required', 'شرایط خرید پذیرفته نشده است.');
      return this._order(account, objectMap(JSON.parse(String(quote.content))));
    });
    return this.outcome(account, operationId) ?? {};
  }

  /** What has become of an operation, as it stands now; nothing for one that has never come. */
  outcome(account: number, operationId: string): JsonObject | undefined {
    const kept = this._shop.answered.find(scopeOf(account), operationId);
    if (!kept) return undefined;
    // A refusal has no order key, and its absence is what marks the operation as rejected. What
    // remains after taking out both keys is the code, message and issues.
    const { order: id, leftover, ...refusal } = kept;
    if (id === undefined) return { operation_id: operationId, operation_status: 'rejected', ...refusal };
    const order = this._shop.orders.find(account, Number(id)) ?? {};
    const { number = null, status = null, payment = {} } = order;
    const { carts } = this._shop;
    // The order is read afresh, so a repeated question shows its present status and payment. A
    // review is asked for when goods were left over at ordering and the cart still holds something
    // now; emptying the cart ends it.
    return {
      operation_id: operationId,
      operation_status: 'accepted',
      order: { id, number, status, status_label: '' },
      payment,
      cart_review_required: leftover === true && carts.quantities(carts.ofAccount(account)).size > 0,
    };
  }

  private _order(account: number, quote: JsonObject): JsonObject {
    const { carts, catalog, orders } = this._shop;
    const items = objectList(quote.items);
    // Gives the id under which the cart keeps the line. With variation_id 57 it is 57; with 0 or
    // none the product's own id is used.
    const idOf = (item: JsonObject) => Number(item.variation_id) || Number(item.product_id);
    const cart = carts.ofAccount(account);
    const inCart = carts.quantities(cart);
    // The cart may hold more than was quoted, but not less. With 2 quoted and 3 in the cart the
    // order goes through, and one piece stays behind as leftover.
    const isMissing = items.some((item) => (inCart.get(idOf(item)) ?? 0) < Number(item.quantity));
    if (isMissing) return refused('cart_changed', 'سبد خرید تغییر کرده است. آن را دوباره بررسی کنید.');
    // This draft serves only for today's unit prices and issues, so the choices stay empty. It
    // covers the whole cart, including lines added after the quote.
    const draft = this._draft(account, { country: '', state: '', rates: {}, paymentMethod: '', coupons: [] });
    const now = new Map(draft.items.map((item) => [idOf(item), item.unit_price]));
    const issues = draft.issues;
    if (issues.length > 0) return refused('stock_changed', 'موجودی بعضی کالاها تغییر کرده است.', issues);
    // Strict equality between a price that has been through JSON and a fresh one works only while
    // unit_price is a plain value such as a string or number.
    if (items.some((item) => now.get(idOf(item)) !== item.unit_price)) {
      return refused('price_changed', 'قیمت بعضی کالاها تغییر کرده است. مبلغ را دوباره بررسی کنید.');
    }
    if (quote.isComplete !== true) return refused('incomplete', 'روش ارسال یا پرداخت انتخاب نشده است.');

    // Writing starts here. The refusals above return with stock, cart and orders untouched, so a
    // new check has to go before this loop.
    for (const item of items) {
      const stock = (catalog.models.get(idOf(item))?.model ?? catalog.product(idOf(item)))?.stock ?? 0;
      catalog.change(idOf(item), { stock: stock - Number(item.quantity) });
    }
    carts.take(cart, new Map(items.map((item) => [idOf(item), Number(item.quantity)])));
    // The total is the quoted one. The draft made above has no address, rate or coupon and would
    // give another sum.
    const { total = '0' } = objectMap(quote.totals);
    const isTransfer = quote.payment_method === 'transfer';
    const isOnline = quote.payment_method === 'online';
    // A transfer waits on hold with the bank details, an online payment is pending with its
    // payment data, and any other method goes straight to processing without a payment entry.
    const order = orders.place(account, {
      status: isTransfer ? 'on-hold' : isOnline ? 'pending' : 'processing',
      total,
      currency: 'IRT',
      payment_method_title: quote.payment_method_title ?? '',
      line_items: items.map(lineOf),
      ...(isTransfer && { payment: bankTransfer(Number(total)) }),
      ...(isOnline && { payment: webPayment() }),
    });
    this._shop.settings.set(couponsOf(account), []);
    this._remember(account, objectMap(quote.typed));
    // Null stands in for a missing id, because outcome would take an absent order for a refusal.
    return { order: order.id ?? null, leftover: carts.quantities(cart).size > 0 };
  }

  /** The next order begins with what was typed for this one. */
  private _remember(account: number, typed: JsonObject): void {
    const { accounts, events } = this._shop;
    const profile = accounts.profile(account);
    // A copy that is already part of the changes below, so points set inside the loop are saved
    // along with them.
    const points = { ...objectMap(profile.address_locations) };
    const changes: JsonObject = { address_locations: points };
    for (const section of ['billing', 'shipping']) {
      // Fields left blank are dropped, so they don't wipe what the profile knows: a typed city of
      // '' keeps the old city, while a typed phone replaces the old one.
      const filled = Object.entries(objectMap(typed[section])).filter(([, text]) => text !== '');
      const fields = Object.fromEntries(filled);
      changes[section] = { ...objectMap(profile[section]), ...fields };
      // A point belongs to the address beside which it was set.
      if (fields.address_1 !== undefined) points[section] = objectMap(typed.points)[section] ?? null;
    }
    accounts.updateProfile(account, changes);
    events.publish('profile.updated', {}, { account });
  }

  private _coupons(account: number): string[] {
    const codes = this._shop.settings.get(couponsOf(account));
    return Array.isArray(codes) ? codes.map((code) => textForm(code)) : [];
  }

  /**
   * Reads cart and dollar rate at the moment of the call, which is why _order can compare a new
   * draft with a stored quote.
   */
  private _draft(account: number, choices: OrderChoices): OrderDraft {
    const { carts, catalog } = this._shop;
    const goods = carts.quantities(carts.ofAccount(account));
    return new OrderDraft(catalog, goods, choices, ratesOf(this._shop).dollar);
  }

  /** What a snapshot and an offer have in common. */
  private _document(account: number, draft: OrderDraft): JsonObject {
    const { carts } = this._shop;
    return {
      items: draft.items,
      issues: draft.issues,
      terms,
      cart_revision: carts.document(carts.ofAccount(account)).revision ?? null,
      coupons: draft.coupons,
      shipping_packages: draft.packages,
      payment_methods: draft.paymentMethods,
      totals: draft.totals,
      currency: { code: 'IRT', symbol: 'تومان', minor_unit: 0 },
      schema: { billing: profileSchema('billing'), shipping: profileSchema('shipping') },
    };
  }

  /** The address of a role: written out, or from the address book with the contact beside it. */
  private _address(account: number, body: JsonObject, role: 'billing' | 'shipping'): JsonObject {
    const fields = objectMap(body[role]);
    const selection = objectMap(body.address_selection)[role];
    if (!isJsonObject(selection)) return fields;
    const saved = this._shop.addressBooks.find(account, textForm(selection.id));
    // The revision must be the one the shopper saw; an entry edited or removed since then has to
    // be chosen again.
    if (!saved || saved.revision !== selection.revision) {
      throw new BadRequest(
        409,
        'address_changed',
        'نشانی انتخاب‌شده تغییر کرده است. آن را دوباره انتخاب کنید.',
      );
    }
    // Id, revision and label belong to the address book, not to the address. Saved fields win over
    // typed ones of the same name, and typed fields that the entry lacks, such as a contact,
    // remain.
    const { id: _id, revision: _revision, label: _label, ...address } = saved;
    return { ...fields, ...address };
  }
}

/** A line of an order, which says less than one that is still being looked at. */
function lineOf({
  product_id,
  variation_id,
  name,
  sku,
  quantity,
  line_total: total,
}: JsonObject): JsonObject {
  return { product_id, variation_id, name, sku, quantity, total } as JsonObject;
}

/**
 * Must never carry an order key, by which outcome tells an order from a refusal.
 */
function refused(code: string, message: string, issues: JsonObject[] = []): JsonObject {
  return { code, message, issues };
}

/** Where the codes that a shopper has typed are kept until she has ordered. */
function couponsOf(account: number): string {
  // Written by quote, read by snapshot and emptied by a successful order; a refused one leaves the
  // codes in place.
  return `coupons.${account}`;
}

/**
 * The account is part of the scope, so equal operation ids of two accounts don't meet.
 */
function scopeOf(account: number): string {
  return `checkout:${account}`;
}
