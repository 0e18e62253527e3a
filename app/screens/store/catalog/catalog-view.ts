import type { AppState } from '../../../app-state/app-state.ts';
import type { Product } from '../../../domain/product.ts';

/** What takes the place of the products, or the products themselves. */
export type CatalogBody = 'searching' | 'products' | 'empty' | 'failed';

/** What the home tab or the products tab shows of the hub's listing. */
export interface CatalogView {
  /** The search that the list stands for, or will as soon as the shopper pauses. */
  readonly shownText: string;
  readonly typing: boolean;
  readonly searchMode: boolean;
  /** The products are the shop's own choice for its home page. */
  readonly featured: boolean;
  readonly products: readonly Product[];
  readonly loading: boolean;
  readonly spotlight: boolean;
  readonly body: CatalogBody;
  /** The button below the products. */
  readonly offersMore: boolean;
}

const none: readonly Product[] = [];

/** `typed` is what the shopper is typing and the list does not know yet; the home tab does not follow it. */
export function viewCatalog(
  hub: AppState,
  { home = false, typed }: { home?: boolean; typed?: string | undefined },
): CatalogView {
  const typing = !home && typed !== undefined;
  const shownText = typing ? typed : hub.query.search;
  const searchMode = !home && shownText.trim() !== '';
  // An empty list is the truth only once it was read. Leaving the application gives a reading up; coming back repeats it.
  const isUnread = hub.loadedPages === 0 && hub.products.length === 0 && hub.catalogMessage === undefined;
  const reading = hub.loading || isUnread;
  const searching = searchMode && (typing || (reading && !hub.hasCurrentListing));
  const featured = home && hub.featuredProducts.length > 0;
  const listed = featured ? hub.featuredProducts : hub.visibleCatalogProducts;
  const products = typing ? none : listed;
  const loading = !featured && (typing || reading || hub.loadingMore);
  return {
    shownText,
    typing,
    searchMode,
    featured,
    products,
    loading,
    spotlight: searchMode && !loading && !hub.hasMore && products.length === 1 && (hub.total ?? 1) === 1,
    body: bodyOf(),
    offersMore: !searching && !loading && !featured && hub.hasMore && hub.products.length > 0,
  };

  function bodyOf(): CatalogBody {
    if (searching) return 'searching';
    if (products.length > 0 || loading) return 'products';
    return hub.catalogMessage === undefined ? 'empty' : 'failed';
  }
}
