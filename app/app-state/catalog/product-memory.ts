import { sameJson } from '../../base/same-json.ts';
import type { ProductDetails } from '../../data/product-details.ts';
import type { Product } from '../../domain/product.ts';
import { knowsMore, type Teller, toldBy, withNewerCopy } from '../../domain/product-copy.ts';

/** `isNews` when the shop has said it, and not this phone. */
type UpdateListener = (updated: ReadonlyMap<number, Product>, isNews: boolean) => void;

/**
 * The newest copy of every product that was seen, so that all places show one and the same. A copy in which
 * nothing changes stays the same object. Whoever learns something of a product tells it here.
 */
export class ProductMemory {
  /** In the order in which they were first seen. */
  private readonly _newest = new Map<number, Product>();
  /** The copy that was handed out, until something changes. */
  private _known: ReadonlyMap<number, Product> | undefined;
  /** Products of which the shop has said nothing in this run, and whether their copies are certain to be the newest. */
  private readonly _recalled = new Map<number, boolean>();
  private readonly _removed = new Set<number>();
  private readonly _details: Pick<ProductDetails, 'invalidateProducts'>;
  private readonly _listeners: UpdateListener[] = [];
  private _onDoubt: ((productIds: readonly number[]) => void) | undefined;

  constructor(details: Pick<ProductDetails, 'invalidateProducts'>) {
    this._details = details;
  }

  /** All of them, in the order in which they were first seen. For a single product `get` is the shorter way. */
  get known(): ReadonlyMap<number, Product> {
    this._known ??= new Map(this._newest);
    return this._known;
  }

  /** What the shop no longer has. */
  get removed(): ReadonlySet<number> {
    return this._removed;
  }

  get(id: number): Product | undefined {
    return this._newest.get(id);
  }

  /** The newest copy of a product, or the given one when it was never seen. */
  project(product: Product): Product {
    return this._newest.get(product.id) ?? product;
  }

  /** Hears of every product that is remembered, with its newest copy. */
  onUpdate(listener: UpdateListener): void {
    this._listeners.push(listener);
  }

  /**
   * Hears of products that the shop lists although it no longer had them: either they are back, or the list is
   * behind. Each can only tell by itself.
   */
  onDoubt(listener: (productIds: readonly number[]) => void): void {
    this._onDoubt = listener;
  }

  /** Takes in what the shop has just said, in a list or `by` somebody who knows more. */
  remember(products: Iterable<Product>, { by = 'row' }: { by?: Teller } = {}): void {
    const updated = new Map<number, Product>();
    const doubtful: number[] = [];
    for (const row of products) {
      const { id } = row;
      if (this._removed.has(id)) {
        doubtful.push(id);
        continue;
      }
      const known = this._newest.get(id);
      if (known && by === 'row' && !sameCommerce(known, row)) {
        this._details.invalidateProducts(new Set([id, familyIdOf(row)]));
      }
      const copy = row === known ? row : toldBy(by, row.withoutSearchMatch);
      const newest = known ? withNewerCopy(known, copy) : copy;
      this._recalled.delete(id);
      this._keep(id, newest);
      updated.set(id, newest);
    }
    this._tell(updated, true);
    if (doubtful.length > 0) this._onDoubt?.(doubtful);
  }

  /**
   * Takes in copies that were kept since an earlier time. They count for products of which the shop has said nothing
   * since; those that are `renewed` with every change also against all others. One that knows more adds that in any case.
   */
  recall(products: Iterable<Product>, { renewed = false } = {}): void {
    const updated = new Map<number, Product>();
    for (const product of products) {
      const { id } = product;
      const known = this._newest.get(id);
      const isOutdone = known && (this._recalled.get(id) ?? true) && !(renewed && this._recalled.has(id));
      if (this._removed.has(id) || (isOutdone && !knowsMore(product, known))) continue;
      const copy = product.withoutSearchMatch;
      const newest = known ? (isOutdone ? withNewerCopy(copy, known) : withNewerCopy(known, copy)) : copy;
      if (!isOutdone) this._recalled.set(id, renewed);
      this._keep(id, newest);
      if (known && newest !== known) updated.set(id, newest);
    }
    this._tell(updated, false);
  }

  /** The shop has said nothing of the product in this run. */
  isRecalled(id: number): boolean {
    return this._recalled.has(id);
  }

  /** The shop no longer has the product. */
  remove(id: number): void {
    this._removed.add(id);
    if (this._newest.delete(id)) this._known = undefined;
  }

  /** The shop speaks of the product again; whether it was removed until now. */
  readmit(id: number): boolean {
    return this._removed.delete(id);
  }

  private _tell(updated: ReadonlyMap<number, Product>, isNews: boolean): void {
    if (updated.size > 0) for (const listener of this._listeners) listener(updated, isNews);
  }

  private _keep(id: number, product: Product): void {
    if (this._newest.get(id) === product) return;
    this._newest.set(id, product);
    this._known = undefined;
  }
}

/** The product to which a model belongs, or the product itself. */
export function familyIdOf(product: Product): number {
  return product.parentId >= 1 ? product.parentId : product.id;
}

/** Whether two copies can be bought on the same terms. */
function sameCommerce(a: Product, b: Product): boolean {
  if (a === b) return true;
  return (
    a.inStock === b.inStock &&
    a.stockQuantity === b.stockQuantity &&
    (a.json.is_purchasable ?? null) === (b.json.is_purchasable ?? null) &&
    a.variationCount === b.variationCount &&
    sameJson(a.prices, b.prices)
  );
}
