import { isJsonObject, type JsonObject, type JsonValue, objectList } from '../../base/json.ts';
import { sameJson } from '../../base/same-json.ts';
import type { Capability } from '../../data/capability.ts';
import { bootstrapKey, readStoredBootstrap } from '../../data/stored-bootstrap.ts';
import { Category } from '../../domain/category.ts';
import { Product } from '../../domain/product.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { Preferences } from '../../platform/platform.ts';

/** Open to everybody, also where only public browsing is allowed. */
const publicCapabilities: ReadonlySet<Capability> = new Set<Capability>(['catalog', 'product_models', 'sse']);

/** The bootstrap as it was last read, from storage at first: feature flags (capabilities), categories, home page. */
export class Bootstrap {
  private readonly _auth: Pick<AuthController, 'privateContextAllowed'>;
  private _document: JsonObject;
  private _known: boolean;
  private _categories: readonly Category[];
  /** Readings that have begun, and those from which document and stories come. */
  private _reads = 0;
  private _documentRead = 0;
  private _storiesRead = 0;
  private _featured:
    | { readonly of: JsonValue | undefined; readonly products: readonly Product[] }
    | undefined;

  constructor(preferences: Preferences, auth: Pick<AuthController, 'privateContextAllowed'>) {
    this._auth = auth;
    this._document = readStoredBootstrap(preferences);
    this._known = preferences.has(bootstrapKey);
    this._categories = categoriesIn(this._document);
  }

  /** Works the categories and products out anew, whose names were read without all that there is to know. */
  readAgain(): void {
    this._categories = categoriesIn(this._document);
    this._featured = undefined;
  }

  get document(): JsonObject {
    return this._document;
  }

  /** The shop has been heard, in this run or an earlier one. */
  get known(): boolean {
    return this._known;
  }

  /** Takes the prefetched bootstrap, until the first reading brings it as well. */
  takePrefetched(document: JsonObject): void {
    this._document = document;
    this._categories = categoriesIn(document);
    this._known = true;
  }

  get heardInThisRun(): boolean {
    return this._documentRead > 0;
  }

  get categories(): readonly Category[] {
    return this._categories;
  }

  set categories(categories: readonly Category[]) {
    if (!sameJson(categories, this._categories)) this._categories = categories;
  }

  /** The products on the home page as the document has them. */
  get featured(): readonly Product[] {
    const of = this._document.featured;
    if (this._featured?.of !== of || !this._featured) {
      this._featured = { of, products: objectList(of).map(Product.fromJson) };
    }
    return this._featured.products;
  }

  /** Whether the shop offers something to this shopper. Only a plain "true" counts. */
  capability(name: Capability): boolean {
    if (!this._auth.privateContextAllowed && !publicCapabilities.has(name)) return false;
    return this.flag(name) === true;
  }

  /** What the document says under a capability's name, whoever asks. */
  flag(name: Capability): JsonValue | undefined {
    const { capabilities } = this._document;
    return isJsonObject(capabilities) && Object.hasOwn(capabilities, name) ? capabilities[name] : undefined;
  }

  endpoint(name: string): string | undefined {
    const { endpoints } = this._document;
    const address = isJsonObject(endpoints) && Object.hasOwn(endpoints, name) ? endpoints[name] : undefined;
    return typeof address === 'string' && address !== '' ? address : undefined;
  }

  /** A reading of the document or of its stories begins. Its number tells which of two answers is the newer one. */
  beginRead(): number {
    return ++this._reads;
  }

  isNewest(read: number): boolean {
    return read === this._reads;
  }

  /** Takes the answer to a reading, but for what a later one has brought already; whether its stories count. */
  take(document: JsonObject, read: number): boolean {
    if (read < this._documentRead) return false;
    const hasNewestStories = read > this._storiesRead;
    const next = hasNewestStories ? document : { ...document, carousels: this._document.carousels ?? [] };
    if (!sameJson(next, this._document)) this._document = next;
    const categories = categoriesIn(document);
    if (categories.length > 0) this.categories = categories;
    this._known = true;
    this._documentRead = read;
    if (hasNewestStories) this._storiesRead = read;
    return hasNewestStories;
  }

  takeStories(carousels: JsonValue[], read: number): void {
    if (!sameJson(carousels, this._document.carousels)) this._document = { ...this._document, carousels };
    this._storiesRead = read;
  }
}

function categoriesIn(document: JsonObject): readonly Category[] {
  return objectList(document.categories).map(Category.fromJson);
}
