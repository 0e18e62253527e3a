import { StoreTab } from '../../../app-state/store-tab.ts';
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
  private _isPaymentOpen = false;
  /** Tells how the order fares that was sent last. */
  private _toast: ZvToastHandle | undefined;
  private readonly _news = new PassLoop(() => this.follow(() => this._checkout.heal()));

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

  /** She is paying, or the shop has not told yet what came of it: nobody asks her for the money meanwhile. */
  get isPaymentOpen(): boolean {
    return this._isPaymentOpen;
  }

  async submit(): Promise<void> {
    const { _checkout: checkout } = this;
    const { context } = this._page;
    const toast = checkout.canSubmit
      ? ZvToast.show(context, 'در حال ثبت سفارش…', { kind: 'loading', key: 'checkout-submit' })
      : undefined;
    this._toast = toast;
    try {
      await checkout.submit();
      if (checkout.receipt) await this._ordered();
      else if (checkout.rejection) toast?.update('سفارش ثبت نشد. جزئیات را بررسی کنید.', 'error');
      else if (checkout.operation) toast?.update('نتیجه ثبت سفارش را بررسی کنید.', 'warning');
      else toast?.dismiss();
    } finally {
      if (!context.mounted) toast?.dismiss();
    }
  }

  /** Asks the shop for something of which the order may come. */
  async follow(ask: () => Promise<void>): Promise<void> {
    const { _checkout: checkout } = this;
    const wasPlaced = checkout.receipt !== undefined;
    await ask();
    this._isPaymentOpen &&= checkout.busy || checkout.isCutOff;
    this._notify();
    if (!wasPlaced && checkout.receipt) await this._ordered();
  }

  /** Asks quietly how things stand; of many news once more. */
  renew(): Promise<void> {
    return this._news.request();
  }

  /** The page on which the order is paid; the shop knows what came of it. */
  async pay(): Promise<void> {
    const { order } = this;
    if (!order) return;
    this._toast?.dismiss(); // it would lie over the bank's page
    this._isPaymentOpen = true;
    this._notify();
    await payOrder(this._page.context, order);
    this._isPaymentOpen = true; // what was read while she paid told nothing of it
    await this.follow(() => this._checkout.recover());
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
    this._toast?.update('سفارش ثبت شد.', 'success');
    await hub.syncCart();
    hub.auth.accountInvalidated('order.updated');
  }
}
