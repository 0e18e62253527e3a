import { type JsonObject, objectList, objectMap, textForm } from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';
import { type BankTransfer, bankTransferOf } from './bank-transfer.ts';
import { OrderItem } from './order-item.ts';
import { PaymentNavigation } from './payment-navigation.ts';

/** An order, parsed from the shop's JSON. What is missing there is empty. */
export class Order {
  /** In digits; there may be more of them than a number holds. */
  readonly id: string;
  /** «سفارش ۱۲», by the number that the shop gives its orders. */
  readonly title: string;
  /** The shop's own word, for `orderStatus`. */
  readonly status: string;
  /** The same in words, which the shop tells on a receipt. */
  readonly statusLabel: string;
  readonly total: string;
  readonly currency: string;
  /** The number under which the shop has billed the order, once it has. */
  readonly invoiceNumber: string | undefined;
  readonly paymentMethod: string;
  readonly payment: PaymentNavigation;
  readonly bankTransfer: BankTransfer | undefined;
  readonly items: readonly OrderItem[];

  constructor(json: Readonly<JsonObject>) {
    const { invoice_number: invoiceNumber } = json;
    const payment = objectMap(json.payment);
    this.id = textForm(json.id);
    this.title = `سفارش ${textForm(json.number) || this.id}`;
    this.status = textForm(json.status);
    this.statusLabel = plainText(json.status_label);
    this.total = textForm(json.total);
    this.currency = textForm(json.currency);
    this.invoiceNumber =
      typeof invoiceNumber === 'string' && invoiceNumber.trim() !== '' ? invoiceNumber : undefined;
    this.paymentMethod = textForm(json.payment_method_title);
    this.payment = new PaymentNavigation(payment);
    this.bankTransfer = bankTransferOf(payment);
    this.items = objectList(json.line_items).map((item) => new OrderItem(item));
  }

  /** The order of a receipt, which tells of the payment beside it. */
  static ofReceipt({ order, payment = null }: Readonly<JsonObject>): Order {
    return new Order({ ...objectMap(order), payment });
  }
}
