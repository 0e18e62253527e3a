import { sameJson } from '../../base/same-json.ts';
import type { ProductDetails } from '../../data/product-details.ts';
import type { Product } from '../../domain/product.ts';
import { knowsMore, type Teller, toldBy, withNewerCopy } from '../../domain/product-copy.ts';

type UpdateListener = (updated: ReadonlyMap<number, Product>) => void;

interface Told {
  readonly by?: Teller;
  /** In which `generation` the shop was asked; the present one when not given. */
  readonly asked?: number;
}

/** Stand for the generation of copies from an earlier run: of any, and of those that are renewed with every change. */
const kept = -2;
const keptNewest = -1;

/**
 * Normalised cache: one copy of each product for all places that show it, and whether that is stale. Of two answers the one
 * counts for which the shop was asked later, whichever arrives last. A copy in which nothing changes stays the same object.
 */
export class ProductMemory {
  /** In the order in which they were first seen. */
  private readonly _newest = new Map<number, Product>();
  /** The copy that was handed out, until something changes. */
  private _known: ReadonlyMap<number, Product> | undefined;
  private readonly _removed = new Set<number>();
  private _generation = 0;
  /** In which generation each copy was asked for, and in which each product has changed. */
  private readonly _asked = new Map<number, number>();
  private readonly _changed = new Map<number, number>();
  private _allChanged = kept;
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

  /** How often the catalog has changed. */
  get generation(): number {
    return this._generation;
  }

  get(id: number): Product | undefined {
    return this._newest.get(id);
  }

  /** The newest copy of a product, or the given one when it was never seen. */
  project(product: Product): Product {
    return this._newest.get(product.id) ?? product;
  }

  /** Hears of every product that has a newer copy. */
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

  /** Takes in what the shop has said, in a list or `by` somebody who knows more. */
  remember(products: Iterable<Product>, { by = 'row', asked = this._generation }: Told = {}): void {
    const updated = new Map<number, Product>();
    const doubtful: number[] = [];
    for (const row of products) {
      const { id } = row;
      if (this._removed.has(id)) {
        doubtful.push(id);
        continue;
      }
      const known = this._newest.get(id);
      if (known && by === 'row' && asked >= this._askedFor(id) && !sameCommerce(known, row)) {
        this._details.invalidateProducts(new Set([id, familyIdOf(row)]));
      }
      const newest = this._take(row === known ? row : toldBy(by, row.withoutSearchMatch), asked);
      if (newest) updated.set(id, newest);
    }
    this._tell(updated);
    if (doubtful.length > 0) this._onDoubt?.(doubtful);
  }

  /**
   * Takes in copies that were kept since an earlier time. They count for products of which the shop has said nothing
   * since; those that are `renewed` with every change also where its word is out of date.
   */
  recall(products: Iterable<Product>, { renewed = false } = {}): void {
    const updated = new Map<number, Product>();
    for (const product of products) {
      const { id } = product;
      if (this._removed.has(id)) continue;
      const wasKnown = this._newest.has(id);
      const newest = this._take(product.withoutSearchMatch, renewed ? keptNewest : kept);
      if (newest && wasKnown) updated.set(id, newest);
    }
    this._tell(updated);
  }

  /** The shop has said nothing of the product in this run. */
  isRecalled(id: number): boolean {
    return this._newest.has(id) && this._askedFor(id) < 0;
  }

  /** The shop no longer has the product. */
  remove(id: number): void {
    this._removed.add(id);
    this._asked.delete(id);
    if (this._newest.delete(id)) this._known = undefined;
  }

  /** The shop speaks of the product again; whether it was removed until now. */
  readmit(id: number): boolean {
    return this._removed.delete(id);
  }

  /** The catalog has changed: these products, or all. Only who asks from now on hears how they are. */
  outdate(ids?: Iterable<number>): void {
    this._generation++;
    if (ids) {
      this.doubt(ids);
      return;
    }
    this._allChanged = this._generation;
    this._changed.clear();
  }

  /** They may have changed with the last change of the catalog, which did not name them: they left a list, say. */
  doubt(ids: Iterable<number>): void {
    for (const id of ids) this._changed.set(id, this._generation);
  }

  /** What is known from an earlier run is old from now on. */
  outdateKept(): void {
    this._allChanged = Math.max(this._allChanged, 0);
  }

  /** The generation in which the product has changed, if nobody has asked for it since. */
  staleSince(id: number): number | undefined {
    const changed = Math.max(this._allChanged, this._changed.get(id) ?? kept);
    return this._askedFor(id) < changed ? changed : undefined;
  }

  /** It is out of date by itself, not only because everything is. */
  isNamed(id: number): boolean {
    return this._askedFor(id) < (this._changed.get(id) ?? kept);
  }

  private _askedFor(id: number): number {
    return this._asked.get(id) ?? kept;
  }

  /** Gives the newest copy if there is a newer one now. */
  private _take(copy: Product, asked: number): Product | undefined {
    const { id } = copy;
    const known = this._newest.get(id);
    const isNewer =
      asked >= this._askedFor(id) || (asked === keptNewest && this.staleSince(id) !== undefined);
    if (known && !isNewer && !knowsMore(copy, known)) return undefined;
    if (isNewer) this._asked.set(id, asked);
    const newest = !known ? copy : isNewer ? withNewerCopy(known, copy) : withNewerCopy(copy, known);
    if (newest === known) return undefined;
    this._newest.set(id, newest);
    this._known = undefined;
    return newest;
  }

  private _tell(updated: ReadonlyMap<number, Product>): void {
    if (updated.size > 0) for (const listener of this._listeners) listener(updated);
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
