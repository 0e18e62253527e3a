import type { SecureStore } from '../../platform/platform.ts';

/** Keeps the viewed products of each owner: a guest, or an account by its number. */
export class SecureRecentlyViewedVault {
  private readonly _store: SecureStore;
  /** What the store holds, as far as this run has written it. */
  private readonly _stored = new Map<string, string>();

  constructor(store: SecureStore) {
    this._store = store;
  }

  read(owner: string): Promise<string | undefined> {
    return this._store.read(this._key(owner));
  }

  /** Writes nothing that the store has already. */
  async write(owner: string, text: string): Promise<void> {
    if (this._stored.get(owner) === text) return;
    this._stored.delete(owner); // after a failure nobody knows which text is there
    await this._store.write(this._key(owner), text);
    this._stored.set(owner, text);
  }

  private _key(owner: string): string {
    return `zelvora.recently-viewed:${owner}`;
  }
}
