import { intValue, type JsonObject, objectList, objectMap } from '../../base/json.ts';
import { encodeQuery } from '../../base/uri.ts';
import { listedObjects } from '../../data/listed-objects.ts';
import { MessageSchema } from './message-schema.ts';
import { ScopedMessages } from './scoped-messages.ts';

const scope = 'list';
/** How many conversations the phone remembers. */
const remembered = 100;

/** The shopper's conversations with the support, page by page, or those that a search finds. */
export class MessageCenterController extends ScopedMessages {
  items: readonly JsonObject[] = [];
  /** What the phone remembers has been read: until then an empty list says nothing. */
  restored = false;
  loading = false;
  loadingMore = false;
  hasMore = false;
  /** The last page that was read. */
  page = 0;
  /** Rises with every refresh: older answers no longer count. */
  generation = 0;
  query = '';
  /** The shop is being asked, whether or not that is shown. */
  private _isReading = false;

  /** Shows what the phone remembers, then what the shop tells. */
  async initialize(): Promise<void> {
    if (!this.active) return;
    // Without a readable record the list waits for the shop.
    const record = await this.store.read(this.owner, scope).catch(() => undefined);
    if (!this.active) return;
    this.restored = true;
    if (record) {
      this.items = objectList(record.items);
      this.schema = new MessageSchema(objectMap(record.schema));
      this.changed();
    }
    await this.refresh();
  }

  /** Reads the first page again, or that of another search. `quietly` shows nothing of it until it has worked. */
  async refresh(query = this.query, { quietly = false } = {}): Promise<void> {
    if (!this.active) return;
    const wanted = query.trim();
    if (wanted !== this.query) {
      this.query = wanted;
      this.items = [];
      this.page = 0;
      this.hasMore = false;
    }
    const generation = ++this.generation;
    const isStale = () => !this.active || generation !== this.generation;
    this._isReading = true;
    if (!quietly) {
      this.loading = true;
      this.succeeded();
      this.changed();
    }
    try {
      await this._readFirstPage(isStale);
      if (!isStale()) this.succeeded();
    } catch (error) {
      if (!isStale()) {
        this.failed(error);
        this.offline = true;
      }
    }
    if (isStale()) return;
    this._isReading = false;
    this.loading = false;
    this.changed();
  }

  /** Reads again what has failed: the first page, or only the next one. */
  heal(): Promise<void> {
    const quietly = { quietly: true };
    return this.offline ? this.refresh(this.query, quietly) : this.loadMore(quietly);
  }

  async loadMore({ quietly = false } = {}): Promise<void> {
    if (!this.active || this._isReading || !this.hasMore) return;
    const { generation } = this;
    const isStale = () => !this.active || generation !== this.generation;
    this._isReading = true;
    this.loadingMore = !quietly;
    this.changed();
    try {
      const reply = await this._readPage(this.page + 1);
      if (!isStale()) {
        // A conversation that has moved on to this page keeps its place and shows its news.
        const rows = new Map(
          [...this.items, ...listedObjects(reply.items)].map((row) => [intValue(row.id), row]),
        );
        this.items = [...rows.values()].filter(({ id }) => intValue(id) >= 1);
        this.page++;
        this.hasMore = objectMap(reply.pagination).has_more === true;
        this.succeeded();
      }
    } catch (error) {
      if (!isStale()) this.failed(error);
    }
    this.loadingMore = false;
    if (!isStale()) this._isReading = false;
    this.changed();
  }

  private async _readFirstPage(isStale: () => boolean): Promise<void> {
    const reply = await this._readPage(1);
    if (isStale()) return;
    this._putFirstPage(listedObjects(reply.items), objectMap(reply.pagination).has_more === true);
    this.offline = false;
    this.changed();
    const schema = await this.gateway.request('GET', '/account/messages/schema');
    if (isStale()) return;
    this.schema = new MessageSchema(schema);
    if (this.query !== '') return;
    await this.store.write(this.owner, scope, { items: this.items.slice(0, remembered), schema });
  }

  /** The pages after it stay when they go on where it ends, and with them the shopper's place. */
  private _putFirstPage(first: readonly JsonObject[], hasMore: boolean): void {
    const ids = new Set(first.map(({ id }) => intValue(id)));
    const isNew = ({ id }: JsonObject) => !ids.has(intValue(id));
    const goesOn = this.page > 1 && hasMore && !this.items.every(isNew);
    this.items = goesOn ? [...first, ...this.items.filter(isNew)] : first;
    if (goesOn) return;
    this.page = 1;
    this.hasMore = hasMore;
  }

  private _readPage(page: number): Promise<JsonObject> {
    // Two dots in a row are refused in a path, but a shopper may look for them.
    const search = encodeQuery([['search', this.query]]).replaceAll('..', '%2E%2E');
    return this.gateway.request('GET', `/account/messages?page=${page}&${search}`);
  }
}
