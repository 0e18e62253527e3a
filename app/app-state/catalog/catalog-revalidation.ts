import type { Clock, Timer } from '../../base/clock.ts';
import type { CatalogReadRetry, CatalogRetryWork } from '../../data/catalog-read-retry.ts';
import type { CloudCart } from '../../data/cloud-cart.ts';
import { ProductDetails } from '../../data/product-details.ts';
import { isTransientCatalogFailure } from '../../data/shop-failures.ts';
import type { Product } from '../../domain/product.ts';
import type { SavedProducts } from '../collections/saved-products.ts';
import type { Recovery } from '../events/recovery.ts';
import type { ProductLoader } from '../product-pages/product-loader.ts';
import type { WatchedPage } from '../product-pages/watched-page.ts';
import type { CatalogListing } from './catalog-listing.ts';
import type { CatalogMarks, CatalogMoment } from './catalog-marks.ts';
import type { ListingSnapshot } from './listing-snapshot.ts';
import type { ProductMemory } from './product-memory.ts';
import type { StaleCatalog } from './stale-catalog.ts';

interface Surroundings {
  readonly clock: Clock;
  readonly marks: CatalogMarks;
  readonly stale: StaleCatalog;
  readonly memory: ProductMemory;
  readonly details: Pick<ProductDetails, 'readError'>;
  readonly listing: Pick<CatalogListing, 'state' | 'isFresh'>;
  readonly snapshot: Pick<ListingSnapshot, 'fetch'>;
  readonly loader: Pick<ProductLoader, 'load'>;
  readonly watchedPage: Pick<WatchedPage, 'refreshWithRetry' | 'relatedIds' | 'isShowing'>;
  readonly saved: Pick<SavedProducts, 'persist'>;
  readonly readRetry: Pick<CatalogReadRetry, 'request'>;
  readonly recovery: Pick<Recovery, 'whenBack'>;
  readonly cart: Pick<CloudCart, 'lines' | 'invalidate'>;
  readonly isCartKeptByShop: boolean;
  readonly foreground: boolean;
  /** The products that are read again one by one when the shopper comes to see them. */
  readonly idsInSight: ReadonlySet<number>;
  readonly idsBesideSight: ReadonlySet<number>;
  readonly shownIds: ReadonlySet<number>;
  readonly notify: () => void;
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
 * Reads again what is in sight and out of date, until nothing is. Changes that come meanwhile have their turn next;
 * what nobody sees stays doubted until somebody does.
 */
export class CatalogRevalidation {
  private readonly _hub: Surroundings;
  private _gathering: Timer | undefined;
  private _looking: Timer | undefined;
  private _run: Promise<void> | undefined;
  private _listingRun: Promise<void> | undefined;
  /** Runs while news of the list wait for one reading that answers all of them. */
  private _listingRest: Timer | undefined;
  /** Products in the order in which they were last read. */
  private readonly _read = new Set<number>();
  /** Products that gave way to news. */
  private _waiting: readonly number[] = [];
  private _stopWaiting: (() => void) | undefined;
  private _hasNews = false;
  private _hasBegun = false;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** The start has read what it reads: what this phone knows from an earlier run is old from now on. */
  begin(): void {
    const { stale, marks, listing } = this._hub;
    this._hasBegun = true;
    stale.since ??= { revision: listing.state.revision, account: marks.account };
    this.look();
  }

  /** These may be old: each is read when it is seen. */
  doubt(products: readonly Product[]): void {
    for (const { id } of products) this._hub.stale.doubted.add(id);
    this.look();
  }

  /** Something may have come into sight: what is doubted of it is read as soon as the shopper rests on it. */
  look(): void {
    this._looking?.cancel();
    this._looking = this._hub.clock.after(restingMs, () => {
      if (!this._hasBegun || this._hub.listing.state.offline) return;
      const { listingTold } = this._hub.stale;
      if (listingTold || this._doubted(this._hub.idsInSight).length > 0) this.queue({ listing: false });
    });
  }

  /**
   * Begins in a moment, so that changes that come together are read together. With `listing` the list is read as a
   * whole, with `products` each of these by itself. In the background everything waits for the shopper to come back.
   */
  queue({ listing, products = [] }: { listing: boolean; products?: readonly number[] }): void {
    const { stale, clock } = this._hub;
    stale.listing ||= listing;
    for (const id of products) stale.products.add(id);
    if (!this._gathering) this._gather(clock.monotonic());
  }

  private _gather(since: number): void {
    const { stale, clock } = this._hub;
    const { size } = stale.told;
    this._gathering = clock.after(gatheringMs, () => {
      this._gathering = undefined;
      const isListUnderWay = stale.told.size - size > mostNamedAtOnce;
      if (isListUnderWay && clock.monotonic() - since < longestGatheringMs) {
        this._gather(since);
        return;
      }
      if (!this._hub.foreground) return;
      this._takeShown();
      this._hasNews = true;
      if (this._run && stale.listing) void this.readListing();
      void this.readAll();
    });
  }

  /** Takes up reads that failed in passing. */
  resume({ ids, listing: wantsListing, pdp }: CatalogRetryWork): void {
    const { stale, memory, watchedPage, listing } = this._hub;
    for (const id of ids) if (!memory.removed.has(id)) stale.products.add(id);
    stale.listing ||= wantsListing && !listing.isFresh;
    stale.page ||= pdp !== undefined && watchedPage.isShowing(pdp);
    if (stale.listing) void this.readListing();
    void this.readAll();
  }

  /** The list could not be read in passing: it is tried again soon, and then now and then until the shop answers. */
  retryListing(moment: CatalogMoment): void {
    const { readRetry, recovery } = this._hub;
    readRetry.request(moment.context, { listing: true });
    this._stopWaiting?.();
    this._stopWaiting = recovery.whenBack(() => this.queue({ listing: true }));
  }

  /** Ends when nothing is stale any more; whoever asks meanwhile shares the run. */
  readAll(): Promise<void> {
    this._run ??= this._readAll();
    return this._run;
  }

  /** Reads the listing as a whole at least once; whoever asks meanwhile shares the run. */
  readListing(): Promise<void> {
    this._listingRun ??= this._readListing();
    return this._listingRun;
  }

  private _doubted(idsInSight: ReadonlySet<number>): readonly number[] {
    const { stale, memory } = this._hub;
    const isDoubted = (id: number) => stale.doubted.has(id) || stale.told.has(id);
    return [...idsInSight].filter((id) => isDoubted(id) || (this._hasBegun && memory.isRecalled(id)));
  }

  /** Has read what is doubted and shown. The screen is measured once, however much the shop has told. */
  private _takeShown(): void {
    const { stale, idsInSight, idsBesideSight, listing, cart, isCartKeptByShop } = this._hub;
    const { products } = listing.state;
    const isListSeen = products.length === 0 || products.some(({ id }) => idsInSight.has(id));
    if (stale.listingTold && isListSeen && !this._listingRun && !this._listingRest?.active) {
      stale.listingTold = false;
      stale.listing = true;
    }
    const inSight = this._doubted(idsInSight);
    const beside = [...stale.told].filter((id) => idsBesideSight.has(id) && !inSight.includes(id));
    stale.told.clear();
    const lines = beside.filter((id) => cart.lines.has(id));
    const readsCart = isCartKeptByShop && lines.length > mostSingleLines;
    if (readsCart) cart.invalidate();
    const alone = readsCart ? beside.filter((id) => !cart.lines.has(id)) : beside;
    for (const id of [...inSight, ...alone]) {
      stale.doubted.delete(id);
      stale.products.add(id);
    }
  }

  // Both loops look at the marks a last time and end in one step, so that no change falls between two runs.

  private async _readAll(): Promise<void> {
    try {
      await Promise.resolve();
      while (this._hub.stale.any || this._waiting.length > 0) await this._pass();
    } finally {
      this._run = undefined;
    }
  }

  private async _readListing(): Promise<void> {
    const { stale, snapshot, clock } = this._hub;
    try {
      await Promise.resolve();
      const began = clock.monotonic();
      let isWhole: boolean;
      do {
        this._stopWaiting?.();
        stale.listing = stale.listingTold = false;
        isWhole = await snapshot.fetch();
      } while (stale.listing);
      if (!isWhole) return;
      const rest = Math.max(shortestListingRestMs, listingRest * (clock.monotonic() - began));
      this._listingRest?.cancel();
      this._listingRest = clock.after(rest, () => this.look());
    } finally {
      this._listingRun = undefined;
    }
  }

  private async _pass(): Promise<void> {
    const { stale, marks, listing, watchedPage, saved, notify } = this._hub;
    const moment = marks.now();
    this._hasNews = false;
    const [first, ...others] = this._cheapestFirst(stale.products);
    // One of those that wait goes along with the first, so that each has its turn however often there is news.
    const next = [first, this._waiting.at(-1), ...others, ...this._waiting];
    const ids = new Set(next.filter((id) => id !== undefined));
    stale.products.clear();
    const readsListing = stale.listing || this._listingRun !== undefined;
    const readsPage = stale.page;
    stale.page = false;

    // What comes with something else stays doubted until it has come: the shopper may turn away from that before.
    const comesAnyway = (id: number) => ids.delete(id) && stale.doubted.add(id);
    if (readsPage) {
      for (const id of watchedPage.relatedIds) comesAnyway(id);
      void watchedPage.refreshWithRetry().then(() => this.look());
    }
    if (readsListing) {
      for (const { id } of listing.state.products) comesAnyway(id);
      await this.readListing();
      this.look();
    }
    this._waiting = this._stillWanted(await this._readProducts([...ids], moment));
    if (this._waiting.length === 0) void saved.persist();
    notify();
  }

  /** What has left the sight meanwhile can wait. What was gone can't come into sight before it is read. */
  private _stillWanted(ids: readonly number[]): readonly number[] {
    const { shownIds, memory, stale } = this._hub;
    const isWanted = (id: number) => shownIds.has(id) || memory.removed.has(id);
    for (const id of ids) if (!isWanted(id)) stale.doubted.add(id);
    return ids.filter(isWanted);
  }

  /** The newest answers are still at hand: asked for before others push them out, the shop only says "unchanged". */
  private _cheapestFirst(ids: ReadonlySet<number>): readonly number[] {
    const newestFirst = [...this._read].reverse().filter((id) => ids.has(id));
    return [...new Set([...newestFirst, ...ids])];
  }

  /** Ends early when there is news, which may be of what the shopper looks at just now; gives what is left to read. */
  private async _readProducts(ids: readonly number[], moment: CatalogMoment): Promise<readonly number[]> {
    let rest = ids;
    do {
      await Promise.all(rest.slice(0, productsAtOnce).map((id) => this._readProduct(id, moment)));
      rest = rest.slice(productsAtOnce);
    } while (rest.length > 0 && !this._hasNews);
    return rest;
  }

  /** Never fails: what could not be read now keeps its old data, stays doubted and is tried again a little later. */
  private async _readProduct(id: number, moment: CatalogMoment): Promise<void> {
    const { loader, details, memory, stale, readRetry } = this._hub;
    this._read.delete(id);
    this._read.add(id);
    const wasRemoved = memory.removed.has(id);
    let failure: unknown;
    try {
      await loader.load(id, { allowSummary: false });
      // The shop has it again: it gets its place in the list back.
      if (wasRemoved) stale.listing = true;
      failure = details.readError(ProductDetails.productKey(id));
    } catch (error) {
      failure = error;
    }
    if (failure !== undefined && !memory.removed.has(id)) stale.doubted.add(id);
    if (isTransientCatalogFailure(failure)) readRetry.request(moment.context, { ids: [id] });
  }
}
