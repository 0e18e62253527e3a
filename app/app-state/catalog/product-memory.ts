import type { JsonObject } from '../../base/json.ts';
import { sameJson } from '../../base/same-json.ts';
import { ProductDetails } from '../../data/product-details.ts';
import { Product } from '../../domain/product.ts';

type UpdateListener = (updated: ReadonlyMap<number, Product>) => void;

/**
 * The newest copy of every product that was seen, so that all places show one and the same. A copy in which
 * nothing changes stays the same object.
 */
export class ProductMemory {
  /** In the order in which they were first seen. */
  readonly known = new Map<number, Product>();
  /** What the shop no longer has. */
  readonly removed = new Set<number>();
  private readonly _details: Pick<ProductDetails, 'invalidate'>;
  private readonly _listeners: UpdateListener[] = [];

  constructor(details: Pick<ProductDetails, 'invalidate'>) {
    this._details = details;
  }

  /** Hears of every product that is remembered, with its newest copy. */
  onUpdate(listener: UpdateListener): void {
    this._listeners.push(listener);
  }

  /** Takes in products of a listing, or, with `detail`, of a product page. */
  remember(products: Iterable<Product>, { detail = false } = {}): void {
    const updated = new Map<number, Product>();
    for (const row of products) {
      const { id } = row;
      if (this.removed.has(id)) continue;
      const known = this.known.get(id);
      if (known && !detail && !sameCommerce(known, row)) this._invalidateDetails(row);
      const newest = known ? merged(known, row) : row.withoutSearchMatch;
      this.known.set(id, newest);
      updated.set(id, newest);
    }
    if (updated.size > 0) for (const listener of this._listeners) listener(updated);
  }

  /** The newest copy of a product, or the given one when it was never seen. */
  project(product: Product): Product {
    return this.known.get(product.id) ?? product;
  }

  remove(id: number): void {
    this.removed.add(id);
    this.known.delete(id);
  }

  private _invalidateDetails(product: Product): void {
    const ids = [...new Set([product.id, familyIdOf(product)])];
    this._details.invalidate([...ids.map(ProductDetails.productKey), ...ids.map(ProductDetails.modelsKey)]);
  }
}

/** The product to which a model belongs, or the product itself. */
export function familyIdOf(product: Product): number {
  return product.parentId >= 1 ? product.parentId : product.id;
}

/** A row says less than a page: what only the page knew stays, but stock and price are always the newest. */
function merged(known: Product, next: Product): Product {
  const json: JsonObject = {
    ...known.json,
    ...next.json,
    is_in_stock: next.inStock,
    stock_quantity: next.stockQuantity ?? null,
    prices: next.prices,
    is_purchasable: next.json.is_purchasable ?? null,
  };
  const isSame = Object.keys(json).every((name) => sameJson(json[name] ?? null, known.json[name] ?? null));
  return isSame ? known : new Product(json);
}

/** Whether two copies can be bought on the same terms. */
function sameCommerce(a: Product, b: Product): boolean {
  return (
    a.inStock === b.inStock &&
    a.stockQuantity === b.stockQuantity &&
    (a.json.is_purchasable ?? null) === (b.json.is_purchasable ?? null) &&
    a.variationCount === b.variationCount &&
    sameJson(a.prices, b.prices)
  );
}
