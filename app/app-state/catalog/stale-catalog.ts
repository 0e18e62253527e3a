/** A state of the catalog, as one shopper sees it. */
export interface CatalogSight {
  readonly revision: string | undefined;
  readonly account: string | undefined;
}

/** What may be out of date. */
export class StaleCatalog {
  /** Products that wait to be read again. */
  readonly products = new Set<number>();
  /** Products that the shop has named: whether they are seen is found out for all of them together. */
  readonly told = new Set<number>();
  /** Products that nobody sees: they wait until somebody does. */
  readonly doubted = new Set<number>();
  /** What is neither stale nor doubted was read in this state or a later one; nothing while that is not known. */
  since: CatalogSight | undefined;
  /** The product list as a whole. */
  listing = false;
  /** The shop has told of something that may have changed its places. It waits until somebody sees the list. */
  listingTold = false;
  /** The open product page. */
  page = false;

  get any(): boolean {
    return this.products.size > 0 || this.listing || this.page;
  }
}
