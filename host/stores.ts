import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { closeSync, fsyncSync, linkSync, openSync, readFileSync, rmSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync, type StatementSync } from 'node:sqlite';
import type { HostCalls, PageStart, PreferenceValue } from '../app/platform/contract.ts';
import type { DataFolder } from './data-folder.ts';

/** Preferences and secrets, one row for each key: a write is stored before it is answered. */
export class Stores {
  private readonly _database: DatabaseSync;
  private readonly _key: Buffer;

  constructor(folder: DataFolder) {
    this._database = new DatabaseSync(join(folder.path, 'stores.db'), { timeout: 5000 });
    this._database.exec(`
      PRAGMA journal_mode = WAL;
      PRAGMA synchronous = NORMAL;
      CREATE TABLE IF NOT EXISTS preferences (
        place INTEGER PRIMARY KEY AUTOINCREMENT, key TEXT NOT NULL UNIQUE, value TEXT NOT NULL);
      CREATE TABLE IF NOT EXISTS secrets (key TEXT PRIMARY KEY, value BLOB NOT NULL) WITHOUT ROWID;
    `);
    this._key = readKey(join(folder.path, 'secrets.key'), folder.unfinished);
  }

  /** Everything but the texts whose JSON is longer than `longest`: those are null. */
  storedPreferences(longest: number): PageStart['preferences'] {
    const rows = this._database
      .prepare(
        `SELECT key, iif(length(value) > ? AND value LIKE '"%', 'null', value) AS value
         FROM preferences ORDER BY place`,
      )
      .all(longest);
    return rows.map((row) => [String(row.key), JSON.parse(String(row.value)) as PreferenceValue | null]);
  }

  storedText(key: string): string | null {
    const row = this._database.prepare('SELECT value FROM preferences WHERE key = ?').get(key);
    const value: unknown = row ? JSON.parse(String(row.value)) : null;
    return typeof value === 'string' ? value : null;
  }

  preferencesService(): HostCalls['preferences'] {
    const set = this._database.prepare(
      'INSERT INTO preferences (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
    );
    const remove = this._database.prepare('DELETE FROM preferences WHERE key = ?');
    return {
      read: async (keys) => keys.map((key) => this.storedText(key)),
      set: async ({ key, value }) => void set.run(key, JSON.stringify(value)),
      remove: async (key) => void remove.run(key),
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
      write: async ({ key, value }) => void write.run(key, this._encrypt(key, value)),
      delete: async (key) => void remove.run(key),
      readAll: async () => this._readAll(readAll),
    };
  }

  close(): void {
    this._database.close();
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

/** The key file appears whole or not at all, and only once. */
function readKey(file: string, unfinished: string): Buffer {
  for (;;) {
    try {
      return readFileSync(file);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    }
    const draft = join(unfinished, 'secrets.key');
    const handle = openSync(draft, 'w', 0o600);
    writeSync(handle, randomBytes(32));
    fsyncSync(handle);
    closeSync(handle);
    linkSync(draft, file);
    rmSync(draft);
  }
}
