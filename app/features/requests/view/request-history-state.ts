import { errorMessage } from '../../../data/error-message.ts';
import { type ListedPage, ShopList } from '../../../data/shop-list.ts';
import type { RequestDraftStore } from '../request-draft-store.ts';
import type { AuthRequestGateway } from '../request-gateway.ts';
import { SentRequest } from '../sent-request.ts';

/** The shopper's requests, stale while revalidate: those that the phone remembers show until the shop has answered. */
export class RequestHistoryState extends ShopList<SentRequest> {
  /** What the phone remembers has been read: until then an empty list says nothing. */
  restored = false;
  private readonly _gateway: AuthRequestGateway;
  private readonly _store: RequestDraftStore;
  private readonly _owner: number;
  private readonly _isSameSession: () => boolean;

  constructor(gateway: AuthRequestGateway, store: RequestDraftStore) {
    super();
    this._gateway = gateway;
    this._store = store;
    this._owner = gateway.owner;
    this._isSameSession = gateway.watch();
  }

  async restore(): Promise<void> {
    // Without what the phone remembers, the shop's list is as good.
    const known = await this._store.history(this._owner).catch(() => []);
    this.restored = true;
    if (this.isWanted) this.recall(known);
    await this.load();
  }

  /** After a failure. */
  retry(): Promise<void> {
    return this.load({ more: this.hasMore && !this.cached });
  }

  protected get isWanted(): boolean {
    return this._isSameSession();
  }

  protected async readPage(page = 1): Promise<ListedPage<SentRequest>> {
    return SentRequest.pageOf(await this._gateway.json('GET', `/account/requests?page=${page}`), page);
  }

  protected keyOf({ id }: SentRequest): string {
    return id;
  }

  protected explain(error: unknown): string {
    return errorMessage(error, 'دریافت درخواست‌ها انجام نشد.');
  }

  protected override show(items: readonly SentRequest[]): void {
    super.show(items);
    if (this.cached) return;
    this._store.saveHistory(this._owner, this.items).catch((error) => this.fail(this.explain(error)));
  }
}
