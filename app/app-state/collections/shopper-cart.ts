import { type CartLine, type CartWish, mostPieces } from '../../data/cart-line.ts';
import type { CloudCart } from '../../data/cloud-cart.ts';
import type { CollectionSaveState } from '../../data/collections/collection-save-state.ts';
import type { PlayFeedback } from '../../design/haptic.ts';
import { moneyText } from '../../domain/currency.ts';
import type { Product } from '../../domain/product.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { Preferences } from '../../platform/platform.ts';
import type { Bootstrap } from '../application/bootstrap.ts';
import type { ProductMemory } from '../catalog/product-memory.ts';
import type { FavoriteProducts } from './favorite-products.ts';
import { removeFormerCart } from './former-collections.ts';

interface Surroundings {
  readonly auth: Pick<AuthController, 'mergeNeedsRecovery' | 'privateContextAllowed' | 'restoreIfNeeded'>;
  readonly bootstrap: Pick<Bootstrap, 'capability'>;
  readonly memory: ProductMemory;
  readonly cart: CloudCart;
  readonly favoriteProducts: Pick<FavoriteProducts, 'persist'>;
  readonly preferences: Preferences;
  readonly feedback: PlayFeedback;
  readonly notify: () => void;
}

/** The rules of the cart: limits, totals, readiness for the checkout. `CloudCart` synchronises it. */
export class ShopperCart {
  private readonly _hub: Surroundings;
  private _restored: Promise<void> | undefined;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** Reads the stored cart, once (single flight). */
  restoreCart(): Promise<void> {
    this._restored ??= this._restore();
    return this._restored;
  }

  /** The stored cart or the account's is still being read: an empty one says nothing yet. */
  get restoring(): boolean {
    const { initialized, message, awaited } = this._hub.cart;
    return awaited || (this._restored !== undefined && !initialized && message === undefined);
  }

  /** Synchronises the cart, after the stored one has been read. */
  async sync(): Promise<void> {
    await this._restored?.catch(() => undefined); // told where it was started
    await this._hub.cart.syncAll();
  }

  /** How many pieces there are. */
  get count(): number {
    let count = 0;
    for (const { quantity } of this._hub.cart.lines.values()) count += quantity;
    return count;
  }

  get isOpen(): boolean {
    const { mergeNeedsRecovery, privateContextAllowed } = this._hub.auth;
    return !mergeNeedsRecovery && privateContextAllowed;
  }

  /** Changes lines as far as stock allows, all at once; gives the products of those that have changed. */
  setQuantities(wishes: Iterable<CartWish>): ReadonlySet<number> {
    const { memory, cart, feedback, notify } = this._hub;
    const possible = [...wishes].flatMap((wish) => this._possible(wish) ?? []);
    if (possible.length === 0) return new Set();
    const quantityOf = ({ id }: Product) => cart.lines.get(id)?.quantity ?? 0;
    const isMore = possible.some(({ product, quantity }) => quantity > quantityOf(product));
    memory.recall(possible.map(({ product }) => product));
    cart.changedTogether(possible.map((wish) => ({ ...wish, product: memory.project(wish.product) })));
    this._giveUpFormer();
    feedback(isMore ? 'add' : 'remove');
    notify();
    return new Set(possible.map(({ product }) => product.id));
  }

  /** What can be had of it; nothing when that changes nothing. */
  private _possible({ product, quantity }: CartWish): CartWish | undefined {
    const { auth, memory, cart } = this._hub;
    const newest = memory.project(product);
    const target = clamp(quantity, stockOf(newest));
    const isSame = target === (cart.lines.get(newest.id)?.quantity ?? 0);
    const isForSale = newest.purchasable && !memory.removed.has(newest.id);
    if (auth.mergeNeedsRecovery || isSame || (target > 0 && !isForSale)) return undefined;
    return { product: newest, quantity: target };
  }

  /** Gives the undo, which tells whether the lines are back; nothing when the removal is refused. */
  removeItems(ids: ReadonlySet<number>): (() => boolean) | undefined {
    const { memory, cart, feedback } = this._hub;
    const isFree = () => this.isOpen && cart.conflicts.length === 0;
    if (!isFree()) return undefined;
    const undo = cart.removeWithUndo(ids, (id) => isFree() && !memory.removed.has(id));
    if (!undo) return undefined;
    feedback('remove');
    return () => {
      const isBack = undo();
      if (isBack) feedback('add');
      return isBack;
    };
  }

  saveStateOf(productId: number): CollectionSaveState {
    const { cart, bootstrap } = this._hub;
    if (!cart.pendingItem(productId)) return 'idle';
    const isOnItsWay =
      bootstrap.capability('cloud_cart') &&
      cart.conflicts.length === 0 &&
      (cart.message === undefined || cart.syncing);
    return isOnItsWay ? 'saving' : 'queued';
  }

  /** The cart is confirmed by the shop, and every line can be bought. */
  get checkoutReady(): boolean {
    const { auth, cart } = this._hub;
    return (
      !auth.mergeNeedsRecovery &&
      cart.checkoutReady &&
      cart.lines.size > 0 &&
      [...cart.lines.values()].every(({ product }) => product.purchasable)
    );
  }

  /** The sum as the shopper reads it, or why there is none yet. */
  get total(): string {
    if (this._hub.cart.lines.size === 0) return moneyText(0, 'IRT');
    const lines = this._linesInStock;
    const [first] = lines;
    if (!first) return 'کالای قابل خرید موجود نیست';
    let sum = 0;
    for (const { product, quantity } of lines) {
      if (product.price === undefined || product.currency !== first.product.currency) {
        return 'در مرحله بعد محاسبه می‌شود';
      }
      sum += product.price * quantity;
    }
    return first.product.money(sum);
  }

  /** The empty text when there is no single one. */
  get currency(): string {
    if (this._hub.cart.lines.size === 0) return 'IRT';
    const [currency = '', ...others] = new Set(this._linesInStock.map(({ product }) => product.currency));
    return others.length === 0 ? currency : '';
  }

  private async _restore(): Promise<void> {
    const { auth, cart, favoriteProducts } = this._hub;
    // Otherwise every start would open a guest's cart at the shop, and move it into the account.
    await auth.restoreIfNeeded();
    await cart.initialize();
    this._giveUpFormer();
    await favoriteProducts.persist(); // takes over what former versions have kept
  }

  /** The lines of former times have a safe place in the cart itself, as soon as that is on the phone. */
  private _giveUpFormer(): void {
    const { cart, preferences } = this._hub;
    if (cart.initialized && cart.stored) removeFormerCart(preferences).catch(() => undefined); // the next edit tries again
  }

  private get _linesInStock(): readonly CartLine[] {
    return [...this._hub.cart.lines.values()].filter(({ product }) => product.inStock);
  }
}

function stockOf(product: Product): number {
  return clamp(product.stockQuantity ?? mostPieces, mostPieces);
}

function clamp(value: number, highest: number): number {
  return Math.min(Math.max(value, 0), highest);
}
