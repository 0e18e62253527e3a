import type { JsonObject } from '../base/json.ts';
import { sameJson } from '../base/same-json.ts';
import { Product } from './product.ts';

/**
 * Who has told a copy of a product; each says more than the one before. A list's row names no one, a tile is what was
 * kept of a longer copy, and a family tells of its models.
 */
const tellers = ['row', 'tile', 'family', 'page'] as const;
export type Teller = (typeof tellers)[number];

/** Of these a row may say a part only. */
const photoKeys = ['images', 'card_image', 'photo_status', 'product_photos', 'has_images'];
const modelKeys = ['variations', 'model_codes'];
const featureKeys = ['attributes'];

/** The copy with the name of who has told it. */
export function toldBy(teller: Teller, product: Product): Product {
  if ((product.json.told_by ?? 'row') === teller) return product;
  const { told_by: _, ...json } = product.json;
  return new Product(teller === 'row' ? json : { ...json, told_by: teller }, product.matchedVariationId);
}

/** The first copy may know what the second doesn't say. */
export function knowsMore(a: Product, b: Product): boolean {
  return depthOf(a) > depthOf(b);
}

/**
 * Merges two copies of a product. Price and stock are those of the newer one, and so is everything else, unless the
 * older one comes from somebody who knows more. Gives the very `known` when nothing is new.
 */
export function withNewerCopy(known: Product, next: Product): Product {
  if (next === known) return known;
  const json: JsonObject = {
    ...(knowsMore(known, next) ? withRow(known, next) : { ...known.json, ...next.json }),
    is_in_stock: next.inStock,
    stock_quantity: next.stockQuantity ?? null,
    prices: next.prices,
    is_purchasable: next.json.is_purchasable ?? null,
  };
  const isSame = Object.keys(json).every((name) => sameJson(json[name] ?? null, known.json[name] ?? null));
  return isSame ? known : new Product(json);
}

/** A row holds for all that it tells. Where it may say a part only, the longer word stays until the row contradicts it. */
function withRow(known: Product, row: Product): JsonObject {
  const { told_by = null } = known.json;
  const json: JsonObject = { ...known.json, ...row.json, told_by };
  const take = (keys: readonly string[], { json: source }: Product) => {
    for (const key of keys) {
      if (source[key] !== undefined) json[key] = source[key];
      else if (source === row.json) delete json[key];
    }
  };
  const photo = row.cardImage?.url;
  const hasOtherPhoto = photo ? photo !== known.cardImage?.url : Boolean(row.json.photo_status);
  take(photoKeys, hasOtherPhoto ? row : known);
  const codes = known.cardCodes();
  const hasOtherModels =
    row.variationCount !== known.variationCount || row.cardCodes().some((code) => !codes.includes(code));
  take(modelKeys, hasOtherModels ? row : known);
  take(featureKeys, known);
  // Some shops tell the maker's number among the features.
  if (row.partNumber && row.partNumber !== new Product(json).partNumber) take(featureKeys, row);
  return json;
}

function depthOf({ json }: Product): number {
  return tellers.indexOf(json.told_by as Teller);
}
