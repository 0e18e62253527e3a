import { existsSync, linkSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync, type SQLInputValue, type SQLOutputValue } from 'node:sqlite';
import { DamagedFile } from './damaged-file.ts';
import type { DataFolder } from './data-folder.ts';
import { openDatabase } from './open-database.ts';
import { closeFile } from './private-files.ts';

/** So long the latest writes stand only in SQLite's log, where one damaged place takes all that follow along. */
const writeBackMs = 1000;
const copyMs = 600_000;

/** The SQLite file of the stores, with a backup for the day on which it is damaged. */
export class StoresFile {
  readonly path: string;
  readonly database: DatabaseSync;
  private readonly _copy: string;
  private readonly _draft: string;
  private _timer: NodeJS.Timeout | undefined;
  private _copiedAt = Number.NEGATIVE_INFINITY;
  private _isCopied = true;

  /** The statements of `schema` may be run again at any time. */
  constructor({ path, unfinished }: DataFolder, schema: string) {
    const statements = `PRAGMA synchronous = FULL; PRAGMA wal_autocheckpoint = 0; ${schema}`;
    this.path = join(path, 'stores.db');
    this._copy = join(path, 'stores-copy.db');
    this._draft = join(unfinished, 'stores-copy.db');
    try {
      this.database = openDatabase(this.path, statements);
    } catch (error) {
      if (!(error instanceof DamagedFile) || !existsSync(this._copy)) throw error;
      this._takeCopy();
      this.database = openDatabase(this.path, statements);
      this._isCopied = false;
    }
  }

  /** Rows of the copy; none where that is missing or damaged. */
  readCopy(query: string, ...values: SQLInputValue[]): Record<string, SQLOutputValue>[] {
    try {
      using copy = new DatabaseSync(this._copy, { readOnly: true });
      return copy.prepare(query).all(...values);
    } catch {
      return [];
    }
  }

  /** To be called after each write. */
  written(): void {
    this._timer ??= setTimeout(() => this._writeBack(), writeBackMs).unref();
  }

  close(): void {
    clearTimeout(this._timer);
    if (!this._isCopied) this._makeCopy();
    this.database.close();
  }

  private _writeBack(): void {
    this._timer = undefined;
    try {
      this.database.exec('PRAGMA wal_checkpoint(TRUNCATE)');
    } catch {
      // The disk may be full. The log still holds everything, and the next write tries again.
    }
    this._isCopied = false;
    if (performance.now() - this._copiedAt >= copyMs) this._makeCopy();
  }

  /** Made anew from what can be read: a file that was damaged meanwhile does not replace a good copy. */
  private _makeCopy(): void {
    this._copiedAt = performance.now();
    try {
      rmSync(this._draft, { force: true });
      this.database.prepare('VACUUM INTO ?').run(this._draft);
      closeFile(this._draft);
      renameSync(this._draft, this._copy);
      this._isCopied = true;
    } catch {
      rmSync(this._draft, { force: true }); // no room, or damaged: the former copy stays
    }
  }

  /** Needs no room on the disk. The damaged file stays beside it, for whoever can still read something there. */
  private _takeCopy(): void {
    const damaged = `${this.path}.damaged`;
    rmSync(damaged, { force: true });
    linkSync(this.path, damaged);
    for (const ending of ['-wal', '-shm']) rmSync(this.path + ending, { force: true });
    renameSync(this._copy, this.path);
  }
}
