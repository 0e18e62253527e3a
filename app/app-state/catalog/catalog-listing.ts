import { CatalogFilterUnavailable, CatalogQueryCancelled } from '../../data/catalog-read-errors.ts';
import { isTransientCatalogFailure } from '../../data/shop-failures.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import type { CatalogPage } from '../../domain/catalog-page.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import type { Product } from '../../domain/product.ts';
import type { Collections } from '../collections/collections.ts';
import type { BrowseChoices } from './browse-choices.ts';
import type { CatalogMarks, CatalogMoment } from './catalog-marks.ts';
import type { CatalogRevalidation } from './catalog-revalidation.ts';
import { type FirstPage, readFirstPage } from './first-page.ts';
import { appendRows, keepRows, listingOrder, updatedRows, withoutPhotoFilter } from './listing-rows.ts';
import { type ListingState, openedListing } from './listing-state.ts';
import type { ProductMemory } from './product-memory.ts';
import type { ReplicaSchedule } from './replica-schedule.ts';

type Shop = Pick<StoreRepository, 'products' | 'cachedProducts' | 'cachedBrowserPage'>;

interface Surroundings {
  readonly marks: CatalogMarks;
  readonly revalidation: Pick<CatalogRevalidation, 'queue' | 'retryListing'>;
  /** Hears the revision of every answer, or that there was none. */
  readonly replica: Pick<ReplicaSchedule, 'observe'>;
  readonly collections: Pick<Collections, 'invalidate'>;
  readonly notify: () => void;
}

const unreachable = 'دریافت محصولات انجام نشد. اتصال را بررسی کنید.';
const unknownFilters = 'امکان بررسی دقیق این فیلترها وجود ندارد. فیلترها را تغییر دهید.';

/**
 * The product list, read page by page. Stale while revalidate: what is known shows at once. An answer counts only while
 * account, catalog and query are those for which it was asked.
 */
export class CatalogListing {
  private readonly _hub: Surroundings;
  private readonly _repository: Shop;
  private readonly _memory: ProductMemory;
  private readonly _choices: BrowseChoices;
  private _state: ListingState;
  /** When the shop last told the listing as a whole. */
  private _readAt: CatalogMoment | undefined;
  /** The shop changes faster than it answers: a change has overtaken an answer, and none has come in time since. */
  private _isOvertaken = false;

  constructor(hub: Surroundings, repository: Shop, memory: ProductMemory, choices: BrowseChoices) {
    this._hub = hub;
    this._repository = repository;
    this._memory = memory;
    this._choices = choices;
    const query = choices.applyTo(CatalogQuery.all);
    const products = listingOrder(query, repository.cachedProducts(query));
    memory.recall(products);
    this._state = openedListing(query, products);
    memory.onUpdate((updated) => this._takeUpdates(updated));
  }

  get state(): ListingState {
    return this._state;
  }

  /** The rows belong to the present query, and there are some. */
  get isCurrent(): boolean {
    return this._state.key === this._state.query.key && this._state.products.length > 0;
  }

  /** All of it was read since the catalog last changed and the shopper last asked. */
  get isFresh(): boolean {
    return this._readAt?.isCatalogCurrent === true && this._readAt.isRequestCurrent;
  }

  /** All of it was read at that moment or later, and the shop has not been missed since. */
  isReadSince({ generation }: CatalogMoment): boolean {
    const at = this._readAt;
    return at?.isRequestCurrent === true && at.generation >= generation && !this._state.offline;
  }

  /** The rows, and while the next page is on its way those that are known of it. */
  get visibleProducts(): readonly Product[] {
    const { products, previewProducts, loadingMore } = this._state;
    return loadingMore && previewProducts ? [...products, ...previewProducts] : products;
  }

  /** The query whose pages follow the first one. */
  get pageSource(): CatalogQuery {
    const { query, photoFallback } = this._state;
    return photoFallback && query.requiresBrowsePhoto ? withoutPhotoFilter(query) : query;
  }

  /** Reads the first page of a query, or of the present one. Never fails: the state tells. */
  async refresh(next: CatalogQuery = this._state.query): Promise<void> {
    const moment = this._hub.marks.beginRequest();
    this._open(this._choices.applyTo(next));
    this._hub.notify();
    if (this._state.products.length === 0) void this._preview(1, moment);

    let answer: FirstPage | undefined;
    let failure: unknown;
    try {
      answer = await readFirstPage(this._repository, this._state.query, moment);
    } catch (error) {
      failure = error;
    }
    if (!moment.isRequestCurrent) return;
    const isEmpty = this._state.products.length === 0;
    // An empty list must not pass for the truth until the next reading.
    if (!moment.isAccountCurrent && isEmpty) return this.refresh();
    if (moment.isAccountCurrent) {
      if (!answer) this._firstPageFailed(failure, moment);
      else {
        if (this.admit(moment) || isEmpty) {
          this._takeFirstPage(answer, moment);
          this._observe(answer.page, moment);
        }
        this._noteConnection(answer.page, moment);
      }
      if (answer && !moment.isCatalogCurrent) this._readAgain();
    }
    this._set({ loading: false });
    this._hub.notify();
  }

  /** Appends the next page, if there is one and nothing is being read. */
  async loadMore(): Promise<void> {
    const { loading, loadingMore, hasMore, loadedPages } = this._state;
    if (loading || loadingMore || !hasMore || loadedPages === 0) return;
    const moment = this._hub.marks.now();
    const number = loadedPages + 1;
    this._set({ loadingMore: true });
    this._hub.notify();
    void this._preview(number, moment);

    let page: CatalogPage | undefined;
    let failure: unknown;
    try {
      page = await this._repository.products(this.pageSource, number);
    } catch (error) {
      failure = error;
    }
    if (!moment.isRequestCurrent) return;
    if (moment.isAccountCurrent) {
      if (!page) this._nextPageFailed(failure, moment);
      else if (this.admit(moment)) this._append(page, number, moment);
      if (page && !moment.isCatalogCurrent) this._readAgain();
      const mayPass = page ? page.cached : isTransientCatalogFailure(failure);
      if (mayPass) this._hub.revalidation.retryListing(moment);
    }
    this._set({ loadingMore: false, previewProducts: undefined });
    this._hub.notify();
  }

  /**
   * Whether an answer counts. One that a change of the catalog has overtaken is dropped, but not twice in a row: else
   * nobody could turn a page in a busy shop.
   */
  admit(moment: CatalogMoment): boolean {
    if (moment.isCatalogCurrent || this._isOvertaken) return true;
    this._isOvertaken = true;
    return false;
  }

  /** Puts pages that were all read anew in the place of the listing. */
  replace(pages: readonly CatalogPage[], moment: CatalogMoment, photoFallback = false): void {
    const { query, products } = this._state;
    const rows = new Map(pages.flatMap((page) => page.products.map((row) => [row.id, row] as const)));
    // Nobody says why they have left: another price or stock, which is old now wherever else they are shown.
    this._memory.doubt(products.filter(({ id }) => !rows.has(id)).map(({ id }) => id));
    const partialPhotoCoverage = photoFallback || pages.some((page) => page.partialCoverage);
    const isUncertain = photoFallback || (query.requiresBrowsePhoto && partialPhotoCoverage);
    this._set({
      products: this._withoutRemoved(this._rows([...rows.values()], moment)),
      key: query.key,
      previewProducts: undefined,
      photoFallback,
      localResults: false,
      partialPhotoCoverage,
      filterUnavailable: false,
      hasMore: pages.at(-1)?.hasMore ?? false,
      total: isUncertain ? undefined : pages[0]?.total,
      loadedPages: pages.length,
      revision: pages[0]?.revision,
      loading: false,
      loadingMore: false,
      offline: false,
      message: undefined,
    });
    this._readAt = moment;
  }

  /** The shop has told all pages, but from before and after a change: what is shown stays until they fit together. */
  reached(moment: CatalogMoment): void {
    this._set({ offline: false, message: undefined });
    this._readAt = moment;
  }

  /**
   * The listing could not be read anew, so the shopper must know that it may be old. Where nothing was read
   * before, the page that this phone has kept takes its place.
   */
  stayOffline(moment: CatalogMoment, kept?: FirstPage): void {
    const { products, loadedPages } = this._state;
    if (loadedPages === 0) {
      if (kept) this._takeFirstPage(kept, moment);
      else this._set({ message: products.length === 0 ? unreachable : undefined });
    }
    this._set({ offline: true });
    this._hub.notify();
  }

  removeProduct(id: number): void {
    const { products } = this._state;
    if (products.some((row) => row.id === id)) {
      this._set({ products: products.filter((row) => row.id !== id) });
    }
  }

  /** The shopper has looked for the shop, and not all of it could be read. */
  missed(): void {
    this._set({ offline: true });
  }

  private _set(change: Partial<ListingState>): void {
    this._state = { ...this._state, ...change };
  }

  /** Turns to a query: another listing begins with what is known of it, the same one keeps its rows. */
  private _open(query: CatalogQuery): void {
    const { key } = query;
    if (key !== this._state.key) {
      const kept = this._withoutRemoved(this._repository.cachedProducts(query));
      this._set({
        key,
        products: updatedRows(query, listingOrder(query, kept), this._memory),
        photoFallback: false,
        total: undefined,
        loadedPages: 0,
        hasMore: false,
        localResults: false,
        partialPhotoCoverage: false,
      });
    }
    this._set({
      query,
      previewProducts: undefined,
      filterUnavailable: false,
      loading: true,
      loadingMore: false,
      message: undefined,
    });
  }

  /** Also an overtaken answer tells whether the shop can be reached. */
  private _noteConnection({ cached }: CatalogPage, moment: CatalogMoment): void {
    if (this._state.offline && !cached) this._hub.collections.invalidate();
    this._set({ offline: cached });
    if (cached) this._hub.revalidation.retryListing(moment);
  }

  private _takeFirstPage({ page, photoFallback }: FirstPage, moment: CatalogMoment): void {
    this._set({
      photoFallback,
      products: this._rows(this._offered(page), moment, page),
      hasMore: page.hasMore,
      total: photoFallback ? undefined : page.total,
      loadedPages: 1,
      revision: freshRevision(page),
      message: undefined,
      localResults: page.local,
      partialPhotoCoverage: photoFallback || page.partialCoverage,
    });
  }

  private _append(page: CatalogPage, number: number, moment: CatalogMoment): void {
    const memory = this._memory;
    const { query, total, loadedPages, partialPhotoCoverage } = this._state;
    const rows = this._offered(page).filter((row) => query.acceptsBrowseRow(row));
    this._learn(rows, moment, page);
    const { products } = this._state;
    const shown = new Set(products.map(({ id }) => id));
    const news = rows.filter(({ id }) => !shown.has(id) && shown.add(id));
    this._set({
      products: appendRows(query, products, updatedRows(query, news, memory)),
      hasMore: page.hasMore,
      total: query.requiresBrowsePhoto && page.partialCoverage ? undefined : total,
      // The listing may have been read anew meanwhile, with this page in it.
      loadedPages: Math.max(loadedPages, number),
      revision: freshRevision(page),
      offline: page.cached,
      localResults: page.local,
      partialPhotoCoverage: partialPhotoCoverage || page.partialCoverage,
    });
    this._observe(page, moment);
  }

  private _firstPageFailed(error: unknown, moment: CatalogMoment): void {
    if (error instanceof CatalogQueryCancelled) return;
    if (error instanceof CatalogFilterUnavailable) {
      // An empty list must say why, also while the catalog changes.
      if (moment.isCatalogCurrent || this._state.products.length === 0) {
        this._set({ filterUnavailable: true, hasMore: false, message: unknownFilters });
      }
      return;
    }
    this._hub.replica.observe(undefined, moment);
    this._set({ offline: true, message: this._state.products.length === 0 ? unreachable : undefined });
    if (isTransientCatalogFailure(error)) this._hub.revalidation.retryListing(moment);
  }

  private _nextPageFailed(error: unknown, moment: CatalogMoment): void {
    if (error instanceof CatalogQueryCancelled) return;
    if (!(error instanceof CatalogFilterUnavailable)) this._set({ offline: true });
    else if (moment.isCatalogCurrent) this._set({ filterUnavailable: true, hasMore: false });
  }

  /** The catalog has changed since the question: the answer is worth nothing, unless everything is fresh already. */
  private _readAgain(): void {
    if (!this.isFresh) this._hub.revalidation.queue({ listing: true });
  }

  private _observe(page: CatalogPage, moment: CatalogMoment): void {
    this._hub.replica.observe(freshRevision(page), moment);
  }

  /** Shows what is known of a page until the shop has answered. Never fails. */
  private async _preview(number: number, moment: CatalogMoment): Promise<void> {
    const { query } = this._state;
    const source = number === 1 ? query : this.pageSource;
    const page = await this._repository.cachedBrowserPage(source, number);
    const state = this._state;
    const isWanted = number === 1 ? state.loading : state.loadingMore && number === state.loadedPages + 1;
    if (!page || !moment.isCurrent || !isWanted || (number === 1 && state.products.length > 0)) return;
    const memory = this._memory;
    const shown = new Set(state.products.map(({ id }) => id));
    const rows = page.products
      .filter(({ id }) => !memory.removed.has(id) && !shown.has(id) && shown.add(id))
      .map((row) => row.withCatalogUpdate(memory.project(row)));
    if (rows.length === 0) return;
    const products = listingOrder(query, rows);
    if (number > 1) this._set({ previewProducts: products });
    else this._set({ products, localResults: page.local, partialPhotoCoverage: page.partialCoverage });
    this._hub.notify();
  }

  /** What a page lists. The shop has the last word, but one that was kept may still hold what is gone. */
  private _offered({ products, cached }: CatalogPage): readonly Product[] {
    return cached ? this._withoutRemoved(products) : products;
  }

  private _withoutRemoved(rows: readonly Product[]): readonly Product[] {
    const { removed } = this._memory;
    return rows.some(({ id }) => removed.has(id)) ? rows.filter(({ id }) => !removed.has(id)) : rows;
  }

  /** The offline catalog, which is renewed by itself, may know better than a shop that was asked long ago. */
  private _learn(
    rows: readonly Product[],
    { generation, isCatalogCurrent }: CatalogMoment,
    { cached, local }: Partial<CatalogPage> = {},
  ): void {
    this._isOvertaken &&= !isCatalogCurrent;
    if (cached) this._memory.recall(rows, { renewed: local });
    else this._memory.remember(rows, { asked: generation });
  }

  /** Rows of the shop as they are shown: in order, each with everything that is known of its product. */
  private _rows(rows: readonly Product[], moment: CatalogMoment, page?: CatalogPage): readonly Product[] {
    const { query } = this._state;
    const ordered = listingOrder(query, rows);
    this._learn(ordered, moment, page);
    return keepRows(this._state.products, updatedRows(query, ordered, this._memory));
  }

  private _takeUpdates(updated: ReadonlyMap<number, Product>): void {
    const { query, products, previewProducts } = this._state;
    this._set({
      products: updatedRows(query, products, updated),
      previewProducts: previewProducts && updatedRows(query, previewProducts, updated),
    });
  }
}

function freshRevision({ cached, revision }: CatalogPage): string | undefined {
  return cached ? undefined : revision;
}
