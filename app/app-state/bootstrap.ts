import type { AuthController } from '../auth/auth-controller.ts';
import { Generation } from '../base/generation.ts';
import { isJsonObject, type JsonObject, type JsonValue, objectList } from '../base/json.ts';
import { sameJson } from '../base/same-json.ts';
import type { StoreRepository } from '../data/store-repository.ts';
import { Category } from '../domain/category.ts';
import { Product } from '../domain/product.ts';

/** Open to everybody, also where only public browsing is allowed. */
const publicCapabilities = new Set(['catalog', 'product_models', 'sse']);

/** What the shop said of itself when it was last heard, and what that allows. */
export class Bootstrap {
  /** Begins anew with every reading of the document or of its stories. */
  readonly reads = new Generation();
  private readonly _auth: Pick<AuthController, 'privateContextAllowed'>;
  private _document: JsonObject;
  private _known: boolean;
  private _categories: readonly Category[];
  private _featured:
    | { readonly of: JsonValue | undefined; readonly products: readonly Product[] }
    | undefined;

  constructor({
    repository,
    auth,
  }: {
    repository: Pick<StoreRepository, 'cachedBootstrap' | 'preferences'>;
    auth: Pick<AuthController, 'privateContextAllowed'>;
  }) {
    this._auth = auth;
    this._document = repository.cachedBootstrap();
    this._known = repository.preferences.has('bootstrap');
    this._categories = objectList(this._document['categories']).map(Category.fromJson);
  }

  get document(): JsonObject {
    return this._document;
  }

  /** The shop has been heard, in this run or an earlier one. */
  get known(): boolean {
    return this._known;
  }

  get categories(): readonly Category[] {
    return this._categories;
  }

  set categories(categories: readonly Category[]) {
    if (!sameJson(categories, this._categories)) this._categories = categories;
  }

  /** The products on the home page as the document has them. */
  get featured(): readonly Product[] {
    const of = this._document['featured'];
    if (this._featured?.of !== of || !this._featured) {
      this._featured = { of, products: objectList(of).map(Product.fromJson) };
    }
    return this._featured.products;
  }

  /** Whether the shop offers something to this shopper. Only a plain "true" counts. */
  capability(name: string): boolean {
    if (!this._auth.privateContextAllowed && !publicCapabilities.has(name)) return false;
    return this.flag(name) === true;
  }

  /** What the document says under a capability's name, whoever asks. */
  flag(name: string): JsonValue | undefined {
    const { capabilities } = this._document;
    return isJsonObject(capabilities) && Object.hasOwn(capabilities, name) ? capabilities[name] : undefined;
  }

  endpoint(name: string): string | undefined {
    const { endpoints } = this._document;
    const address = isJsonObject(endpoints) && Object.hasOwn(endpoints, name) ? endpoints[name] : undefined;
    return typeof address === 'string' && address !== '' ? address : undefined;
  }

  /** Takes a document that was read. `withStories` is false when newer stories have come in the meantime. */
  take(document: JsonObject, { withStories }: { withStories: boolean }): void {
    const next = { ...document };
    if (!withStories) {
      if (this._document['carousels'] === undefined) delete next['carousels'];
      else next['carousels'] = this._document['carousels'];
    }
    if (!sameJson(next, this._document)) this._document = next;
    this._known = true;
  }

  takeStories(carousels: JsonValue[]): void {
    if (!sameJson(carousels, this._document['carousels'])) this._document = { ...this._document, carousels };
  }
}
