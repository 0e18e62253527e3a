import type { AppState } from '../../../app-state/app-state.ts';
import type { Product } from '../../../domain/product.ts';

/** The item codes of a product and its models. The one that a search has found comes first. */
export function codesFor(
  product: Product,
  hub: Pick<AppState, 'modelsFor' | 'modelsReady'>,
): readonly string[] {
  const models =
    product.type === 'variable' && hub.modelsReady(product.id) ? hub.modelsFor(product.id) : undefined;
  const codes = product.cardCodes(models ? { models } : {});
  if (product.matchedVariationId === undefined) return codes;
  return [...new Set([...codes, ...product.withoutSearchMatch.cardCodes(models ? { models } : {})])];
}
