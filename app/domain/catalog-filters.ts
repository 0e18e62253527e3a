import { latinDigits } from '../base/digits.ts';
import { persianDecimal } from '../base/persian-decimal.ts';
import { CatalogFeature } from './catalog-feature.ts';
import type { Product } from './product.ts';

const highestPrice = 999_999_999_999;

/** Filters of a listing: features, and a price range in Toman. */
export class CatalogFilters {
  static readonly none = new CatalogFilters();

  readonly features: ReadonlySet<CatalogFeature>;
  readonly minPrice: number | undefined;
  readonly maxPrice: number | undefined;

  constructor(features: Iterable<CatalogFeature> = [], minPrice?: number, maxPrice?: number) {
    this.features = new Set(features);
    this.minPrice = minPrice;
    this.maxPrice = maxPrice;
  }

  /** Reads a price that a shopper typed, in Latin, Persian or Arabic digits; nothing for anything but 1 to 12 digits. */
  static parseToman(text: string): number | undefined {
    const digits = latinDigits(text.trim());
    return /^[0-9]{1,12}$/.test(digits) ? Number(digits) : undefined;
  }

  get active(): boolean {
    return this.features.size > 0 || this.hasPriceRange;
  }

  get hasPriceRange(): boolean {
    return this.minPrice !== undefined || this.maxPrice !== undefined;
  }

  get valid(): boolean {
    const lowest = this.minPrice ?? 0;
    const highest = this.maxPrice ?? highestPrice;
    return lowest >= 0 && highest <= highestPrice && lowest <= highest;
  }

  /** Request parameters, in the order that the shop's keys expect. */
  get parameters(): Map<string, string> {
    const parameters = new Map<string, string>();
    for (const feature of CatalogFeature.values) {
      if (this.features.has(feature)) parameters.set(feature.parameter, '1');
    }
    if (this.minPrice !== undefined) parameters.set('min_price', String(this.minPrice));
    if (this.maxPrice !== undefined) parameters.set('max_price', String(this.maxPrice));
    return parameters;
  }

  get priceLabel(): string {
    const parts: string[] = [];
    if (this.minPrice !== undefined) parts.push(`از ${persianDecimal(this.minPrice)}`);
    if (this.maxPrice !== undefined) parts.push(`تا ${persianDecimal(this.maxPrice)}`);
    return `${parts.join(' ')} تومان`;
  }

  toggle(feature: CatalogFeature): CatalogFilters {
    const features = new Set(this.features);
    if (!features.delete(feature)) features.add(feature);
    return new CatalogFilters(features, this.minPrice, this.maxPrice);
  }

  prices(min: number | undefined, max: number | undefined): CatalogFilters {
    return new CatalogFilters(this.features, min, max);
  }

  /**
   * Whether a product belongs to the filtered listing; nothing when its data cannot tell.
   * `appliedByServer` says that the shop has already held the prices of the product's models against the range.
   */
  matches(
    product: Product,
    { appliedByServer = false, models }: { appliedByServer?: boolean; models?: readonly Product[] } = {},
  ): boolean | undefined {
    let undecided = false;
    for (const feature of this.features) {
      const has = hasFeature(product, feature);
      if (has === false) return false;
      if (has === undefined) undecided = true;
    }
    if (this.hasPriceRange) {
      if (!product.inStock) return false;
      const met =
        product.type !== 'variable'
          ? this._priceMatches(product)
          : appliedByServer || this._anyModelMatches(product, models);
      if (!met) return met;
    }
    return undecided ? undefined : true;
  }

  private _anyModelMatches(product: Product, models: readonly Product[] | undefined): boolean | undefined {
    if (!models) return undefined;
    let undecided = false;
    for (const model of models) {
      // A list that holds foreign rows proves nothing about this product.
      if (model.parentId !== product.id || model.type !== 'variation') return undefined;
      const met = this._priceMatches(model);
      if (met) return true;
      if (met === undefined) undecided = true;
    }
    return undecided ? undefined : false;
  }

  private _priceMatches(product: Product): boolean | undefined {
    if (!product.inStock) return false;
    const { price, minorUnit, currency } = product;
    if (price === undefined || price < 0 || minorUnit < 0 || minorUnit > 6) return undefined;
    if (currency !== 'IRT' && currency !== 'IRR') return undefined;
    // Ten rials are one toman. The products outgrow what a number holds exactly.
    const scale = 10n ** BigInt(currency === 'IRR' ? minorUnit + 1 : minorUnit);
    const amount = BigInt(price);
    return (
      (this.minPrice === undefined || amount >= BigInt(this.minPrice) * scale) &&
      (this.maxPrice === undefined || amount <= BigInt(this.maxPrice) * scale)
    );
  }
}

function hasFeature(product: Product, feature: CatalogFeature): boolean | undefined {
  const flag = product.json[feature.parameter];
  if (typeof flag === 'boolean') return flag;
  if (feature === CatalogFeature.images) {
    return product.hasCardPhoto || (product.confirmedMissingPhoto ? false : undefined);
  }
  if (feature !== CatalogFeature.models) return undefined;
  if (product.type !== 'variable') return false;
  return product.variationCount === undefined ? undefined : product.variationCount >= 1;
}
