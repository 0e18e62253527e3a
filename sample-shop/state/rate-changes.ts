import type { Clock } from '../../app/base/clock.ts';
import type { ShopDatabase } from './shop-database.ts';

/** When a change begins to be published, and when it holds, in milliseconds after it was asked for. */
const publishingAfter = 1000;
const heldAfter = 3000;

export interface RateChange {
  readonly id: string;
  /** The state of the rates that it started from. */
  readonly base: string;
  readonly code: 'USD' | 'CNY';
  readonly price: number;
  readonly date: string;
}

export interface RateChangeState {
  readonly state: 'queued' | 'publishing' | 'confirmed' | 'superseded' | 'failed' | 'unknown';
  /** The state of the rates that it led to. */
  readonly revision?: string;
}

/**
 * Queue of changes to the exchange rates, which the shop publishes one after another. A change whose outcome is asked
 * for before it has arrived is refused for good, so that the answer stays true.
 */
export class RateChanges {
  private readonly _database: ShopDatabase;
  private readonly _clock: Clock;
  private readonly _publish: (change: RateChange) => RateChangeState;
  private readonly _timers = new Set<{ cancel(): void }>();

  constructor(database: ShopDatabase, clock: Clock, publish: (change: RateChange) => RateChangeState) {
    this._database = database;
    this._clock = clock;
    this._publish = publish;
    database.define(`CREATE TABLE IF NOT EXISTS rate_changes (
      id TEXT PRIMARY KEY, change TEXT NOT NULL, asked_at INTEGER NOT NULL, outcome TEXT) WITHOUT ROWID`);
    for (const { id } of database.all(
      'SELECT id FROM rate_changes WHERE outcome IS NULL ORDER BY asked_at',
    )) {
      this._wait(String(id), 0);
    }
  }

  /** Takes a change; false when it was asked for before it came. A repetition changes nothing. */
  ask(change: RateChange): boolean {
    const known = this.stateOf(change.id);
    if (known) return known.state !== 'unknown';
    this._database.run(
      'INSERT INTO rate_changes (id, change, asked_at) VALUES (?, ?, ?)',
      change.id,
      JSON.stringify(change),
      this._clock.now(),
    );
    this._wait(change.id, heldAfter);
    return true;
  }

  /** From now on a change with this id is refused. */
  refuse(id: string): void {
    this._database.run(
      "INSERT OR IGNORE INTO rate_changes (id, change, asked_at, outcome) VALUES (?, '{}', ?, ?)",
      id,
      this._clock.now(),
      JSON.stringify({ state: 'unknown' } satisfies RateChangeState),
    );
  }

  stateOf(id: string): RateChangeState | undefined {
    const row = this._database.one('SELECT asked_at, outcome FROM rate_changes WHERE id = ?', id);
    if (!row) return undefined;
    if (row.outcome !== null) return JSON.parse(String(row.outcome)) as RateChangeState;
    const age = this._clock.now() - Number(row.asked_at);
    return { state: age < publishingAfter ? 'queued' : 'publishing' };
  }

  close(): void {
    for (const timer of this._timers) timer.cancel();
  }

  private _wait(id: string, ms: number): void {
    const timer = this._clock.after(ms, () => {
      this._timers.delete(timer);
      this._database.transaction(() => {
        const row = this._database.one('SELECT change FROM rate_changes WHERE id = ?', id);
        const outcome = this._publish(JSON.parse(String(row?.change)) as RateChange);
        this._database.run('UPDATE rate_changes SET outcome = ? WHERE id = ?', JSON.stringify(outcome), id);
      });
    });
    this._timers.add(timer);
  }
}
