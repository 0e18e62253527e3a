import { ZvToast } from '../../../design/toasts/toast.ts';
import { isSameCode } from '../checkout-choices.ts';
import type { CheckoutController } from '../checkout-controller.ts';
import type { CheckoutPage } from './checkout-page.ts';

interface Surroundings {
  readonly page: Pick<CheckoutPage, 'context' | 'leadTo'>;
  readonly checkout: Readonly<CheckoutController>;
  /** Asks for the price of everything that is chosen. */
  readonly quote: () => Promise<boolean>;
  readonly notify: () => void;
}

/** The field in which a discount code is written. What the shop says to that code is told there. */
export class CouponField {
  private readonly _around: Surroundings;
  private _text = '';
  private _refused: string | undefined;
  /** The shopper waits for what the shop says to the code in the field. */
  private _isApplying = false;

  constructor(around: Surroundings) {
    this._around = around;
  }

  get text(): string {
    return this._text;
  }

  /** The code that the shop did not take, until another one is written. */
  get refused(): string | undefined {
    return this._refused;
  }

  /** The way on takes up what stands in the field, unless the shopper knows that it is refused. */
  get counts(): boolean {
    return this._text.trim() !== '' && this._refused === undefined;
  }

  write(text: string): void {
    this._text = text;
    this._refused = undefined;
    this._around.notify();
  }

  /** Has the shop reckon with the code; false when there is no price, or none with this code. */
  async apply(): Promise<boolean> {
    const { page, checkout, quote } = this._around;
    const code = this._text.trim();
    if (code === '' || checkout.busy) return false;
    const { coupons } = checkout.choices;
    if (!coupons.some((known) => isSameCode(known, code))) checkout.choose({ coupons: [...coupons, code] });
    this._refused = undefined;
    this._isApplying = true;
    const isPriced = await quote();
    this._isApplying = false;
    if (!isPriced || checkout.disposed) return false;
    if (this._refused === undefined) return true;
    page.leadTo('coupon');
    return false;
  }

  /** Otherwise the way on would take up again what the shopper has just removed. */
  removed(code: string): void {
    if (isSameCode(code, this._text)) this._text = '';
  }

  /** The code in the field is told there to who has asked for it; nobody looks there for any other one. */
  tellRefused(codes: readonly string[]): void {
    const isWritten = (code: string) => isSameCode(code, this._text);
    if (codes.some(isWritten)) this._refused = this._text.trim();
    const others = this._isApplying ? codes.filter((code) => !isWritten(code)) : codes;
    for (const code of others)
      ZvToast.show(this._around.page.context, `کد تخفیف «${code}» برای این سفارش پذیرفته نشد.`, {
        kind: 'warning',
      });
  }
}
