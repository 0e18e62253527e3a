import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { sameItems } from '../../../base/same-items.ts';
import type { Product } from '../../../domain/product.ts';
import type { ProductImage } from '../../../domain/product-image.ts';
import type { ProductPhotoStage } from '../../../domain/product-photo-stage.ts';
import { reconcileVisibleProductPhotos } from '../../../domain/reconcile-visible-product-photos.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { PagerPosition } from '../../../toolkit/lists/pager-position.ts';
import { NamedPhotos } from '../named-photos.ts';

export interface InlinePhotos {
  /** The product that has the photos. */
  readonly product: Product;
  /** The product that the page is about. */
  readonly photoOwner: number;
  /** Rises whenever the shopper had the photos read anew. */
  readonly generation: number;
  readonly photoStage: (image: ProductImage) => ProductPhotoStage | undefined;
}

/**
 * The view model of the photos on a product's page. The one in view stays in view when the shop changes the list;
 * another model begins with its first.
 */
export class InlineGalleryState extends ChangeNotifier {
  readonly pages = new PagerPosition();
  private _shown: InlinePhotos;
  private _photos: NamedPhotos;
  private _index = 0;
  private _zoomed = false;
  private _isShown = false;

  constructor(photos: InlinePhotos) {
    super();
    this._shown = photos;
    this._photos = new NamedPhotos(photos.product.images, photos.photoOwner);
  }

  get images(): readonly ProductImage[] {
    return this._photos.images;
  }

  /** As many as there are photos. */
  get names(): readonly string[] {
    return this._photos.names;
  }

  /** The photo in view. */
  get index(): number {
    return this._index;
  }

  /** It is enlarged, so that a finger moves it instead of turning to the next one. */
  get zoomed(): boolean {
    return this._zoomed;
  }

  /** The view is there. Returns the function that takes it away. */
  attach(): () => void {
    this._isShown = true;
    return () => {
      this._isShown = false;
    };
  }

  /** Whether the photo at a place is still the one that was there when something was offered for it. */
  isStill(index: number, name: string | undefined): boolean {
    return this._isShown && name !== undefined && this.names[index] === name;
  }

  /** The page was drawn anew, perhaps with other photos. */
  update(next: InlinePhotos): void {
    const before = this._shown;
    this._shown = next;
    const { product, photoOwner, generation, photoStage } = next;
    const hasChosenModel = photoOwner !== before.photoOwner;
    let fresh: readonly ProductImage[] = product.images;
    if (!hasChosenModel) {
      const isSameProduct = product.id === before.product.id;
      if (isSameProduct && fresh.length === 0 && product.photoStatus === 'temporarily_unavailable') return;
      if (generation === before.generation || fresh.length === 0) {
        fresh = reconcileVisibleProductPhotos(this.images, fresh, (image) => photoStage(image) !== undefined);
      }
    }
    const photos = new NamedPhotos(fresh, photoOwner, this._photos);
    const name = this.names[this._index];
    const found = hasChosenModel ? 0 : photos.names.indexOf(name ?? '');
    const index = found >= 0 ? found : Math.max(0, Math.min(this._index, fresh.length - 1));
    if (index === this._index && sameItems(fresh, this.images)) return;
    this._photos = photos;
    // Another photo begins as it is, and so does this one at another place.
    if (index !== this._index || photos.names[index] !== name) this._zoomed = false;
    if (index !== this._index) {
      this._index = index;
      afterFrame(() => {
        if (this._isShown && this.pages.element) this.pages.jumpToPage(this._index);
      });
    }
    this.notifyListeners();
  }

  /** The strip has come to another photo. */
  readonly turned = (index: number): void => {
    this._index = index;
    this._zoomed = false;
    this.notifyListeners();
  };

  photoZoomed(index: number, zoomed: boolean): void {
    if (!this._isShown || index !== this._index || zoomed === this._zoomed) return;
    this._zoomed = zoomed;
    this.notifyListeners();
  }
}
