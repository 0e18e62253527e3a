import type { AppState } from '../../app-state/app-state.ts';
import type { Product } from '../../domain/product.ts';
import { PublicProductEvents } from '../../features/product-exchange/public-product-events.ts';
import { afterFrame } from '../../toolkit/frames.ts';
import { isSameRepresentation, renderedQuality } from './content-representation.ts';
import type { PresentedProducts } from './presented-products.ts';

/** The product screen as its reports see it, always at this moment. */
interface ShownScreen {
  /** The page in view. */
  readonly index: number;
  readonly presented: PresentedProducts;
  /** It has not been closed. */
  readonly isShown: boolean;
  /** Nothing lies over it. */
  readonly isCurrent: boolean;
}

/**
 * Reports which product the shopper is looking at: to the hub, which keeps it fresh, to the shop, which counts the
 * viewers, and to the phone. Nothing is told of a page that is covered, or while the application is not in front.
 */
export class ProductReports {
  private readonly _hub: AppState;
  /** Stands for the page itself wherever somebody keeps apart who has reported. */
  private readonly _screen: ShownScreen;
  private readonly _events: PublicProductEvents;
  private _visibleSeedId: number | undefined;
  private _visibleProductId: number | undefined;
  private _presenceSyncPending = false;
  private _contentSyncPending = false;
  /** Products whose content was read once more because it did not fit together. */
  private readonly _reconciledContent = new Set<number>();

  constructor(hub: AppState, screen: ShownScreen) {
    this._hub = hub;
    this._screen = screen;
    this._events = new PublicProductEvents(hub.platform.channels);
  }

  start(): void {
    void this._hub.contentDemand.initialize();
  }

  /** Something on the page, over it or behind it may have changed. */
  sync(): void {
    this._syncVisible();
    this._syncContentAfterFrame();
    this._syncViewerPresenceAfterFrame();
  }

  /** The application has left the front. */
  suspend(): void {
    this._hub.contentDemand.suspend(this._screen);
    this._hub.suspendPdpViewer(this._screen);
  }

  /** The page is closed. */
  end(): void {
    this._hub.contentDemand.release(this._screen);
    this._hub.suspendPdpViewer(this._screen);
    this._hub.unwatchPdp(this._screen);
  }

  private get _product(): Product {
    return this._screen.presented.presentation(this._screen.index);
  }

  private _syncVisible(): void {
    const { isCurrent, presented, index } = this._screen;
    const seedId = isCurrent ? presented.seed(index).id : undefined;
    const productId = isCurrent ? this._product.id : undefined;
    if (seedId === this._visibleSeedId && productId === this._visibleProductId) return;
    const isNewSeed = seedId !== this._visibleSeedId;
    this._visibleSeedId = seedId;
    this._visibleProductId = productId;
    if (seedId === undefined) return;
    afterFrame(() => {
      const isStill = seedId === this._visibleSeedId && productId === this._visibleProductId;
      if (this._screen.isShown && isStill) this._watch(productId, isNewSeed);
    });
  }

  private _watch(productId: number | undefined, isNewSeed: boolean): void {
    const { presented, index } = this._screen;
    this._hub.watchPdp(this._screen, presented.detailProduct(index), productId);
    if (presented.removed(index)) return;
    const isFoundModel =
      presented.seed(index).matchedVariationId !== undefined && !presented.hasSelection(index);
    if (isNewSeed || isFoundModel) this._hub.recordProductView(this._product);
  }

  private _syncViewerPresenceAfterFrame(): void {
    if (this._presenceSyncPending) return;
    this._presenceSyncPending = true;
    const { id } = this._product;
    afterFrame(() => {
      this._presenceSyncPending = false;
      if (!this._screen.isShown) return;
      const isPresented = this._isPresented(id);
      if (isPresented && this._product.isPublicCatalogItem) this._events.presented(id);
      if (isPresented && id > 0 && this._hub.pdpViewerPresenceAvailable) {
        this._hub.presentPdpViewer(this._screen, id);
      } else {
        this._hub.suspendPdpViewer(this._screen);
      }
    });
  }

  private _syncContentAfterFrame(): void {
    const { contentDemand, contentDemandAvailable, foreground } = this._hub;
    if (!this._screen.isCurrent || !foreground || !contentDemandAvailable) {
      contentDemand.suspend(this._screen);
      return;
    }
    if (this._contentSyncPending) return;
    this._contentSyncPending = true;
    const { id } = this._product;
    const quality = renderedQuality(this._product);
    const isSameContent = () => isSameRepresentation(renderedQuality(this._product), quality);
    afterFrame(() => {
      this._contentSyncPending = false;
      if (!this._isContentVisible(id)) {
        contentDemand.suspend(this._screen);
        return;
      }
      if (!isSameContent()) {
        // It came while this frame was awaited, when its own notice was passed over.
        this._syncContentAfterFrame();
        return;
      }
      contentDemand.presentAfterFrame({
        visible: this._hub.foreground,
        foreground: this._hub.foreground,
        page: this._screen,
        productId: id,
        quality,
        stillCurrent: () => this._isContentVisible(id) && isSameContent(),
      });
      if (quality || this._reconciledContent.has(id)) return;
      this._reconciledContent.add(id);
      // Without an answer the page shows what it has.
      this._reconcileContentRepresentation(id).catch(() => undefined);
    });
  }

  private async _reconcileContentRepresentation(id: number): Promise<void> {
    const product = await this._hub.loadProduct(id, { allowSummary: false });
    if (!this._isContentVisible(id) || renderedQuality(product)) return;
    await this._hub.loadProduct(id, { allowSummary: false, forceRefresh: true });
  }

  private _isContentVisible(id: number): boolean {
    return this._hub.contentDemandAvailable && this._isPresented(id);
  }

  private _isPresented(id: number): boolean {
    const { isShown, isCurrent, presented, index } = this._screen;
    return (
      isShown && isCurrent && this._hub.foreground && this._product.id === id && !presented.removed(index)
    );
  }
}
