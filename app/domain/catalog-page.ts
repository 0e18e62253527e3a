import type { JsonObject } from '../base/json.ts';
import type { Product } from './product.ts';

/** One page of a listing, and how far it can be trusted. */
export interface CatalogPage {
  readonly products: readonly Product[];
  readonly hasMore: boolean;
  /** How many products the whole listing has, when known. */
  readonly total: number | undefined;
  /** Not a fresh answer of the shop. */
  readonly cached: boolean;
  /** Answered on this phone from the offline catalog. */
  readonly local: boolean;
  /** Products may be missing because not every photo could be judged. */
  readonly partialCoverage: boolean;
  /** The category tree that came with the page. */
  readonly taxonomySnapshot: JsonObject | undefined;
  /** The state of the catalog that the page belongs to. */
  readonly revision: string | undefined;
}
