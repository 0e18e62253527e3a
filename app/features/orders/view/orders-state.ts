import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { Generation } from '../../../base/generation.ts';
import { type JsonObject, objectMap } from '../../../base/json.ts';
import { listedObjects } from '../../../data/listed-objects.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import { Order } from '../order.ts';

/** The signed-in shopper's orders, page by page. What happens to one of them brings the first page anew. */
export class OrdersState extends ChangeNotifier {
  private readonly _auth: AuthController;
  private readonly _reloads = new Generation();
  private readonly _accountChanged = () => this._followAccount();
  private _orders: readonly Order[] = [];
  private _loading = true;
  private _loadingMore = false;
  private _hasMore = false;
  private _cached = false;
  private _page = 0;
  private _seenRevision: number;
  private _listSession: string | undefined;
  private _error: string | undefined;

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
    return this._loadingMore;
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

  start(): Promise<void> {
    this._auth.addListener(this._accountChanged);
    return this.load();
  }

  /** Reads the first page, or with `next` the one after the last. */
  async load({ next = false } = {}): Promise<void> {
    const { _auth: auth } = this;
    const session = auth.sessionIdentity;
    if (!auth.privateContextAllowed) return;
    if (next && (this._loadingMore || !this._hasMore || session !== this._listSession)) return;
    // After a reload, an older answer of whichever page would leave a gap in the list.
    const run = next ? this._reloads.join() : this._reloads.next();
    this._loadingMore = next;
    if (!next) {
      this._loading = true;
      this._error = undefined;
    }
    this.notifyListeners();
    try {
      const answer = await auth.orders(next ? this._page + 1 : 1);
      if (!run.stale && auth.sessionIdentity === session) this._take(answer, next, session);
    } catch (error) {
      if (!run.stale) {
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

  private _take(answer: JsonObject, next: boolean, session: string | undefined): void {
    const orders = listedObjects(answer.items).map((order) => new Order(order));
    const known = new Set(next ? this._orders.map(({ id }) => id) : []);
    this._orders = next ? [...this._orders, ...orders.filter(({ id }) => !known.has(id))] : orders;
    this._page = next ? this._page + 1 : 1;
    this._hasMore = objectMap(answer.pagination).has_more === true;
    this._cached = answer.cached === true;
    this._listSession = session;
    this._error = undefined;
  }

  private _followAccount(): void {
    const { hasAccount, accountRevision } = this._auth;
    if (!hasAccount || accountRevision === this._seenRevision) return;
    this._seenRevision = accountRevision;
    void this.load();
  }
}
