import type { JsonObject } from '../base/json.ts';
import { Product } from './product.ts';

const textPrices = ['price', 'regular_price', 'sale_price'];

/** The product map as the catalog keeps it: what is out of stock carries no price. */
export function publicCatalogProduct(json: JsonObject): JsonObject {
  const product = new Product(json);
  if (product.inStock) return json;
  const result: JsonObject = {
    ...json,
    prices: { ...product.prices, price: '', regular_price: '', sale_price: '', price_range: null },
    modified_at: null,
  };
  for (const key of [...textPrices, 'price_html']) {
    if (Object.hasOwn(json, key)) result[key] = '';
  }
  if (Object.hasOwn(json, 'price_updated_at')) result.price_updated_at = null;
  return result;
}
