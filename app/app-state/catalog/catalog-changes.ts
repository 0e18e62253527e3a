import { ValueNotifier } from '../../base/change-notifier.ts';
import type { Clock } from '../../base/clock.ts';
import { Throttle } from '../../base/throttle.ts';
import type { CatalogReadRetry } from '../../data/catalog-read-retry.ts';
import type { CloudCart } from '../../data/cloud-cart.ts';
import { ProductDetails } from '../../data/product-details.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import { CatalogChange } from '../../domain/catalog-change.ts';
import type { FavoriteProducts } from '../collections/favorite-products.ts';
import type { PhotoPreparations } from '../product-pages/photo-preparations.ts';
import type { ProductLoader } from '../product-pages/product-loader.ts';
import type { WatchedPage } from '../product-pages/watched-page.ts';
import type { CatalogListing } from './catalog-listing.ts';
import type { CatalogRevalidation } from './catalog-revalidation.ts';
import { Families } from './families.ts';
import type { ProductMemory } from './product-memory.ts';
import type { ReplicaSchedule } from './replica-schedule.ts';

interface Surroundings {
  readonly clock: Clock;
  readonly repository: Pick<StoreRepository, 'invalidateCatalog'>;
  readonly details: Pick<ProductDetails, 'invalidate'>;
  readonly memory: ProductMemory;
  readonly readRetry: Pick<CatalogReadRetry, 'reset'>;
  readonly replica: Pick<ReplicaSchedule, 'schedule'>;
  readonly listing: CatalogListing;
  readonly loader: Pick<ProductLoader, 'remove'>;
  readonly watchedPage: Pick<WatchedPage, 'shownId' | 'isAffectedBy' | 'familyId'>;
  readonly photos: Pick<PhotoPreparations, 'refresh' | 'tracks'>;
  readonly cart: Pick<CloudCart, 'catalogInvalidated' | 'invalidate'>;
  readonly revalidation: Pick<CatalogRevalidation, 'queue'>;
  readonly favoriteProducts: Pick<FavoriteProducts, 'look'>;
  readonly isCartInSight: boolean;
  readonly notify: () => void;
}

/** Products that leave the shop together leave the screen in a few steps, not one by one. */
const leavingMs = 200;

/** Applies change events of the shop: invalidates what is cached, and has what is in sight revalidated. */
export class CatalogChanges {
  /** Rises with every change that may concern all products. */
  readonly count = new ValueNotifier(0);
  private readonly _hub: Surroundings;
  private _leaving: Throttle | undefined;
  private _families = new Families(new Map());

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** The shop has told of a change. */
  apply(change: CatalogChange): void {
    this._apply(change, { replica: true });
  }

  /**
   * Nobody has listened for a while, so that anything may have changed. The offline catalog is not thrown over
   * on a suspicion: the revision of the next answer shows whether it is behind.
   */
  suspectAll(): void {
    this._apply(CatalogChange.full, { replica: false });
  }

  private _apply(change: CatalogChange, { replica }: { replica: boolean }): void {
    const { photos, watchedPage, memory, repository, cart, isCartInSight } = this._hub;
    if (change.photoActivity) {
      const { productId, activities } = change.photoActivity;
      if (photos.tracks(productId, activities)) void photos.refresh(productId);
      return;
    }
    // The shop has again what it speaks of again.
    const named = [...(change.productIds ?? [])].filter((id) => id !== change.deletedId);
    const hasReturned = named.filter((id) => memory.readmit(id)).length > 0;
    if (!change.productIds) {
      this.count.value++;
      if (watchedPage.shownId !== undefined) void photos.refresh(watchedPage.shownId);
    }
    const affected = change.productIds && this._withRelatives(change.productIds);
    memory.outdate(affected);
    this._hub.readRetry.reset();
    repository.invalidateCatalog({ replica });
    if (replica) this._hub.replica.schedule();

    if (!affected || affected.size > 0) this._dropDetails(change, affected);
    cart.catalogInvalidated(affected);
    // One answer brings all lines, which is too much for a single one. It is read anyway when the cart is opened.
    if (!affected && isCartInSight) cart.invalidate();
    this._hub.revalidation.queue({
      listing: this._concernsListing(change),
      page: watchedPage.isAffectedBy(affected),
      named: affected?.size,
    });
    if (hasReturned) void this._hub.favoriteProducts.look();
  }

  private _dropDetails(change: CatalogChange, affected: ReadonlySet<number> | undefined): void {
    const { details, loader, photos, watchedPage, clock, notify } = this._hub;
    const keysOf = (id: number) => [
      ProductDetails.productKey(id),
      ProductDetails.modelsKey(id),
      ...(change.media ? [] : [ProductDetails.pinoutKey(id)]),
    ];
    details.invalidate(affected && [...affected].flatMap(keysOf));
    if (change.deletedId !== undefined) {
      loader.remove(change.deletedId);
      this._leaving ??= new Throttle(clock, leavingMs, notify);
      this._leaving.request();
    }
    if (change.media) {
      for (const id of affected ?? []) if (photos.tracks(id, new Map())) void photos.refresh(id);
    }
    const { familyId } = watchedPage;
    const isOfOpenFamily = affected && familyId !== undefined && watchedPage.isAffectedBy(affected);
    if (isOfOpenFamily && !affected.has(familyId)) details.invalidate([ProductDetails.modelsKey(familyId)]);
  }

  /** Products with their models, and models with their products. */
  private _withRelatives(ids: ReadonlySet<number>): ReadonlySet<number> {
    const { known } = this._hub.memory;
    if (this._families.products !== known) this._families = new Families(known);
    return this._families.with(ids);
  }

  /** Whether the listing must be read as a whole: products may come, go or change places, not only prices. */
  private _concernsListing({ productIds, catalogWide, media }: CatalogChange): boolean {
    const { query, loading, loadingMore, offline } = this._hub.listing.state;
    if (loading || loadingMore || offline) return true;
    if (!productIds || catalogWide || query.requiresBrowsePhoto) return true;
    if (media) return false;
    const isPlain = !query.inStock && query.category === undefined && query.search.trim() === '';
    return !isPlain || (query.effectiveSort !== 'date' && query.effectiveSort !== 'explore');
  }
}
