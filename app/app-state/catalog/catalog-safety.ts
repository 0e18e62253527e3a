import type { CloudCart } from '../../data/cloud-cart.ts';
import type { ProductDetails } from '../../data/product-details.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import type { CatalogChanges } from './catalog-changes.ts';
import type { CatalogListing } from './catalog-listing.ts';
import type { CatalogMarks } from './catalog-marks.ts';
import type { CatalogRevalidation } from './catalog-revalidation.ts';

interface Surroundings {
  readonly repository: Pick<StoreRepository, 'products'>;
  readonly marks: Pick<CatalogMarks, 'account'>;
  readonly details: Pick<ProductDetails, 'hasReadErrors'>;
  readonly listing: Pick<CatalogListing, 'state' | 'pageSource'>;
  readonly revalidation: Pick<CatalogRevalidation, 'isIdle'>;
  readonly changes: Pick<CatalogChanges, 'suspectAll'>;
  readonly cart: Pick<CloudCart, 'invalidate'>;
}

/** At which revision the catalog was seen, and by whom. */
interface Sight {
  readonly revision: string | undefined;
  readonly account: string | undefined;
}

/**
 * Has everything on screen read again, in case the shop told of a change and nobody heard it. Once everything was
 * read at one revision, a single page that still carries it shows that nothing can have changed since.
 */
export class CatalogSafety {
  private readonly _hub: Surroundings;
  /** What was seen when everything began to be read. */
  private _before: Sight | undefined;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** Never fails. */
  async check(): Promise<void> {
    const now = this._wasReadAtOnce ? await this._readRevision() : undefined;
    if (now !== undefined && now === this._before?.revision) {
      this._hub.cart.invalidate(); // of which the revision tells nothing
      return;
    }
    this._before = { ...this._sight, ...(now !== undefined && { revision: now }) };
    this._hub.changes.suspectAll();
  }

  private get _sight(): Sight {
    const { listing, marks } = this._hub;
    return { revision: listing.state.revision, account: marks.account };
  }

  /** Everything on screen was read, and the catalog stood still meanwhile. */
  private get _wasReadAtOnce(): boolean {
    const { revalidation, details } = this._hub;
    const { revision, account } = this._sight;
    return (
      revision !== undefined &&
      revision === this._before?.revision &&
      account === this._before.account &&
      revalidation.isIdle &&
      !details.hasReadErrors
    );
  }

  private async _readRevision(): Promise<string | undefined> {
    const { repository, listing } = this._hub;
    try {
      const { cached, revision } = await repository.products(listing.pageSource, 1, { background: true });
      return cached ? undefined : revision;
    } catch {
      return undefined; // reading everything tells what is wrong
    }
  }
}
