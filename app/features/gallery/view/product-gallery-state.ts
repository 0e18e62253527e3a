import type { AppState } from '../../../app-state/app-state.ts';
import type { PageContext } from '../../../app-state/page-context.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { sameItems } from '../../../base/same-items.ts';
import { GalleryImageHandle } from '../../../design/photos/loading/gallery-image-handle.ts';
import { GalleryPhotoTarget } from '../../../domain/gallery-photo-target.ts';
import type { Product } from '../../../domain/product.ts';
import type { ProductImage } from '../../../domain/product-image.ts';
import { reconcileVisibleProductPhotos } from '../../../domain/reconcile-visible-product-photos.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { PagerPosition } from '../../../toolkit/lists/pager-position.ts';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { NamedPhotos } from '../named-photos.ts';
import type { ProductGalleryInputs } from '../product-gallery-inputs.ts';
import { GalleryHand, type HeldGallery } from './gallery-hand.ts';
import { GalleryPinout } from './gallery-pinout.ts';
import { PhotoZoom } from './photo-zoom.ts';
import { ThumbnailsPosition } from './thumbnails-position.ts';

const turnMs = 220;

export interface ProductGalleryParts {
  readonly gallery: ProductGalleryInputs;
  readonly hub: AppState;
  readonly context: PageContext;
  readonly close: () => void;
}

/** The view model of the large gallery: which photo is shown, how it is zoomed, and what lies over it. */
export class ProductGalleryState extends ChangeNotifier implements HeldGallery {
  readonly photoOwner: number;
  /** How the photo that is shown lies under the hand. */
  readonly zoom = new PhotoZoom();
  /** What fingers, mouse and wheel do to it. */
  readonly hand = new GalleryHand(this);
  readonly pages: PagerPosition;
  readonly thumbnails = new ThumbnailsPosition();
  readonly pinout: GalleryPinout;
  private readonly _parts: ProductGalleryParts;
  private readonly _handles = new Map<number, GalleryImageHandle>();
  private _product: Product;
  private _photos: NamedPhotos;
  private _index: number;
  private _controlsHidden = false;
  private _immersive = false;
  private _isShown = false;
  private _openOptions: () => void = () => undefined;

  constructor(parts: ProductGalleryParts) {
    super();
    const { gallery, hub } = parts;
    this._parts = parts;
    this._product = gallery.product;
    this.photoOwner = gallery.photoOwner;
    this._photos = new NamedPhotos(gallery.initialPhotos ?? gallery.product.images, gallery.photoOwner);
    this._index = this._within(gallery.initialIndex);
    this.pages = new PagerPosition(this._index);
    this.pinout = new GalleryPinout((id, isWanted) => hub.loadProductPinout(id, isWanted));
  }

  /** The gallery is on the screen. Returns the function that takes it away. */
  attach(): () => void {
    const { hub, gallery, context } = this._parts;
    this._isShown = true;
    hub.addListener(this._followHub);
    this._followHub();
    this._resolvePinout();
    if (this._index !== 0) this.thumbnails.reveal(this._index);
    if (gallery.openOptions) whenArrived(context.stack, () => this._isShown && this.showOptions());
    return () => {
      this._isShown = false;
      hub.removeListener(this._followHub);
      if (this._immersive) this._tellHost(false);
      this.zoom.reset();
      this.hand.stop();
      this.pinout.dispose();
    };
  }

  /** Answers a touch. */
  readonly feedback = (): void => this._parts.hub.feedback('select');

  get photoStage(): ProductGalleryInputs['photoStage'] {
    return this._parts.gallery.photoStage;
  }

  /** What the gallery opens lies here. */
  get stack(): PageStackController {
    return this._parts.context.stack;
  }

  get openResource(): ProductGalleryInputs['openResource'] {
    return this._parts.gallery.openResource;
  }

  /** The product that is shown, which may be newer than the one that the gallery was opened with. */
  get product(): Product {
    return this._product;
  }

  /** Never empty. */
  get images(): readonly ProductImage[] {
    return this._photos.images;
  }

  /** As many as there are photos. */
  get names(): readonly string[] {
    return this._photos.names;
  }

  get index(): number {
    return this._index;
  }

  get image(): ProductImage {
    return this.images[this._index] as ProductImage;
  }

  get controlsHidden(): boolean {
    return this._controlsHidden;
  }

  get immersive(): boolean {
    return this._immersive;
  }

  /** Nothing lies over the gallery. */
  get isCurrent(): boolean {
    return this._isShown && this._parts.context.isCurrent;
  }

  get isShown(): boolean {
    return this._isShown;
  }

  /** Whose photo is shown: the presented product's own, or that of one of its models. */
  get selectedPhotoOwner(): number {
    const { sourceProductId } = this.image;
    return sourceProductId > 0 ? sourceProductId : this.photoOwner;
  }

  targetOf(image: ProductImage | undefined): GalleryPhotoTarget | undefined {
    return image && GalleryPhotoTarget.resolve(image, this.photoOwner);
  }

  /** The target of the photo that is shown. */
  get target(): GalleryPhotoTarget | undefined {
    return this.targetOf(this.image);
  }

  /** Tells later whether the photo at a place is still the one that is there now. */
  watch(index: number): () => boolean {
    const name = this.names[index];
    return () => this._isShown && name !== undefined && this.names[index] === name;
  }

  /** Brings a photo up, if it is still there, and then does something with it. */
  onPhoto(index: number, isStill: () => boolean, action: () => void): void {
    if (!isStill()) return;
    if (index !== this._index) {
      if (!this.pages.element) return;
      this.pages.jumpToPage(index);
      this.turned(index);
    }
    action();
  }

  /** A product of the gallery that can be offered to everybody. */
  publicProduct(id: number): Product | undefined {
    const product = this._product.id === id ? this._product : this._parts.gallery.productFor(id);
    return product?.id === id && product.isPublicCatalogItem ? product : undefined;
  }

  /** A hold on the photo at a place, whichever view shows it. */
  handle(index: number): GalleryImageHandle {
    let handle = this._handles.get(index);
    if (!handle) {
      handle = new GalleryImageHandle();
      this._handles.set(index, handle);
    }
    return handle;
  }

  /** Turns to another photo. */
  readonly show = (index: number): void => {
    if (index < 0 || index >= this.images.length || index === this._index) return;
    this.hand.touch.clearTap();
    this.hand.touch.leavePages();
    this.feedback();
    this.zoom.reset();
    void this.pages.animateToPage(index, turnMs);
  };

  /** The pages have come to another photo. */
  readonly turned = (index: number): void => {
    if (index === this._index) return;
    this.hand.touch.clearTap();
    this.zoom.reset();
    this._index = index;
    this._resolvePinout();
    this.thumbnails.reveal(this._index);
    this.notifyListeners();
  };

  /** Zooms by so much; 0 shows the photo as it came. */
  readonly zoomControl = (step: number): void => {
    this.hand.touch.clearTap();
    this.feedback();
    this.zoom.zoom(step === 0 ? 1 : this.zoom.zoomTarget + step);
  };

  readonly actualSize = (): void => this.zoom.actualSize(this.handle(this._index).rasterSize);

  readonly toggleControls = (): void => {
    this._controlsHidden = !this._controlsHidden;
    this.notifyListeners();
  };

  readonly toggleImmersive = (): void => {
    this.feedback();
    this._immersive = !this._immersive;
    this._controlsHidden = false;
    this.notifyListeners();
    this._tellHost(this._immersive);
  };

  /** Where the menu of the photo opens. */
  setOptions(open: () => void): void {
    this._openOptions = open;
  }

  /** Opens what can be done with the photo. */
  readonly showOptions = (): void => {
    if (!this._controlsHidden) {
      this._openOptions();
      return;
    }
    this.toggleControls();
    afterFrame(() => this._isShown && this._openOptions());
  };

  readonly close = (): void => {
    this.feedback();
    this._parts.close();
  };

  /** The photos of a product were chosen or arranged anew by the shop's own people. */
  async photosChanged(productId: number): Promise<void> {
    const { reloadPhotos, productFor } = this._parts.gallery;
    await reloadPhotos(productId);
    if (!this._isShown) return;
    const product = productFor(productId);
    if (product?.id !== productId || product.images.length === 0 || this.photoOwner !== productId) return;
    this._take(product.images, 0);
    this._resolvePinout();
    this.thumbnails.reveal(this._index);
    this.notifyListeners();
  }

  private readonly _followHub = (): void => {
    const next = this._parts.gallery.currentProduct();
    if (!next || next.images.length === 0) return;
    const before = this._product;
    this._product = next;
    const { photoStage } = this._parts.gallery;
    const fresh = reconcileVisibleProductPhotos(
      this.images,
      next.images,
      (image) => photoStage(image) !== undefined,
    );
    const refresh = next.pinoutApplicability !== before.pinoutApplicability;
    if (!sameItems(fresh, this.images)) {
      this._take(fresh, this._index);
    } else if (next === before) {
      return;
    }
    this._resolvePinout({ refresh });
    this.notifyListeners();
  };

  /** Shows other photos: of these the one in view, or, when it has gone, the one at `otherwise`. */
  private _take(images: readonly ProductImage[], otherwise: number): void {
    const name = this.names[this._index] ?? '';
    this._photos = new NamedPhotos(images, this.photoOwner, this._photos);
    const found = this.names.indexOf(name);
    if (found === this._index) return;
    // What comes into view begins as it is, however it got there.
    this.hand.touch.clearTap();
    this.zoom.reset();
    this._index = found >= 0 ? found : this._within(otherwise);
    this.thumbnails.reveal(this._index);
  }

  private _within(index: number): number {
    return Math.max(0, Math.min(index, this.images.length - 1));
  }

  private _resolvePinout(options?: { refresh: boolean }): void {
    void this.pinout.resolve(this.selectedPhotoOwner, options);
  }

  private _tellHost(immersive: boolean): void {
    // A phone that can't do it shows the gallery without.
    this._parts.hub.platform.channels
      .invoke('zelvora/platform', 'galleryImmersive', immersive)
      .catch(() => undefined);
  }
}

/** A menu that opens beside something that still comes in would end up elsewhere. */
function whenArrived(stack: PageStackController, action: () => void): void {
  const route = stack.top;
  const follow = () => {
    if (route.phase === 'entering') return;
    stack.removeListener(follow);
    if (route.isCurrent) afterFrame(action);
  };
  stack.addListener(follow);
  follow();
}
