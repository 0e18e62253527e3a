/*
 * Opens SQLite files for the page and runs its statements on them. Opening readies a connection
 * first and only then hands out a number; later calls find the connection by that number and pass
 * their work through its attempt method, which waits for locks and turns SQLite's failures into
 * DatabaseError. A transaction can span several calls, since it belongs to the connection and not
 * to the call that began it. Deleting goes by file name instead.
 */
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { constants, DatabaseSync, type SQLInputValue } from 'node:sqlite';
import { setTimeout as sleep } from 'node:timers/promises';
import type { HostCalls } from '../app/platform/contract.ts';
import { DatabaseError, HostError, type SqlRow, type SqlStatement } from '../app/platform/platform.ts';
import type { DataFolder } from './data-folder.ts';

/** SQLite's primary result codes by number. */
const codeNames =
  'OK ERROR INTERNAL PERM ABORT BUSY LOCKED NOMEM READONLY INTERRUPT IOERR CORRUPT NOTFOUND FULL CANTOPEN PROTOCOL EMPTY SCHEMA TOOBIG CONSTRAINT MISMATCH MISUSE NOLFS AUTH FORMAT RANGE NOTADB'.split(
    ' ',
  );

/** The page's connections to its SQLite files; all of them end with the page. */
export class DatabasesService {
  private readonly _folder: DataFolder;
  private readonly _connections = new Map<number, Connection>();
  /**
   * The last number given out. None is used twice, so the number of a closed connection cannot
   * reach a later one.
   */
  private _opened = 0;

  constructor(folder: DataFolder) {
    this._folder = folder;
  }

  readonly calls: HostCalls['databases'] = {
    open: async ({ name, version, onOpen, onCreate }) => {
      const connection = new Connection(this._path(name));
      try {
        await connection.prepare(version, onOpen, onCreate);
      } catch (error) {
        connection.close();
        throw error;
      }
      this._connections.set(++this._opened, connection);
      return this._opened;
    },
    all: ({ database, statement }) => this._connection(database).attempt((it) => it.all(statement)),
    run: ({ database, statement }) => this._connection(database).attempt((it) => it.run(statement)),
    batch: ({ database, statements }) => this._connection(database).attempt((it) => it.batch(statements)),
    begin: (database) => this._connection(database).attempt((it) => it.execute('BEGIN IMMEDIATE')),
    commit: (database) => this._connection(database).attempt((it) => it.execute('COMMIT')),
    rollback: (database) => this._connection(database).attempt((it) => it.execute('ROLLBACK')),
    close: async (database) => {
      this._connections.get(database)?.close();
      this._connections.delete(database);
    },
    delete: async (name) => {
      const path = this._path(name);
      // SQLite keeps these files beside the database; a journal left behind could be played into a
      // new one of the same name.
      for (const ending of ['', '-wal', '-shm', '-journal']) await rm(path + ending, { force: true });
    },
  };

  close(): void {
    for (const connection of this._connections.values()) connection.close();
    this._connections.clear();
  }

  private _connection(number: number): Connection {
    const connection = this._connections.get(number);
    if (!connection) throw new DatabaseError('SQLITE_MISUSE', 'This connection is closed');
    return connection;
  }

  private _path(name: string): string {
    // With no separator and no dot in front, a name cannot lead out of the folder: "orders.db"
    // passes, "../orders.db" does not.
    if (!/^[A-Za-z0-9][A-Za-z0-9._-]*$/.test(name)) {
      throw new HostError('refused', `Not a plain database name: ${name}`);
    }
    return join(this._folder.databases, name);
  }
}

/**
 * One SQLite connection. All connections share the host's thread, so SQLite must never sleep on a lock:
 * another connection could then never release it. The waiting is done here instead, between two tries.
 */
class Connection {
  private readonly _database: DatabaseSync;
  private _busyTimeoutMs = 0;

  constructor(path: string) {
    this._database = new DatabaseSync(path, { timeout: 0 });
    // No statement leaves the databases folder.
    this._database.setAuthorizer((action) =>
      action === constants.SQLITE_ATTACH ? constants.SQLITE_DENY : constants.SQLITE_OK,
    );
  }

  /**
   * Runs onOpen each time, onCreate only while the file's user_version is 0. A version that comes
   * to 0 when cut to a whole number would make the next opening run onCreate again.
   */
  async prepare(version: number, onOpen: readonly string[], onCreate: readonly string[]): Promise<void> {
    for (const sql of onOpen) {
      await this.attempt(() => this.execute(sql));
      this._takeBusyTimeout();
    }
    if (this._version() !== 0) return;
    await this.attempt(() => this.execute('BEGIN IMMEDIATE'));
    try {
      // Another connection may have created everything while this one waited for the lock.
      if (this._version() === 0) {
        for (const sql of onCreate) this.execute(sql);
        this.execute(`PRAGMA user_version = ${Math.trunc(version)}`);
      }
      // A COMMIT that finds the database busy leaves the transaction open, so it can be tried
      // again by itself.
      await this.attempt(() => this.execute('COMMIT'));
    } catch (error) {
      // After some failures SQLite has rolled back already; another ROLLBACK would fail and hide
      // the first error.
      if (this._database.isTransaction) this.execute('ROLLBACK');
      throw error;
    }
  }

  /** Tries again while another connection holds a lock, as long as the busy time-out allows. */
  async attempt<T>(work: (connection: this) => T): Promise<T> {
    // With a time-out of 60 ms, tries fall at about 0, 1, 3, 7, 15, 31, 56 and 81 ms, and the last
    // one throws. A time-out of 0 means a single try.
    const until = performance.now() + this._busyTimeoutMs;
    for (let wait = 1; ; wait = Math.min(wait * 2, 25)) {
      try {
        return work(this);
      } catch (error) {
        const failure = databaseError(error);
        if (failure.code !== 'SQLITE_BUSY' || performance.now() >= until) throw failure;
      }
      await sleep(wait);
    }
  }

  execute(sql: string): void {
    this._database.exec(sql);
  }

  all({ sql, values = [] }: SqlStatement): readonly SqlRow[] {
    return this._database.prepare(sql).all(...values.map(bound)) as readonly SqlRow[];
  }

  run({ sql, values = [] }: SqlStatement): number {
    return Number(this._database.prepare(sql).run(...values.map(bound)).changes);
  }

  /** All or nothing; within an open transaction that is for the transaction to say. */
  batch(statements: readonly SqlStatement[]): void {
    // SQLite allows no BEGIN inside a transaction. A batch of its own that finds COMMIT busy is
    // rolled back, and attempt runs it again from the first statement.
    const alone = !this._database.isTransaction;
    if (alone) this.execute('BEGIN IMMEDIATE');
    try {
      for (const statement of statements) this.run(statement);
      if (alone) this.execute('COMMIT');
    } catch (error) {
      if (alone && this._database.isTransaction) this.execute('ROLLBACK');
      throw error;
    }
  }

  close(): void {
    if (this._database.isOpen) this._database.close();
  }

  private _version(): number {
    return Number(this._database.prepare('PRAGMA user_version').get()?.user_version);
  }

  /**
   * A time-out set by an onOpen statement would let SQLite sleep on the shared thread, so it is
   * moved to the field and SQLite's own goes back to 0. Reading 0 leaves an earlier one in force.
   */
  private _takeBusyTimeout(): void {
    const asked = Number(this._database.prepare('PRAGMA busy_timeout').get()?.timeout);
    if (asked === 0) return;
    this._busyTimeoutMs = asked;
    this.execute('PRAGMA busy_timeout = 0');
  }
}

/** Whole numbers are stored as integers, as a phone does it. */
function bound(value: NonNullable<SqlStatement['values']>[number]): SQLInputValue {
  // node:sqlite binds a number as a float and a BigInt as an integer: 3 goes in as 3n, 2.5 stays
  // as it is.
  return typeof value === 'number' && Number.isSafeInteger(value) ? BigInt(value) : value;
}

function databaseError(error: unknown): DatabaseError {
  if (error instanceof DatabaseError) return error;
  const { errcode, message } = error as Error & { errcode?: number };
  // The low byte of an extended code is the primary one: 2067 & 0xff is 19, CONSTRAINT. An error
  // without a code counts as ERROR.
  const name = codeNames[(errcode ?? 1) & 0xff] ?? 'ERROR';
  return new DatabaseError(`SQLITE_${name}`, message);
}
