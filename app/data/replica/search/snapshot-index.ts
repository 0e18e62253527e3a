import type { CatalogOrder, CatalogQuery, CatalogSort } from '../../../domain/catalog-query.ts';

/** One page of a listing, in a form that can be sent to a worker. */
export interface PageQuestion {
  readonly page: number;
  readonly search: string;
  readonly orderBy: CatalogSort;
  readonly order: CatalogOrder;
  readonly category: number | undefined;
  readonly inStock: boolean;
  readonly browsePhotos: boolean;
  /** Request parameters of the features asked for. */
  readonly features: readonly string[];
  readonly minPrice: number | undefined;
  readonly maxPrice: number | undefined;
}

export function questionOf(query: CatalogQuery, page: number): PageQuestion {
  const { search, orderBy, order, category, inStock, browsePhotos, filters } = query;
  const { minPrice, maxPrice } = filters;
  const features = [...filters.features].map((feature) => feature.parameter);
  return { page, search, orderBy, order, category, inStock, browsePhotos, features, minPrice, maxPrice };
}

/** Id, code and name of a product or model. */
export type PortableRow = readonly [number, string, string];

type Answer<T> = T | Promise<T>;

/**
 * Search index over a stored snapshot, which is validated while the index is built: the pointer, then all pages in
 * order. Any false on the way means that the snapshot is unsound and must not be queried.
 */
export interface SnapshotIndex {
  begin(pointer: string): Answer<boolean>;
  /** Pages in UTF-8, as they are stored. */
  add(pages: readonly Uint8Array[]): Answer<boolean>;
  finish(): Answer<boolean>;
  /** The JSON text of a page answer; nothing for a question that can't be answered exactly. */
  page(question: PageQuestion): Answer<string | undefined>;
  /** The JSON text of a list of those products that are there. */
  products(ids: readonly number[]): Answer<string>;
  /** The JSON text of the models answer as it was stored. */
  models(productId: number): Answer<string | undefined>;
  /** Every product, each followed by its models. */
  portableRows(): Answer<readonly PortableRow[]>;
  dispose(): void;
}
