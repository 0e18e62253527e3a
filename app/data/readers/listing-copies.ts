import type { Run } from '../../base/generation.ts';
import { isJsonObject, type JsonValue, objectList, parseJson } from '../../base/json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { CatalogFilters } from '../../domain/catalog-filters.ts';
import type { CatalogPage } from '../../domain/catalog-page.ts';
import type { CatalogQuery } from '../../domain/catalog-query.ts';
import { Product } from '../../domain/product.ts';
import { publicCatalogProduct } from '../../domain/public-catalog-product.ts';
import type { Preferences } from '../../platform/platform.ts';
import { spareMoment } from '../../toolkit/spare-moment.ts';
import type { CatalogStorage } from '../catalog-storage.ts';
import { readCatalogPage } from './catalog-page-reader.ts';
import { dropOldestPreferences } from './drop-oldest-preferences.ts';

const firstPagePrefix = 'catalog:';
const mostFirstPages = 20;

/**
 * What can be shown of a listing without the shop: pages that were read before, else what the offline catalog
 * answers. First pages stand in the preferences too, where they are read at once.
 */
export class ListingCopies {
  private readonly _preferences: Preferences;
  private readonly _storage: CatalogStorage;
  private readonly _localPage: (query: CatalogQuery, page: number) => Promise<string | undefined>;
  private readonly _writes = new SerialChain();

  /** `localPage` gives the offline catalog's answer, as text. */
  constructor(
    preferences: Preferences,
    storage: CatalogStorage,
    localPage: (query: CatalogQuery, page: number) => Promise<string | undefined>,
  ) {
    this._preferences = preferences;
    this._storage = storage;
    this._localPage = localPage;
  }

  /** Keeps an answer, unless the catalog has changed since it was asked for: `run` is stale then. */
  keep(query: CatalogQuery, page: number, answer: JsonValue, run: Run): void {
    if (run.stale) return;
    this._keepPage(pageKey(query, page), answer, run);
    if (page > 1 || !opensAtOnce(query)) return;
    const rows = isJsonObject(answer) ? answer.items : answer;
    void this._preferences.setString(firstPagePrefix + query.key, JSON.stringify(rows));
    dropOldestPreferences(this._preferences, firstPagePrefix, mostFirstPages);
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
    const local = await orNothing(async () => parsePage(await this._localPage(query, page), query));
    return local && local.products.length > 0 ? local : cached;
  }

  private _cachedPage(query: CatalogQuery, page: number): Promise<CatalogPage | undefined> {
    return orNothing(async () => {
      const stored = await this._storage.read(pageKey(query, page));
      const text = stored ?? (await this._localPage(query, page));
      const firstPage = page === 1 && !query.filters.active ? this._firstPage(query) : undefined;
      return parsePage(text ?? firstPage, query);
    });
  }

  /** A catalog that changes while the page is being stored makes the copy go again. */
  private _keepPage(key: string, answer: JsonValue, run: Run): void {
    const write = this._writes.run(async () => {
      await spareMoment(); // mostly the shopper is still on the way to the page
      if (run.stale) return;
      const text = JSON.stringify(answer);
      await this._storage.write(key, text);
      if (run.stale && (await this._storage.read(key)) === text) await this._storage.remove(key);
    });
    write.catch(() => undefined); // a lost copy only costs another request
  }

  private _firstPage(query: CatalogQuery): string | undefined {
    return this._preferences.getString(firstPagePrefix + query.key);
  }
}

/** Whether the first page is kept where it can be read at once: without filters, or when photos are looked through. */
function opensAtOnce({ filters, requiresBrowsePhoto }: CatalogQuery): boolean {
  return !filters.active || (requiresBrowsePhoto && filters.features.size === 1 && !filters.hasPriceRange);
}

function parsePage(text: string | undefined, query: CatalogQuery): CatalogPage | undefined {
  const body = text === undefined ? undefined : parseJson(text);
  return body === undefined ? undefined : readCatalogPage(body, query, { cached: true });
}

async function orNothing<T>(read: () => Promise<T | undefined>): Promise<T | undefined> {
  try {
    return await read();
  } catch {
    return undefined; // a copy that can't be used is no copy
  }
}

function pageKey(query: CatalogQuery, page: number): string {
  return `products:${query.key}:${page}`;
}
