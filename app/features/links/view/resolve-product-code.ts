import { StateError } from '../../../base/errors.ts';
import type { Product } from '../../../domain/product.ts';

/** Finds the one product, or model of a product, with this code among the results of a search for it. */
export async function resolveProductCode(
  products: readonly Product[],
  code: string,
  load: (id: number) => Promise<Product>,
): Promise<Product> {
  const [candidate, ...others] = products.filter(
    ({ sku, matchedVariationId }) => sku === code || matchedVariationId !== undefined,
  );
  if (!candidate || others.length > 0) throw new StateError('Product code not found or ambiguous');
  const { matchedVariationId } = candidate;
  const id = matchedVariationId ?? candidate.id;
  const product = await load(id);
  const isMatch = product.id === id && product.sku === code && product.isPublicCatalogItem;
  const isItsModel =
    matchedVariationId === undefined || (product.type === 'variation' && product.parentId === candidate.id);
  if (!isMatch || !isItsModel) throw new StateError('Product code changed');
  return product;
}
