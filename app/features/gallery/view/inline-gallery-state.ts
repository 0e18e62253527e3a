import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { sameItems } from '../../../base/same-items.ts';
import type { Product } from '../../../domain/product.ts';
import type { ProductImage } from '../../../domain/product-image.ts';
import type { ProductPhotoStage } from '../../../domain/product-photo-stage.ts';
import { reconcileVisibleProductPhotos } from '../../../domain/reconcile-visible-product-photos.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { PagerPosition } from '../../../toolkit/lists/pager-position.ts';
import { placeOfPhoto } from '../place-of-photo.ts';

export interface InlinePhotos {
  /** The product that has the photos. */
  readonly product: Product;
  /** The product that the page is about. */
  readonly photoOwner: number;
  /** Rises whenever the shopper had the photos read anew. */
  readonly generation: number;
  readonly photoStage: (image: ProductImage) => ProductPhotoStage | undefined;
}

/** The photos on the page of a product. The one in view stays in view when the shop changes the list. */
export class InlineGalleryState extends ChangeNotifier {
  readonly pages = new PagerPosition();
  private _shown: InlinePhotos;
  private _images: readonly ProductImage[];
  private _index = 0;
  private _zoomed = false;
  private _isShown = false;

  constructor(photos: InlinePhotos) {
    super();
    this._shown = photos;
    this._images = photos.product.images;
  }

  get images(): readonly ProductImage[] {
    return this._images;
  }

  /** The photo in view. */
  get index(): number {
    return this._index;
  }

  /** It is enlarged, so that a finger moves it instead of turning to the next one. */
  get zoomed(): boolean {
    return this._zoomed;
  }

  /** The view is there; gives the way to take it away. */
  attach(): () => void {
    this._isShown = true;
    return () => {
      this._isShown = false;
    };
  }

  keyOf(image: ProductImage): string {
    return image.retentionKey(this._shown.photoOwner);
  }

  /** Whether the photo at a place is still the one that was there when something was offered for it. */
  isStill(index: number, key: string): boolean {
    const image = this._images[index];
    return this._isShown && image !== undefined && this.keyOf(image) === key;
  }

  /** The page was drawn anew, perhaps with other photos. */
  update(next: InlinePhotos): void {
    const before = this._shown;
    this._shown = next;
    const { product, generation, photoStage } = next;
    let fresh: readonly ProductImage[] = product.images;
    const isSameProduct = product.id === before.product.id;
    if (isSameProduct && fresh.length === 0 && product.json.photo_status === 'temporarily_unavailable')
      return;
    const shown = this._images[this._index];
    const anchor = shown?.retentionKey(before.photoOwner);
    if (generation === before.generation || fresh.length === 0) {
      fresh = reconcileVisibleProductPhotos(this._images, fresh, (image) => photoStage(image) !== undefined);
    }
    const found = placeOfPhoto(fresh, (image) => this.keyOf(image) === anchor, this._index);
    const index = found >= 0 ? found : Math.max(0, Math.min(this._index, fresh.length - 1));
    if (index === this._index && sameItems(fresh, this._images)) return;
    this._images = fresh;
    // Another photo begins as it is, and so does this one at another place.
    if (found !== this._index) this._zoomed = false;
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
