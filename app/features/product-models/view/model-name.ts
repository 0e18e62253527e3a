import { Product } from '../../../domain/product.ts';

/** What a model is called among the others of its family: its name without the family's. */
export function modelName(family: Product, model: Product): string {
  const prefix = `${family.name} - `;
  if (!model.name.toLowerCase().startsWith(prefix.toLowerCase())) return model.name;
  const rest = model.name.slice(prefix.length).trim();
  return Product.hasPublicTitle(rest) ? rest : model.name;
}
