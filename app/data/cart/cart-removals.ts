import type { JsonObject } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { CartLine, mostPieces } from '../cart-line.ts';
import type { Account } from '../session/account.ts';
import type { CartEdit } from './cart-record.ts';
import type { CurrentCart } from './current-cart.ts';

interface CartRemovalsOptions {
  readonly cart: CurrentCart;
  readonly auth: Pick<Account, 'mergeNeedsRecovery' | 'sessionIdentity'>;
  /** Records the edits, all together. */
  readonly change: (edits: readonly CartEdit[]) => void;
}

/** The lines of one removal; compared by identity. */
type Removal = ReadonlyMap<number, CartLine>;

const mostRemovals = 5;

/** Removes lines from the cart, with an undo: all lines of a removal come back, or none. */
export class CartRemovals {
  private readonly _options: CartRemovalsOptions;
  /** Which removal took a line out; only the newest one of a line can bring it back. */
  private readonly _marks = new Map<number, Removal>();
  /** Where removed lines stood among the others. */
  private _order: readonly number[] = [];

  constructor(options: CartRemovalsOptions) {
    this._options = options;
  }

  /** The line was edited since: its removal can't be undone any more. */
  forget(productId: number): void {
    this._marks.delete(productId);
  }

  /** Another account uses the cart: nothing can be undone any more. */
  reset(): void {
    this._marks.clear();
    this._order = [];
  }

  /** The lines were rebuilt: what is back, or in conflict, can't be undone any more. */
  linesChanged(): void {
    const { lines, conflicts } = this._options.cart;
    for (const id of this._marks.keys()) if (conflicts.length > 0 || lines.has(id)) this._marks.delete(id);
  }

  /** Gives the undo, which tells whether the lines are back; nothing when the removal is refused. */
  removeWithUndo(
    productIds: ReadonlySet<number>,
    canRestore: (productId: number) => boolean,
  ): (() => boolean) | undefined {
    const { cart, auth, change } = this._options;
    const removal = new Map<number, CartLine>();
    for (const id of productIds) {
      const line = cart.lines.get(id);
      if (line) removal.set(id, line);
    }
    if (!this._isOpen || removal.size === 0 || removal.size < productIds.size) return undefined;
    const run = cart.joinOwner();
    const { sessionIdentity } = auth;
    this._makeRoom();
    this._rememberOrder();
    cart.removeLines(productIds);
    change(
      [...removal.values()].map(({ product, quantity }) => ({
        product,
        quantity: 0,
        baseQuantity: quantity,
      })),
    );
    for (const id of productIds) this._marks.set(id, removal);
    cart.notify();
    return () => {
      const isOurs = !run.stale && auth.sessionIdentity === sessionIdentity;
      return isOurs && this._isOpen && this._restore(removal, canRestore);
    };
  }

  /** Neither conflicts nor an open merge of accounts forbid a removal or an undo. */
  private get _isOpen(): boolean {
    const { cart, auth } = this._options;
    return !auth.mergeNeedsRecovery && cart.conflicts.length === 0;
  }

  private _restore(removal: Removal, canRestore: (productId: number) => boolean): boolean {
    const { cart, change } = this._options;
    const { lines, productIndex } = cart;
    const restored: CartLine[] = [];
    for (const [id, { product, quantity }] of removal) {
      const current = productIndex.get(id) ?? product;
      const isOpen = this._marks.get(id) === removal && !lines.has(id) && canRestore(id);
      if (!isOpen || !isSameArticle(current, product) || quantity > piecesOf(current)) return false;
      restored.push(new CartLine(withChoices(current, product), quantity));
    }
    productIndex.remember(restored.map(({ product }) => product));
    cart.restoreLines(restored, this._order);
    change(restored.map(({ product, quantity }) => ({ product, quantity, baseQuantity: 0 })));
    cart.notify();
    return true;
  }

  /** Drops the undo of the oldest removal when there are too many. */
  private _makeRoom(): void {
    const removals = [...new Set(this._marks.values())];
    if (removals.length < mostRemovals) return;
    for (const [id, removal] of this._marks) if (removal === removals[0]) this._marks.delete(id);
  }

  private _rememberOrder(): void {
    const { lines } = this._options.cart;
    const known = this._marks.size > 0 ? this._order : [];
    this._order = [
      ...new Set([...known.filter((id) => lines.has(id) || this._marks.has(id)), ...lines.keys()]),
    ];
  }
}

/** The id may have been given to something else meanwhile. */
function isSameArticle(current: Product, removed: Product): boolean {
  return (
    current.id === removed.id &&
    current.parentId === removed.parentId &&
    current.type === removed.type &&
    (!current.sku || !removed.sku || current.sku === removed.sku)
  );
}

/** How many of it can be bought. */
function piecesOf(product: Product): number {
  return product.purchasable ? Math.min(product.stockQuantity ?? mostPieces, mostPieces) : 0;
}

/** The product as it is now, with what the shopper had chosen of it. */
function withChoices(current: Product, removed: Product): Product {
  const choices: JsonObject = {};
  for (const key of ['variation_attributes', 'options', 'attributes']) {
    const chosen = removed.json[key];
    if (chosen !== undefined) choices[key] = chosen;
  }
  return new Product({ ...current.json, ...choices });
}
