/*
 * Turns a product's raw attributes into a map from plain-text name to joined values, leaving out
 * those without a name or a value.
 */
import { type JsonObject, objectList } from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';
import type { Product } from '../../domain/product.ts';

/** A product's specifications by name, as the shop orders them. */
export function productSpecs(product: Product | undefined): ReadonlyMap<string, string> {
  const specs = new Map<string, string>();
  for (const attribute of product?.attributes ?? []) {
    const name = plainText(attribute.name).trim();
    const values = valuesOf(attribute);
    // Setting a name again replaces its value, yet a Map keeps the key's original position.
    if (name !== '' && values.length > 0) specs.set(name, values.join('، '));
  }
  return specs;
}

function valuesOf({ options, terms }: JsonObject): string[] {
  // An `options` array wins even when empty; `terms` are read only if `options` is no array.
  const values = Array.isArray(options) ? options : objectList(terms).map(({ name }) => name);
  return values.map(plainText).filter((value) => value.trim() !== '');
}
