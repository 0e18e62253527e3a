import type { Clock } from '../../app/base/clock.ts';
import { instantText } from '../../app/base/instant.ts';
import type { JsonObject } from '../../app/base/json.ts';
import type { Catalog } from '../catalog/catalog.ts';
import type { Inbox } from './inbox.ts';
import { sampleOrders } from './sample-orders.ts';
import type { Row, ShopDatabase } from './shop-database.ts';
import type { ShopEvents } from './shop-events.ts';

const perPage = 10;

/** What shoppers have ordered, each order as clients read it. */
export class Orders {
  private readonly _database: ShopDatabase;
  private readonly _events: ShopEvents;
  private readonly _inbox: Inbox;

  constructor(database: ShopDatabase, clock: Clock, catalog: Catalog, events: ShopEvents, inbox: Inbox) {
    this._database = database;
    this._events = events;
    this._inbox = inbox;
    database.define(`CREATE TABLE IF NOT EXISTS orders (
      id INTEGER PRIMARY KEY, account INTEGER NOT NULL, content TEXT NOT NULL)`);
    if (database.one('SELECT id FROM orders')) return;
    database.transaction(() => {
      for (const { account, content, placedAt } of sampleOrders(catalog, clock.now())) {
        inbox.tell(account, this._add(account, content), { at: instantText(placedAt) });
      }
    });
  }

  /** Takes an order and gives it its number. `content` is everything but that. */
  place(account: number, content: JsonObject): JsonObject {
    const order = this._add(account, content);
    this._tell(account, order);
    return order;
  }

  /** Changes members of an order, such as its "status"; nothing when there is no such order. */
  change(id: number, changes: JsonObject): JsonObject | undefined {
    const row = this._database.one('SELECT * FROM orders WHERE id = ?', id);
    if (!row) return undefined;
    const order = { ...read(row), ...changes, id };
    this._database.run('UPDATE orders SET content = ? WHERE id = ?', JSON.stringify(order), id);
    this._tell(Number(row.account), order);
    return order;
  }

  /** One of the account's orders; nothing for somebody else's. */
  find(account: number, id: number): JsonObject | undefined {
    const row = this._database.one('SELECT * FROM orders WHERE account = ? AND id = ?', account, id);
    return row && read(row);
  }

  /** The order that is paid on this page of the bank, whosever it is. */
  findByPayment(url: string): JsonObject | undefined {
    const row = this._database.one("SELECT * FROM orders WHERE content ->> '$.payment.url' = ?", url);
    return row && read(row);
  }

  /** The newest first; pages count from 1. */
  page(account: number, page: number): { readonly items: JsonObject[]; readonly hasMore: boolean } {
    const rows = this._database.all(
      'SELECT * FROM orders WHERE account = ? ORDER BY id DESC LIMIT ? OFFSET ?',
      account,
      perPage + 1,
      (page - 1) * perPage,
    );
    return { items: rows.slice(0, perPage).map(read), hasMore: rows.length > perPage };
  }

  private _add(account: number, content: JsonObject): JsonObject {
    const { lastId: id } = this._database.run(
      "INSERT INTO orders (id, account, content) VALUES ((SELECT coalesce(max(id), 48200) + 1 FROM orders), ?, '{}')",
      account,
    );
    const order = { id, number: String(id), ...content };
    this._database.run('UPDATE orders SET content = ? WHERE id = ?', JSON.stringify(order), id);
    return order;
  }

  private _tell(account: number, order: JsonObject): void {
    this._events.publish('order.updated', {}, { account, eventId: this._inbox.tell(account, order) });
  }
}

function read(row: Row): JsonObject {
  return JSON.parse(String(row.content)) as JsonObject;
}
