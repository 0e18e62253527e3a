import { isJsonObject, type JsonObject } from '../../../base/json.ts';
import { Product } from '../../../domain/product.ts';
import type { CatalogValidationIssue } from '../replica-outcome.ts';

/**
 * The models in an answer, when it holds every model of this product at this state of the catalog;
 * otherwise what is wrong with it. Whether a model also stands elsewhere is the caller's question.
 */
export function completeModels(
  answer: JsonObject,
  product: Product,
  revision: string,
): readonly Product[] | Extract<CatalogValidationIssue, 'models' | 'modelIdentity'> {
  const { items, total } = answer;
  const count = product.variationCount;
  const isComplete =
    answer.complete === true &&
    answer.cached === false &&
    answer.catalog_replica_cached !== true &&
    answer.revision === revision &&
    answer.parent_id === product.id &&
    Array.isArray(items) &&
    items.every(isJsonObject) &&
    total === items.length &&
    (count === undefined || count === items.length);
  if (!isComplete) return 'models';
  const models = items.map(Product.fromJson);
  const areOwn = models.every(
    (model) => model.isPublicCatalogItem && model.type === 'variation' && model.parentId === product.id,
  );
  return areOwn && new Set(models.map((model) => model.id)).size === models.length ? models : 'modelIdentity';
}
