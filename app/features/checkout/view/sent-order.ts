import { StoreTab } from '../../../app-state/store-tab.ts';
import type { JsonObject } from '../../../base/json.ts';
import { PassLoop } from '../../../base/pass-loop.ts';
import { ZvToast, type ZvToastHandle } from '../../../design/toasts/toast.ts';
import { Order } from '../../orders/order.ts';
import type { CheckoutController } from '../checkout-controller.ts';
import type { CheckoutPage } from './checkout-page.ts';
import { payOrder } from './pay-order.ts';

/** What the page does for an order, from sending it until it is paid and found among the others. */
export class SentOrder {
  private readonly _page: CheckoutPage;
  private readonly _checkout: Readonly<CheckoutController>;
  private readonly _notify: () => void;
  /** The receipt as it was when she came back from paying. */
  private _paidReceipt: JsonObject | undefined;
  /** The message that the order is placed. */
  private _told: ZvToastHandle | undefined;
  private readonly _news = new PassLoop(async () => void (await this._checkout.follow()));

  constructor(page: CheckoutPage, checkout: Readonly<CheckoutController>, notify: () => void) {
    this._page = page;
    this._checkout = checkout;
    this._notify = notify;
  }

  /** The placed order, once there is a receipt. */
  get order(): Order | undefined {
    const { receipt } = this._checkout;
    return receipt && Order.ofReceipt(receipt);
  }

  /** She may have paid, and the shop has not told yet. */
  get isPaymentOpen(): boolean {
    const { receipt } = this._checkout;
    return receipt !== undefined && receipt === this._paidReceipt;
  }

  async submit(): Promise<void> {
    const { _checkout: checkout } = this;
    const { context } = this._page;
    const toast = checkout.canSubmit
      ? ZvToast.show(context, 'در حال ثبت سفارش…', { kind: 'loading', key: 'checkout-submit' })
      : undefined;
    try {
      await checkout.submit();
      if (checkout.receipt) {
        toast?.update('سفارش ثبت شد.', 'success');
        this._told = toast;
        await this._ordered();
      } else if (checkout.rejection) toast?.update('سفارش ثبت نشد. جزئیات را بررسی کنید.', 'error');
      else if (checkout.operation) toast?.update('نتیجه ثبت سفارش را بررسی کنید.', 'warning');
      else toast?.dismiss();
    } finally {
      if (!context.mounted) toast?.dismiss();
    }
  }

  /** Asks the shop for something of which the order may come. */
  async follow(ask: () => Promise<void>): Promise<void> {
    const wasPlaced = this._checkout.receipt !== undefined;
    await ask();
    if (!wasPlaced && this._checkout.receipt) await this._ordered();
  }

  /** The page on which the order is paid; the shop knows what came of it. */
  async pay(): Promise<void> {
    const { order } = this;
    // Whoever pays knows it, and the message would lie over the bank's page.
    if (order) this._told?.dismiss();
    if (!order || !(await payOrder(this._page.context, order))) return;
    this._paidReceipt = this._checkout.receipt;
    this._notify();
    await this.lookAtPayment();
  }

  async lookAtPayment(): Promise<void> {
    if (await this._checkout.follow()) this._paidReceipt = undefined;
    this._notify();
  }

  /** Something has happened to the account's orders. */
  renew(): Promise<void> {
    return this._news.request();
  }

  async reviewCart(): Promise<void> {
    const { hub } = this._page;
    await this._finish();
    await hub.syncCart();
    if (this._isLeft) return;
    hub.selectTab(StoreTab.cart);
    this._page.leave();
  }

  async showOrders(): Promise<void> {
    await this._finish();
    if (!this._isLeft) this._page.context.pages.replace({ kind: 'orders' }, { underOwnName: true });
  }

  /** The way on stays open on a phone that can't forget the receipt: the next checkout shows it once more. */
  private _finish(): Promise<void> {
    return this._checkout.finishReceipt().catch(() => undefined);
  }

  /** What lies on top by now is another page, such as the one on which the order is paid. */
  private get _isLeft(): boolean {
    const { mounted, isCurrent } = this._page.context;
    return this._checkout.disposed || !mounted || !isCurrent;
  }

  /** What was ordered has left the cart, and stands among the orders. */
  private async _ordered(): Promise<void> {
    const { hub } = this._page;
    await hub.syncCart();
    hub.auth.accountInvalidated('order.updated');
  }
}
