import type { ZvToastKind } from '../../design/toasts/notices.ts';

interface OrderState {
  /** In the list of orders, on the page of the order and on its receipt. */
  readonly name?: string;
  /** In a notice, whatever the shop calls it there. */
  readonly notice?: string;
  /** On the phone's home screen. */
  readonly widget?: string;
  /** How the notice looks that comes up while the shopper is here. */
  readonly toast?: ZvToastKind;
  /** The colour of its name; grey without one. */
  readonly tint?: 'primary' | 'error';
}

/** Labels and colours of each order status, by its slug. Each place has words of its own. */
export const orderStates: ReadonlyMap<string, OrderState> = new Map<string, OrderState>([
  ['pending', { name: 'در انتظار پرداخت', widget: 'در انتظار پرداخت', tint: 'primary' }],
  ['processing', { name: 'در حال آماده‌سازی', widget: 'در حال پردازش', tint: 'primary' }],
  [
    'on-hold',
    { name: 'در انتظار بررسی', widget: 'در انتظار تأیید پرداخت', toast: 'warning', tint: 'primary' },
  ],
  ['completed', { name: 'تکمیل‌شده', notice: 'تکمیل شده', widget: 'تکمیل شده', toast: 'success' }],
  ['cancelled', { name: 'لغوشده', widget: 'لغو شده', toast: 'warning' }],
  ['refunded', { name: 'بازپرداخت‌شده', widget: 'بازپرداخت شده' }],
  ['failed', { name: 'ناموفق', widget: 'پرداخت ناموفق', toast: 'warning', tint: 'error' }],
  ['review', { widget: 'در انتظار بررسی' }],
  ['shipped', { notice: 'تحویل شده', widget: 'تحویل شده', toast: 'success' }],
  ['pre-ordered', { widget: 'پیش‌سفارش‌شده' }],
  ['checkout-draft', { widget: 'پیش‌نویس سفارش' }],
  ['partial-payment', { widget: 'پرداخت جزئی' }],
  ['scheduled-payment', { widget: 'پرداخت زمان‌بندی شده' }],
  ['pending-deposit', { widget: 'در انتظار پرداخت بیعانه' }],
]);

/** Persian label of an order status; an unknown slug stays as it is. */
export function orderStatus(status: string): string {
  return orderStates.get(status)?.name ?? status;
}
