import type { AppState } from '../../../app-state/app-state.ts';
import { latinDigits } from '../../../base/digits.ts';
import { Product } from '../../../domain/product.ts';

export interface CodeChoice {
  readonly code: string;
  /** Nothing while the model behind the code is not known. */
  readonly model: Product | undefined;
}

/** The codes that a shopper can choose from; `known` are those that are shown until all models are there. */
export function codeChoices(
  product: Product,
  hub: Pick<AppState, 'modelsFor' | 'modelsReady'>,
  known: readonly string[],
): CodeChoice[] {
  const models = new Map<string, Product>();
  for (const model of hub.modelsFor(product.id) ?? []) {
    const code = model.sku.trim();
    const isOwn = model.parentId === product.id && model.type === 'variation' && model.id > 0;
    if (isOwn && Product.hasPublicTitle(model.name) && code !== '') models.set(code, model);
  }
  const codes = hub.modelsReady(product.id) ? [...models.keys()] : known;
  return codes.map((code) => ({ code, model: models.get(code) }));
}

/** Finds a choice by its code, its model's name or its part number, in any digits and letter case. */
export function matchesSearch({ code, model }: CodeChoice, search: string): boolean {
  return foldSearch(`${code} ${model?.name ?? ''} ${model?.partNumber ?? ''}`).includes(foldSearch(search));
}

function foldSearch(text: string): string {
  return latinDigits(text.toLowerCase()).replaceAll('٫', '.').trim();
}
