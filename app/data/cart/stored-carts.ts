import type { OrderedJson } from '../../base/ordered-json.ts';
import type { SecureStore } from '../../platform/platform.ts';
import { AmendedText, type Amendment } from '../amended-text.ts';
import { SecureText } from '../secure-text.ts';
import { type CartChanges, changesOf } from './cart-changes.ts';
import { CartRecord, type StoredCart } from './cart-record.ts';
import { SecureCartVault } from './secure-cart-vault.ts';

type ByOwner<T> = ReadonlyMap<string, T>;

/** The carts on this device: one text holds all of them, a short one beside it what each has become since. */
export class StoredCarts {
  private readonly _vault: SecureCartVault;
  private readonly _changes: SecureText;
  private readonly _text: AmendedText<ByOwner<StoredCart>>;

  constructor(store: SecureStore) {
    this._vault = new SecureCartVault(store);
    this._changes = new SecureText(store, 'zelvora.cloud-cart-changes');
    this._text = new AmendedText({
      whole: (accounts) => ({ accounts }),
      changes: changesSince,
      writeWhole: (text) => this._vault.write(text),
      writeChanges: (text) => this._changes.write(text),
    });
  }

  /** A text that is no JSON counts as nothing: it will never heal, and would keep every later cart from being stored. */
  async read(): Promise<Map<string, CartRecord>> {
    const [whole, changes] = AmendedText.read(await this._vault.read(), await this._changes.read());
    const carts = new Map(accountsOf(whole).map(([owner, cart]) => [owner, CartRecord.read(cart)]));
    for (const [owner, cart] of accountsOf(changes)) {
      carts.set(owner, CartRecord.read(cart, carts.get(owner)));
    }
    return carts;
  }

  /** Ends when the device holds these carts. */
  write(carts: ByOwner<StoredCart>): Promise<void> {
    return this._text.write(carts);
  }
}

function changesSince(before: ByOwner<StoredCart>, carts: ByOwner<StoredCart>): Amendment | undefined {
  const accounts = new Map<string, CartChanges['cart']>();
  let changed = 0;
  let entries = 0;
  for (const [owner, cart] of carts) {
    const old = before.get(owner);
    const changes = old && changesOf(old, cart);
    if (!changes) return undefined;
    accounts.set(owner, changes.cart);
    changed += changes.count;
    entries += cart.items.length + cart.pending.size;
  }
  return { json: { accounts }, changed, entries };
}

function accountsOf(text?: ReadonlyMap<string, OrderedJson>): readonly (readonly [string, OrderedJson])[] {
  const accounts = text?.get('accounts');
  return accounts instanceof Map ? [...accounts] : [];
}
