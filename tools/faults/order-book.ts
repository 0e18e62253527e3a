import type { JsonObject } from '../../app/base/json.ts';
import { objectMap, textForm } from '../../app/base/json.ts';
import type { CheckoutController } from '../../app/features/checkout/checkout-controller.ts';
import type { Shop } from '../../sample-shop/shop.ts';
import type { FoundFault } from './ledger.ts';

/** One press of the button that orders, under all ids that it was ever sent with. */
type Wish = Set<string>;

/** Keeps books of what a shopper wanted to order and what she was told, and compares them with the shop's own. */
export class OrderBook {
  fault: FoundFault | undefined;
  private readonly _shop: Shop;
  private readonly _account: number;
  private readonly _wishes: Wish[] = [];
  /** By the id of the operation: the order on the receipt, or nothing for one that was refused. */
  private readonly _told = new Map<string, string | undefined>();

  constructor(shop: Shop, account: number) {
    this._shop = shop;
    this._account = account;
  }

  /** The orders that the shop has taken. */
  get orders(): readonly JsonObject[] {
    const { database } = this._shop;
    const rows = database.all('SELECT content FROM orders WHERE account = ?', this._account);
    return rows.map(({ content }) => JSON.parse(String(content)) as JsonObject);
  }

  /** The shopper presses the button. */
  wished(): void {
    this._wishes.push(new Set());
  }

  /** Whatever the page shows now, the shopper reads. */
  read({ operation, receipt, rejection }: CheckoutController): void {
    if (!operation) return;
    const id = textForm(operation.operation_id);
    if (!this._wishes.some((wish) => wish.has(id))) this._wishes.at(-1)?.add(id);
    if (receipt) this._told.set(id, textForm(objectMap(receipt.order).id));
    else if (rejection) this._told.set(id, undefined);
  }

  /** Pays on the page that the receipt leads to, if there still is one. */
  pay({ receipt }: CheckoutController): void {
    const { orders } = this._shop;
    const order = orders.findByPayment(textForm(objectMap(receipt?.payment).url));
    if (!order) return;
    if (order.id !== objectMap(receipt?.order).id) {
      this.fault ??= { kind: 'doubled', text: `the payment of another order: ${textForm(order.id)}` };
    }
    orders.change(Number(order.id), { status: 'processing', payment: { status: 'paid' } });
  }

  /** Every order exists once and was shown; who was refused, or never heard, has none. */
  compare(): void {
    const known = new Set<string>();
    for (const wish of this._wishes) {
      const placed = [...wish].flatMap((id) => this._orderOf(id) ?? []);
      if (placed.length > 1) this.fault ??= { kind: 'doubled', text: `orders ${placed.join(', ')}` };
      for (const order of placed) known.add(order);
      for (const id of wish) {
        const [order, told] = [this._orderOf(id), this._told.get(id)];
        if (order === told) continue;
        const text = `the shop has ${order ?? 'no order'}, the shopper was told ${told ?? 'of none'}`;
        this.fault ??= { kind: order === undefined ? 'lost' : 'forgotten', text };
      }
    }
    const unknown = this.orders.find(({ id }) => !known.has(textForm(id)));
    if (unknown) this.fault ??= { kind: 'doubled', text: `nobody wanted ${textForm(unknown.id)}` };
  }

  private _orderOf(operation: string): string | undefined {
    const order = this._shop.answered.find(`checkout:${this._account}`, operation)?.order;
    return order === undefined ? undefined : textForm(order);
  }
}
