import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { unreachable } from '../../../base/unreachable.ts';
import { Uri } from '../../../base/uri.ts';
import type { WebView, WebViewEvent, WebViews } from '../../../platform/platform.ts';
import type { Order } from '../../orders/order.ts';
import { OrderReading } from '../../orders/order-reading.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import type { PaymentNavigation } from '../payment-navigation.ts';

export interface PaymentScreenParts {
  /** As it was when its page asked for the payment. */
  readonly order: Order;
  readonly auth: Pick<
    AuthController,
    'isMiniApp' | 'hasAccount' | 'sessionIdentity' | 'orderById' | 'addListener' | 'removeListener'
  >;
  readonly webViews: WebViews;
  /** Leaves the page: the payment page has come to its end. */
  readonly close: () => void;
}

const lost = 'ارتباط با درگاه قطع شد. وضعیت سفارش را بررسی کنید.';

/**
 * The shop's payment page, kept to the hosts that the order names. It ends for good at the first failure, and when
 * anybody else signs in. Whether the order is paid is for the shop to say: once it is, by whichever way, nobody is
 * asked for the money here.
 */
export class PaymentScreenState extends ChangeNotifier {
  /** The line to the bank is lost. */
  isCutOff = false;
  private readonly _parts: PaymentScreenParts;
  private readonly _policy: PaymentNavigation;
  private readonly _session: string | undefined;
  private _view: WebView | undefined;
  /** The bank has shown a page, on which something may have been paid. */
  private _hasBegun = false;
  private _isAskedAgain = false;
  /** So often the page is opened by itself: a bank that is out of reach for longer is for the shopper to judge. */
  private _chances = 3;
  private _progress = 0;
  private _errorText: string | undefined;
  private _finished = false;
  private _closed = false;
  /** The order as the shop tells it now. */
  private readonly _present: OrderReading;

  constructor(parts: PaymentScreenParts) {
    super();
    this._parts = parts;
    this._policy = parts.order.payment;
    this._session = parts.auth.sessionIdentity;
    this._present = new OrderReading(parts.auth, parts.order.id);
    this._present.addListener(() => this._lookAtOrder());
  }

  /** The page of the bank, as long as it may be shown. */
  get view(): WebView | undefined {
    return this._errorText === undefined && this.sessionValid ? this._view : undefined;
  }

  /** From 0 to 100. */
  get progress(): number {
    return this._progress;
  }

  get errorText(): string | undefined {
    return this._errorText;
  }

  get sessionValid(): boolean {
    return !this._closed && this._isSameSession;
  }

  start(): void {
    this._parts.auth.addListener(this._accountChanged);
    void this.open();
    if (this.sessionValid) void this._present.heal();
  }

  /** Something has happened to the account's orders. */
  async renew(): Promise<void> {
    if (!this._finished && this._isSameSession) await this._present.renew();
  }

  /**
   * Once the shop answers, a bank that was never seen has another chance. What was asked of a bank that was there is
   * not asked again, since it may have been done: the way leads back to the order, which knows.
   */
  async heal(): Promise<void> {
    await this._present.load();
    if (this._present.isCutOff || this._finished || this.disposed) return;
    this.isCutOff = false;
    if (this._hasBegun) {
      this._finish();
      return;
    }
    this._closed = false;
    this._isAskedAgain = false;
    this._errorText = undefined;
    this._progress = 0;
    await this.open();
  }

  async open(): Promise<void> {
    const { url } = this._policy;
    if (!url || !this._policy.supported || !this.sessionValid) {
      this._fail('مسیر پرداخت در دسترس نیست. وضعیت سفارش را بررسی کنید.');
      return;
    }
    try {
      const view = await this._parts.webViews.open({
        scripts: true,
        mayNavigate: (address) => this._mayNavigate(address),
        onEvent: (event) => this._hear(event),
      });
      if (!this.sessionValid) {
        view.close();
        return;
      }
      this._view = view;
      this.notifyListeners();
      await view.load(String(url));
    } catch {
      this._fail('باز کردن درگاه انجام نشد. وضعیت سفارش را بررسی کنید.');
    }
  }

  override dispose(): void {
    this._end();
    this._parts.auth.removeListener(this._accountChanged);
    this._present.dispose();
    super.dispose();
  }

  private get _isSameSession(): boolean {
    const { auth } = this._parts;
    return (
      this._session !== undefined &&
      !auth.isMiniApp &&
      auth.hasAccount &&
      auth.sessionIdentity === this._session
    );
  }

  private _mayNavigate(address: string): boolean {
    const isAllowed = this.sessionValid && this._policy.allows(Uri.parse(address));
    if (!isAllowed) this._fail('این نشانی خارج از مسیر پرداخت است.');
    return isAllowed;
  }

  private _hear(event: WebViewEvent): void {
    if (!this.sessionValid || this._finished) return;
    switch (event.kind) {
      case 'started':
        return;
      case 'finished':
        this._hasBegun = true;
        if (this._policy.completed(event.url)) this._finish();
        return;
      case 'progress':
        this._progress = event.percent;
        this.notifyListeners();
        return;
      case 'untrusted':
        this._fail('ارتباط امن با درگاه برقرار نشد.');
        return;
      case 'failed':
        if (this._hasBegun || this._isAskedAgain) this._lose();
        else void this._loadAgain();
        return;
      default:
        unreachable(event);
    }
  }

  /** A weak line loses single requests: the first page is asked for once more before the shopper hears of it. */
  private async _loadAgain(): Promise<void> {
    this._isAskedAgain = true;
    await this._view?.load(String(this._policy.url)).catch(() => this._lose());
  }

  private _lose(): void {
    this.isCutOff = this._hasBegun || this._chances-- > 0;
    this._fail(lost);
  }

  private readonly _accountChanged = (): void => {
    if (!this._finished && !this._isSameSession) this._fail('برای پیگیری پرداخت دوباره وارد حساب شوید.');
  };

  /** The order may have been paid elsewhere, before this page opened or since, or here before the bank was lost. */
  private _lookAtOrder(): void {
    const { order } = this._present;
    if (!order) return; // the page stays: its own bank knows what is paid
    const isSettled = order.status !== this._parts.order.status && !order.payment.supported;
    if (isSettled && this._isSameSession && !this.disposed) this._finish();
  }

  private _finish(): void {
    if (this._finished) return;
    this._finished = true;
    this._parts.close();
  }

  /** The first failure ends the page; what follows from that is no news. */
  private _fail(message: string): void {
    if (this._closed) return;
    this._end();
    this._errorText = message;
    this.notifyListeners();
  }

  private _end(): void {
    this._closed = true;
    this._view?.close();
    this._view = undefined;
  }
}
