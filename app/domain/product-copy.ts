import type { JsonObject } from '../base/json.ts';
import { sameJson } from '../base/same-json.ts';
import { Product } from './product.ts';

/**
 * Who has told a copy of a product; each says more than the one before. A list's row names no one, a tile is what was
 * kept of a longer copy, and a family tells of its models.
 */
const tellers = ['row', 'tile', 'family', 'page'] as const;
export type Teller = (typeof tellers)[number];

/** What a row says as well as anybody. Of all else it may say a part only. */
const rowKeys = [
  'name',
  'display_name',
  'zelvora_condition',
  'sku',
  'part_number',
  'permalink',
  'stock_status',
  'price',
  'regular_price',
  'sale_price',
  'price_html',
  'variation_count',
];
const photoKeys = ['images', 'card_image', 'photo_status', 'product_photos', 'has_images'];
const modelKeys = ['variations', 'model_codes'];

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
 * All that two copies know together. Price and stock are those of the newer one, and so is everything else, unless the older
 * one comes from somebody who knows more. Gives the very `known` when nothing is new.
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

function withRow(known: Product, row: Product): JsonObject {
  const json = { ...row.json, ...known.json };
  const take = (keys: readonly string[]) => {
    for (const key of keys) if (row.json[key] !== undefined) json[key] = row.json[key];
  };
  take(rowKeys);
  // Another photo, or other models: what the page has said of them is over.
  const photo = row.cardImage?.url;
  if (photo ? photo !== known.cardImage?.url : row.json.photo_status) {
    for (const key of photoKeys) delete json[key];
    take(photoKeys);
  }
  if (row.variationCount !== known.variationCount) take(modelKeys);
  return json;
}

function depthOf({ json }: Product): number {
  return tellers.indexOf(json.told_by as Teller);
}
