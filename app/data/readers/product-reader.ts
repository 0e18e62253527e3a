import { inGroups } from '../../base/in-groups.ts';
import { intValue, isJsonObject, type JsonObject, objectMap } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { publicCatalogProduct } from '../../domain/public-catalog-product.ts';
import { isMissing, isOvertaken, isRefusal } from '../shop-failures.ts';
import type { StoreApiRoutes } from '../store-api-routes.ts';
import { StoreException } from '../store-exception.ts';
import { ModelPages } from './model-pages.ts';
import { orStoreApi } from './or-store-api.ts';
import type { StoreReader } from './store-reader.ts';

export interface ModelOptions {
  /** Asked before each page; anything but true ends the read with status 409. */
  readonly continueRead?: () => Promise<boolean>;
  /** The state of the catalog that the models must belong to; nothing stands in for them then. */
  readonly expectedRevision?: string;
}

/** Reads single products, and the models of those that have some. */
export class ProductReader {
  private readonly _reader: StoreReader;
  private readonly _routes: StoreApiRoutes;
  private readonly _localModels: (productId: number) => Promise<JsonObject | undefined>;

  /** `localModels` asks the offline catalog. */
  constructor(
    reader: StoreReader,
    apiRoutes: StoreApiRoutes,
    localModels: (productId: number) => Promise<JsonObject | undefined>,
  ) {
    this._reader = reader;
    this._routes = apiRoutes;
    this._localModels = localModels;
  }

  /** Fails with status 404 when the shop has no such product, or answers with another one. */
  async product(id: number): Promise<Product> {
    const body = objectMap(
      await orStoreApi(
        () => this._reader.get(`${this._routes.prefix}/products/${id}`),
        () => this._reader.get(`/wp-json/wc/store/v1/products/${id}`),
      ),
    );
    const json = Object.hasOwn(body, 'item') ? objectMap(body.item) : body;
    const product = new Product(publicCatalogProduct(json));
    if (product.id !== id || !product.isPublicCatalogItem) throw new StoreException(404);
    return product;
  }

  /**
   * The models of a product as a document with "items" and "complete". `useRoute` says that the shop
   * gives them by the page; otherwise each is read as a product of its own.
   */
  async productModels(product: Product, useRoute: boolean, options: ModelOptions = {}): Promise<JsonObject> {
    try {
      return useRoute ? await this._readRoute(product.id, options) : await this._readEach(product);
    } catch (error) {
      if (options.expectedRevision !== undefined || isRefusal(error, 408, 409, 429)) throw error;
      const local = await this._localModels(product.id);
      if (!local) throw error;
      return local;
    }
  }

  private async _readRoute(productId: number, options: ModelOptions): Promise<JsonObject> {
    try {
      return await this._readPages(productId, options);
    } catch (error) {
      if (!isOvertaken(error) || options.expectedRevision !== undefined) throw error;
      return await this._readPages(productId, options); // once more, on the new state of the catalog
    }
  }

  private async _readPages(
    productId: number,
    { continueRead, expectedRevision }: ModelOptions,
  ): Promise<JsonObject> {
    const pages = new ModelPages(productId, expectedRevision);
    const path = `${this._routes.prefix}/products/${productId}/models`;
    for (let page = 1; ; page++) {
      if (continueRead && (await continueRead()) !== true) throw new StoreException(409);
      if (!pages.add(await this._reader.get(path, pages.parameters(page)), page)) return pages.document();
    }
  }

  private async _readEach(product: Product): Promise<JsonObject> {
    const ids = [...new Set(product.variations.map(({ id }) => intValue(id)).filter((id) => id >= 1))];
    const items = (await inGroups(ids, (id) => this._readModel(id, product.id))).filter(isJsonObject);
    return { items, complete: items.length === product.variationCount };
  }

  /** Nothing for a model that the shop no longer has. */
  private async _readModel(id: number, parentId: number): Promise<JsonObject | undefined> {
    const model = await this.product(id).catch((error: unknown) => {
      if (isMissing(error)) return undefined;
      throw error;
    });
    if (model && (model.type !== 'variation' || model.parentId !== parentId)) throw new StoreException(502);
    return model?.json;
  }
}
