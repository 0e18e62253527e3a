import { type JsonObject, objectList, textForm } from '../../base/json.ts';
import { sameItems } from '../../base/same-items.ts';
import { isReplicaAnswer, ProductDetails } from '../../data/product-details.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import { Product } from '../../domain/product.ts';
import { toldBy } from '../../domain/product-copy.ts';
import type { Bootstrap } from '../application/bootstrap.ts';
import type { ProductMemory } from '../catalog/product-memory.ts';
import type { ProductLoader } from './product-loader.ts';

interface Surroundings {
  readonly repository: Pick<StoreRepository, 'productModels'>;
  readonly details: ProductDetails;
  readonly memory: ProductMemory;
  readonly bootstrap: Pick<Bootstrap, 'capability'>;
  readonly loader: Pick<ProductLoader, 'detail'>;
  readonly notify: () => void;
}

/** Loads and caches the models (variants) of products. */
export class ProductModels {
  private readonly _hub: Surroundings;
  private readonly _failed = new Set<number>();
  /** The models in each document, as products. */
  private readonly _items = new WeakMap<JsonObject, readonly Product[]>();
  /** The lists that were handed out last, by document. */
  private readonly _shown = new WeakMap<JsonObject, readonly Product[]>();
  /** In which generation of the catalog each document was asked for; none for those that were kept. */
  private readonly _asked = new WeakMap<JsonObject, number>();

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** The models that are known; nothing while none were read. */
  of(productId: number): readonly Product[] | undefined {
    const document = this._document(productId);
    if (!document) return undefined;
    const { memory } = this._hub;
    const models = this._itemsOf(document)
      .filter(({ id }) => !memory.removed.has(id))
      .map((model) => memory.project(model));
    const shown = this._shown.get(document);
    if (shown && sameItems(shown, models)) return shown;
    this._shown.set(document, models);
    return models;
  }

  /** All models of the product are known. */
  isComplete(productId: number): boolean {
    return this._document(productId)?.complete === true;
  }

  hasFailed(productId: number): boolean {
    return this._failed.has(productId);
  }

  /** Something of the product's page could not be read. */
  markFailed(productId: number): void {
    if (this._failed.has(productId)) return;
    this._failed.add(productId);
    this._hub.notify();
  }

  /** The product's page is read anew: whether that fails is open. */
  forgetFailure(productId: number): void {
    if (this._failed.delete(productId)) this._hub.notify();
  }

  /** The shop gives the models of this product by the page. */
  hasRoute(product: Product): boolean {
    return this._hub.bootstrap.capability('product_models') || textForm(product.json.models_endpoint) !== '';
  }

  /** Reads the models. Never fails: `hasFailed` tells. */
  async load(product: Product): Promise<void> {
    const { details, memory, loader, repository, notify } = this._hub;
    const { id } = product;
    const key = ProductDetails.modelsKey(id);
    const before = details.value(key);
    try {
      const document = await details.load(key, async () => {
        const newest = loader.detail(id) ?? product;
        const { generation } = memory;
        const answer = await repository.productModels(newest, this.hasRoute(newest));
        if (!isReplicaAnswer(answer)) this._asked.set(answer, generation);
        return answer;
      });
      this._learn(document);
      if (this._failed.delete(id) || document !== before) notify();
    } catch {
      this.markFailed(id); // the page shows it and offers another try
    }
  }

  /** Takes up what this phone has kept of the product's models; false when there is nothing. */
  async restore(productId: number): Promise<boolean> {
    const document = await this._hub.details.restore(ProductDetails.modelsKey(productId));
    if (document) this._learn(document);
    return document !== undefined;
  }

  /** For a card in a list: shows what was known before, then reads the models. */
  async prepareCard(product: Product): Promise<void> {
    const { id } = product;
    const { memory, notify } = this._hub;
    if (product.type !== 'variable' || id <= 0 || memory.removed.has(id)) return;
    const before = this._document(id);
    await this.restore(id);
    if (this._document(id) !== before) notify();
    if (!memory.removed.has(id)) await this.load(product);
  }

  private _document(productId: number): JsonObject | undefined {
    return this._hub.details.value(ProductDetails.modelsKey(productId));
  }

  private _itemsOf(document: JsonObject): readonly Product[] {
    let items = this._items.get(document);
    if (!items) {
      items = objectList(document.items).map(Product.fromJson);
      this._items.set(document, items);
    }
    return items;
  }

  /** What was kept only adds to shorter copies of the models, such as those in the cart. */
  private _learn(document: JsonObject): void {
    const { memory } = this._hub;
    const models = this._itemsOf(document);
    const asked = this._asked.get(document);
    if (asked !== undefined) memory.remember(models, { by: 'family', asked });
    else memory.recall(models.filter(({ id }) => memory.get(id)).map((model) => toldBy('family', model)));
  }
}
