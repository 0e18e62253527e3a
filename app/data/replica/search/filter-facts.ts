/*
 * Reduces a product to the fields that decide about filters, so that an index can keep these small
 * facts in place of the whole product.
 */
import type { JsonObject } from '../../../base/json.ts';
import { CatalogFeature } from '../../../domain/catalog-feature.ts';
import { CatalogFilters } from '../../../domain/catalog-filters.ts';
import { Product } from '../../../domain/product.ts';

const onlyPhotos = new CatalogFilters([CatalogFeature.images]);

/** The part of a product on which filters depend: `CatalogFilters.matches` gives the same for both. */
export function filterFacts(product: Product): Product {
  const { json, id, type, prices } = product;
  const facts: JsonObject = {
    id,
    type,
    parent_id: product.parentId,
    is_in_stock: product.inStock,
    variation_count: json.variation_count ?? null,
    prices: {
      price: prices.price ?? null,
      currency_code: prices.currency_code ?? null,
      currency_minor_unit: prices.currency_minor_unit ?? null,
    },
  };
  for (const { parameter } of CatalogFeature.values) facts[parameter] = json[parameter] ?? null;
  // The photos themselves are left out of the facts. Where the product has no plain yes or no, the
  // full product is asked now, and an undecided answer is stored as null.
  if (typeof json[CatalogFeature.images.parameter] !== 'boolean') {
    facts[CatalogFeature.images.parameter] = onlyPhotos.matches(product) ?? null;
  }
  return new Product(facts);
}
