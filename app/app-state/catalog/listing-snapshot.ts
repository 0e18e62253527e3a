import { CatalogFilterUnavailable, CatalogQueryCancelled } from '../../data/catalog-read-errors.ts';
import type { CatalogReadRetry } from '../../data/catalog-read-retry.ts';
import { isTransientCatalogFailure } from '../../data/shop-failures.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import type { CatalogPage } from '../../domain/catalog-page.ts';
import type { CatalogQuery } from '../../domain/catalog-query.ts';
import type { CatalogListing } from './catalog-listing.ts';
import type { CatalogMarks, CatalogMoment } from './catalog-marks.ts';
import type { CatalogRevalidation } from './catalog-revalidation.ts';
import { isBlindToPhotos } from './first-page.ts';
import { withoutPhotoFilter } from './listing-rows.ts';
import type { ReplicaSchedule } from './replica-schedule.ts';
import type { StaleCatalog } from './stale-catalog.ts';

interface Surroundings {
  readonly repository: Pick<StoreRepository, 'products'>;
  readonly marks: CatalogMarks;
  readonly listing: CatalogListing;
  readonly stale: StaleCatalog;
  readonly shownIds: ReadonlySet<number>;
  readonly revalidation: Pick<CatalogRevalidation, 'retryListing'>;
  readonly readRetry: Pick<CatalogReadRetry, 'request'>;
  readonly replica: Pick<ReplicaSchedule, 'observe'>;
  readonly notify: () => void;
}

/** All loaded pages as they are now. */
interface Reading {
  readonly pages: readonly CatalogPage[];
  /** They are of all products, because the shop can't find those with photos. */
  readonly photoFallback: boolean;
}

const pagesAtOnce = 2;

/** What has arrived of the pages that are wanted at a moment. */
interface Part {
  readonly source: CatalogQuery;
  readonly moment: CatalogMoment;
  readonly pages: Map<number, CatalogPage>;
}

/** Reads every loaded page of the listing again, and shows them together or not at all. */
export class ListingSnapshot {
  private readonly _hub: Surroundings;
  /** Of a reading that broke off: the next one asks only for the pages that are missing here. */
  private _part: Part | undefined;
  /** The shop has given a page of the present reading. */
  private _isReached = false;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** Takes the first page as it is now, so that the next reading asks only for the others. */
  give(page: CatalogPage, source: CatalogQuery): void {
    this._part = { source, moment: this._hub.marks.now(), pages: new Map([[1, page]]) };
  }

  /** Whether all pages have arrived. Never fails: what could not be read now is tried again soon, or at the next change. */
  async fetch(): Promise<boolean> {
    const { marks, listing, replica, readRetry, stale } = this._hub;
    const moment = marks.now();
    this._isReached = false;
    let reading: Reading | undefined;
    try {
      reading = await this._read(moment);
    } catch (error) {
      if (error instanceof CatalogQueryCancelled) return false;
      const isOutOfReach = !(error instanceof CatalogFilterUnavailable) && !this._isReached;
      if (isOutOfReach && moment.isRequestCurrent && moment.isAccountCurrent) listing.stayOffline();
      return this._giveUp(moment, isTransientCatalogFailure(error));
    }
    if (!reading) return true;
    const { pages, photoFallback } = reading;
    if (pages.some((page) => page.cached)) {
      if (!this._isReached) listing.stayOffline(pages[0] && { page: pages[0], photoFallback });
      return this._giveUp(moment, true);
    }
    this._part = undefined;
    if (new Set(pages.map((page) => page.revision)).size > 1) {
      replica.observe(undefined, moment);
      readRetry.request(moment.context, { listing: true });
      stale.listingTold = true;
      return true;
    }
    replica.observe(pages[0]?.revision, moment);
    this._show(reading, moment);
    return true;
  }

  private _giveUp(moment: CatalogMoment, mayPass: boolean): false {
    this._hub.replica.observe(undefined, moment);
    if (mayPass) this._hub.revalidation.retryListing(moment);
    return false;
  }

  /** Nothing when the shopper, the catalog or the account has moved on meanwhile. */
  private async _read(moment: CatalogMoment): Promise<Reading | undefined> {
    const { pageSource, state } = this._hub.listing;
    const pages = await this._readPages(pageSource, moment);
    if (!pages?.[0] || !isBlindToPhotos(pageSource, pages[0])) {
      return pages && { pages, photoFallback: state.photoFallback };
    }
    const all = await this._readPages(withoutPhotoFilter(pageSource), moment);
    return all && { pages: all, photoFallback: true };
  }

  private async _readPages(source: CatalogQuery, moment: CatalogMoment): Promise<CatalogPage[] | undefined> {
    const { repository, listing, stale } = this._hub;
    if (this._part?.source.key !== source.key || !this._part.moment.isCurrent)
      this._part = { source, moment, pages: new Map() };
    const arrived = this._part.pages;
    const read = async (number: number) => {
      const page = arrived.get(number) ?? (await repository.products(source, number, { background: true }));
      if (!page.cached) {
        this._isReached = true;
        arrived.set(number, page);
      }
      return page;
    };
    const pages: CatalogPage[] = [];
    // The shopper may load more meanwhile.
    while (pages.length < Math.max(listing.state.loadedPages, 1)) {
      const rest = Math.max(listing.state.loadedPages, 1) - pages.length;
      const numbers = Array.from({ length: Math.min(rest, pagesAtOnce) }, (_, at) => pages.length + at + 1);
      pages.push(...(await Promise.all(numbers.map(read))));
      if (!moment.isRequestCurrent) return undefined;
      if (!moment.isAccountCurrent || !listing.admit(moment)) {
        stale.listing = true;
        return undefined;
      }
    }
    return pages;
  }

  private _show({ pages, photoFallback }: Reading, moment: CatalogMoment): void {
    const { listing, stale, shownIds, notify } = this._hub;
    const before = listing.state.products;
    const shown = new Set(pages.flatMap((page) => page.products.map(({ id }) => id)));
    // These are read, before the listing asks once more for those of them that were gone.
    if (moment.isCatalogCurrent) for (const id of shown) stale.products.delete(id);
    listing.replace(pages, moment, photoFallback);
    // Products that have left the listing may have left the shop: each is asked for by itself when it is seen.
    const left = before.filter(({ id }) => !shown.has(id));
    for (const { id } of left) (shownIds.has(id) ? stale.products : stale.doubted).add(id);
    if (!moment.isCatalogCurrent) stale.listingTold = true;
    notify();
  }
}
