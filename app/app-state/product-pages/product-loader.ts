import { dropOldest } from '../../base/drop-oldest.ts';
import type { JsonObject } from '../../base/json.ts';
import { sameJson } from '../../base/same-json.ts';
import type { CloudCart } from '../../data/cloud-cart.ts';
import { isReplicaAnswer, ProductDetails } from '../../data/product-details.ts';
import { isMissing, isRefusal } from '../../data/shop-failures.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import { BoardPinout } from '../../domain/board-pinout.ts';
import { mergeProductPresentationSnapshot } from '../../domain/merge-product-presentation-snapshot.ts';
import { Product } from '../../domain/product.ts';
import { toldBy } from '../../domain/product-copy.ts';
import type { CatalogListing } from '../catalog/catalog-listing.ts';
import type { ProductMemory } from '../catalog/product-memory.ts';

export interface LoadOptions {
  /** What a list has shown may stand in while the shop is out of reach; true when not given. */
  readonly allowSummary?: boolean;
  /** Asks the shop even when the product was read a moment ago. */
  readonly forceRefresh?: boolean;
}

interface Surroundings {
  readonly repository: Pick<StoreRepository, 'product' | 'productPinout'>;
  readonly details: ProductDetails;
  readonly memory: ProductMemory;
  readonly listing: Pick<CatalogListing, 'removeProduct'>;
  readonly cart: Pick<CloudCart, 'lines' | 'projectCatalogProducts'>;
  readonly notify: () => void;
}

interface Detail {
  readonly document: JsonObject;
  readonly known: Product | undefined;
  readonly product: Product;
}

const mostDetails = 32;

/** Loads single products and their pinouts, and takes those that the shop no longer has out of everything. */
export class ProductLoader {
  private readonly _hub: Surroundings;
  /** The details that were handed out last, so that an unchanged product stays the same object. */
  private readonly _shown = new Map<number, Detail>();
  /** In which generation of the catalog each document was asked for; none for those that were kept. */
  private readonly _asked = new WeakMap<JsonObject, number>();

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** The product with its details. A product that the shop no longer has leaves every list, and the load fails. */
  async load(id: number, { allowSummary = true, forceRefresh = false }: LoadOptions = {}): Promise<Product> {
    const { details, memory, repository, notify } = this._hub;
    const key = ProductDetails.productKey(id);
    if (forceRefresh) details.invalidate([key]);
    const before = details.value(key);
    let document: JsonObject;
    let hasAnswered = false;
    try {
      document = await details.load(key, async () => {
        const { generation } = memory;
        const { json } = await repository.product(id);
        hasAnswered = true;
        if (!isReplicaAnswer(json)) this._asked.set(json, generation);
        return json;
      });
    } catch (error) {
      if (isMissing(error)) {
        this.remove(id);
        notify();
      }
      const summary = memory.get(id);
      if (!allowSummary || isRefusal(error) || !summary?.isPublicCatalogItem) throw error;
      return summary;
    }
    const wasRemoved = memory.readmit(id);
    const isNew = document !== before || wasRemoved;
    if (isNew || hasAnswered) this._learn(document);
    if (isNew) notify();
    return (details.isFreshValue(key, document) ? undefined : memory.get(id)) ?? new Product(document);
  }

  /** Takes up what this phone has kept of the product's page; false when there is nothing. */
  async restore(id: number): Promise<boolean> {
    const document = await this._hub.details.restore(ProductDetails.productKey(id));
    if (document) this._learn(document);
    return document !== undefined;
  }

  /** The details that are known, brought up to date with what lists have shown since. */
  detail(id: number): Product | undefined {
    const document = this._hub.details.value(ProductDetails.productKey(id));
    if (!document) return undefined;
    const known = this._hub.memory.get(id);
    const shown = this._shown.get(id);
    if (shown?.document === document && shown.known === known) return shown.product;
    const json = known ? mergeProductPresentationSnapshot(document, known.json) : document;
    const product = shown && sameJson(shown.product.json, json) ? shown.product : new Product(json);
    this._keep(id, { document, known, product });
    return product;
  }

  /** Nothing when the product has no pinout. */
  async loadPinout(id: number): Promise<BoardPinout | undefined> {
    const { details, repository } = this._hub;
    try {
      const document = await details.load(ProductDetails.pinoutKey(id), async () => {
        const pinout = await repository.productPinout(id);
        BoardPinout.fromJson(pinout, id); // a faulty diagram must not be kept
        return pinout;
      });
      return BoardPinout.fromJson(document, id);
    } catch (error) {
      if (isMissing(error)) return undefined;
      throw error;
    }
  }

  /** Takes a product that the shop no longer has out of every list; in the cart it can't be bought any more. */
  remove(id: number): void {
    const { details, memory, listing, cart } = this._hub;
    details.remove(ProductDetails.productKey(id));
    details.remove(ProductDetails.modelsKey(id));
    details.remove(ProductDetails.pinoutKey(id));
    memory.remove(id);
    listing.removeProduct(id);
    const line = cart.lines.get(id);
    if (!line) return;
    const json = { ...line.product.json, is_in_stock: false, is_purchasable: false };
    cart.projectCatalogProducts([new Product(json)]);
  }

  private _learn(document: JsonObject): void {
    const { memory } = this._hub;
    const asked = this._asked.get(document);
    if (asked === undefined) memory.recall([toldBy('page', new Product(document))]);
    else memory.remember([new Product(document)], { by: 'page', asked });
  }

  private _keep(id: number, detail: Detail): void {
    this._shown.delete(id);
    this._shown.set(id, detail);
    dropOldest(this._shown, mostDetails);
  }
}
