import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { Generation } from '../../../base/generation.ts';
import { type JsonObject, objectMap } from '../../../base/json.ts';
import { olderThan } from '../../../base/older-than.ts';
import { listedObjects } from '../../../data/listed-objects.ts';
import { isPassing } from '../../../data/passing-failure.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import { Order } from '../order.ts';

/** The signed-in shopper's orders, page by page. What happens to one of them brings the first page anew. */
export class OrdersState extends ChangeNotifier {
  isCutOff = false;
  private readonly _auth: AuthController;
  private readonly _reloads = new Generation();
  private readonly _accountChanged = () => this._followAccount();
  private _orders: readonly Order[] = [];
  private _loading = true;
  private _loadingMore = false;
  /** Nobody has asked for what is being read, and nothing of it is shown. */
  private _isQuiet = false;
  private _hasMore = false;
  private _cached = false;
  private _page = 0;
  private _seenRevision: number;
  private _listSession: string | undefined;
  private _error: string | undefined;
  /** What has failed was the page after the last. */
  private _lacksNext = false;

  constructor(auth: AuthController) {
    super();
    this._auth = auth;
    this._seenRevision = auth.accountRevision;
  }

  get orders(): readonly Order[] {
    return this._orders;
  }

  /** The list begins anew. */
  get loading(): boolean {
    return this._loading;
  }

  get loadingMore(): boolean {
    return this._loadingMore && !this._isQuiet;
  }

  get hasMore(): boolean {
    return this._hasMore;
  }

  /** The shop is out of reach; this is what it said last. */
  get cached(): boolean {
    return this._cached;
  }

  /** Whose list this is. */
  get listSession(): string | undefined {
    return this._listSession;
  }

  get error(): string | undefined {
    return this._error;
  }

  heal(): Promise<void> {
    return this.load({ next: this._lacksNext, quietly: true });
  }

  start(): Promise<void> {
    this._auth.addListener(this._accountChanged);
    return this.load();
  }

  /**
   * Reads the first page, or with `next` the one after the last. `quietly` leaves the shopper at her place, and shows
   * nothing of it until it has worked.
   */
  async load({ next = false, quietly = false } = {}): Promise<void> {
    const { _auth: auth } = this;
    const session = auth.sessionIdentity;
    if (!auth.privateContextAllowed) return;
    if (next && this._loadingMore && !quietly) {
      this._isQuiet = false;
      this.notifyListeners();
    }
    if (next && (this._loadingMore || !this._hasMore || session !== this._listSession)) return;
    // After a reload, an older answer of whichever page would leave a gap in the list.
    const run = next ? this._reloads.join() : this._reloads.next();
    this._loadingMore = next;
    this._isQuiet = quietly;
    const isSame = session === this._listSession;
    const keepsPlace = quietly && this._orders.length > 0 && isSame;
    if (!next && !(quietly && (isSame || this.isCutOff))) {
      this._loading = true;
      this._error = undefined;
    }
    this.notifyListeners();
    try {
      const answer = await auth.orders(next ? this._page + 1 : 1);
      if (!run.stale && auth.sessionIdentity === session) {
        if (next) this._append(answer);
        else this._begin(answer, keepsPlace);
        this._cached = answer.cached === true;
        this.isCutOff = answer.passing === true;
        this._listSession = session;
        this._error = undefined;
        this._lacksNext = false;
      }
    } catch (error) {
      if (!run.stale) {
        this.isCutOff = isPassing(error);
        this._lacksNext = next;
        this._error = error instanceof AuthFailure ? error.message : 'دریافت سفارش‌ها انجام نشد.';
      }
    }
    if (run.stale) return;
    this._loading = false;
    this._loadingMore = false;
    this.notifyListeners();
  }

  override dispose(): void {
    this._auth.removeListener(this._accountChanged);
    this._reloads.end();
    super.dispose();
  }

  private _append(answer: JsonObject): void {
    const known = new Set(this._orders.map(({ id }) => id));
    this._orders = [...this._orders, ...readOrders(answer).filter(({ id }) => !known.has(id))];
    this._page++;
    this._hasMore = hasMore(answer);
  }

  private _begin(answer: JsonObject, keepsPlace: boolean): void {
    const newest = readOrders(answer);
    const older = keepsPlace ? olderThan(newest, this._orders, ({ id }) => id) : [];
    this._orders = [...newest, ...older];
    if (older.length > 0) return;
    this._page = 1;
    this._hasMore = hasMore(answer);
  }

  private _followAccount(): void {
    const { hasAccount, accountRevision } = this._auth;
    if (!hasAccount || accountRevision === this._seenRevision) return;
    this._seenRevision = accountRevision;
    void this.load({ quietly: true });
  }
}

function readOrders(answer: JsonObject): readonly Order[] {
  return listedObjects(answer.items).map((order) => new Order(order));
}

function hasMore(answer: JsonObject): boolean {
  return objectMap(answer.pagination).has_more === true;
}
