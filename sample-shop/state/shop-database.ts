import type { DatabaseSync, SQLInputValue, SQLOutputValue, StatementSync } from 'node:sqlite';
import { onDatabase } from '../../host/damaged-file.ts';
import { openDatabase } from '../../host/open-database.ts';

export type Row = Record<string, SQLOutputValue>;

/** The shop's SQLite database, in a file or in memory. Each feature creates its own tables. */
export class ShopDatabase {
  private readonly _file: string;
  private readonly _database: DatabaseSync;
  private readonly _statements = new Map<string, StatementSync>();
  private _inside = false;

  constructor(file = ':memory:') {
    this._file = file;
    this._database = openDatabase(file, 'PRAGMA foreign_keys = ON');
  }

  /** Runs statements that create tables (write them with `IF NOT EXISTS`). */
  define(sql: string): void {
    onDatabase(this._file, () => this._database.exec(sql));
  }

  run(sql: string, ...values: SQLInputValue[]): { changes: number; lastId: number } {
    const result = this._prepare(sql).run(...values);
    return { changes: Number(result.changes), lastId: Number(result.lastInsertRowid) };
  }

  one(sql: string, ...values: SQLInputValue[]): Row | undefined {
    return this._prepare(sql).get(...values);
  }

  all(sql: string, ...values: SQLInputValue[]): Row[] {
    return this._prepare(sql).all(...values);
  }

  /** All or nothing; a transaction inside another joins it. */
  transaction<T>(work: () => T): T {
    if (this._inside) return work();
    this._database.exec('BEGIN IMMEDIATE');
    this._inside = true;
    try {
      const result = work();
      this._database.exec('COMMIT');
      return result;
    } catch (error) {
      // A full disk has already ended it.
      if (this._database.isTransaction) this._database.exec('ROLLBACK');
      throw error;
    } finally {
      this._inside = false;
    }
  }

  /** The same few statements come again and again. */
  private _prepare(sql: string): StatementSync {
    let statement = this._statements.get(sql);
    if (!statement) this._statements.set(sql, (statement = this._database.prepare(sql)));
    return statement;
  }

  close(): void {
    this._database.close();
  }
}
