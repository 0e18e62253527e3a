import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { Clock, Timer } from '../../base/clock.ts';
import type { CatalogReadRetry, ProductPageTarget } from '../../data/catalog-read-retry.ts';
import { ProductDetails } from '../../data/product-details.ts';
import { isTransientCatalogFailure } from '../../data/shop-failures.ts';
import { Product } from '../../domain/product.ts';
import type { CatalogMarks } from '../catalog/catalog-marks.ts';
import { familyIdOf, type ProductMemory } from '../catalog/product-memory.ts';
import type { Healing } from '../events/recovery.ts';
import type { PhotoPreparations } from './photo-preparations.ts';
import type { ProductLoader } from './product-loader.ts';
import type { ProductModels } from './product-models.ts';

/** A product page on screen. Any object can stand for the page itself. */
export interface PageView {
  readonly page: object;
  readonly product: Product;
}

interface Surroundings {
  readonly details: ProductDetails;
  readonly loader: Pick<ProductLoader, 'load' | 'detail' | 'restore'>;
  readonly models: ProductModels;
  readonly memory: Pick<ProductMemory, 'removed'>;
  readonly photos: Pick<PhotoPreparations, 'refresh'>;
  readonly marks: CatalogMarks;
  readonly readRetry: Pick<CatalogReadRetry, 'request'>;
  readonly clock: Clock;
  readonly foreground: boolean;
  readonly notify: () => void;
}

const refreshEvery = 300_000;

/**
 * Keeps the product page on screen fresh: from the cache at once, then from the shop, and every five minutes. Late answers
 * for a page that was left are ignored.
 */
export class WatchedPage extends ChangeNotifier implements Healing {
  private readonly _hub: Surroundings;
  private _view: PageView | undefined;
  private _shownId: number | undefined;
  private _timer: Timer | undefined;

  constructor(hub: Surroundings) {
    super();
    this._hub = hub;
  }

  get view(): PageView | undefined {
    return this._view;
  }

  /** The chosen model, or the product itself. */
  get shownId(): number | undefined {
    return this._shownId;
  }

  /** The product to which everything on the page belongs. */
  get familyId(): number | undefined {
    return this._view && this._familyOf(this._view.product);
  }

  /** Something on the page could not be read in passing. */
  get isCutOff(): boolean {
    return this.keys.some((key) => isTransientCatalogFailure(this._hub.details.readError(key)));
  }

  watch(page: object, product: Product, selected: number | undefined): void {
    const isSame = this._shows(page, product.id);
    const shownId = selected ?? product.id;
    this._view = { page, product };
    if (!isSame) this._hub.models.forgetFailure(this._familyOf(product));
    if (!isSame || shownId !== this._shownId) {
      this._shownId = shownId;
      void this._hub.photos.refresh(shownId);
    }
    // Whoever comes back has what is no longer fresh read anyway.
    this._timer ??= this._hub.clock.every(refreshEvery, () => {
      if (this._hub.foreground) void this.refreshWithRetry();
    });
    void this.refreshWithRetry();
  }

  /** A page that another one has replaced has no say. */
  unwatch(page: object): void {
    if (this._view?.page !== page) return;
    this._view = undefined;
    this._shownId = undefined;
    this._timer?.cancel();
    this._timer = undefined;
  }

  /** Reads everything on the page that is not fresh. Never fails. */
  async refresh(): Promise<void> {
    if (!this._view) return;
    const { page, product } = this._view;
    const reads: Promise<unknown>[] = [this._prepare(page, product)];
    const shownId = this._shownId;
    if (shownId !== undefined && shownId !== product.id && shownId !== this._familyOf(product)) {
      // The page shows its own failures; the model comes with the next reading.
      reads.push(this._hub.loader.load(shownId, { allowSummary: false }).catch(() => undefined));
    }
    await Promise.all(reads);
  }

  /** Refreshes the page, soon once more when the shop could not answer, and then now and then until it does. */
  async refreshWithRetry(): Promise<void> {
    const moment = this._hub.marks.now();
    const view = this._view;
    await this.refresh();
    if (!view || !moment.isCurrent || !this._shows(view.page, view.product.id) || !this.isCutOff) return;
    this._hub.readRetry.request(moment.context, { pdp: { page: view.page, productId: view.product.id } });
    this.notifyListeners();
  }

  heal(): Promise<void> {
    return this.refreshWithRetry();
  }

  /** The shopper asks again for models that could not be read. */
  retryModels(): void {
    if (!this._view) return;
    const familyId = this._familyOf(this._view.product);
    this._hub.models.forgetFailure(familyId);
    this._hub.details.invalidate([ProductDetails.modelsKey(familyId)]);
    void this.refresh();
  }

  /** Whether something on the page belongs to these products, or to all when none are named. */
  isAffectedBy(ids: ReadonlySet<number> | undefined): boolean {
    if (!this._view) return false;
    return !ids || this._relatedIds.some((id) => ids.has(id));
  }

  /** The documents that the page shows. */
  get keys(): readonly string[] {
    if (!this._view) return [];
    const { loader } = this._hub;
    const { product } = this._view;
    const familyId = this._familyOf(product);
    const hasModels = (loader.detail(familyId) ?? product).type === 'variable';
    return [
      ProductDetails.productKey(product.id),
      ProductDetails.productKey(familyId),
      ProductDetails.productKey(this._shownId ?? product.id),
      ...(hasModels ? [ProductDetails.modelsKey(familyId)] : []),
    ];
  }

  /** No page is on screen, or everything on it was read from the shop a moment ago. */
  get isFresh(): boolean {
    const { details } = this._hub;
    return this.keys.every((key) => {
      const value = details.value(key);
      return value !== undefined && details.isFreshValue(key, value);
    });
  }

  /** The page is still on screen with the same product, or there still is none. */
  isStill(view: PageView | undefined): boolean {
    return view ? this._shows(view.page, view.product.id) : this._view === undefined;
  }

  isShowing({ page, productId }: ProductPageTarget): boolean {
    return this._shows(page, productId);
  }

  /** Everything that reading the page reads. */
  private get _relatedIds(): readonly number[] {
    if (!this._view) return [];
    const { product } = this._view;
    const familyId = this._familyOf(product);
    const models = this._hub.models.of(familyId) ?? [];
    return [product.id, familyId, this._shownId ?? product.id, ...models.map(({ id }) => id)];
  }

  private _shows(page: object, productId: number): boolean {
    return this._view?.page === page && this._view.product.id === productId;
  }

  private _familyOf(product: Product): number {
    return familyIdOf(this._hub.loader.detail(product.id) ?? product);
  }

  /** First what was known before, then what the shop says: the product, its family and all models. */
  private async _prepare(page: object, product: Product): Promise<void> {
    const { loader, models } = this._hub;
    const { id } = product;
    const familyId = familyIdOf(product);
    const isShown = () => this._shows(page, id);
    await this._restore(page, loader.restore(id));
    if (!isShown()) return;
    if (product.type === 'variable' || product.parentId > 0) {
      await this._restore(page, models.restore(familyId));
      if (!isShown()) return;
      if (models.hasRoute(product)) void models.load(this._familyMember(product, familyId));
    }
    try {
      let current = await this._load(id, familyId);
      if (!isShown()) return;
      const family = familyIdOf(current);
      if (family !== id) {
        await this._restore(page, models.restore(family));
        await this._restore(page, loader.restore(family));
        if (!isShown()) return;
        current = await loader.load(family, { allowSummary: false });
        if (!isShown()) return;
      }
      if (current.type === 'variable') await models.load(current);
    } catch {
      if (isShown()) models.markFailed(familyId); // the page shows it and offers another try
    }
  }

  /** A model that the shop no longer has leaves the page to its family. */
  private async _load(id: number, familyId: number): Promise<Product> {
    const { loader, memory } = this._hub;
    try {
      return await loader.load(id, { allowSummary: false });
    } catch (error) {
      if (familyId === id || !memory.removed.has(id)) throw error;
      return loader.load(familyId, { allowSummary: false });
    }
  }

  private async _restore(page: object, restoring: Promise<boolean>): Promise<void> {
    if ((await restoring) && this._view?.page === page) this._hub.notify();
  }

  /** The product whose models are wanted, as far as it is known. */
  private _familyMember(product: Product, familyId: number): Product {
    const known = this._hub.loader.detail(familyId);
    return known ?? (familyId === product.id ? product : new Product({ id: familyId }));
  }
}
