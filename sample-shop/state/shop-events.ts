import type { Clock } from '../../app/base/clock.ts';
import type { JsonObject } from '../../app/base/json.ts';
import type { Row, ShopDatabase } from './shop-database.ts';

export interface ShopEvent {
  /** Rises with every event; the cursor of every stream. */
  readonly id: number;
  readonly kind: string;
  /** The same text on every road that an event takes (socket, stream, push). */
  readonly eventId: string;
  readonly data: JsonObject;
  /** The one account that may hear it; nothing for the public. */
  readonly account: number | undefined;
}

const kept = 1000;

/** Event log of the shop, which the live streams follow and replay from a cursor. */
export class ShopEvents {
  private readonly _database: ShopDatabase;
  private readonly _clock: Clock;
  private readonly _listeners = new Set<(event: ShopEvent) => void>();

  constructor(database: ShopDatabase, clock: Clock) {
    this._database = database;
    this._clock = clock;
    database.define(`CREATE TABLE IF NOT EXISTS events (
      id INTEGER PRIMARY KEY, kind TEXT NOT NULL, event_id TEXT NOT NULL, data TEXT NOT NULL, account INTEGER)`);
  }

  /** The newest id; an empty log begins at the present second, so that ids rise over a restart without a file. */
  get cursor(): number {
    const newest = this._database.one('SELECT max(id) AS id FROM events')?.id;
    return typeof newest === 'number' ? newest : (this._start ??= Math.floor(this._clock.now() / 1000));
  }

  private _start: number | undefined;

  publish(
    kind: string,
    data: JsonObject = {},
    options: { account?: number; eventId?: string } = {},
  ): ShopEvent {
    const id = this.cursor + 1;
    const event = { id, kind, eventId: options.eventId ?? `shop:${id}`, data, account: options.account };
    this._database.run(
      'INSERT INTO events (id, kind, event_id, data, account) VALUES (?, ?, ?, ?, ?)',
      id,
      kind,
      event.eventId,
      JSON.stringify(data),
      event.account ?? null,
    );
    this._database.run('DELETE FROM events WHERE id <= ?', id - kept);
    for (const listener of [...this._listeners]) listener(event);
    return event;
  }

  /** What followed a cursor, or nothing when the log no longer reaches back that far. */
  after(cursor: number): ShopEvent[] | undefined {
    const newest = this.cursor;
    if (cursor === newest) return [];
    const oldest = Number(this._database.one('SELECT min(id) AS id FROM events')?.id ?? newest + 1);
    if (cursor > newest || cursor < oldest - 1) return undefined;
    return this._database.all('SELECT * FROM events WHERE id > ? ORDER BY id', cursor).map(readEvent);
  }

  /** Calls the listener for every new event until the returned function is called. */
  listen(listener: (event: ShopEvent) => void): () => void {
    this._listeners.add(listener);
    return () => this._listeners.delete(listener);
  }
}

function readEvent(row: Row): ShopEvent {
  return {
    id: Number(row.id),
    kind: String(row.kind),
    eventId: String(row.event_id),
    data: JSON.parse(String(row.data)) as JsonObject,
    account: row.account === null ? undefined : Number(row.account),
  };
}
