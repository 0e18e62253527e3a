import { buildSettings } from '../../base/build-settings.ts';
import type { Generation, Run } from '../../base/generation.ts';
import { isJsonObject, type JsonObject, type JsonValue, objectList, parseJson } from '../../base/json.ts';
import { hex, secureBytes } from '../../base/random.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { CatalogFilters } from '../../domain/catalog-filters.ts';
import type { CatalogPage } from '../../domain/catalog-page.ts';
import type { CatalogQuery } from '../../domain/catalog-query.ts';
import { Product } from '../../domain/product.ts';
import { publicCatalogProduct } from '../../domain/public-catalog-product.ts';
import type { Preferences } from '../../platform/platform.ts';
import type { Headers } from '../bounded-http.ts';
import { CatalogFilterUnavailable, CatalogQueryCancelled } from '../catalog-read-errors.ts';
import type { CatalogStorage } from '../catalog-storage.ts';
import type { StoreApiRoutes } from '../store-api-routes.ts';
import { isRefusal, orStoreApi, StoreException } from '../store-exception.ts';
import { checkAppliedFilters, readCatalogPage } from './catalog-page-reader.ts';
import { dropOldestPreferences } from './drop-oldest-preferences.ts';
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

const firstPagePrefix = 'catalog:';
const mostFirstPages = 20;
/** Statuses by which the shop says that it does not know a filter. */
const filterRefusals = [400, 404, 422];

/** Reads listings page by page, and finds something to show when the shop can't be reached. */
export class ListingReader {
  /** Headers by which the shop knows a signed-in shopper. */
  searchIdentityHeaders: (() => Headers) | undefined;
  private readonly _reader: StoreReader;
  private readonly _routes: StoreApiRoutes;
  private readonly _preferences: Preferences;
  private readonly _storage: CatalogStorage;
  private readonly _catalogGeneration: Generation;
  private readonly _localPage: (query: CatalogQuery, page: number) => Promise<string | undefined>;
  private readonly _pageWrites = new SerialChain();
  private readonly _searchSession = hex(secureBytes(16));

  constructor(parts: {
    reader: StoreReader;
    apiRoutes: StoreApiRoutes;
    preferences: Preferences;
    storage: CatalogStorage;
    catalogGeneration: Generation;
    /** The offline catalog's answer, as text. */
    localPage: (query: CatalogQuery, page: number) => Promise<string | undefined>;
  }) {
    this._reader = parts.reader;
    this._routes = parts.apiRoutes;
    this._preferences = parts.preferences;
    this._storage = parts.storage;
    this._catalogGeneration = parts.catalogGeneration;
    this._localPage = parts.localPage;
  }

  async products(query: CatalogQuery, page: number, options: ListingOptions = {}): Promise<CatalogPage> {
    if (!query.filters.valid) throw new CatalogFilterUnavailable();
    const run = this._catalogGeneration.join();
    try {
      const body = await this._read(query, page, options);
      checkAppliedFilters(body, query);
      const rows = rowsOf(body).map(publicCatalogProduct);
      const kept = isJsonObject(body) ? { ...body, items: rows } : rows;
      const result = readCatalogPage(kept, query);
      if ((options.cacheResult ?? true) && !run.stale) {
        this._keepPage(pageKey(query, page), JSON.stringify(kept), run);
        if (page === 1 && opensAtOnce(query)) this._keepFirstPage(query, rows);
      }
      return result;
    } catch (error) {
      const isAnswer = error instanceof CatalogFilterUnavailable || error instanceof CatalogQueryCancelled;
      if (isAnswer || options.taxonomySnapshot || isRefusal(error, 408, 429)) throw error;
      const cached = await this.cachedBrowserPage(query, page);
      if (!cached) throw error;
      return cached;
    }
  }

  /** What is known of the first page at once. */
  cachedProducts(query: CatalogQuery): readonly Product[] {
    if (!opensAtOnce(query)) return [];
    const text =
      this._firstPage(query) ??
      (query.orderBy === 'auto' ? this._firstPage(query.copyWith({ orderBy: 'date' })) : undefined);
    if (text === undefined && query.filters.active) {
      const all = query.copyWith({ filters: CatalogFilters.none, browsePhotos: false });
      return this.cachedProducts(all).filter((product) => query.acceptsBrowseRow(product));
    }
    return objectList(parseJson(text ?? ''))
      .map((row) => Product.catalogRow(publicCatalogProduct(row), query))
      .filter((product) => product.isPublicCatalogItem && query.acceptsBrowseRow(product));
  }

  /** The page without the network, or nothing. Never fails. */
  async cachedBrowserPage(query: CatalogQuery, page: number): Promise<CatalogPage | undefined> {
    const cached = await this._cachedPage(query, page);
    const isEmptySearch =
      cached && !cached.local && cached.products.length === 0 && query.search.trim() !== '';
    if (!isEmptySearch) return cached;
    // The shop found nothing then; the offline catalog may know more by now.
    const local = await this._orNothing(async () =>
      this._parsePage(await this._localPage(query, page), query),
    );
    return local && local.products.length > 0 ? local : cached;
  }

  private _cachedPage(query: CatalogQuery, page: number): Promise<CatalogPage | undefined> {
    return this._orNothing(async () => {
      const stored = await this._storage.read(pageKey(query, page));
      const text = stored ?? (await this._localPage(query, page));
      const firstPage = page === 1 && !query.filters.active ? this._firstPage(query) : undefined;
      return this._parsePage(text ?? firstPage, query);
    });
  }

  private _parsePage(text: string | undefined, query: CatalogQuery): CatalogPage | undefined {
    const body = text === undefined ? undefined : parseJson(text);
    return body === undefined ? undefined : readCatalogPage(body, query, { cached: true });
  }

  private async _orNothing<T>(read: () => Promise<T | undefined>): Promise<T | undefined> {
    try {
      return await read();
    } catch {
      return undefined; // a copy that can't be used is no copy
    }
  }

  private async _read(query: CatalogQuery, page: number, options: ListingOptions): Promise<JsonValue> {
    const { background = false, expectedRevision, taxonomySnapshot = false } = options;
    const { filters } = query;
    const parameters = query.parameters(page);
    if (taxonomySnapshot) parameters.set('taxonomy_snapshot', '1');
    if (expectedRevision !== undefined) parameters.set('revision', expectedRevision);
    const searching = page === 1 && query.search.trim() !== '';
    const searchHeaders: Headers = searching
      ? { ...this._clientHeaders, ...(background ? { 'X-Zelvora-Search-Intent': 'background' } : {}) }
      : {};
    const identityHeaders = this.searchIdentityHeaders?.() ?? {};

    const read = () =>
      this._reader.get(`${this._routes.prefix}/products`, parameters, {
        ...this._clientHeaders,
        ...searchHeaders,
        ...identityHeaders,
      });
    const hasTwin = !taxonomySnapshot && !filters.active && Object.keys(identityHeaders).length === 0;
    try {
      if (!hasTwin) return await read();
      return await orStoreApi(read, () => {
        const simpler = query.parameters(page, { wooFallback: true });
        return this._reader.get('/wp-json/wc/store/v1/products', simpler, searchHeaders);
      });
    } catch (error) {
      const unknownFilter =
        filters.active && error instanceof StoreException && filterRefusals.includes(error.statusCode);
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

  /** Stores a page unless the catalog has changed since it was asked for; also when it changes meanwhile. */
  private _keepPage(key: string, text: string, run: Run): void {
    const write = this._pageWrites.run(async () => {
      if (run.stale) return;
      await this._storage.write(key, text);
      if (run.stale && (await this._storage.read(key)) === text) await this._storage.remove(key);
    });
    write.catch(() => undefined); // a lost copy only costs another request
  }

  private _keepFirstPage(query: CatalogQuery, rows: readonly JsonObject[]): void {
    void this._preferences.setString(firstPagePrefix + query.key, JSON.stringify(rows));
    dropOldestPreferences(this._preferences, firstPagePrefix, mostFirstPages);
  }

  private _firstPage(query: CatalogQuery): string | undefined {
    return this._preferences.getString(firstPagePrefix + query.key);
  }
}

/** Whether the first page is kept where it can be read at once: without filters, or when photos are looked through. */
function opensAtOnce({ filters, requiresBrowsePhoto }: CatalogQuery): boolean {
  return !filters.active || (requiresBrowsePhoto && filters.features.size === 1 && !filters.hasPriceRange);
}

function pageKey(query: CatalogQuery, page: number): string {
  return `products:${query.key}:${page}`;
}

function rowsOf(body: JsonValue): JsonObject[] {
  const rows = isJsonObject(body) ? body.items : body;
  if (!Array.isArray(rows)) throw new TypeError('Listing holds no products');
  return objectList(rows);
}
