/*
 * Turns the raw attributes of a product into names and values to read. For a model it starts from
 * what the whole family shares, lays the model's own attributes over that, and then adds the value
 * it has for each varying attribute. Names and values pass through `plainText`, so markup and
 * entities from the shop do not reach the shopper.
 */
import { intValue, type JsonObject, objectList, objectMap, textForm } from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';
import type { Product } from '../../domain/product.ts';

/** What the shopper reads of an attribute. */
export interface Specification {
  readonly name: string;
  readonly values: readonly string[];
}

/** The attributes of a product; a model has the one value of each that makes it this model. */
export function specificationsOf(product: Product, parent: Product): readonly Specification[] {
  return attributesOf(product, parent).map((attribute) => ({
    name: plainText(attribute.name),
    values: valuesOf(attribute),
  }));
}

function attributesOf(product: Product, parent: Product): readonly JsonObject[] {
  // The family itself lists every value of its varying attributes, so nothing is narrowed down.
  if (product.id === parent.id) return parent.attributes;
  // A Map keeps a key at its first place when it is set again: the model's own value replaces the
  // family's without moving, and new keys go to the end.
  const specifications = new Map<string, JsonObject>();
  const varying = parent.attributes.filter(({ variation }) => variation === true);
  for (const attribute of parent.attributes) {
    if (attribute.variation !== true) specifications.set(keyOf(attribute), attribute);
  }
  // Must come after the family's shared attributes to win over them, and before the varying ones,
  // whose single value wins in turn.
  for (const attribute of product.attributes) specifications.set(keyOf(attribute), attribute);
  const values = valuesOfModel(product, parent);
  for (const attribute of varying) {
    const value = modelValue(attribute, values, product.sku);
    if (value !== undefined)
      specifications.set(keyOf(attribute), { name: attribute.name ?? '', options: [value] });
  }
  return [...specifications.values()];
}

function valuesOf({ terms, options }: JsonObject): readonly string[] {
  const names = objectList(terms).map(({ name }) => plainText(name));
  // Options count only when there are no terms; with neither, the list of values is empty.
  return names.length === 0 && Array.isArray(options) ? options.map(plainText) : names;
}

function keyOf({ slug, name }: JsonObject): string {
  // An attribute without a slug goes by its name, so family and model must agree on one of the two
  // to meet under the same key.
  return textForm(slug ?? name);
}

/** Which values the model was made of, by the keys of the attributes. */
function valuesOfModel(product: Product, parent: Product): JsonObject {
  const own = objectMap(product.json.variation_attributes);
  // The model's own record is used whole and never mixed with the family's, which is asked only
  // when the model has none.
  if (Object.keys(own).length > 0) return own;
  return objectMap(parent.variations.find(({ id }) => intValue(id) === product.id)?.attributes);
}

/** Nothing when the model has no value, or one that the family does not know. */
function modelValue(attribute: JsonObject, values: JsonObject, sku: string): string | undefined {
  const key = keyOf(attribute);
  // The value may be stored with or without the prefix: for `pa_color`, `attribute_pa_color` is
  // tried first and then `pa_color`.
  const value = plainText(values[`attribute_${key}`] ?? values[key]).trim();
  if (value === '') return undefined;
  const term = objectList(attribute.terms).find(({ slug }) => textForm(slug) === value);
  const text = plainText(term ? term.name : value);
  // Under a `pa_` key, a value that is no term has to be among the options. Under other keys free
  // text is taken as it is, such as "20 cm" for `length`.
  if (key.startsWith('pa_') && !term) {
    const { options } = attribute;
    if (!Array.isArray(options) || !options.some((option) => textForm(option) === text)) return undefined;
  }
  const code = ` [${sku}]`;
  // The ending goes only if it is this model's own code: "Green [S71]" becomes "Green" for S71 and
  // stays for S72.
  return sku !== '' && text.endsWith(code) ? text.slice(0, -code.length) : text;
}
