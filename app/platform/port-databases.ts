/*
 * Opens databases at the host and sends it their statements, each with the number that `open` gave
 * for the connection. A `PortDatabase` puts all its work through one chain of turns, and a
 * transaction takes a single turn from begin to commit or rollback. The statements inside it go to
 * the host directly.
 */
import { SerialChain } from '../base/serial-chain.ts';
import type { HostCalls } from './contract.ts';
import type { Database, Databases, SqlRow, SqlStatement, SqlTransaction, SqlValue } from './platform.ts';

export class PortDatabases implements Databases {
  private readonly _host: HostCalls['databases'];

  constructor(host: HostCalls['databases']) {
    this._host = host;
  }

  async open(name: string, options: Parameters<Databases['open']>[1]): Promise<Database> {
    const { version, onOpen = [], onCreate } = options;
    return new PortDatabase(this._host, await this._host.open({ name, version, onOpen, onCreate }));
  }

  delete(name: string): Promise<void> {
    return this._host.delete(name);
  }
}

/** Statements of one connection, as they go to the host. */
class Statements implements SqlTransaction {
  protected readonly host: HostCalls['databases'];
  protected readonly database: number;

  constructor(host: HostCalls['databases'], database: number) {
    this.host = host;
    this.database = database;
  }

  all(sql: string, values: readonly SqlValue[] = []): Promise<readonly SqlRow[]> {
    return this.host.all({ database: this.database, statement: { sql, values } });
  }

  run(sql: string, values: readonly SqlValue[] = []): Promise<number> {
    return this.host.run({ database: this.database, statement: { sql, values } });
  }

  batch(statements: readonly SqlStatement[]): Promise<void> {
    return this.host.batch({ database: this.database, statements });
  }
}

/** Statements outside a transaction wait until the running one has ended. */
class PortDatabase extends Statements implements Database {
  private readonly _turns = new SerialChain();

  override all(sql: string, values?: readonly SqlValue[]): Promise<readonly SqlRow[]> {
    // `super.all` is called only when the turn comes, so nothing reaches the host before then.
    return this._turns.run(() => super.all(sql, values));
  }

  override run(sql: string, values?: readonly SqlValue[]): Promise<number> {
    return this._turns.run(() => super.run(sql, values));
  }

  override batch(statements: readonly SqlStatement[]): Promise<void> {
    return this._turns.run(() => super.batch(statements));
  }

  transaction<T>(work: (transaction: SqlTransaction) => Promise<T>): Promise<T> {
    return this._turns.run(async () => {
      // Stands outside the `try`: when the begin fails, there is nothing to roll back.
      await this.host.begin(this.database);
      try {
        // `work` gets plain `Statements`, which take no turn. If it awaited a call on the database
        // itself, it would wait for a turn that comes only after its own end.
        const result = await work(new Statements(this.host, this.database));
        // A failed commit also ends in the rollback below, and the caller gets the result only
        // after the commit.
        await this.host.commit(this.database);
        return result;
      } catch (error) {
        // The first failure is the one to tell; a lost connection undoes the work by itself.
        await this.host.rollback(this.database).catch(() => undefined);
        throw error;
      }
    });
  }

  close(): Promise<void> {
    // Closing takes its turn too, so work that was queued earlier comes first.
    return this._turns.run(() => this.host.close(this.database));
  }
}
