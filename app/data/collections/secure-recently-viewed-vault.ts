import type { SecureStore } from '../../platform/platform.ts';
import { ChangedTexts } from '../changed-texts.ts';

/** Keeps the viewed products of each owner: a guest, or an account by its number. */
export class SecureRecentlyViewedVault {
  private readonly _store: SecureStore;
  private readonly _texts = new ChangedTexts((key, text) => this._store.write(key, text));

  constructor(store: SecureStore) {
    this._store = store;
  }

  read(owner: string): Promise<string | undefined> {
    return this._store.read(this._key(owner));
  }

  write(owner: string, text: string): Promise<void> {
    return this._texts.write(this._key(owner), text);
  }

  private _key(owner: string): string {
    return `zelvora.recently-viewed:${owner}`;
  }
}
