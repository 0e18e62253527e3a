import type { AppState } from '../../../app-state/app-state.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { ToastPresenter } from '../../../design/toasts/toast-presenter.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import type { CartPromptNavigation } from './cart-prompt-navigation.ts';

const shownKey = 'push.order_cart_offer_shown';

export interface PromptSurroundings {
  /** The store is on the screen, and nothing that blocks it. */
  readonly allowed: boolean;
  /** The shopper is there, no keyboard is open, and nothing lies over the card. */
  readonly inSight: boolean;
}

/** Offers order notices once in the life of an installation: to a shopper who has a cart and never said yes or no. */
export class FirstCartOrderPromptState extends ChangeNotifier {
  private readonly _hub: AppState;
  private readonly _navigation: CartPromptNavigation;
  private readonly _toasts: ToastPresenter | undefined;
  private _surroundings: PromptSurroundings = { allowed: false, inSight: false };
  /** For whom the card is there; nothing before it was, and after it has closed. */
  private _claim: { readonly session: string; readonly account: number } | undefined;
  private _shown = false;
  private _asked = false;
  private _busy = false;
  private _message: string | undefined;

  constructor(hub: AppState, navigation: CartPromptNavigation, toasts?: ToastPresenter) {
    super();
    this._hub = hub;
    this._navigation = navigation;
    this._toasts = toasts;
  }

  /** Begins to listen. Returns the function that stops it. */
  attach(): () => void {
    const heard = [this._navigation.top, this._toasts];
    for (const one of heard) one?.addListener(this._check);
    // The message about a product comes one frame after the cart has it, and goes first.
    let stop: () => void = () => undefined;
    const checkLater = () => {
      stop = afterFrame(() => (stop = afterFrame(this._check)));
    };
    this._hub.addListener(checkLater);
    this._check();
    return () => {
      stop();
      this._hub.removeListener(checkLater);
      for (const one of heard) one?.removeListener(this._check);
    };
  }

  surround(surroundings: PromptSurroundings): void {
    this._surroundings = surroundings;
    this._check();
  }

  /** The card is to be seen. While the shopper does something else it is hidden. */
  get isOpen(): boolean {
    return this._claim !== undefined && this._isVisible;
  }

  /** The shopper has said yes. */
  get asked(): boolean {
    return this._asked;
  }

  get busy(): boolean {
    return this._busy;
  }

  /** The shopper has said yes, and the phone still says no. */
  get needsPermission(): boolean {
    return this._asked && this._hub.push?.status === 'permissionRequired';
  }

  get text(): string {
    if (this._message !== undefined) return this._message;
    if (this.needsPermission) {
      return 'برای دریافت اعلان سفارش، اجازهٔ نمایش اعلان‌ها را در تنظیمات اندروید فعال کنید.';
    }
    if (this._asked) return this._hub.push?.message ?? 'در حال بررسی اعلان‌های سفارش…';
    return 'تغییر وضعیت سفارش را روی همین دستگاه ببینید، حتی وقتی برنامه بسته است.';
  }

  async enable(): Promise<void> {
    if (!this._isCurrent || this._busy || this._asked || !this._isVisible) return;
    this._busy = true;
    this._asked = true;
    this._check();
    try {
      await this._hub.setPushConsent(true);
    } catch {
      if (this._isCurrent) this._message = 'ذخیرهٔ تنظیمات انجام نشد. از «اعلان‌های من» دوباره تلاش کنید.';
    }
    this._busy = false;
    this._check();
  }

  async openSettings(): Promise<void> {
    if (!this._isCurrent || this._busy || !this._isVisible) return;
    this._busy = true;
    this._check();
    const hasOpened = await this._hub.openOrderNotificationSettings().catch(() => false);
    this._busy = false;
    if (hasOpened) this._claim = undefined;
    else this._message = 'در تنظیمات اندروید، اعلان‌های زلورا را فعال کنید.';
    this._check();
  }

  dismiss(): void {
    this._claim = undefined;
    this._check();
  }

  private readonly _check = (): void => {
    if (this._claim && !this._isCurrent) this._claim = undefined;
    // A message has the same place, and would lie over the card.
    const isFree = !this._toasts?.isShowing;
    if (!this._claim && isFree && this._isVisible && this._isEligible) this._claimCard();
    this.notifyListeners();
  };

  private _claimCard(): void {
    const { auth, platform } = this._hub;
    const { sessionIdentity: session, accountId: account } = auth;
    if (this._shown || session === undefined || platform.preferences.getBool(shownKey) === true) return;
    this._claim = { session, account };
    this._shown = true;
    afterFrame(() => {
      if (!this._isCurrent || !this._navigation.shopping(this._hub)) return;
      // When that fails, the worst is a second offer after a restart.
      platform.preferences.setBool(shownKey, true).catch(() => undefined);
    });
  }

  private get _isVisible(): boolean {
    return this._surroundings.inSight && this._navigation.shopping(this._hub);
  }

  private get _isCurrent(): boolean {
    const { auth } = this._hub;
    const { _claim: claim } = this;
    const isSame = claim?.session === auth.sessionIdentity && claim?.account === auth.accountId;
    return !this.disposed && claim !== undefined && auth.hasAccount && isSame && this._isEligible;
  }

  private get _isEligible(): boolean {
    const { auth, clientSupport, push } = this._hub;
    const isSignedIn = auth.hasAccount && auth.privateContextAllowed && auth.sessionIdentity !== undefined;
    if (!this._surroundings.allowed || clientSupport.blocksStore || !isSignedIn) return false;
    if (auth.mergeNeedsRecovery || auth.accountSuspension || !this._hub.hasPersonalCart) return false;
    const isOffered = (['account_notifications', 'push_notifications'] as const).every((name) =>
      this._hub.capability(name),
    );
    if (!isOffered || !push || push.status === 'ready') return false;
    if (this._asked) return true;
    return !push.revocationPending && push.status !== 'unsupported' && !this._hub.hasOrderNotificationChoice;
  }
}
