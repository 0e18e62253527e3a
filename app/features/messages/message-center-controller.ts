import { type JsonObject, objectList, objectMap } from '../../base/json.ts';
import { ConversationList } from './conversation-list.ts';
import type { MessageGateway } from './message-gateway.ts';
import { MessageSchema } from './message-schema.ts';
import type { MessageStore } from './message-store.ts';
import { ScopedMessages } from './scoped-messages.ts';
import { Ticket } from './ticket.ts';

const scope = 'list';
/** How many conversations are cached. */
const remembered = 100;

/** The list of conversations, stale while revalidate: the cached first page shows until the shop has answered. */
export class MessageCenterController extends ScopedMessages {
  /** What the phone remembers has been read: until then an empty list says nothing. */
  restored = false;
  private readonly _list: ConversationList;

  constructor(gateway: MessageGateway, store: MessageStore) {
    super(gateway, store);
    this._list = new ConversationList(this, (schema) => this._keep(schema));
    this._list.addListener(() => this.changed());
  }

  get error(): string | undefined {
    return this._list.error;
  }

  get offline(): boolean {
    return this._list.offline;
  }

  get isCutOff(): boolean {
    return this._list.isCutOff;
  }

  get tickets(): readonly Ticket[] {
    return this._list.items;
  }

  /** The same as the shop has sent them. */
  get items(): readonly JsonObject[] {
    return this.tickets.map(({ json }) => json);
  }

  get loading(): boolean {
    return this._list.loading;
  }

  get loadingMore(): boolean {
    return this._list.loadingMore;
  }

  get hasMore(): boolean {
    return this._list.hasMore;
  }

  get query(): string {
    return this._list.query;
  }

  async initialize(): Promise<void> {
    if (!this.active) return;
    // Without a readable record the list waits for the shop.
    const record = await this.store.read(this.owner, scope).catch(() => undefined);
    if (!this.active) return;
    this.restored = true;
    if (record) {
      this.schema = new MessageSchema(objectMap(record.schema));
      this._list.recall(objectList(record.items).map((item) => new Ticket(item)));
    }
    await this.refresh();
  }

  /** Reads the first page again, or that of another search. */
  async refresh(query = this.query): Promise<void> {
    if (!this.active) return;
    this._list.search(query.trim());
    await this._list.load();
  }

  loadMore(): Promise<void> {
    return this._list.load({ more: true });
  }

  heal(): Promise<void> {
    return this._list.heal();
  }

  /** The support has said or changed something. */
  renew(): Promise<void> {
    return this._list.renew();
  }

  /** The shopper has read a conversation. */
  markRead(id: number): void {
    this._list.markRead(id);
  }

  override dispose(): void {
    this._list.dispose();
    super.dispose();
  }

  private async _keep(schema: JsonObject): Promise<void> {
    this.schema = new MessageSchema(schema);
    if (this.query !== '') return; // the next start shows all of them
    await this.store.write(this.owner, scope, { items: this.items.slice(0, remembered), schema });
  }
}
