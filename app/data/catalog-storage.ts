import { type Clock, systemClock } from '../base/clock.ts';
import { StateError } from '../base/errors.ts';
import { parseObject } from '../base/json.ts';
import { encodeUtf8, utf8Length } from '../base/utf8.ts';
import {
  type Database,
  DatabaseError,
  type Databases,
  type Preferences,
  type SqlStatement,
} from '../platform/platform.ts';

/** Key of the active snapshot's pointer. */
export const snapshotPointerKey = 'catalog.active.v1';
/** Key of the mark that changes whenever the shop's catalog is known to have changed. */
export const dirtyMarkKey = 'catalog.dirty.v1';
/** Key of the note that the mark has changed on a doubt alone. */
export const doubtKey = 'catalog.doubt.v1';
/** No stored text is longer, in UTF-8 bytes. */
export const maxStoredBytes = 1_572_864;
export const maxSnapshotPages = 2000;
/** All pages of one snapshot together, in UTF-8 bytes. */
export const maxSnapshotBytes = 33_554_432;

export function snapshotPageKey(revision: string, page: number): string {
  return `catalog.snapshot:${revision}:${page}`;
}

/**
 * Texts by key for the catalog: loose copies of answers, which may be pruned at any time, and one complete
 * snapshot of the whole catalog, which is only ever replaced as a whole. Keys of other kinds count as absent.
 */
export interface CatalogStorage {
  /** Fails only for keys of the snapshot ("catalog."); any other trouble reads as nothing. */
  read(key: string): Promise<string | undefined>;
  /** Fails only for the dirty mark and its note; any other trouble loses the copy. */
  write(key: string, value: string): Promise<void>;
  remove(...keys: readonly string[]): Promise<void>;
  /** One page of the active snapshot, counted from 1, exactly as it was stored. */
  readSnapshotPage(pointerKey: string, page: number): Promise<string | undefined>;
  /** A short text that changes whenever the snapshot is replaced. Fails when it can't be read. */
  snapshotStamp(): Promise<string>;
  /** Pages of the active snapshot as UTF-8 text; shorter than asked when one is missing. */
  readSnapshotPages(keys: readonly string[]): Promise<readonly Uint8Array[]>;
  /** Replaces the snapshot; the pages are UTF-8 texts in page order. False: refused or failed, the old one stays. */
  commitSnapshot(
    pointerKey: string,
    pointer: string,
    pages: ReadonlyMap<string, Uint8Array>,
  ): Promise<boolean>;
  close(): Promise<void>;
}

export function createCatalogStorage(
  preferences: Preferences,
  databases: Databases,
  clock: Clock = systemClock,
): CatalogStorage {
  return new SqliteCatalogStorage(preferences, databases, clock);
}

const fileName = 'zelvora-public-catalog.db';
const maxKeyLength = 2048;
const maxLooseRows = 256;
const maxLooseBytes = 16_777_216;
/** Owner of rows that former versions have left. */
const formerOwner = 'catalog.part.v1';
/** Old phones take no more in one statement. */
const mostValues = 999;
/** After a snapshot was written, the log gives back its room but for so many bytes. */
const longestLog = 1_048_576;
/** A commit goes out in messages of about this size, so that none of them holds up the page. */
const messageBytes = 262_144;

const insert =
  'INSERT OR REPLACE INTO public_catalog (key,value,bytes,saved,snapshot_owner) VALUES (?,?,?,?,?)';
const insertBytes = insert.replace('(?,?', '(?,CAST(? AS TEXT)');
const pruneLooseRows = `DELETE FROM public_catalog WHERE snapshot_owner IS NULL AND key IN (
  SELECT key FROM (
    SELECT key, ROW_NUMBER() OVER newest AS position, SUM(bytes) OVER newest AS total
    FROM public_catalog WHERE snapshot_owner IS NULL
    WINDOW newest AS (ORDER BY saved DESC, key ROWS UNBOUNDED PRECEDING)
  ) WHERE position > ${maxLooseRows} OR total > ${maxLooseBytes})`;

export class SqliteCatalogStorage implements CatalogStorage {
  private readonly _preferences: Preferences;
  private readonly _databases: Databases;
  private readonly _clock: Clock;
  private _opening: Promise<Database | undefined> | undefined;
  private _closed = false;

  constructor(preferences: Preferences, databases: Databases, clock: Clock) {
    this._preferences = preferences;
    this._databases = databases;
    this._clock = clock;
  }

  async read(key: string): Promise<string | undefined> {
    if (!isValidKey(key) || this._closed) return undefined;
    const ofSnapshot = key.startsWith('catalog.');
    try {
      const value = await this._readValue(key, ofSnapshot);
      if (value !== undefined) return value;
    } catch (error) {
      if (ofSnapshot) throw error;
      // A lost copy only costs another request.
    }
    return this._preferences.getString(key);
  }

  async write(key: string, value: string): Promise<void> {
    if (!isValidKey(key) || this._closed) return;
    const bytes = utf8Length(value);
    if (bytes > maxStoredBytes) return;
    const isMark = key === dirtyMarkKey || key === doubtKey;
    const row = [key, value, bytes, this._clock.now(), isMark ? 'catalog.meta' : null];
    try {
      const written = await this._use(isMark, (database) =>
        database.transaction(async (transaction) => {
          await transaction.batch([{ sql: insert, values: row }, { sql: pruneLooseRows }]);
          return true;
        }),
      );
      if (written) return;
    } catch (error) {
      if (isMark) throw error;
      return; // a lost copy only costs another request
    }
    if (isMark) throw unavailable();
    if (key.startsWith('pdp.v1:')) await this._preferences.setString(key, value);
  }

  async remove(...keys: readonly string[]): Promise<void> {
    const valid = keys.filter(isValidKey);
    if (valid.length === 0 || this._closed) return;
    const deletions: SqlStatement[] = [];
    for (let from = 0; from < valid.length; from += mostValues) {
      const values = valid.slice(from, from + mostValues);
      const marks = values.map(() => '?').join(',');
      deletions.push({ sql: `DELETE FROM public_catalog WHERE key IN (${marks})`, values });
    }
    try {
      await this._use(false, (database) => database.batch(deletions));
    } catch {
      // The copies in the preferences still have to go.
    }
    for (const key of valid) if (this._preferences.has(key)) await this._preferences.remove(key);
  }

  async readSnapshotPage(pointerKey: string, page: number): Promise<string | undefined> {
    if (this._closed || pointerKey !== snapshotPointerKey || !(page > 0)) return undefined;
    try {
      let pointer = await this._readValue(pointerKey, false);
      // No transaction, which would wait for whoever writes: a page that went missing means a newer pointer.
      while (pointer !== undefined) {
        const revision = pageRevision(pointer, page);
        if (revision === undefined) return undefined;
        const key = snapshotPageKey(revision, page);
        const [bytes] = await this.readSnapshotPages([key]);
        if (bytes) return pageText(bytes, revision);
        const newer = await this._readValue(pointerKey, false);
        if (newer === pointer) return undefined;
        pointer = newer;
      }
    } catch {
      // A page that can't be read is a page that isn't there.
    }
    return undefined;
  }

  async snapshotStamp(): Promise<string> {
    if (this._closed) return '';
    // The pointer tells its revision and time at its beginning; the list of pages behind them is long.
    const rows = await this._use(true, (database) =>
      database.all('SELECT saved, bytes, substr(value,1,512) AS head FROM public_catalog WHERE key=?', [
        snapshotPointerKey,
      ]),
    );
    if (!rows) throw unavailable();
    return JSON.stringify(rows);
  }

  async readSnapshotPages(keys: readonly string[]): Promise<readonly Uint8Array[]> {
    if (this._closed || keys.length === 0) return [];
    const marks = keys.map(() => '?').join(',');
    // The plus keeps SQLite from walking through the whole snapshot by its owner.
    const rows = await this._use(false, (database) =>
      database.all(
        `SELECT key, CAST(value AS BLOB) AS value FROM public_catalog WHERE key IN (${marks}) AND +snapshot_owner=?`,
        [...keys, snapshotPointerKey],
      ),
    );
    const pages = new Map(rows?.map((row) => [row.key, row.value]));
    return keys.map((key) => pages.get(key)).filter((value) => value instanceof Uint8Array);
  }

  async commitSnapshot(
    pointerKey: string,
    pointer: string,
    pages: ReadonlyMap<string, Uint8Array>,
  ): Promise<boolean> {
    if (this._closed || pointerKey !== snapshotPointerKey || !isAcceptable(pages)) return false;
    try {
      const committed = await this._use(true, (database) =>
        database.transaction(async (transaction) => {
          await transaction.run('DELETE FROM public_catalog WHERE snapshot_owner IN (?,?)', [
            snapshotPointerKey,
            formerOwner,
          ]);
          for (const batch of this._insertsInMessages(pointer, pages)) await transaction.batch(batch);
          return true;
        }),
      );
      return committed ?? false;
    } catch {
      return false; // undone as a whole
    }
  }

  async close(): Promise<void> {
    this._closed = true;
    try {
      await (await this._opening)?.close();
    } catch {
      // Nothing is left to be done with it.
    }
  }

  private async _readValue(key: string, mustBeThere: boolean): Promise<string | undefined> {
    const rows = await this._use(mustBeThere, (database) =>
      database.all('SELECT value FROM public_catalog WHERE key=? LIMIT 1', [key]),
    );
    if (!rows && mustBeThere) throw unavailable();
    const value = rows?.[0]?.value;
    return typeof value === 'string' ? value : undefined;
  }

  private *_insertsInMessages(
    pointer: string,
    pages: ReadonlyMap<string, Uint8Array>,
  ): Generator<readonly SqlStatement[]> {
    const saved = this._clock.now();
    let batch: SqlStatement[] = [];
    let size = 0;
    for (const [key, value] of [...pages, [snapshotPointerKey, encodeUtf8(pointer)] as const]) {
      if (size > 0 && size + value.length > messageBytes) {
        yield batch;
        batch = [];
        size = 0;
      }
      batch.push({ sql: insertBytes, values: [key, value, value.length, saved, snapshotPointerKey] });
      size += value.length;
    }
    yield batch;
  }

  /**
   * Works on the database; nothing when there is none. What it holds can be had from the shop again, so a
   * damaged file is thrown away as soon as the snapshot's own rows can't be used any more.
   */
  private async _use<T>(renew: boolean, work: (database: Database) => Promise<T>): Promise<T | undefined> {
    const opening = (this._opening ??= this._open());
    const database = await opening;
    if (!database || this._closed) return undefined;
    try {
      return await work(database);
    } catch (error) {
      if (!renew || !isDamage(error)) throw error;
      if (this._opening === opening) this._opening = this._replace(database);
      const fresh = await this._opening;
      return fresh && (await work(fresh));
    }
  }

  private async _open(): Promise<Database | undefined> {
    try {
      const database = await this._openFile().catch(async (error: unknown) => {
        if (!isDamage(error)) throw error;
        await this._databases.delete(fileName);
        return this._openFile();
      });
      if (!this._closed) return database;
      await database.close();
    } catch {
      // The catalog works without its copies: every operation says what that means for it.
    }
    return undefined;
  }

  private async _replace(damaged: Database): Promise<Database | undefined> {
    try {
      await damaged.close();
      await this._databases.delete(fileName);
    } catch {
      return undefined; // as if it had never opened
    }
    return this._open();
  }

  private _openFile(): Promise<Database> {
    return this._databases.open(fileName, {
      version: 1,
      onOpen: [
        'PRAGMA busy_timeout=3000',
        // Counts for a new file only: the long rows of a snapshot are written in a third of the time.
        'PRAGMA page_size=16384',
        'PRAGMA journal_mode=WAL',
        `PRAGMA journal_size_limit=${longestLog}`,
        // A power failure may take the last writes along, never the file; the disk is not waited for each time.
        'PRAGMA synchronous=NORMAL',
      ],
      onCreate: [
        'CREATE TABLE public_catalog (key TEXT PRIMARY KEY, value TEXT NOT NULL, bytes INTEGER NOT NULL, saved INTEGER NOT NULL, snapshot_owner TEXT)',
        'CREATE INDEX public_catalog_saved ON public_catalog(snapshot_owner,saved)',
      ],
    });
  }
}

function isValidKey(key: string): boolean {
  return (
    key.length <= maxKeyLength &&
    (/^(?:products:|pdp\.v1:|catalog\.snapshot:)/.test(key) ||
      key === snapshotPointerKey ||
      key === dirtyMarkKey ||
      key === doubtKey)
  );
}

function isAcceptable(pages: ReadonlyMap<string, Uint8Array>): boolean {
  if (pages.size === 0 || pages.size > maxSnapshotPages) return false;
  let total = 0;
  for (const [key, value] of pages) {
    if (!key.startsWith('catalog.snapshot:') || !isValidKey(key) || value.length > maxStoredBytes)
      return false;
    total += value.length;
  }
  return total <= maxSnapshotBytes;
}

/** The revision under which the pointer lists this page; nothing when it doesn't. */
function pageRevision(pointer: string, page: number): string | undefined {
  const { complete, pages, revision } = parseObject(pointer);
  if (complete !== true || !Array.isArray(pages) || typeof revision !== 'string') return undefined;
  return pages[page - 1] === snapshotPageKey(revision, page) ? revision : undefined;
}

function pageText(bytes: Uint8Array, revision: string): string | undefined {
  const text = new TextDecoder().decode(bytes);
  return parseObject(text).revision === revision ? text : undefined;
}

function isDamage(error: unknown): boolean {
  return error instanceof DatabaseError && /^SQLITE_(?:CORRUPT|NOTADB)/.test(error.code);
}

function unavailable(): StateError {
  return new StateError('Catalog database unavailable');
}
