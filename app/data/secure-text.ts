import type { SecureStore } from '../platform/platform.ts';
import { NotStored } from './not-stored.ts';

/** One text in the phone's secure store. What a full phone refuses to keep fails as that. */
export class SecureText {
  private readonly _store: SecureStore;
  private readonly _key: string;

  constructor(store: SecureStore, key: string) {
    this._store = store;
    this._key = key;
  }

  read(): Promise<string | undefined> {
    return this._store.read(this._key);
  }

  write(text: string): Promise<void> {
    return this._store.write(this._key, text).catch(NotStored.tell);
  }

  clear(): Promise<void> {
    return this._store.delete(this._key);
  }
}
