import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { intValue, type JsonObject, objectMap } from '../../../base/json.ts';
import { listedObjects } from '../../../data/listed-objects.ts';
import { isPassing } from '../../../data/passing-failure.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import type { RequestDraftStore } from '../request-draft-store.ts';
import type { AuthRequestGateway } from '../request-gateway.ts';

/** What the shopper has asked for: what the phone remembers at once, then what the shop says, page by page. */
export class RequestHistoryState extends ChangeNotifier {
  isCutOff = false;
  items: readonly JsonObject[] = [];
  /** What the phone remembers has been read: until then an empty list says nothing. */
  restored = false;
  loading = false;
  hasMore = false;
  fromCache = false;
  error: string | undefined;
  private readonly _gateway: AuthRequestGateway;
  private readonly _store: RequestDraftStore;
  private readonly _owner: number;
  private readonly _isSameSession: () => boolean;
  private _nextPage = 1;
  private _isAsking = false;

  constructor(gateway: AuthRequestGateway, store: RequestDraftStore) {
    super();
    this._gateway = gateway;
    this._store = store;
    this._owner = gateway.owner;
    this._isSameSession = gateway.watch();
  }

  get active(): boolean {
    return !this.disposed && this._isSameSession();
  }

  async restore(): Promise<void> {
    // Without what the phone remembers, the shop's list is as good.
    const cached = await this._store.history(this._owner).catch(() => []);
    if (!this.active) return;
    this.restored = true;
    if (cached.length > 0) {
      this.items = cached;
      this.fromCache = true;
      this.notifyListeners();
    }
    await this.load();
  }

  /**
   * Loads the first page anew, or with `next` the one after those that are shown. `quietly` shows nothing of it until it
   * has worked.
   */
  async load({ next = false, quietly = false } = {}): Promise<void> {
    if (!this.active || (next && !this.hasMore)) return;
    if (!quietly) {
      this.loading = true;
      this.error = undefined;
      this.notifyListeners();
    }
    if (this._isAsking) return;
    this._isAsking = true;
    this.isCutOff = false;
    try {
      const page = next ? this._nextPage : 1;
      const answer = await this._gateway.json('GET', `/account/requests?page=${page}`);
      if (this.active) {
        this.error = undefined;
        await this._take(answer, page, next);
      }
    } catch (error) {
      this.isCutOff = isPassing(error);
      if (this.active)
        this.error = error instanceof AuthFailure ? error.message : 'دریافت درخواست‌ها انجام نشد.';
    } finally {
      this._isAsking = false;
      this.loading = false;
      this.notifyListeners();
    }
  }

  /** After a failure: the page that has failed. */
  retry({ quietly = false } = {}): Promise<void> {
    return this.load({ next: this.hasMore && !this.fromCache, quietly });
  }

  heal(): Promise<void> {
    return this.retry({ quietly: true });
  }

  private async _take(answer: JsonObject, page: number, next: boolean): Promise<void> {
    const items = next ? [...this.items] : [];
    // The list moves on when a request is added: what ended one page then begins the next.
    for (const item of listedObjects(answer.items))
      if (!items.some(({ id }) => id === item.id)) items.push(item);
    const { next_page: nextPage, has_more: hasMore } = objectMap(answer.pagination);
    this.items = items;
    this._nextPage = intValue(nextPage, page + 1);
    this.hasMore = hasMore === true && this._nextPage > page;
    this.fromCache = false;
    await this._store.saveHistory(this._owner, items);
  }
}
