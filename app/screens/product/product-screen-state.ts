import type { AppState } from '../../app-state/app-state.ts';
import type { PageContext } from '../../app-state/page-context.ts';
import { ChangeNotifier, type Listenable } from '../../base/change-notifier.ts';
import type { Product } from '../../domain/product.ts';
import type { ProductImage } from '../../domain/product-image.ts';
import type { ProductPhotoStage } from '../../domain/product-photo-stage.ts';
import { showProductGallery } from '../../features/gallery/view/show-product-gallery.ts';
import { PwaNavigation } from '../../features/mini-app/view/pwa-navigation.ts';
import type { ApplicationState } from '../../platform/platform.ts';
import { afterFrame, afterTask } from '../../toolkit/frames.ts';
import { ListPosition } from '../../toolkit/lists/list-position.ts';
import { PagerPosition } from '../../toolkit/lists/pager-position.ts';
import { PresentedProducts } from './presented-products.ts';
import { ProductLinks } from './product-links.ts';
import { ProductReports } from './product-reports.ts';

export interface ProductScreenParts {
  readonly hub: AppState;
  readonly context: PageContext;
  /** At least one. */
  readonly products: readonly Product[];
  readonly initialIndex?: number | undefined;
  /** "models" or "gallery": where the page begins. */
  readonly initialSection?: string | undefined;
  /** Told which product of the list the shopper has turned to. */
  readonly follow?: ((index: number) => void) | undefined;
}

/** Where the screen lies, and whether the application is in front. */
interface Surroundings extends Listenable {
  readonly applicationState: ApplicationState;
}

const turnMs = 250;
/** Where the models come to stand when they are asked for, in heights of the page. */
const pickerAt = 0.16;

/** View model of the product screen: the products of a list side by side, one of them in view. */
export class ProductScreenState extends ChangeNotifier {
  readonly products: readonly Product[];
  readonly presented: PresentedProducts;
  readonly links: ProductLinks;
  readonly controller: PagerPosition;
  private readonly _parts: ProductScreenParts;
  private readonly _reports: ProductReports;
  private readonly _lists = new Map<string, ListPosition>();
  private readonly _pickers = new Map<number, HTMLElement>();
  /** How often the photos of a product were read anew because the shopper wished it. */
  private readonly _photoGenerations = new Map<number, number>();
  private _index: number;
  private _isShown = false;
  private _hasBegun = false;

  constructor(parts: ProductScreenParts) {
    super();
    const { hub, context, products, initialIndex = 0 } = parts;
    this._parts = parts;
    this.products = products;
    this._index = Math.max(0, Math.min(initialIndex, products.length - 1));
    this.controller = new PagerPosition(this._index);
    this.presented = new PresentedProducts(hub, products);
    this.links = new ProductLinks(hub, context);
    this._reports = new ProductReports(hub, this);
  }

  /** Begins to report what is shown. Returns the function that stops it. */
  attach(surroundings: Surroundings): () => void {
    const { hub } = this._parts;
    this._isShown = true;
    const sync = () => this._reports.sync();
    const moved = () => {
      if (surroundings.applicationState !== 'resumed') this._reports.suspend();
      // The hub hears of it in the same moment, perhaps a little later.
      else afterTask(() => this._isShown && sync());
    };
    hub.addListener(sync);
    this.addListener(sync);
    surroundings.addListener(moved);
    this._reports.start();
    sync();
    this._begin();
    return () => {
      this._isShown = false;
      hub.removeListener(sync);
      this.removeListener(sync);
      surroundings.removeListener(moved);
      this._reports.end();
    };
  }

  /** The page in view. */
  get index(): number {
    return this._index;
  }

  /** The first thing to see lies farther down, so that the whole page is needed at once. */
  get beginsBelow(): boolean {
    return this._parts.initialSection === 'models';
  }

  get isShown(): boolean {
    return this._isShown;
  }

  get isCurrent(): boolean {
    return this._parts.context.isCurrent;
  }

  /** The product that the page in view is about. */
  get product(): Product {
    return this.presented.presentation(this._index);
  }

  /** The pages have come to rest at another one. */
  readonly turned = (index: number): void => {
    this._index = index;
    this.notifyListeners();
    this._parts.follow?.(index);
  };

  get canMoveBack(): boolean {
    return this._index > 0;
  }

  get canMoveOn(): boolean {
    return this._index < this.products.length - 1;
  }

  /** Turns to the product before (-1) or after this one (1). */
  move(delta: -1 | 1): void {
    if (delta < 0 ? !this.canMoveBack : !this.canMoveOn) return;
    this._parts.hub.feedback();
    void this.controller.animateToPage(this._index + delta, turnMs);
  }

  /** Shows a model on the page in view; without one the family itself. */
  readonly selectModel = (modelId: number | undefined): void => {
    const { hub } = this._parts;
    hub.feedback();
    this.presented.select(this._index, modelId);
    this.notifyListeners();
    if (!this.presented.removed(this._index)) hub.recordProductView(this.product);
  };

  /** Where a part of a page was left. */
  list(name: string): ListPosition {
    let list = this._lists.get(name);
    if (!list) {
      list = new ListPosition();
      this._lists.set(name, list);
    }
    return list;
  }

  /** Where the models of a page are chosen, while it is there. */
  setPicker(page: number, picker: HTMLElement | null): void {
    if (picker) this._pickers.set(page, picker);
    else this._pickers.delete(page);
  }

  /** Leads to the models of the page in view. */
  readonly showModels = (): void => {
    const picker = this._pickers.get(this._index);
    const list = this.list(readingList(this.presented.seed(this._index)));
    const view = list.element;
    if (!picker || !view) return;
    this._parts.hub.feedback();
    const top = picker.getBoundingClientRect().top - view.getBoundingClientRect().top;
    void list.animateTo(list.offset + top - view.clientHeight * pickerAt, turnMs);
    picker.querySelector('button')?.focus({ preventScroll: true });
  };

  photoGeneration(productId: number): number {
    return this._photoGenerations.get(productId) ?? 0;
  }

  /** A product whose photos are on the page in view, by its id. */
  photoProduct(id: number, presented: Product, photoProduct: Product): Product | undefined {
    const { hub } = this._parts;
    const detail = hub.productDetail(id);
    if (detail) return detail;
    if (presented.id === id) return presented;
    if (photoProduct.id === id) return photoProduct;
    const familyId = presented.parentId >= 1 ? presented.parentId : presented.id;
    return hub.modelsFor(familyId)?.find((model) => model.id === id);
  }

  /** How far the shop is with a photo on the page of a product. */
  photoStage(presented: Product, image: ProductImage): ProductPhotoStage | undefined {
    const { hub } = this._parts;
    return hub.photoStage(hub.productDetail(presented.id) ?? presented, image);
  }

  /** Shows the photos as large as the screen, beginning with the one at `index`. */
  openGallery(
    presented: Product,
    photoProduct: Product,
    index: number,
    options: { initialPhotos?: readonly ProductImage[]; openOptions?: boolean } = {},
  ): void {
    const { hub, context } = this._parts;
    const { id, parentId } = presented;
    void showProductGallery(context.pages, {
      ...options,
      product: photoProduct,
      initialIndex: index,
      photoOwner: id,
      currentProduct: () => {
        const newest = hub.productDetail(id) ?? hub.modelsFor(parentId)?.find((model) => model.id === id);
        return newest && newest.images.length > 0 ? newest : undefined;
      },
      productFor: (other) => this.photoProduct(other, presented, photoProduct),
      photoStage: (image) => this.photoStage(presented, image),
      reloadPhotos: (other) => this.reloadPhotos(other, id),
      openResource: (url) => this.links.openResource(url),
    });
  }

  /** Asks the shop for the photos once more; the page then shows them as they come. Fails when that does. */
  async reloadPhotos(photoProductId: number, presentedId: number): Promise<void> {
    const { hub } = this._parts;
    const fresh = { allowSummary: false, forceRefresh: true };
    await hub.loadProduct(photoProductId, fresh);
    if (this._isShown && photoProductId !== presentedId) await hub.loadProduct(presentedId, fresh);
    if (!this._isShown) return;
    this._photoGenerations.set(presentedId, this.photoGeneration(presentedId) + 1);
    this.notifyListeners();
  }

  /** Goes to where the page was asked to begin, once. */
  private _begin(): void {
    const { initialSection } = this._parts;
    if (this._hasBegun) return;
    this._hasBegun = true;
    if (initialSection === undefined) return;
    afterFrame(() => {
      if (!this._isShown || !this.isCurrent) return;
      PwaNavigation.of(this._parts.hub)?.dismissUnavailableDialog(initialSection);
      if (initialSection === 'models') this.showModels();
      else if (initialSection === 'gallery') this.openGallery(this.product, this.product, 0);
    });
  }
}

/** The name of the part of a page that is read, and of the one beside it with the photos. */
export function readingList({ id }: Product): string {
  return `product:${id}`;
}

export function mediaList({ id }: Product): string {
  return `product-media:${id}`;
}
