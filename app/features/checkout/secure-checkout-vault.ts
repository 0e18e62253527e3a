import type { SecureStore } from '../../platform/platform.ts';

/** Where a checkout keeps its journal. */
export interface CheckoutVault {
  read(): Promise<string | undefined>;
  write(text: string): Promise<void>;
}

/** The journal as one text of the phone's secure store. */
export class SecureCheckoutVault implements CheckoutVault {
  private readonly _store: Pick<SecureStore, 'read' | 'write'>;
  private readonly _key: string;

  constructor(store: Pick<SecureStore, 'read' | 'write'>, key: string) {
    this._store = store;
    this._key = key;
  }

  read(): Promise<string | undefined> {
    return this._store.read(this._key);
  }

  write(text: string): Promise<void> {
    return this._store.write(this._key, text);
  }
}
