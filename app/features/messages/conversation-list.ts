import { type JsonObject, objectMap } from '../../base/json.ts';
import { encodeQuery } from '../../base/uri.ts';
import { listedObjects } from '../../data/listed-objects.ts';
import { NotStored } from '../../data/not-stored.ts';
import { type ListedPage, ShopList } from '../../data/shop-list.ts';
import type { ScopedMessages } from './scoped-messages.ts';
import { Ticket } from './ticket.ts';

interface ConversationPage extends ListedPage<Ticket> {
  /** What the shop calls the states of conversations, and whether it takes new ones. */
  readonly schema?: JsonObject;
  readonly isFirst: boolean;
}

/** Paginated list of the shop's conversations, with full-text search. */
export class ConversationList extends ShopList<Ticket, ConversationPage> {
  query = '';
  /** The shop could not be asked last time. */
  offline = false;
  private readonly _center: Pick<ScopedMessages, 'gateway' | 'active' | 'message'>;
  private readonly _keep: (schema: JsonObject) => Promise<void>;
  private _kept: Promise<void> = Promise.resolve();
  private _keepsUnnamed = true;

  /** `keep` takes over the schema and writes down what is there. */
  constructor(center: ConversationList['_center'], keep: ConversationList['_keep']) {
    super();
    this._center = center;
    this._keep = keep;
  }

  /** Looks for something else; the rows of one search never stand under another. */
  search(query: string): void {
    if (query === this.query) return;
    this.query = query;
    this.startOver();
  }

  /** Ends when the phone remembers it, too. */
  override async load(options?: { more?: boolean }): Promise<void> {
    await super.load(options);
    await this._kept;
  }

  /** The shopper has read a conversation: its row may stand on a page that is not read again. */
  markRead(id: number): void {
    this.show(this.items.map((ticket) => (ticket.id === id ? ticket.asRead() : ticket)));
    this.notifyListeners();
  }

  protected get isWanted(): boolean {
    return this._center.active;
  }

  protected override async ask(): Promise<ConversationPage> {
    const { query } = this;
    const first = super.ask();
    const schema = this._center.gateway.request('GET', '/account/messages/schema');
    schema.catch(() => undefined); // that is told below
    const page = await first;
    try {
      return { ...page, schema: await schema };
    } catch (error) {
      if (this.isWanted && query === this.query) this.take(page); // the rows are no worse for it
      throw error;
    }
  }

  protected async readPage(page = 1): Promise<ConversationPage> {
    // Two dots in a row are refused in a path, but a shopper may look for them.
    const search = encodeQuery([['search', this.query]]).replaceAll('..', '%2E%2E');
    const path = `/account/messages?page=${page}&${search}`;
    const { items, pagination } = await this._center.gateway.request('GET', path);
    const tickets = listedObjects(items).map((item) => new Ticket(item));
    const next = objectMap(pagination).has_more === true ? page + 1 : undefined;
    return { items: tickets, next, isFirst: page === 1 };
  }

  protected override accept(page: ConversationPage): void {
    super.accept(page);
    this._keepsUnnamed = page.isFirst;
  }

  /** With a further page the rows are merged by their ids: one that has none goes. */
  protected override show(items: readonly Ticket[]): void {
    super.show(this._keepsUnnamed ? items : items.filter((item) => this.keyOf(item) !== ''));
  }

  protected override take(page: ConversationPage): void {
    super.take(page);
    this.offline = false;
    if (!page.schema) return;
    this._kept = this._keep(page.schema).catch((error: unknown) => {
      if (this.isWanted) this.fail(new NotStored(error).message);
    });
  }

  protected keyOf({ id }: Ticket): string {
    return id > 0 ? String(id) : '';
  }

  protected override miss(): void {
    this.offline = true;
  }

  protected explain(error: unknown): string {
    return this._center.message(error);
  }
}
