import type { SecureStore } from '../../platform/platform.ts';

/** Keeps one text. */
export interface SessionStorage {
  read(): Promise<string | undefined>;
  write(text: string): Promise<void>;
  clear(): Promise<void>;
}

class SecureTextStorage implements SessionStorage {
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

/** The record of the signed-in session. */
export class SecureSessionStorage extends SecureTextStorage {
  constructor(store: SecureStore) {
    super(store, 'zelvora.native-session');
  }
}

/** The journal of an account merge. */
export class SecureMergeStorage extends SecureTextStorage {
  constructor(store: SecureStore) {
    super(store, 'zelvora.pending-account-merge');
  }
}

/** A sign-in that goes on after the phone has been verified. */
export class SecureContinuationStorage extends SecureTextStorage {
  constructor(store: SecureStore) {
    super(store, 'zelvora.google-phone-continuation');
  }
}

/** Keeps the text in memory: for a session that has not been taken yet. */
export class PendingSessionStorage implements SessionStorage {
  private _text: string | undefined;

  async read(): Promise<string | undefined> {
    return this._text;
  }

  async write(text: string): Promise<void> {
    await Promise.resolve();
    this._text = text;
  }

  async clear(): Promise<void> {
    this._text = undefined;
  }
}
