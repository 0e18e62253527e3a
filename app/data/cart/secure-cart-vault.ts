import type { SecureStore } from '../../platform/platform.ts';
import { ChangedTexts } from '../changed-texts.ts';
import { SecureText } from '../secure-text.ts';

const key = 'zelvora.cloud-cart';

/** Every cart of this device. */
export class SecureCartVault extends SecureText {
  private readonly _texts: ChangedTexts;

  constructor(store: SecureStore) {
    super(store, key);
    this._texts = new ChangedTexts((key, text) => store.write(key, text));
  }

  override write(text: string): Promise<void> {
    return this._texts.write(key, text);
  }
}
