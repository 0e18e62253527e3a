import type { Clock } from '../../app/base/clock.ts';
import type { JsonObject } from '../../app/base/json.ts';
import type { ShopDatabase } from './shop-database.ts';

const day = 86_400_000;

/** Shoppers' signals about missing content, each with its answer: a repetition gets the same one. */
export class ContentRequests {
  private readonly _database: ShopDatabase;
  private readonly _clock: Clock;

  constructor(database: ShopDatabase, clock: Clock) {
    this._database = database;
    this._clock = clock;
    database.define(`CREATE TABLE IF NOT EXISTS content_signals (
        intent TEXT PRIMARY KEY, payload TEXT NOT NULL, status INTEGER NOT NULL, answer TEXT NOT NULL) WITHOUT ROWID;
      CREATE TABLE IF NOT EXISTS content_requests (
        intent TEXT PRIMARY KEY, family INTEGER NOT NULL, visitor TEXT NOT NULL, at INTEGER NOT NULL) WITHOUT ROWID;
      CREATE INDEX IF NOT EXISTS content_requests_by_family ON content_requests (family, at)`);
  }

  /** How many requests there are for a product and its models. */
  count(family: number): number {
    const row = this._database.one('SELECT count(*) AS n FROM content_requests WHERE family = ?', family);
    return Number(row?.n);
  }

  /** The answer that a signal was given, with what it said. */
  answered(intent: string): { payload: string; status: number; answer: JsonObject } | undefined {
    const row = this._database.one(
      'SELECT payload, status, answer FROM content_signals WHERE intent = ?',
      intent,
    );
    return (
      row && {
        payload: String(row.payload),
        status: Number(row.status),
        answer: JSON.parse(String(row.answer)) as JsonObject,
      }
    );
  }

  /** Keeps an answer together with what the signal changed. */
  settle(intent: string, payload: string, decide: () => { status: number; answer: JsonObject }) {
    return this._database.transaction(() => {
      const { status, answer } = decide();
      this._database.run(
        'INSERT INTO content_signals (intent, payload, status, answer) VALUES (?, ?, ?, ?)',
        intent,
        payload,
        status,
        JSON.stringify(answer),
      );
      return { status, answer };
    });
  }

  /** Counts a request; false for a visitor who has asked for the same within a day. */
  add(intent: string, family: number, visitor: string): boolean {
    const now = this._clock.now();
    const known = this._database.one(
      'SELECT 1 FROM content_requests WHERE family = ? AND visitor = ? AND at > ?',
      family,
      visitor,
      now - day,
    );
    if (known) return false;
    this._database.run(
      'INSERT INTO content_requests (intent, family, visitor, at) VALUES (?, ?, ?, ?)',
      intent,
      family,
      visitor,
      now,
    );
    return true;
  }
}
