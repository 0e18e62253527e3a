/*
 * Keeps named JSON values as text in one table: set serializes a value and overwrites what the
 * name had, get parses it back. A name that was never set gives undefined, whereas a stored null
 * comes back as null.
 */
import type { JsonValue } from '../../app/base/json.ts';
import type { ShopDatabase } from './shop-database.ts';

/** Single values that the shop keeps over a restart. */
export class Settings {
  private readonly _database: ShopDatabase;

  constructor(database: ShopDatabase) {
    this._database = database;
    database.define(
      'CREATE TABLE IF NOT EXISTS settings (name TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID',
    );
  }

  get(name: string): JsonValue | undefined {
    const row = this._database.one('SELECT value FROM settings WHERE name = ?', name);
    return row && (JSON.parse(String(row.value)) as JsonValue);
  }

  set(name: string, value: JsonValue): void {
    this._database.run(
      'INSERT INTO settings (name, value) VALUES (?, ?) ON CONFLICT (name) DO UPDATE SET value = excluded.value',
      name,
      JSON.stringify(value),
    );
  }
}
