import { type OrderedJson, readOrderedJson, writeOrderedJson } from '../../base/ordered-json.ts';
import { requestUuid } from '../../base/uuid.ts';
import type { SecureStore } from '../../platform/platform.ts';
import { SecureText } from '../secure-text.ts';
import { type CartChanges, changesOf } from './cart-changes.ts';
import { CartRecord, type StoredCart } from './cart-record.ts';
import { SecureCartVault } from './secure-cart-vault.ts';

type ByOwner<T> = ReadonlyMap<string, T>;

interface Edition {
  /** No other text bears the same. */
  readonly edition: string;
  readonly carts: ByOwner<StoredCart>;
}

/** Once more than one in so many entries has changed, the whole text is written anew. */
const leastUnchanged = 8;

/**
 * The carts on this device. One text holds all of them as they once were. Beside it lies a short one with what each has
 * become since, which names the other, so that it never counts for another one. Each write replaces one of the two.
 */
export class StoredCarts {
  private readonly _vault: SecureCartVault;
  private readonly _changes: SecureText;
  /** What the vault holds; nothing when that is not certain. */
  private _whole: Edition | undefined;
  /** Says what the phone holds beside the vault; nothing when that is not certain. */
  private _latest: string | undefined;

  constructor(store: SecureStore) {
    this._vault = new SecureCartVault(store);
    this._changes = new SecureText(store, 'zelvora.cloud-cart-changes');
  }

  /** A text that is no JSON counts as nothing: it will never heal, and would keep every later cart from being stored. */
  async read(): Promise<Map<string, CartRecord>> {
    const whole = readText(await this._vault.read());
    const latest = readText(await this._changes.read());
    const carts = new Map(whole.accounts.map(([owner, cart]) => [owner, CartRecord.read(cart)]));
    if (latest.edition === whole.edition) {
      for (const [owner, cart] of latest.accounts) carts.set(owner, CartRecord.read(cart, carts.get(owner)));
    }
    return carts;
  }

  /** Ends when the device holds these carts. */
  async write(carts: ByOwner<StoredCart>): Promise<void> {
    const changes = this._whole && changesSince(this._whole, carts);
    if (changes === undefined) return this._writeWhole(carts);
    if (changes === this._latest) return;
    this._latest = undefined;
    await this._changes.write(changes);
    this._latest = changes;
  }

  private async _writeWhole(carts: ByOwner<StoredCart>): Promise<void> {
    const edition = requestUuid();
    this._whole = undefined;
    await this._vault.write(writeOrderedJson({ accounts: carts, edition }));
    this._whole = { edition, carts };
    this._latest = changesSince(this._whole, carts);
  }
}

/** Nothing when the whole text had better be written anew. */
function changesSince({ edition, carts: before }: Edition, carts: ByOwner<StoredCart>): string | undefined {
  const accounts = new Map<string, CartChanges['cart']>();
  let changed = 0;
  let all = 0;
  for (const [owner, cart] of carts) {
    const old = before.get(owner);
    const changes = old && changesOf(old, cart);
    if (!changes) return undefined;
    accounts.set(owner, changes.cart);
    changed += changes.count;
    all += cart.items.length + cart.pending.size;
  }
  return changed * leastUnchanged > all ? undefined : writeOrderedJson({ accounts, edition });
}

function readText(text = '{}') {
  const value = readOrderedJson(text);
  const members = value instanceof Map ? value : new Map<string, OrderedJson>();
  const accounts = members.get('accounts');
  return { accounts: accounts instanceof Map ? [...accounts] : [], edition: members.get('edition') };
}
