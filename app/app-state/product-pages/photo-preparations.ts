import { dropOldest } from '../../base/drop-oldest.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import type { Product } from '../../domain/product.ts';
import type { ProductImage } from '../../domain/product-image.ts';
import type { PhotoActivities } from '../../domain/product-photo-activities.ts';
import type { ProductPhotoStage } from '../../domain/product-photo-stage.ts';
import type { ProductMemory } from '../catalog/product-memory.ts';
import type { WatchedPage } from './watched-page.ts';

interface Surroundings {
  readonly repository: Pick<StoreRepository, 'productPhotoActivities'>;
  readonly memory: ProductMemory;
  readonly watchedPage: Pick<WatchedPage, 'shownId'>;
  readonly notify: () => void;
}

const mostProducts = 512;

/** Progress of the shop's work on new product photos. */
export class PhotoPreparations {
  private readonly _hub: Surroundings;
  /** The newest reading of each product; an older one that ends later is dropped. */
  private readonly _reads = new Map<number, object>();
  /** The product that changed longest ago comes first. */
  private readonly _activities = new Map<number, PhotoActivities>();

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  stageOf(product: Product, image: ProductImage | undefined): ProductPhotoStage | undefined {
    if (!image || !product.ownsPhoto(image)) return undefined;
    return (this._activities.get(product.id) ?? product.photoActivities)?.get(image.captureId)?.stage;
  }

  /** What the shop has told since the product was read; another object after each change. */
  activitiesOf(productId: number): PhotoActivities | undefined {
    return this._activities.get(productId);
  }

  /** Asks the shop. Never fails: without an answer the photo itself will tell. */
  async refresh(productId: number): Promise<void> {
    if (productId <= 0) return;
    const read = {};
    this._reads.set(productId, read);
    const activities = await this._hub.repository.productPhotoActivities(productId).catch(() => undefined);
    if (this._reads.get(productId) !== read) return;
    this._reads.delete(productId);
    if (activities) this._update(productId, activities);
  }

  /** Whether news about these photos of a product concern anything that is shown. */
  tracks(productId: number, activities: PhotoActivities | undefined): boolean {
    if (productId <= 0) return false;
    if (productId === this._hub.watchedPage.shownId) return true;
    const product = this._hub.memory.get(productId);
    const known = this._activities.get(productId) ?? product?.photoActivities;
    if (known && known.size > 0) return true;
    if (!product || !activities || activities.size === 0) return false;
    return product.images.some((image) => activities.has(image.captureId) && product.ownsPhoto(image));
  }

  private _update(productId: number, activities: PhotoActivities): void {
    const known = this._activities.get(productId);
    if (known && isSame(known, activities)) return;
    this._activities.delete(productId);
    this._activities.set(productId, activities);
    dropOldest(this._activities, mostProducts);
    this._hub.notify();
  }
}

function isSame(a: PhotoActivities, b: PhotoActivities): boolean {
  return (
    a.size === b.size &&
    [...a].every(([photoId, { sourceRevision, stage }]) => {
      const other = b.get(photoId);
      return other?.sourceRevision === sourceRevision && other.stage === stage;
    })
  );
}
