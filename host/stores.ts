import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import type { DatabaseSync, SQLInputValue, StatementSync } from 'node:sqlite';
import { parseJson } from '../app/base/json.ts';
import { firstText, type HostCalls, type PageStart, type PreferenceValue } from '../app/platform/contract.ts';
import { onDatabase } from './damaged-file.ts';
import type { DataFolder } from './data-folder.ts';
import { readKey } from './key-file.ts';
import { StoresFile } from './stores-file.ts';

const schema = `
  CREATE TABLE IF NOT EXISTS preferences (
    place INTEGER PRIMARY KEY AUTOINCREMENT, key TEXT NOT NULL UNIQUE, value TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS secrets (key TEXT PRIMARY KEY, value BLOB NOT NULL) WITHOUT ROWID;
`;

type Secret = Record<'key' | 'value', SQLInputValue>;

/** Preferences and secrets, one row for each key: a write is safe on the disk before it is answered. */
export class Stores {
  private readonly _file: StoresFile;
  private readonly _database: DatabaseSync;
  private readonly _key: Buffer;

  constructor(folder: DataFolder) {
    // Before the database: making that flushes the folder, and with it the name of the new key.
    this._key = readKey(folder, 'secrets.key');
    this._file = new StoresFile(folder, schema);
    this._database = this._file.database;
    this._mendSecrets();
  }

  /** Everything but the texts whose JSON is longer than `longest`: those are null, but for the first screen's own. */
  storedPreferences(longest: number): PageStart['preferences'] {
    const query = this._database.prepare(
      `SELECT key, iif(length(value) > ? AND value LIKE '"%' AND key <> ?, NULL, value) AS value
       FROM preferences ORDER BY place`,
    );
    const rows = onDatabase(this._file.path, () => query.all(longest, firstText));
    return rows.flatMap(({ key, value }) => {
      const read = value === null ? null : readPreference(value);
      return read === undefined ? [] : [[String(key), read] as const];
    });
  }

  storedText(key: string): string | null {
    const row = this._database.prepare('SELECT value FROM preferences WHERE key = ?').get(key);
    const value = readPreference(row?.value);
    return typeof value === 'string' ? value : null;
  }

  preferencesService(): HostCalls['preferences'] {
    const set = this._database.prepare(
      'INSERT INTO preferences (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
    );
    const remove = this._database.prepare('DELETE FROM preferences WHERE key = ?');
    return {
      read: async (keys) => keys.map((key) => this.storedText(key)),
      set: async ({ key, value }) => this._write(set, key, JSON.stringify(value)),
      remove: async (key) => this._write(remove, key),
    };
  }

  secureStoreService(): HostCalls['secureStore'] {
    const read = this._database.prepare('SELECT value FROM secrets WHERE key = ?');
    const readAll = this._database.prepare('SELECT key, value FROM secrets');
    const write = this._database.prepare('INSERT OR REPLACE INTO secrets (key, value) VALUES (?, ?)');
    const remove = this._database.prepare('DELETE FROM secrets WHERE key = ?');
    return {
      read: async (key) => {
        const row = read.get(key);
        return row ? this._decrypt(key, row.value) : null;
      },
      write: async ({ key, value }) => this._write(write, key, this._encrypt(key, value)),
      delete: async (key) => this._write(remove, key),
      readAll: async () => this._readAll(readAll),
    };
  }

  close(): void {
    this._file.close();
  }

  /**
   * One damaged bit closes a secret for good: it is taken from the copy, before that is made anew. What can't be opened
   * there either is dropped.
   */
  private _mendSecrets(): void {
    const query = 'SELECT key, value FROM secrets';
    const opens = ({ key, value }: Secret) => this._decrypt(String(key), value) !== null;
    const stored = this._database.prepare(query).all() as Secret[];
    const damaged = stored.filter((secret) => !opens(secret));
    if (damaged.length === 0) return;
    const copies = this._file.readCopy(query) as Secret[];
    // If the damage is in its key, the value still opens under the key that the copy has.
    const mended = damaged.flatMap(({ key, value }) =>
      copies.map((copy) => (copy.key === key ? copy : { key: copy.key, value })).filter(opens),
    );
    try {
      // All rows anew: a damaged key lies in the wrong place, and keeps SQLite from finding others.
      this._database.exec('BEGIN; DELETE FROM secrets');
      const insert = this._database.prepare('INSERT OR IGNORE INTO secrets (key, value) VALUES (?, ?)');
      for (const { key, value } of [...stored.filter(opens), ...mended]) insert.run(key, value);
      this._database.exec('COMMIT');
      this._file.written();
    } catch {
      // The disk is full: they count as missing until there is room.
      if (this._database.isTransaction) this._database.exec('ROLLBACK');
    }
  }

  private _write(statement: StatementSync, ...values: (string | Uint8Array)[]): void {
    statement.run(...values);
    this._file.written();
  }

  private _readAll(statement: StatementSync): [string, string][] {
    const entries = statement.all().flatMap((row): [string, string][] => {
      const key = String(row.key);
      const value = this._decrypt(key, row.value);
      return value === null ? [] : [[key, value]];
    });
    return entries.sort(([a], [b]) => (a < b ? -1 : 1));
  }

  /** The key's name is sealed in, so that no stored value can be moved to another key. */
  private _encrypt(key: string, value: string): Uint8Array {
    const nonce = randomBytes(12);
    const cipher = createCipheriv('aes-256-gcm', this._key, nonce).setAAD(Buffer.from(key));
    return Buffer.concat([nonce, cipher.update(value, 'utf8'), cipher.final(), cipher.getAuthTag()]);
  }

  /** Null for what another key has sealed, as after a restored backup: that is lost for good. */
  private _decrypt(key: string, value: unknown): string | null {
    try {
      const bytes = Buffer.from(value as Uint8Array);
      const decipher = createDecipheriv('aes-256-gcm', this._key, bytes.subarray(0, 12), {
        authTagLength: 16,
      });
      decipher.setAAD(Buffer.from(key)).setAuthTag(bytes.subarray(-16));
      return decipher.update(bytes.subarray(12, -16), undefined, 'utf8') + decipher.final('utf8');
    } catch {
      return null;
    }
  }
}

/** The value as it was stored; a damaged one counts as missing. */
function readPreference(stored: unknown): PreferenceValue | undefined {
  const value = parseJson(String(stored));
  if (Array.isArray(value)) {
    return value.every((item): item is string => typeof item === 'string') ? value : undefined;
  }
  return typeof value === 'object' ? undefined : value;
}
