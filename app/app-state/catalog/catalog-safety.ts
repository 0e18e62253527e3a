import { PassLoop } from '../../base/pass-loop.ts';
import type { CloudCart } from '../../data/cloud-cart.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import type { CatalogPage } from '../../domain/catalog-page.ts';
import type { CatalogQuery } from '../../domain/catalog-query.ts';
import type { WatchedPage } from '../product-pages/watched-page.ts';
import type { CatalogChanges } from './catalog-changes.ts';
import type { CatalogListing } from './catalog-listing.ts';
import type { CatalogMarks } from './catalog-marks.ts';
import type { CatalogRevalidation } from './catalog-revalidation.ts';
import type { ListingSnapshot } from './listing-snapshot.ts';
import type { ProductMemory } from './product-memory.ts';

interface Surroundings {
  readonly repository: Pick<StoreRepository, 'products'>;
  readonly marks: Pick<CatalogMarks, 'now'>;
  readonly memory: Pick<ProductMemory, 'outdateKept'>;
  readonly listing: Pick<CatalogListing, 'state' | 'pageSource'>;
  readonly watchedPage: Pick<WatchedPage, 'isFresh'>;
  readonly revalidation: Pick<CatalogRevalidation, 'queue' | 'look'>;
  readonly snapshot: Pick<ListingSnapshot, 'give'>;
  readonly changes: Pick<CatalogChanges, 'suspectAll'>;
  readonly cart: Pick<CloudCart, 'invalidate'>;
  readonly isCartInSight: boolean;
}

/**
 * Polls for change events that were missed. The revision of one page tells whether the catalog has changed at all; only
 * then everything counts as stale.
 */
export class CatalogSafety {
  private readonly _hub: Surroundings;
  private readonly _checks = new PassLoop(() => this._check());
  /** What is not known to be out of date was read at this revision of the catalog, or later. */
  private _revision: string | undefined;
  private _wantsCart = false;
  private _hasAnswered = false;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** The start has read what it reads: what this phone knows from an earlier run is old from now on. */
  begin(): void {
    const { memory, listing, revalidation } = this._hub;
    this._revision ??= listing.state.revision;
    memory.outdateKept();
    revalidation.look();
  }

  /**
   * With `cart` that is read as well, once it is known whether its products are old. Never fails; tells whether the shop
   * has answered.
   */
  async check({ cart = false } = {}): Promise<boolean> {
    this._wantsCart ||= cart;
    await this._checks.request();
    return this._hasAnswered;
  }

  /**
   * The shopper or the line has come back soon, and the shop has told of all that changed meanwhile: what waited for that
   * is read, with `cart` that as well.
   */
  resume({ cart = true } = {}): void {
    if (this._hub.listing.state.offline) {
      void this.check({ cart });
      return;
    }
    this._readWhatFailed();
    if (cart) this._hub.cart.invalidate();
  }

  private async _check(): Promise<void> {
    const { marks, changes, listing, snapshot, cart, isCartInSight } = this._hub;
    const moment = marks.now();
    const { pageSource } = listing;
    const page = await this._readPage(pageSource);
    this._hasAnswered = page !== undefined;
    const revision = page?.revision;
    const { isAccountCurrent, isCatalogCurrent } = moment;
    if (isAccountCurrent && revision !== undefined && revision === this._revision) {
      this._readWhatFailed(revision);
      if (this._takeWish()) cart.invalidate();
      return;
    }
    changes.suspectAll();
    if (this._takeWish() && !isCartInSight) cart.invalidate();
    if (!page || !isAccountCurrent) return;
    this._revision = revision;
    // What the shop has told of meanwhile is not in it.
    if (isCatalogCurrent) snapshot.give(page, pageSource);
  }

  private _readWhatFailed(revision = this._hub.listing.state.revision): void {
    const { watchedPage, listing, revalidation } = this._hub;
    const { state } = listing;
    revalidation.queue({
      page: !watchedPage.isFresh,
      listing: state.revision !== revision || state.offline,
    });
  }

  private _takeWish(): boolean {
    const wantsCart = this._wantsCart;
    this._wantsCart = false;
    return wantsCart;
  }

  /** Nothing while the shop is out of reach. */
  private async _readPage(source: CatalogQuery): Promise<CatalogPage | undefined> {
    try {
      const page = await this._hub.repository.products(source, 1, { background: true });
      return page.cached ? undefined : page;
    } catch {
      return undefined; // reading what is in sight tells what is wrong
    }
  }
}
