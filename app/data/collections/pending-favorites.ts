import { BatchSize } from '../batch-size.ts';

/** By product; true makes a favourite. */
export type FavoriteChanges = ReadonlyMap<number, boolean>;

/** What one account has yet to hear of its favourites, in the order in which it was changed. */
export class PendingFavorites {
  private readonly _changes: Map<number, boolean>;
  private readonly _batch = new BatchSize();

  constructor(changes: FavoriteChanges = new Map()) {
    this._changes = new Map(changes);
  }

  get all(): FavoriteChanges {
    return this._changes;
  }

  set(id: number, isOn: boolean): void {
    this._changes.set(id, isOn);
  }

  /** What to send next. A favourite that goes makes room for one that comes. */
  next(): FavoriteChanges {
    const changes = [...this._changes].sort(([, isOn], [, isOtherOn]) => Number(isOn) - Number(isOtherOn));
    return new Map(changes.slice(0, this._batch.size));
  }

  confirmed(sent: FavoriteChanges): void {
    this._batch.taken();
    this._drop(sent);
  }

  /** The shop will never take what was sent; gives what is taken back for that. */
  refused(sent: FavoriteChanges): FavoriteChanges {
    return this._batch.refused(sent.size) ? this._drop(sent) : new Map();
  }

  /** A favourite that was changed again meanwhile still waits. */
  private _drop(sent: FavoriteChanges): FavoriteChanges {
    const dropped = new Map([...sent].filter(([id, isOn]) => this._changes.get(id) === isOn));
    for (const id of dropped.keys()) this._changes.delete(id);
    return dropped;
  }
}
