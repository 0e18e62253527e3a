import type { AppState } from '../../../app-state/app-state.ts';
import type { PageContext } from '../../../app-state/page-context.ts';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { ChangeNotifier, ValueNotifier } from '../../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../../base/clock.ts';
import { offerWhile } from '../../../design/toasts/offer-while.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { Product } from '../../../domain/product.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { ListPosition } from '../../../toolkit/lists/list-position.ts';
import { hasJournaledOrder } from '../../checkout/checkout-journal.ts';
import { type CartRow, CartRows } from './cart-rows.ts';

export interface CartScreenParts {
  readonly hub: AppState;
  /** The page that holds the cart. */
  readonly context: PageContext;
  readonly onOpenProduct: (product: Product) => void;
  readonly onCheckout: () => void;
  /** A dialog to open. "cart-status" is the cart's own, and is cleared. */
  readonly dialogRequest: ValueNotifier<string | undefined>;
  /** Opens the dialog about the synchronisation and its conflicts. */
  readonly openStatus: (screen: CartScreenState) => void;
  /** Removed lines are back in the cart. */
  readonly onReturned: (list: ListPosition, ids: ReadonlySet<number>) => void;
  readonly clock?: Clock;
}

const refusedUndo = 'بازگردانی انجام نشد. وضعیت سبد یا موجودی کالا را بررسی کنید.';

/** The state of the cart's page alone; the cart itself belongs to the hub. */
export class CartScreenState extends ChangeNotifier {
  /** The one row that is swiped open. */
  readonly openRow = new ValueNotifier<number | undefined>(undefined);
  readonly list = new ListPosition({ name: 'cart-products' });
  readonly rows: CartRows;
  private readonly _parts: CartScreenParts;
  private readonly _hub: AppState;
  private readonly _context: PageContext;
  private _selected: ReadonlySet<number> = new Set();
  private _session: string | undefined;
  /** Raised when another account uses the cart. */
  private _owner = 0;
  private _checkingOut = false;
  private _resolving = false;
  private _hasOrder = false;

  constructor(parts: CartScreenParts) {
    super();
    this._parts = parts;
    this._hub = parts.hub;
    this._context = parts.context;
    this.rows = new CartRows(parts.clock ?? systemClock);
    this._session = this._sessionNow;
    this.rows.update(parts.hub.cartLines, this._owner);
  }

  /** Listens for dialogs to open. Returns the function that ends it. */
  attach(): () => void {
    const { dialogRequest } = this._parts;
    dialogRequest.addListener(this._consumeDialog);
    this._consumeDialog();
    return () => dialogRequest.removeListener(this._consumeDialog);
  }

  /** Follows the cart while the page is seen. Returns the function that ends it. */
  show(): () => void {
    this._followCart();
    this._hub.addListener(this._followCart);
    this.list.addListener(this.closeRow);
    void this.lookForOrder();
    return () => {
      this._hub.removeListener(this._followCart);
      this.list.removeListener(this.closeRow);
      this.rows.endExits();
    };
  }

  /** Ids of the ticked lines. Replaced, never changed in place. */
  get selected(): ReadonlySet<number> {
    return this._selected;
  }

  get checkingOut(): boolean {
    return this._checkingOut;
  }

  get resolving(): boolean {
    return this._resolving;
  }

  /** The signed-in account has an order that is not finished. */
  get hasOrder(): boolean {
    return this._hasOrder;
  }

  /** Nobody is signed in, and the shop offers it here. */
  get maySignIn(): boolean {
    const { auth } = this._hub;
    const isOffered = auth.privateContextAllowed && this._hub.capability('native_auth');
    return isOffered && !auth.isMiniApp && !auth.hasAccount;
  }

  readonly closeRow = (): void => {
    this.openRow.value = undefined;
  };

  /** A tap on a line: opens the product, or ticks the line once others are ticked. */
  press(product: Product): void {
    if (this._selected.size > 0) this.toggle(product.id);
    else this._parts.onOpenProduct(product);
  }

  // Ticking lines

  select(id: number): void {
    this.closeRow();
    this._select(new Set(this._selected).add(id));
  }

  toggle(id: number): void {
    const selected = new Set(this._selected);
    if (!selected.delete(id)) selected.add(id);
    this._select(selected);
  }

  clearSelection(): void {
    this._select(new Set());
  }

  removeSelected(): void {
    this._remove(this._selected);
  }

  // Removing lines

  /** Removes the line of a row, if it still is what the shopper sees. */
  removeRow({ line, owner }: CartRow): void {
    const { id } = line.product;
    const isAsShown =
      owner === this._owner &&
      this._session === this._sessionNow &&
      this._hub.cartLines.get(id)?.quantity === line.quantity;
    if (isAsShown) this._remove(new Set([id]));
    else this.closeRow();
  }

  private _remove(ids: ReadonlySet<number>): void {
    this.closeRow();
    const { _owner: owner, _context: context } = this;
    const session = this._sessionNow;
    const isFree = () => !this._checkingOut && !this._resolving && this._sessionNow === session;
    const mayRemove = isFree() && this._session === session;
    if (mayRemove && !this._isMotionless) this.rows.leave(ids);
    const undo = mayRemove ? this._hub.removeCartItems(ids) : undefined;
    if (!undo) {
      ZvToast.show(context, 'حذف انجام نشد. وضعیت سبد را بررسی کنید.', { kind: 'warning' });
      return;
    }
    const restore = () => {
      if (this._owner === owner && isFree() && undo()) this._parts.onReturned(this.list, ids);
      else ZvToast.show(context, refusedUndo, { kind: 'warning' });
    };
    const text =
      ids.size === 1 ? 'کالا از سبد این دستگاه حذف شد.' : 'کالاهای انتخاب‌شده از سبد این دستگاه حذف شدند.';
    const toast = ZvToast.show(context, text, { action: { label: 'بازگردانی', onPressed: restore } });
    offerWhile(context, toast, () => context.isCurrent, context.stack);
  }

  // The way to the order

  /** Signs the shopper in if need be, synchronises the cart, and opens the checkout. */
  async checkout(): Promise<void> {
    if (this._checkingOut) return;
    this._checkingOut = true;
    this.notifyListeners();
    try {
      await this._continuePurchase();
    } finally {
      this._checkingOut = false;
      this.notifyListeners();
    }
  }

  private async _continuePurchase(): Promise<void> {
    const { _hub: hub, _context: context } = this;
    const { auth } = hub;
    // Whoever has gone elsewhere meanwhile is not called away from there.
    const isStillHere = () => context.isCurrent && hub.tab === StoreTab.cart;
    await Promise.all([auth.restoreIfNeeded(), hub.ensureBootstrap()]);
    if (!isStillHere()) return;
    if (!auth.hasAccount) {
      if (!this.maySignIn) {
        ZvToast.show(context, 'برای ادامه خرید، ورود به حساب لازم است.', { kind: 'warning' });
        return;
      }
      await context.pages.open({ kind: 'login' }).closed;
      if (!isStillHere() || !auth.hasAccount) return;
    }
    await hub.syncCart();
    if (!isStillHere()) return;
    if (hub.cartCheckoutReady) {
      this._parts.onCheckout();
      return;
    }
    const notReady = 'سبد هنوز آماده ادامه خرید نیست. همگام‌سازی و تعداد کالاها را بررسی کنید.';
    ZvToast.show(context, hub.cartSyncMessage ?? notReady, { kind: 'warning' });
  }

  /** Finds out whether there is such an order. */
  async lookForOrder(): Promise<void> {
    const { auth, platform } = this._hub;
    const session = this._sessionNow;
    try {
      const hasOrder =
        session !== undefined && (await hasJournaledOrder(platform.secureStore, auth.accountId));
      if (session !== this._sessionNow || hasOrder === this._hasOrder) return;
      this._hasOrder = hasOrder;
      this.notifyListeners();
    } catch {
      // The phone can't tell now: what was known stays, and the next look asks again.
    }
  }

  // Synchronisation

  showStatus(): void {
    this._hub.feedback();
    this._parts.openStatus(this);
  }

  async syncCart(): Promise<void> {
    const { _hub: hub, _context: context } = this;
    await hub.syncCart();
    const warning =
      hub.cartSyncMessage ??
      (hub.cartConflicts.length > 0
        ? 'تعداد کالاهای سبد را بازبینی کنید.'
        : hub.cartSyncPending
          ? 'تغییرات سبد هنوز در انتظار همگام‌سازی است.'
          : undefined);
    const key = 'cart-sync';
    if (warning !== undefined) ZvToast.show(context, warning, { kind: 'warning', key });
    else if (hub.cartCheckoutReady) ZvToast.show(context, 'سبد خرید همگام شد.', { kind: 'success', key });
  }

  /** Ends the conflicts for this device's quantities or the account's. */
  async resolve(keepLocal: boolean): Promise<void> {
    if (this._resolving) return;
    this._resolving = true;
    this.notifyListeners();
    try {
      await this._hub.resolveCartConflict(keepLocal);
    } finally {
      this._resolving = false;
      this.notifyListeners();
    }
  }

  private _select(selected: ReadonlySet<number>): void {
    if (selected.size === 0 && this._selected.size === 0) return;
    this._selected = selected;
    this.notifyListeners();
  }

  private readonly _followCart = (): void => {
    const { cartLines: lines } = this._hub;
    const session = this._sessionNow;
    if (session !== this._session) {
      this._session = session;
      this._owner++;
      this._hasOrder = false;
      this.rows.endExits();
      this._select(new Set());
      void this.lookForOrder();
    }
    if (this._isMotionless) this.rows.endExits();
    this.rows.update(lines, this._owner);
    const selected = [...this._selected].filter((id) => lines.has(id));
    if (selected.length < this._selected.size) this._select(new Set(selected));
  };

  private readonly _consumeDialog = (): void => {
    const { dialogRequest } = this._parts;
    if (dialogRequest.value !== 'cart-status') return;
    dialogRequest.value = undefined;
    afterFrame(() => {
      if (this._hub.tab === StoreTab.cart && this._context.isCurrent) this.showStatus();
    });
  };

  /** Names the sign-in of an ordinary account; nothing for a guest. */
  private get _sessionNow(): string | undefined {
    const { auth } = this._hub;
    return auth.isMiniApp ? undefined : auth.sessionIdentity;
  }

  private get _isMotionless(): boolean {
    return this._hub.settings.reducedMotion || this._context.device?.settings.reducedMotion === true;
  }
}
