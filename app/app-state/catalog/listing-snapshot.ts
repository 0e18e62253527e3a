import { CatalogFilterUnavailable, CatalogQueryCancelled } from '../../data/catalog-read-errors.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import { isTransientCatalogFailure } from '../../data/transient-catalog-failure.ts';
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

/** A first page that somebody else has read. */
interface GivenPage {
  readonly page: CatalogPage;
  readonly source: CatalogQuery;
  readonly moment: CatalogMoment;
}

/** Reads every loaded page of the listing again, and shows them together or not at all. */
export class ListingSnapshot {
  private readonly _hub: Surroundings;
  private _given: GivenPage | undefined;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** Takes the first page as it is now, so that the next reading asks only for the others. */
  give(page: CatalogPage, source: CatalogQuery): void {
    this._given = { page, source, moment: this._hub.marks.now() };
  }

  /** Never fails: what could not be read now is tried again soon, or at the next change. */
  async fetch(): Promise<void> {
    const { marks, listing } = this._hub;
    const moment = marks.now();
    let reading: Reading | undefined;
    try {
      reading = await this._read(moment);
    } catch (error) {
      if (error instanceof CatalogQueryCancelled) return;
      const isUnreachable = !(error instanceof CatalogFilterUnavailable);
      if (isUnreachable && moment.isRequestCurrent && moment.isAccountCurrent) listing.stayOffline();
      this._giveUp(moment, isTransientCatalogFailure(error));
      return;
    }
    if (!reading) return;
    const { pages, photoFallback } = reading;
    const isKept = pages.some((page) => page.cached);
    if (isKept) listing.stayOffline(pages[0] && { page: pages[0], photoFallback });
    if (isKept || new Set(pages.map((page) => page.revision)).size > 1) {
      this._giveUp(moment, true);
      return;
    }
    this._hub.replica.observe(pages[0]?.revision, moment);
    this._show(reading, moment);
  }

  private _giveUp(moment: CatalogMoment, mayPass: boolean): void {
    this._hub.replica.observe(undefined, moment);
    if (mayPass) this._hub.revalidation.retryListing(moment);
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
    const { loadedPages } = listing.state;
    const given = this._given;
    this._given = undefined;
    const isGiven = given?.source.key === source.key && given.moment.isCurrent;
    const read = async (number: number) =>
      isGiven && number === 1
        ? given.page
        : surely(() => repository.products(source, number, { background: true }));
    const numbers = Array.from({ length: Math.max(loadedPages, 1) }, (_, place) => place + 1);
    const pages: CatalogPage[] = [];
    while (numbers.length > 0) {
      const batch = numbers.splice(0, pagesAtOnce);
      pages.push(...(await Promise.all(batch.map(read))));
      if (!moment.isRequestCurrent) return undefined;
      if (!moment.isCurrent || listing.state.loadedPages !== loadedPages) stale.listing = true;
      const isSameListing = moment.isAccountCurrent && listing.state.loadedPages === loadedPages;
      if (!isSameListing || !listing.admit(moment)) return undefined;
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
    notify();
  }
}

/** A page that gets lost on its way must not cost all the others: it is asked for once more. */
async function surely(read: () => Promise<CatalogPage>): Promise<CatalogPage> {
  try {
    const page = await read();
    if (!page.cached) return page;
  } catch (error) {
    if (!isTransientCatalogFailure(error)) throw error;
  }
  return read();
}
