/*
 * Binds the secure text storage to the one key under which all carts lie.
 */
import type { SecureStore } from '../../platform/platform.ts';
import { SecureText } from '../secure-text.ts';

/** Every cart of this device. */
export class SecureCartVault extends SecureText {
  constructor(store: SecureStore) {
    super(store, 'zelvora.cloud-cart');
  }
}
