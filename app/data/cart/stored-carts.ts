import { readOrderedJson, writeOrderedJson } from '../../base/ordered-json.ts';
import type { SecureStore } from '../../platform/platform.ts';
import { SecureText } from '../secure-text.ts';
import { CartRecord } from './cart-record.ts';
import { withFormerChanges } from './former-cart-changes.ts';
import { SecureCartVault } from './secure-cart-vault.ts';

/** The carts on this device, by owner, in one text. */
export class StoredCarts {
  private readonly _vault: SecureCartVault;
  private readonly _formerChanges: SecureText;

  constructor(store: SecureStore) {
    this._vault = new SecureCartVault(store);
    this._formerChanges = new SecureText(store, 'zelvora.cloud-cart-changes');
  }

  /** A text that is no JSON counts as nothing: it will never heal, and would keep every later cart from being stored. */
  async read(): Promise<Map<string, CartRecord>> {
    const [text = '', changes = ''] = [await this._vault.read(), await this._formerChanges.read()];
    const carts = withFormerChanges(readOrderedJson(text), readOrderedJson(changes));
    return new Map([...carts].map(([owner, cart]) => [owner, CartRecord.read(cart)]));
  }

  /** Ends when the device holds these carts. */
  write(accounts: ReadonlyMap<string, object>): Promise<void> {
    return this._vault.write(writeOrderedJson({ accounts }));
  }
}
