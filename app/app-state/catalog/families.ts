import type { Product } from '../../domain/product.ts';

/** Index of products and their models, in both directions. */
export class Families {
  readonly products: ReadonlyMap<number, Product>;
  private readonly _models = new Map<number, number[]>();

  constructor(products: ReadonlyMap<number, Product>) {
    this.products = products;
    for (const [id, { parentId }] of products) {
      if (parentId < 1) continue;
      const models = this._models.get(parentId);
      if (models) models.push(id);
      else this._models.set(parentId, [id]);
    }
  }

  /** Products with their models, and models with their products. */
  with(ids: ReadonlySet<number>): ReadonlySet<number> {
    const family = new Set(ids);
    for (const id of ids) {
      const { parentId = 0 } = this.products.get(id) ?? {};
      if (parentId >= 1) family.add(parentId);
      for (const model of this._models.get(id) ?? []) family.add(model);
    }
    return family;
  }
}
