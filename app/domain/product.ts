import {
  intValue,
  isInteger,
  type JsonObject,
  objectList,
  objectMap,
  parseInteger,
  textForm,
} from '../base/json.ts';
import { plainText } from '../base/plain-text.ts';
import type { CatalogQuery } from './catalog-query.ts';
import { currencyName, moneyText } from './currency.ts';
import { partNumberOf } from './part-number.ts';
import { ProductCondition } from './product-condition.ts';
import type { ProductImage } from './product-image.ts';
import { currentProductPhotoActivities, type PhotoActivities } from './product-photo-activities.ts';
import type { ProductPhotoStage } from './product-photo-stage.ts';
import { cardPhotoOf, isPlaceholderPhoto, photosOf } from './product-photos.ts';
import { captionWithout, hasPublicTitle, modelCodeOf } from './product-title.ts';

/** A file or a page on the web. The title may be empty. */
export interface ProductResource {
  readonly title: string;
  readonly url: string;
}

/**
 * A shop product, read from the shop's JSON as it is asked for. Nothing here fails on odd data: what is
 * missing or of another type gives an empty value. The map must not change any more once it is wrapped.
 *
 * A new field is a getter here. If cards show it, `tile-json.ts` names its key too: otherwise cart and favourites lose it
 * when they are stored.
 */
export class Product {
  readonly json: JsonObject;
  /** The model that a search found, when the row shows its parent. */
  readonly matchedVariationId: number | undefined;

  // Views ask for these in every render; a product never changes, so each is worked out once.
  private _name: string | undefined;
  private _partNumber: string | undefined;
  private _modelLabel: string | undefined;
  private _description: string | undefined;
  private _summary: string | undefined;
  private _prices: JsonObject | undefined;
  private _modelCodes: ReadonlyMap<number, string> | undefined;
  private _images: readonly ProductImage[] | undefined;
  private _cardImage: ProductImage | null | undefined;
  private _photoActivities: PhotoActivities | null | undefined;

  constructor(json: JsonObject, matchedVariationId?: number) {
    this.json = json;
    this.matchedVariationId = matchedVariationId;
  }

  static readonly fromJson = (json: JsonObject): Product => new Product(json);

  /** A row of a listing. The model that a search matched is kept only where it can be told apart on the card. */
  static catalogRow(row: JsonObject, query: CatalogQuery): Product {
    if (!Object.hasOwn(row, 'matched_variation_id')) return new Product(row);
    const { matched_variation_id: match, ...json } = row;
    const product = new Product(json);
    const matches =
      query.search.trim() !== '' &&
      product._isVariableParent &&
      isInteger(match) &&
      match > 0 &&
      match !== product.id;
    return matches ? new Product(json, match) : product;
  }

  static hasPublicTitle(text: string): boolean {
    return hasPublicTitle(text);
  }

  get id(): number {
    return intValue(this.json.id);
  }

  /** 0 for a product that is not a model of another one. */
  get parentId(): number {
    return intValue(this.json.parent_id);
  }

  /** "simple", "variable" (it has models) or "variation" (it is one). */
  get type(): string {
    return textForm(this.json.type, 'simple');
  }

  get variationCount(): number | undefined {
    const count = this.json.variation_count;
    return this.type === 'variable' && isInteger(count) && count >= 0 ? count : undefined;
  }

  get variations(): JsonObject[] {
    return objectList(this.json.variations);
  }

  get attributes(): JsonObject[] {
    return objectList(this.json.attributes);
  }

  /** Files and guides for who has bought it, or thinks of it. */
  get resources(): ProductResource[] {
    return objectList(this.json.resources ?? this.json.documents).map(({ title, name, url }) => ({
      title: plainText(title) || plainText(name),
      url: textForm(url),
    }));
  }

  get sku(): string {
    return textForm(this.json.sku);
  }

  /** Pieces that the shop has; nothing when it does not count them. */
  get stockQuantity(): number | undefined {
    return parseInteger(textForm(this.json.stock_quantity));
  }

  get link(): string {
    return textForm(this.json.permalink);
  }

  get description(): string {
    this._description ??= plainText(this.json.description);
    return this._description;
  }

  /** The same with the shop's markup. */
  get descriptionHtml(): string {
    return textForm(this.json.description);
  }

  get summary(): string {
    this._summary ??= plainText(this.json.short_description);
    return this._summary;
  }

  /**
   * The shop has settled what the product's page shows besides price and stock: texts, photos and pinout are its own, and
   * what is missing is meant to be. Else a model borrows from its family what it lacks.
   */
  get hasResolvedPresentation(): boolean {
    return this.json.content_presentation_resolved === true;
  }

  /** What the shop says of its pins, such as "available". With another word a pinout that was read before is old. */
  get pinoutApplicability(): string {
    return textForm(this.json.pinout_applicability);
  }

  get condition(): ProductCondition | undefined {
    return ProductCondition.read(this.json.zelvora_condition);
  }

  get name(): string {
    this._name ??= this._readName();
    return this._name;
  }

  get isPublicCatalogItem(): boolean {
    return this.id >= 1 && hasPublicTitle(this.name);
  }

  get partNumber(): string {
    this._partNumber ??= partNumberOf(this.json);
    return this._partNumber;
  }

  /** The part number, or the model code that the name ends in. */
  get modelLabel(): string {
    this._modelLabel ??= this.partNumber || modelCodeOf(this.name);
    return this._modelLabel;
  }

  get cardCaption(): string {
    return captionWithout(this.modelLabel, this.name);
  }

  get inStock(): boolean {
    const flag = this.json.is_in_stock;
    return typeof flag === 'boolean' ? flag : this.json.stock_status === 'instock';
  }

  /** Everything that can be put in a cart as it is: a variable product only through one of its models. */
  get purchasable(): boolean {
    return (
      this.inStock &&
      this.type !== 'variable' &&
      this.price !== undefined &&
      this.json.is_purchasable !== false
    );
  }

  get prices(): Readonly<JsonObject> {
    this._prices ??= objectMap(this.json.prices);
    return this._prices;
  }

  get currency(): string {
    return textForm(this.prices.currency_code);
  }

  get currencyLabel(): string {
    return currencyName(this.currency);
  }

  get minorUnit(): number {
    return intValue(this.prices.currency_minor_unit);
  }

  /** In minor units of the currency; nothing while the product is out of stock. */
  get price(): number | undefined {
    return this._priceOf('price');
  }

  get regularPrice(): number | undefined {
    return this._priceOf('regular_price');
  }

  /** True when the models cost different amounts and `price` is the lowest. */
  get hasStartingPrice(): boolean {
    const price = this.price;
    if (this.type !== 'variable' || price === undefined) return false;
    const range = objectMap(this.prices.price_range);
    const lowest = parseInteger(textForm(range.min_amount));
    const highest = parseInteger(textForm(range.max_amount));
    return lowest === price && highest !== undefined && lowest < highest;
  }

  get formattedPrice(): string {
    const price = this.price;
    if (price === undefined) return 'مشاهده جزئیات';
    return `${this.hasStartingPrice ? 'از ' : ''}${this.money(price)}`;
  }

  /** An amount in minor units of this product's currency, as the shopper reads it. */
  money(amount: number): string {
    const scale = 10 ** Math.max(0, this.minorUnit);
    return moneyText(amount / scale, this.currency);
  }

  get images(): readonly ProductImage[] {
    this._images ??= photosOf(this.json);
    return this._images;
  }

  /** The photo that stands for the product in lists. */
  get cardImage(): ProductImage | undefined {
    if (this._cardImage === undefined) this._cardImage = cardPhotoOf(this.json, this.images) ?? null;
    return this._cardImage ?? undefined;
  }

  /** False also while the photos are just not known. */
  get hasCardPhoto(): boolean {
    const address = this.cardImage?.url || this.cardImage?.thumbnailUrl || '';
    return address !== '' && !isPlaceholderPhoto(address);
  }

  /** Why there is no photo: "none" was taken, or it is "temporarily_unavailable". Empty when the shop does not say. */
  get photoStatus(): string {
    return textForm(this.json.photo_status);
  }

  /** True only when the shop says that there is no photo; a product without photos may just not be known well. */
  get confirmedMissingPhoto(): boolean {
    return this.photoStatus === 'none' && !this.cardImage && this.images.length === 0;
  }

  get photoActivities(): PhotoActivities | undefined {
    if (this._photoActivities === undefined) {
      const { preparation } = objectMap(this.json.product_photos);
      this._photoActivities = currentProductPhotoActivities(preparation, this.id) ?? null;
    }
    return this._photoActivities ?? undefined;
  }

  ownsPhoto(image: ProductImage): boolean {
    if (!image.captureId || image.sourceProductId !== this.id) return false;
    return this.images.filter((other) => other.captureId === image.captureId).length <= 1;
  }

  stageForPhoto(image: ProductImage | undefined): ProductPhotoStage | undefined {
    if (!image || !this.ownsPhoto(image)) return undefined;
    return this.photoActivities?.get(image.captureId)?.stage;
  }

  /** The codes on the product's card: the matched model's alone, or the product's own and those of its models. */
  cardCodes({ models }: { models?: readonly Product[] } = {}): string[] {
    const own = this.sku.trim();
    if (this.type !== 'variable') return own ? [own] : [];
    const codes = models ? this._codesOfModels(models) : this._listedCodes;
    const matched = this.matchedVariationId === undefined ? undefined : codes.get(this.matchedVariationId);
    if (matched) return [matched];
    return [...new Set(own ? [own, ...codes.values()] : codes.values())];
  }

  /** The product to keep when newer data of it arrives: the search match survives. */
  withCatalogUpdate(next: Product): Product {
    const keepsMatch = this.matchedVariationId !== undefined && next.id === this.id && next._isVariableParent;
    return keepsMatch ? new Product(next.json, this.matchedVariationId) : next;
  }

  get withoutSearchMatch(): Product {
    return this.matchedVariationId === undefined ? this : new Product(this.json);
  }

  private get _listedCodes(): ReadonlyMap<number, string> {
    this._modelCodes ??= this._readModelCodes();
    return this._modelCodes;
  }

  private get _isVariableParent(): boolean {
    return this.type === 'variable' && this.parentId === 0;
  }

  private _priceOf(key: string): number | undefined {
    return this.inStock ? parseInteger(textForm(this.prices[key])) : undefined;
  }

  private _readName(): string {
    const display = this.json.display_name;
    if (typeof display === 'string' && display.trim() !== '' && this.condition) {
      const title = plainText(display).trim();
      if (hasPublicTitle(title)) return title;
    }
    return plainText(this.json.name);
  }

  private _readModelCodes(): Map<number, string> {
    const codes = new Map<number, string>();
    for (const row of [...this.variations, ...objectList(this.json.model_codes)]) {
      const parent = row.parent_id ?? undefined;
      if (parent !== undefined && intValue(parent) !== this.id) continue;
      const id = intValue(row.id);
      const code = typeof row.sku === 'string' ? row.sku.trim() : '';
      if (id > 0 && id !== this.id && code) codes.set(id, code);
    }
    return codes;
  }

  private _codesOfModels(models: readonly Product[]): Map<number, string> {
    const codes = new Map<number, string>();
    for (const model of models) {
      const code = model.sku.trim();
      const isOwn = model.parentId === this.id && model.type === 'variation';
      if (isOwn && model.id > 0 && model.id !== this.id && code) codes.set(model.id, code);
    }
    return codes;
  }
}
