/*
 * Reads one page of a listing from the shop and decides what happens when that fails. The
 * application route is asked first; a plain, anonymous query may go on to the store's public API.
 * The answer is checked against the filters, its rows are reduced to their public form, and the
 * result is returned and handed to the copies. A failure that is neither a refusal nor a filter or
 * cancellation error is answered from those copies, if they have the page.
 */
import { buildSettings } from '../../base/build-settings.ts';
import type { Generation } from '../../base/generation.ts';
import { isJsonObject, type JsonObject, type JsonValue, objectList } from '../../base/json.ts';
import { hex, secureBytes } from '../../base/random.ts';
import type { CatalogPage } from '../../domain/catalog-page.ts';
import type { CatalogQuery } from '../../domain/catalog-query.ts';
import { publicCatalogProduct } from '../../domain/public-catalog-product.ts';
import type { Headers } from '../bounded-http.ts';
import { CatalogFilterUnavailable, CatalogQueryCancelled } from '../catalog-read-errors.ts';
import { hasStatus, isRefusal } from '../shop-failures.ts';
import type { StoreApiRoutes } from '../store-api-routes.ts';
import { checkAppliedFilters, readCatalogPage } from './catalog-page-reader.ts';
import type { ListingCopies } from './listing-copies.ts';
import { orStoreApi } from './or-store-api.ts';
import type { StoreReader } from './store-reader.ts';

export interface ListingOptions {
  /** The shopper did not ask for it just now. */
  readonly background?: boolean;
  /** Keep the page for when the shop can't be reached. */
  readonly cacheResult?: boolean;
  /** The state of the catalog that the page must belong to. */
  readonly expectedRevision?: string;
  /** The page becomes part of the offline catalog: nothing may stand in for it. */
  readonly taxonomySnapshot?: boolean;
}

/** Statuses by which the shop says that it does not know a filter. */
const filterRefusals = [400, 404, 422];

/** Reads listings page by page; when the shop can't be reached a copy stands in for its answer. */
export class ListingReader {
  /** Headers by which the shop knows a signed-in shopper. */
  searchIdentityHeaders: (() => Headers) | undefined;
  private readonly _reader: StoreReader;
  private readonly _routes: StoreApiRoutes;
  private readonly _copies: ListingCopies;
  private readonly _catalogGeneration: Generation;
  /**
   * Made once for each reader, so the searches of one reader share a session.
   */
  private readonly _searchSession = hex(secureBytes(16));

  constructor(
    reader: StoreReader,
    apiRoutes: StoreApiRoutes,
    copies: ListingCopies,
    catalogGeneration: Generation,
  ) {
    this._reader = reader;
    this._routes = apiRoutes;
    this._copies = copies;
    this._catalogGeneration = catalogGeneration;
  }

  async products(query: CatalogQuery, page: number, options: ListingOptions = {}): Promise<CatalogPage> {
    // Invalid filters end here, before a request is made.
    if (!query.filters.valid) throw new CatalogFilterUnavailable();
    // Has to come before the request: a catalog change while the shop is answering then makes this
    // run stale, and the page is shown without being kept.
    const run = this._catalogGeneration.join();
    try {
      const body = await this._read(query, page, options);
      checkAppliedFilters(body, query);
      const rows = rowsOf(body).map(publicCatalogProduct);
      const kept = isJsonObject(body) ? { ...body, items: rows } : rows;
      const result = readCatalogPage(kept, query);
      // Reached only when the page could be read, so a broken answer doesn't replace a good copy.
      if (options.cacheResult ?? true) this._copies.keep(query, page, kept, run);
      return result;
    } catch (error) {
      const isAnswer = error instanceof CatalogFilterUnavailable || error instanceof CatalogQueryCancelled;
      // 408 and 429 are taken out of the refusals because they speak of a busy shop, not of the
      // page; a copy may stand in for them. An offline catalog must not be built from copies, so a
      // snapshot gets the error.
      if (isAnswer || options.taxonomySnapshot || isRefusal(error, 408, 429)) throw error;
      const cached = await this._copies.cachedBrowserPage(query, page);
      if (!cached) throw error;
      return cached;
    }
  }

  private async _read(query: CatalogQuery, page: number, options: ListingOptions): Promise<JsonValue> {
    const { background = false, expectedRevision, taxonomySnapshot = false } = options;
    const { filters } = query;
    const parameters = query.parameters(page);
    if (taxonomySnapshot) parameters.set('taxonomy_snapshot', '1');
    if (expectedRevision !== undefined) parameters.set('revision', expectedRevision);
    // Blank text is no search, and later pages continue one that was already announced.
    const searching = page === 1 && query.search.trim() !== '';
    const headers: Headers = {
      ...this._clientHeaders,
      ...(searching && background && { 'X-Zelvora-Search-Intent': 'background' }),
    };
    // Asked for at each reading, so signing in or out counts from the next page on.
    const identityHeaders = this.searchIdentityHeaders?.() ?? {};

    const read = () =>
      this._reader.get(`${this._routes.prefix}/products`, parameters, { ...headers, ...identityHeaders });
    // The request to the twin carries no identity, snapshot mark or filter proof, so a reading
    // that depends on one of them stays with the application route.
    const hasTwin = !taxonomySnapshot && !filters.active && Object.keys(identityHeaders).length === 0;
    try {
      if (!hasTwin) return await read();
      return await orStoreApi(read, () => {
        const simpler = query.parameters(page, { wooFallback: true });
        return this._reader.get('/wp-json/wc/store/v1/products', simpler, searching ? headers : {});
      });
    } catch (error) {
      // A 404 to a filtered query becomes CatalogFilterUnavailable, which `products` passes on
      // without looking for a copy.
      const unknownFilter = filters.active && hasStatus(error, ...filterRefusals);
      throw unknownFilter ? new CatalogFilterUnavailable() : error;
    }
  }

  private get _clientHeaders(): Headers {
    return {
      'X-Zelvora-Client': buildSettings.clientKind,
      'X-Zelvora-Search-Session': this._searchSession,
      'X-Zelvora-Search-Page': '/shop/',
    };
  }
}

/**
 * Takes both shapes, an object with `items` and the bare list. Anything else throws a TypeError,
 * which is no refusal, so a copy can still answer.
 */
function rowsOf(body: JsonValue): JsonObject[] {
  const rows = isJsonObject(body) ? body.items : body;
  if (!Array.isArray(rows)) throw new TypeError('Listing holds no products');
  return objectList(rows);
}
