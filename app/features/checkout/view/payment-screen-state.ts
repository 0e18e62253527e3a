/*
 * Drives the web view in which an order is paid. `start` checks the order's payment and the
 * session, opens a view and loads the payment address; from then on the view's navigation requests
 * and events come back through `_mayNavigate` and `_hear`. All of them test `sessionValid`, which
 * is false once `_closed` is set, so nothing that arrives late can revive the page. Failures end
 * in `_fail`, which keeps the first message, while a completed payment calls the given `close`.
 * The owner calls `start` once and `dispose` at the end.
 */
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { unreachable } from '../../../base/unreachable.ts';
import { Uri } from '../../../base/uri.ts';
import type { WebView, WebViewEvent, WebViews } from '../../../platform/platform.ts';
import type { PaymentNavigation } from '../../orders/payment-navigation.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';

export interface PaymentScreenParts {
  readonly payment: PaymentNavigation;
  readonly auth: Pick<
    AuthController,
    'isMiniApp' | 'hasAccount' | 'sessionIdentity' | 'addListener' | 'removeListener'
  >;
  readonly webViews: WebViews;
  /** Leaves the page: the payment page has come to its end. */
  readonly close: () => void;
}

/**
 * The shop's payment page, kept to the hosts that the order names (allow-list). It ends for good at the first failure,
 * and when anybody else signs in. Whether the order is paid is for the shop to say.
 */
export class PaymentScreenState extends ChangeNotifier {
  private readonly _parts: PaymentScreenParts;
  /**
   * Identity at construction; every later check compares against it.
   */
  private readonly _session: string | undefined;
  private _view: WebView | undefined;
  private _progress = 0;
  private _errorText: string | undefined;
  private _finished = false;
  private _closed = false;

  constructor(parts: PaymentScreenParts) {
    super();
    this._parts = parts;
    this._session = parts.auth.sessionIdentity;
  }

  /** The page of the bank, as long as it may be shown. */
  get view(): WebView | undefined {
    return this.sessionValid ? this._view : undefined;
  }

  /** From 0 to 100. */
  get progress(): number {
    return this._progress;
  }

  get errorText(): string | undefined {
    return this._errorText;
  }

  get sessionValid(): boolean {
    const { auth } = this._parts;
    // Without the test for undefined, a page made with no session would count as valid, since
    // undefined equals undefined.
    const isSame = this._session !== undefined && auth.sessionIdentity === this._session;
    return !this._closed && isSame && !auth.isMiniApp && auth.hasAccount;
  }

  async start(): Promise<void> {
    const { auth, payment, webViews } = this._parts;
    // Listening starts before the first await, so a change of session while the view is still
    // opening is noticed.
    auth.addListener(this._sessionChanged);
    if (!payment.url || !payment.supported || !this.sessionValid) {
      this._fail('مسیر پرداخت در دسترس نیست. وضعیت سفارش را بررسی کنید.');
      return;
    }
    try {
      const view = await webViews.open({
        scripts: true,
        mayNavigate: (address) => this._mayNavigate(address),
        onEvent: (event) => this._hear(event),
      });
      // The page may have been disposed or the session changed during the await. `_view` is not
      // set yet, so `_end` could not close this view and it must be closed here.
      if (!this.sessionValid) {
        view.close();
        return;
      }
      // Listeners get the view before loading begins, so it can be on screen while the address
      // loads.
      this._view = view;
      this.notifyListeners();
      await view.load(String(payment.url));
    } catch {
      this._fail('باز کردن درگاه انجام نشد. وضعیت سفارش را بررسی کنید.');
    }
  }

  override dispose(): void {
    // Ending first sets `_closed`, so a load that rejects afterwards stops in `_fail` and notifies
    // nobody.
    this._end();
    this._parts.auth.removeListener(this._sessionChanged);
    super.dispose();
  }

  private _mayNavigate(address: string): boolean {
    // One refused address ends the whole page, not just that navigation.
    const isAllowed = this.sessionValid && this._parts.payment.allows(Uri.parse(address));
    if (!isAllowed) this._fail('این نشانی خارج از مسیر پرداخت است.');
    return isAllowed;
  }

  private _hear(event: WebViewEvent): void {
    if (!this.sessionValid || this._finished) return;
    switch (event.kind) {
      case 'started':
        return;
      case 'finished':
        if (!this._parts.payment.completed(event.url)) return;
        // Set before `close`, so a second completed event can't close twice, and a later change of
        // session does not turn a finished payment into an error.
        this._finished = true;
        this._parts.close();
        return;
      case 'progress':
        this._progress = event.percent;
        this.notifyListeners();
        return;
      case 'untrusted':
        this._fail('ارتباط امن با درگاه برقرار نشد.');
        return;
      case 'failed':
        this._fail('ارتباط با درگاه قطع شد. وضعیت سفارش را بررسی کنید.');
        return;
      default:
        unreachable(event);
    }
  }

  private readonly _sessionChanged = (): void => {
    if (!this._finished && !this.sessionValid) this._fail('برای پیگیری پرداخت دوباره وارد حساب شوید.');
  };

  /** The first failure ends the page; what follows from that is no news. */
  private _fail(message: string): void {
    if (this._closed) return;
    // Ending comes before the message: whatever closing the view sets off finds `_closed` set and
    // can't replace the text.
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
