/*
 * Filters and sorts the catalog for listings and remembers the work on two levels: sorted orders
 * by field and direction, and finished results by whole query. A query not yet known is answered
 * by filtering a sorted order, which keeps its sequence, so no result is sorted again. Both stores
 * belong to one catalog revision and are emptied as soon as find meets another. Callers receive
 * the remembered arrays themselves and must not change them.
 */
import type { Catalog } from './catalog.ts';
import { categories } from './category-tree.ts';
import { hasDescription } from './description.ts';
import { pinoutOf } from './pinout.ts';
import { Search } from './search.ts';
import { type Currency, inStock, isVariable, priceSpan, type ShopProduct } from './shop-product.ts';

export interface ListingQuery {
  readonly search: string;
  readonly orderBy: string;
  readonly ascending: boolean;
  /** With everything below it. */
  readonly category: number | undefined;
  readonly inStock: boolean;
  readonly features: readonly Feature[];
  /** Whole Toman. */
  readonly minPrice: number | undefined;
  readonly maxPrice: number | undefined;
}

export const features = ['has_images', 'has_pinout', 'has_description', 'has_models'] as const;
export type Feature = (typeof features)[number];

/**
 * Typed over Feature, so a new feature name without a test here does not compile.
 */
const has: Readonly<Record<Feature, (product: ShopProduct) => boolean>> = {
  has_images: (product) => product.photoCount > 0,
  has_pinout: (product) => pinoutOf(product) !== undefined,
  has_description: hasDescription,
  has_models: isVariable,
};

const remembered = 60;

/** Answers listings quickly: everything is sorted once for each state of the catalog. */
export class Listing {
  private readonly _catalog: Catalog;
  private _revision = '';
  private readonly _orders = new Map<string, readonly ShopProduct[]>();
  private readonly _results = new Map<string, readonly ShopProduct[]>();

  constructor(catalog: Catalog) {
    this._catalog = catalog;
  }

  /** Every product that fits, in the asked order. */
  find(query: ListingQuery): readonly ShopProduct[] {
    this._renew();
    // The key depends on the order of the properties, so equal queries should be built the same
    // way, as readPageQuery does.
    const key = JSON.stringify(query);
    const known = this._results.get(key);
    if (known) return known;
    const result = this._select(query);
    this._results.set(key, result);
    // A Map runs in order of insertion, so the first key is the oldest. A hit does not move its
    // entry: the 61st result pushes out the one stored first, however often that was used.
    if (this._results.size > remembered) this._results.delete(this._results.keys().next().value ?? '');
    return result;
  }

  /** How many products stand in each category and below it. */
  counts(): ReadonlyMap<number, number> {
    const counts = new Map<number, number>();
    // Climbs from the product's own category through its parents until 0 or an unknown id, adding
    // one at each level. Sold-out products count too.
    for (const product of this._catalog.list)
      for (let id = product.category.id; id !== 0; id = this._catalog.category(id)?.parent ?? 0)
        counts.set(id, (counts.get(id) ?? 0) + 1);
    return counts;
  }

  private _select(query: ListingQuery): readonly ShopProduct[] {
    const search = new Search(query.search);
    const shelves = query.category === undefined ? undefined : branch(query.category);
    // The price test runs only when a bound is given, because it refuses whatever has no price in
    // Toman.
    const priced = query.minPrice !== undefined || query.maxPrice !== undefined;
    return this._ordered(query.orderBy, query.ascending).filter(
      (product) =>
        search.finds(product, query.inStock) &&
        (!shelves || shelves.has(product.category.id)) &&
        (!query.inStock || inStock(product)) &&
        query.features.every((feature) => has[feature](product)) &&
        (!priced || priceFits(product, query)),
    );
  }

  private _ordered(orderBy: string, ascending: boolean): readonly ShopProduct[] {
    const key = `${orderBy} ${ascending}`;
    let order = this._orders.get(key);
    if (!order) {
      order = sortProducts(this._catalog.list, orderBy, ascending);
      this._orders.set(key, order);
    }
    return order;
  }

  /**
   * Has to run before either store is read, or a changed catalog would be answered with old
   * products.
   */
  private _renew(): void {
    if (this._revision === this._catalog.revision) return;
    this._revision = this._catalog.revision;
    this._orders.clear();
    this._results.clear();
  }
}

/**
 * Ties fall back to the ascending id in both directions, which keeps pages stable. The given list
 * stays untouched, since toSorted makes a copy.
 */
function sortProducts(products: readonly ShopProduct[], orderBy: string, ascending: boolean): ShopProduct[] {
  const sign = ascending ? 1 : -1;
  if (orderBy === 'title') {
    const { compare } = new Intl.Collator('fa', { numeric: true });
    return products.toSorted((a, b) => sign * compare(a.name, b.name) || a.id - b.id);
  }
  // Ranks are worked out once per product, so that comparing is a mere lookup.
  const rank = new Map(products.map((product) => [product, 0]));
  if (orderBy === 'price') {
    for (const product of products) rank.set(product, toman(product)?.low ?? Number.NaN);
    // What has no price stands last, whichever way the rest runs.
    return products.toSorted((a, b) => {
      const [first = 0, second = 0] = [rank.get(a), rank.get(b)];
      // One missing price gives 1 or -1 without the sign, hence last in both directions; two
      // missing ones are ordered by id. NaN must not reach the subtraction below, as it compares
      // with nothing.
      if (Number.isNaN(first) || Number.isNaN(second))
        return Number(Number.isNaN(first)) - Number(Number.isNaN(second)) || a.id - b.id;
      return sign * (first - second) || a.id - b.id;
    });
  }
  if (orderBy === 'popularity') for (const product of products) rank.set(product, product.sold);
  else if (orderBy === 'date') for (const product of products) rank.set(product, product.created);
  else recommend(products, rank);
  return products.toSorted((a, b) => sign * ((rank.get(a) ?? 0) - (rank.get(b) ?? 0)) || a.id - b.id);
}

/** Well-selling products with a photo and in stock, but no shelf twice in a row. */
function recommend(products: readonly ShopProduct[], rank: Map<ShopProduct, number>): void {
  // Each earlier product of a shelf lowers the rank of the next. With stock and photo, fames 80
  // and 78 on one shelf become 80 and 78 / 1.35 = 57.8, so a 60 from another shelf comes between
  // them. Without stock and photo only a tenth of the fame remains.
  const onShelf = new Map<number, number>();
  for (const product of products.toSorted((a, b) => b.article.fame - a.article.fame || a.id - b.id)) {
    const earlier = onShelf.get(product.category.id) ?? 0;
    onShelf.set(product.category.id, earlier + 1);
    const ready = (inStock(product) ? 1 : 0.2) * (product.photoCount > 0 ? 1 : 0.5);
    rank.set(product, (product.article.fame * ready) / (1 + earlier * 0.35));
  }
}

/**
 * One pass collects the whole branch, since a parent is already in the set when its children come
 * up.
 */
function branch(category: number): Set<number> {
  const found = new Set([category]);
  // Parents stand before their children.
  for (const { id, parent } of categories) if (found.has(parent)) found.add(id);
  return found;
}

/**
 * How many units make one Toman: 250,000 IRR are 25,000 Toman. USD has no factor, so such products
 * sort last by price and fit no price filter.
 */
const tomanFactor: Readonly<Record<Currency, number | undefined>> = { IRT: 1, IRR: 10, USD: undefined };

/** The price span in Toman; nothing for what is sold out, unpriced or priced in foreign money. */
function toman(product: ShopProduct): { low: number; high: number } | undefined {
  const factor = tomanFactor[product.currency];
  const span = priceSpan(product);
  return factor && span ? { low: span.low / factor, high: span.high / factor } : undefined;
}

function priceFits(
  product: ShopProduct,
  { minPrice = 0, maxPrice = Number.POSITIVE_INFINITY }: ListingQuery,
): boolean {
  if (!toman(product)) return false;
  const fits = (price: number | undefined) => price !== undefined && price >= minPrice && price <= maxPrice;
  // One model in stock within the bounds is enough. The span would not do: models at 100 and 900
  // span 400 to 500, yet neither costs that.
  if (isVariable(product)) return product.models.some((model) => model.stock > 0 && fits(model.price));
  return fits((product.price ?? Number.NaN) / (tomanFactor[product.currency] ?? 1));
}
