import type { SecureStore } from '../platform/platform.ts';

/** One text in the phone's secure store. */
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
    return this._store.write(this._key, text);
  }

  clear(): Promise<void> {
    return this._store.delete(this._key);
  }
}
