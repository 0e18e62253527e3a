import { createHash } from 'node:crypto';
import type { ShopDatabase } from './shop-database.ts';
import type { ShopEvent, ShopEvents } from './shop-events.ts';

/** A push message to one installation. It says that something has happened, never what. */
export interface ShopPush {
  /** Under which id the push service knows the installation. */
  readonly target: string;
  readonly payload: { readonly event_id: string; readonly binding_id: string; readonly kind: string };
}

/** Push registrations of phones for their account's orders. Each ends with the session that made it. */
export class PushInstallations {
  private readonly _database: ShopDatabase;
  private readonly _listeners = new Set<(push: ShopPush) => void>();

  /** Accounts and their sessions must be there before. */
  constructor(database: ShopDatabase, events: ShopEvents) {
    this._database = database;
    database.define(`
      CREATE TABLE IF NOT EXISTS push_installations (
        id TEXT PRIMARY KEY, session TEXT NOT NULL REFERENCES account_sessions (id) ON DELETE CASCADE,
        account INTEGER NOT NULL, target TEXT NOT NULL) WITHOUT ROWID;
      CREATE TABLE IF NOT EXISTS ended_push_installations (
        id TEXT PRIMARY KEY, session TEXT NOT NULL REFERENCES account_sessions (id) ON DELETE CASCADE) WITHOUT ROWID`);
    events.listen((event) => this._send(event));
  }

  /**
   * Answers with the id of the binding, always the same for one registration; nothing when it is another session's
   * or has ended: a request that was long on its way brings nothing back.
   */
  register(id: string, owner: { sessionId: string; accountId: number }, target: string): string | undefined {
    const known = this._database.one('SELECT session FROM push_installations WHERE id = ?', id);
    const isOver =
      this._database.one('SELECT id FROM ended_push_installations WHERE id = ?', id) !== undefined;
    if (isOver || (known && known.session !== owner.sessionId)) return undefined;
    this._database.run(
      'INSERT OR REPLACE INTO push_installations (id, session, account, target) VALUES (?, ?, ?, ?)',
      id,
      owner.sessionId,
      owner.accountId,
      target,
    );
    return bindingOf(id);
  }

  /** False when the session has no such registration; then it can't get it any more either. */
  revoke(id: string, sessionId: string): boolean {
    this._database.run(
      'INSERT OR IGNORE INTO ended_push_installations (id, session) VALUES (?, ?)',
      id,
      sessionId,
    );
    const { changes } = this._database.run(
      'DELETE FROM push_installations WHERE id = ? AND session = ?',
      id,
      sessionId,
    );
    return changes > 0;
  }

  /** The registrations of an account. */
  of(account: number): readonly { readonly id: string; readonly session: string; readonly target: string }[] {
    return this._database
      .all('SELECT * FROM push_installations WHERE account = ?', account)
      .map(({ id, session, target }) => ({
        id: String(id),
        session: String(session),
        target: String(target),
      }));
  }

  /** The push service hears what is to be sent, until the returned function is called. */
  listen(listener: (push: ShopPush) => void): () => void {
    this._listeners.add(listener);
    return () => this._listeners.delete(listener);
  }

  private _send({ kind, account, eventId }: ShopEvent): void {
    if (kind !== 'order.updated' || account === undefined) return;
    for (const { id, target } of this.of(account)) {
      const payload = { event_id: eventId, binding_id: bindingOf(id), kind };
      for (const listener of this._listeners) listener({ target, payload });
    }
  }
}

function bindingOf(id: string): string {
  return createHash('sha256').update(`binding ${id}`).digest('hex').slice(0, 40);
}
