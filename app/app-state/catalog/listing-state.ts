import type { CatalogQuery } from '../../domain/catalog-query.ts';
import type { Product } from '../../domain/product.ts';

/** Immutable state of the product list. */
export interface ListingState {
  readonly query: CatalogQuery;
  /** Names the listing to which `products` belong. */
  readonly key: string;
  readonly products: readonly Product[];
  /** That of the whole catalog, when the shop last gave rows; nothing for kept ones. */
  readonly revision: string | undefined;
  /** What is known of the next page while it is on its way. */
  readonly previewProducts: readonly Product[] | undefined;
  readonly loading: boolean;
  readonly loadingMore: boolean;
  /** The rows did not come from the shop just now. */
  readonly offline: boolean;
  readonly hasMore: boolean;
  readonly total: number | undefined;
  readonly loadedPages: number;
  readonly message: string | undefined;
  readonly filterUnavailable: boolean;
  /** The rows were found on this phone, in an order of its own. */
  readonly localResults: boolean;
  readonly partialPhotoCoverage: boolean;
  /** The shop can't find products by their photos now: they are picked out here. */
  readonly photoFallback: boolean;
}

/** The initial state: only rows from the cache, no page read yet. */
export function openedListing(query: CatalogQuery, products: readonly Product[]): ListingState {
  return {
    query,
    key: query.key,
    products,
    revision: undefined,
    previewProducts: undefined,
    loading: false,
    loadingMore: false,
    offline: false,
    hasMore: true,
    total: undefined,
    loadedPages: 0,
    message: undefined,
    filterUnavailable: false,
    localResults: false,
    partialPhotoCoverage: false,
    photoFallback: false,
  };
}
