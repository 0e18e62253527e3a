import type { SecureStore } from '../../platform/platform.ts';

/** Keeps the one text that holds every cart of this device. */
export interface CartVault {
  read(): Promise<string | undefined>;
  write(text: string): Promise<void>;
}

const key = 'zelvora.cloud-cart';

export class SecureCartVault implements CartVault {
  private readonly _store: SecureStore;

  constructor(store: SecureStore) {
    this._store = store;
  }

  read(): Promise<string | undefined> {
    return this._store.read(key);
  }

  write(text: string): Promise<void> {
    return this._store.write(key, text);
  }
}
