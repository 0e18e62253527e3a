import { CatalogFilterUnavailable, CatalogQueryCancelled } from '../../data/catalog-read-errors.ts';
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

interface Surroundings {
  readonly repository: Pick<StoreRepository, 'products'>;
  readonly marks: CatalogMarks;
  readonly listing: CatalogListing;
  readonly revalidation: Pick<CatalogRevalidation, 'queue' | 'retryListing'>;
  readonly replica: Pick<ReplicaSchedule, 'observe'>;
  readonly notify: () => void;
}

/** All loaded pages as they are now. */
interface Reading {
  readonly pages: readonly CatalogPage[];
  /** They are of all products, because the shop can't find those with photos. */
  readonly photoFallback: boolean;
}

/** What has arrived of the pages that are wanted at a moment. */
interface Part {
  readonly source: CatalogQuery;
  readonly moment: CatalogMoment;
  readonly pages: Map<number, CatalogPage>;
}

const pagesAtOnce = 2;

/** Refetches all loaded pages of the listing in the background, and swaps them in together or not at all. */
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

  /**
   * Never fails: pages that were lost are asked for again soon. An answer is dropped when a change has overtaken it, and
   * the listing must then be read once more.
   */
  async fetch(): Promise<'read' | 'dropped' | 'lost'> {
    const { marks, listing, replica, revalidation, notify } = this._hub;
    const moment = marks.now();
    this._isReached = false;
    let reading: Reading | undefined;
    try {
      reading = await this._read(moment);
    } catch (error) {
      if (error instanceof CatalogQueryCancelled) return 'lost';
      const isOutOfReach = !(error instanceof CatalogFilterUnavailable) && !this._isReached;
      if (isOutOfReach && moment.isRequestCurrent && moment.isAccountCurrent) listing.stayOffline(moment);
      return this._giveUp(moment, isTransientCatalogFailure(error));
    }
    if (!reading) return moment.isRequestCurrent ? 'dropped' : 'read';
    const { pages, photoFallback } = reading;
    if (pages.some((page) => page.cached)) {
      if (!this._isReached) listing.stayOffline(moment, pages[0] && { page: pages[0], photoFallback });
      return this._giveUp(moment, true);
    }
    this._part = undefined;
    const revisions = new Set(pages.map((page) => page.revision));
    replica.observe(revisions.size === 1 ? pages[0]?.revision : undefined, moment);
    if (revisions.size === 1) listing.replace(pages, moment, photoFallback);
    else {
      listing.reached(moment);
      revalidation.queue({ listing: true });
    }
    notify();
    return 'read';
  }

  private _giveUp(moment: CatalogMoment, mayPass: boolean): 'lost' {
    this._hub.replica.observe(undefined, moment);
    if (mayPass) this._hub.revalidation.retryListing(moment);
    return 'lost';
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
    const { repository, listing } = this._hub;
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
      const isWanted = moment.isRequestCurrent && moment.isAccountCurrent;
      if (!isWanted || !listing.admit(moment)) return undefined;
    }
    return pages;
  }
}
