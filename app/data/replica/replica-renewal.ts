import { ValueNotifier } from '../../base/change-notifier.ts';
import type { StoreReader } from '../readers/store-reader.ts';
import type { Authorization, CatalogReplica } from './catalog-replica.ts';

export interface ReplicaSync {
  /** Decides whether the run may go on, in place of the application being in front. */
  readonly authorized?: Authorization;
  /** The shopper asked for it: lifts a block and reads everything afresh. */
  readonly repair?: boolean;
  /** Nobody asked for it: what was read a short while ago is good enough, even if the shop has changed since. */
  readonly sparing?: boolean;
}

/** Façade of the replica for whatever changes its state, so that its observers are notified. */
export class ReplicaRenewal {
  /** Rises whenever there is something new to show. */
  readonly changes = new ValueNotifier(0);
  private readonly _replica: CatalogReplica;
  private readonly _reader: StoreReader;

  constructor(replica: CatalogReplica, reader: StoreReader) {
    this._replica = replica;
    this._reader = reader;
  }

  /** Whether runs may go on by themselves: the application is in front. */
  setEligible(eligible: boolean): void {
    if (eligible === this._replica.eligible) return;
    this._replica.eligible = eligible;
    this._notify();
  }

  /** Renews the offline catalog, or joins the run under way; true when it is up to date. */
  async sync({ authorized, repair = false, sparing = false }: ReplicaSync = {}): Promise<boolean> {
    const joins = this._replica.synchronizing;
    if (repair) {
      if (!this._replica.beginManualRepair()) return false;
      this._reader.forget('taxonomy_snapshot'); // which nobody else asks for
    }
    const run = this._replica.synchronize(authorized, repair, sparing);
    if (!joins) this._notify();
    try {
      return await run;
    } finally {
      if (!joins) this._notify();
    }
  }

  /** Takes in the revision of a fresh answer; true when the offline catalog should be renewed. */
  async observeFreshRevision(revision: string | undefined): Promise<boolean> {
    const isBehind = await this._replica.observeFreshRevision(revision);
    if (isBehind) this._notify();
    return isBehind;
  }

  invalidate(): void {
    this._replica.invalidate();
    this._notify();
  }

  doubt(): void {
    this._replica.doubt();
    this._notify();
  }

  dispose(): void {
    if (this._replica.disposed) return;
    this._replica.dispose();
    this.changes.dispose();
  }

  private _notify(): void {
    if (!this._replica.disposed) this.changes.value++;
  }
}
