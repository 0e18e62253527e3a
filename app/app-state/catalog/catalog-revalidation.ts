import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { Clock, Timer } from '../../base/clock.ts';
import type { CatalogReadRetry, CatalogRetryWork } from '../../data/catalog-read-retry.ts';
import type { CloudCart } from '../../data/cloud-cart.ts';
import { ProductDetails } from '../../data/product-details.ts';
import { isTransientCatalogFailure } from '../../data/shop-failures.ts';
import type { FavoriteProducts } from '../collections/favorite-products.ts';
import type { Healing } from '../events/recovery.ts';
import type { ProductLoader } from '../product-pages/product-loader.ts';
import type { WatchedPage } from '../product-pages/watched-page.ts';
import type { CatalogListing } from './catalog-listing.ts';
import type { CatalogMarks, CatalogMoment } from './catalog-marks.ts';
import type { ListingSnapshot } from './listing-snapshot.ts';
import type { ProductMemory } from './product-memory.ts';

interface Surroundings {
  readonly clock: Clock;
  readonly marks: CatalogMarks;
  readonly memory: ProductMemory;
  readonly details: Pick<ProductDetails, 'readError'>;
  readonly listing: Pick<CatalogListing, 'state'>;
  readonly snapshot: Pick<ListingSnapshot, 'fetch'>;
  readonly loader: Pick<ProductLoader, 'load'>;
  readonly watchedPage: Pick<WatchedPage, 'refreshWithRetry' | 'isShowing'>;
  readonly favoriteProducts: Pick<FavoriteProducts, 'persist'>;
  readonly readRetry: Pick<CatalogReadRetry, 'request'>;
  readonly cart: Pick<CloudCart, 'lines' | 'invalidate'>;
  readonly isCartKeptByShop: boolean;
  readonly foreground: boolean;
  /** The products that are read again one by one when the shopper comes to see them. */
  readonly idsInSight: ReadonlySet<number>;
  /** Those that are read again only when the shop names them. */
  readonly idsBesideSight: ReadonlySet<number>;
  readonly notify: () => void;
}

interface News {
  /** The places in the list may have changed, not only its products. */
  readonly listing?: boolean;
  /** The open product page. */
  readonly page?: boolean;
  /** How many products the shop has named. */
  readonly named?: number;
}

const gatheringMs = 400;
/** A shop that names more products than these in that time is in the middle of a new price list. */
const mostNamedAtOnce = 100;
/** Longer than this the end of the list is not waited for. What is read before is soon old again, and read twice. */
const longestGatheringMs = 8000;
const restingMs = 200;
/** After it was read as a whole, the list takes no news for so many times as long as that took, and at least so long. */
const listingRest = 10;
const shortestListingRestMs = 8000;
const productsAtOnce = 2;
/** More lines than these come sooner, and for less, with the whole cart. */
const mostSingleLines = 5;

/**
 * Revalidates what is stale as soon as somebody sees it: products one by one, the list as a whole. It counts as fresh
 * from the moment it is asked for, so that a change that comes meanwhile is read next. What has failed is retried.
 */
export class CatalogRevalidation extends ChangeNotifier implements Healing {
  isCutOff = false;
  private readonly _hub: Surroundings;
  private _isListingStale = false;
  private _isPageStale = false;
  /** In which generation of the catalog each product was last asked for. */
  private readonly _asked = new Map<number, number>();
  /** The shop lists them although it no longer had them. */
  private readonly _doubtful = new Set<number>();
  private _named = 0;
  private _gathering: Timer | undefined;
  private _looking: Timer | undefined;
  private _run: Promise<void> | undefined;
  private _listingRun: Promise<void> | undefined;
  /** Throttles the list: until this is gone it takes no news, unless shopper or query are others by then. */
  private _listingRest: CatalogMoment | undefined;

  constructor(hub: Surroundings) {
    super();
    this._hub = hub;
  }

  /** Something may have come into sight: it is read as soon as the shopper rests on it. */
  look(): void {
    this._looking?.cancel();
    this._looking = this._hub.clock.after(restingMs, () => {
      if (!this._gathering && !this._hub.listing.state.offline) void this.readAll();
    });
  }

  /** Begins in a moment, so that changes that come together are read together. */
  queue({ listing = false, page = false, named = 0 }: News = {}): void {
    this._isListingStale ||= listing;
    this._isPageStale ||= page;
    this._named += named;
    if (!this._gathering) this._gather(this._hub.clock.monotonic());
  }

  /** Reads products that the shop no longer had, but lists again: their own pages tell which is true. */
  confirm(productIds: readonly number[]): void {
    for (const id of productIds) this._doubtful.add(id);
    this.queue();
  }

  /** Takes up reads that failed in passing. */
  resume({ ids, listing, pdp }: CatalogRetryWork): void {
    for (const id of ids) this._asked.delete(id);
    if (listing) this._listingRest = undefined;
    this._isPageStale ||= pdp !== undefined && this._hub.watchedPage.isShowing(pdp);
    void this.readAll();
  }

  /** Takes up all that an outage may have cost. */
  heal(): Promise<void> {
    this.isCutOff = false;
    this.resume({ ids: new Set(this._asked.keys()), listing: true, pdp: undefined });
    return this.readAll();
  }

  /** The list could not be read in passing. */
  retryListing(moment: CatalogMoment): void {
    this._isListingStale = true;
    this._listingRest = moment;
    this._retry(moment, { listing: true });
  }

  /** Ends when nothing is out of date any more that can be seen. Single flight. */
  readAll(): Promise<void> {
    this._run ??= this._readAll();
    return this._run;
  }

  /** Reads the listing as a whole. Single flight. */
  readListing(): Promise<void> {
    this._listingRun ??= this._readListing();
    return this._listingRun;
  }

  private _gather(since: number): void {
    const { clock } = this._hub;
    this._named = 0; // only what is named from now on shows that more is coming
    this._gathering = clock.after(gatheringMs, () => {
      this._gathering = undefined;
      const isListUnderWay = this._named > mostNamedAtOnce;
      if (isListUnderWay && clock.monotonic() - since < longestGatheringMs) this._gather(since);
      else void this.readAll();
    });
  }

  // The last look for stale things and the end of the run are one step, so that no change falls between two runs.
  private async _readAll(): Promise<void> {
    const { favoriteProducts, notify } = this._hub;
    try {
      await Promise.resolve();
      let reads = this._ask();
      if (reads.length === 0) return;
      for (; reads.length > 0; reads = this._ask()) await Promise.all(reads);
      void favoriteProducts.persist();
      notify();
    } finally {
      this._run = undefined;
    }
  }

  /** Asks for some of what is out of date and seen; for nothing when nothing is. */
  private _ask(): readonly Promise<void>[] {
    const { foreground, watchedPage } = this._hub;
    if (!foreground) return [];
    if (this._isPageStale) void watchedPage.refreshWithRetry();
    this._isPageStale = false;
    const { idsInSight } = this._hub;
    if (this._wantsListing(idsInSight)) return [this.readListing()];
    return this._next(idsInSight).map((id) => this._readProduct(id));
  }

  private _wantsListing(inSight: ReadonlySet<number>): boolean {
    const { products, offline, loadedPages } = this._hub.listing.state;
    const rest = this._listingRest;
    const isResting = rest?.isRequestCurrent && rest.isAccountCurrent;
    // One of which nothing is there yet has no products that could be seen.
    const isMissing = offline || loadedPages === 0 || products.length === 0;
    const isSeen = isMissing || products.some(({ id }) => inSight.has(id));
    return this._isListingStale && isSeen && !isResting;
  }

  private async _readListing(): Promise<void> {
    const { snapshot, clock, marks } = this._hub;
    try {
      await Promise.resolve();
      const began = clock.monotonic();
      const moment = marks.now();
      let end: Awaited<ReturnType<ListingSnapshot['fetch']>>;
      do {
        this._isListingStale = false;
        end = await snapshot.fetch();
      } while (end === 'dropped');
      if (end === 'lost') return;
      this._listingRest = moment;
      clock.after(Math.max(shortestListingRestMs, listingRest * (clock.monotonic() - began)), () => {
        if (this._listingRest !== moment) return;
        this._listingRest = undefined;
        this.look();
      });
    } finally {
      this._listingRun = undefined;
    }
  }

  /** What has changed last, and beside it what has waited longest: so each has its turn however much happens. */
  private _next(inSight: ReadonlySet<number>): readonly number[] {
    const { memory, idsBesideSight } = this._hub;
    const changed = (id: number) => memory.staleSince(id) ?? -1;
    const asked = (id: number) => this._asked.get(id) ?? -1;
    const isDue = (id: number) => asked(id) < changed(id);
    const named = [...idsBesideSight].filter((id) => memory.isNamed(id) && isDue(id));
    const due = [...new Set([...inSight, ...this._withoutCart(named)])].filter(isDue);
    due.sort((a, b) => asked(a) - asked(b));
    const newest = due.toSorted((a, b) => changed(b) - changed(a)).slice(0, 1);
    return [...new Set([...this._doubtful, ...newest, ...due])].slice(0, productsAtOnce);
  }

  /** Many changed lines of the cart are left to the cart, which asks for all of them at once. */
  private _withoutCart(ids: readonly number[]): readonly number[] {
    const { cart, isCartKeptByShop, memory } = this._hub;
    const lines = ids.filter((id) => cart.lines.has(id));
    if (!isCartKeptByShop || lines.length <= mostSingleLines) return ids;
    for (const id of lines) this._asked.set(id, memory.generation);
    cart.invalidate();
    return ids.filter((id) => !cart.lines.has(id));
  }

  /** Never fails: what could not be read now keeps its old data and is tried again a little later. */
  private async _readProduct(id: number): Promise<void> {
    const { loader, details, memory, marks } = this._hub;
    const moment = marks.now();
    const wasRemoved = memory.removed.has(id);
    this._asked.set(id, moment.generation);
    this._doubtful.delete(id);
    let failure: unknown;
    try {
      await loader.load(id, { allowSummary: false });
      // The shop has it again: it gets its place in the list back.
      this._isListingStale ||= wasRemoved;
      failure = details.readError(ProductDetails.productKey(id));
    } catch (error) {
      failure = error;
    }
    if (!isTransientCatalogFailure(failure)) return;
    this._retry(moment, { ids: [id] });
  }

  /** Tries again soon, and then now and then until the shop answers. */
  private _retry(moment: CatalogMoment, work: { ids?: readonly number[]; listing?: boolean }): void {
    this._hub.readRetry.request(moment.context, work);
    this.isCutOff = true;
    this.notifyListeners();
  }
}
