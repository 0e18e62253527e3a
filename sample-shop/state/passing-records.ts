import { createHash } from 'node:crypto';
import type { Clock } from '../../app/base/clock.ts';
import type { ShopDatabase } from './shop-database.ts';

const keptFor = 86_400_000;

/**
 * Short-lived records, such as codes and grants, that outlive a restart and expire after a day.
 * A key may be a secret: only its digest is stored.
 */
export class PassingRecords<T extends object> {
  private readonly _database: ShopDatabase;
  private readonly _clock: Clock;
  private readonly _scope: string;

  /** The scope keeps one kind of records apart from the others. */
  constructor(database: ShopDatabase, clock: Clock, scope: string) {
    this._database = database;
    this._clock = clock;
    this._scope = scope;
    database.define(`CREATE TABLE IF NOT EXISTS passing_records (
      scope TEXT, key TEXT, content TEXT NOT NULL, written_at INTEGER NOT NULL,
      PRIMARY KEY (scope, key)) WITHOUT ROWID`);
  }

  get(key: string): T | undefined {
    const row = this._database.one(
      'SELECT content FROM passing_records WHERE scope = ? AND key = ?',
      this._scope,
      digest(key),
    );
    return row && (JSON.parse(String(row.content)) as T);
  }

  set(key: string, record: T): void {
    const now = this._clock.now();
    this._database.run('DELETE FROM passing_records WHERE written_at < ?', now - keptFor);
    this._database.run(
      'INSERT OR REPLACE INTO passing_records (scope, key, content, written_at) VALUES (?, ?, ?, ?)',
      this._scope,
      digest(key),
      JSON.stringify(record),
      now,
    );
  }

  delete(key: string): void {
    this._database.run('DELETE FROM passing_records WHERE scope = ? AND key = ?', this._scope, digest(key));
  }

  get all(): T[] {
    const rows = this._database.all('SELECT content FROM passing_records WHERE scope = ?', this._scope);
    return rows.map((row) => JSON.parse(String(row.content)) as T);
  }
}

function digest(key: string): string {
  return createHash('sha256').update(key).digest('hex');
}
