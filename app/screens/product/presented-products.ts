import type { AppState } from '../../app-state/app-state.ts';
import { intValue, type JsonObject, objectMap } from '../../base/json.ts';
import { sameItems } from '../../base/same-items.ts';
import { Product } from '../../domain/product.ts';

type Known = Pick<AppState, 'productDetail' | 'productRemoved' | 'modelsFor' | 'modelsReady'>;

/**
 * Resolves which product each page shows: the one that it was opened with, a model of it, or the family of a model. It
 * is memoised, and stays the same object while what the hub knows gives the same.
 */
export class PresentedProducts {
  private readonly _hub: Known;
  private readonly _products: readonly Product[];
  /** What the shopper has chosen on each page; an entry without a model stands for the family itself. */
  private readonly _selectedModels = new Map<number, number | undefined>();
  private readonly _withoutMatch = new WeakMap<Product, Product>();
  private readonly _unknownFamilies = new WeakMap<Product, Product>();
  private readonly _previews = new WeakMap<Product, ReadonlyMap<number, Product>>();
  private readonly _models = new WeakMap<Product, readonly Product[]>();

  constructor(hub: Known, products: readonly Product[]) {
    this._hub = hub;
    this._products = products;
  }

  select(page: number, modelId: number | undefined): void {
    this._selectedModels.set(page, modelId);
  }

  hasSelection(page: number): boolean {
    return this._selectedModels.has(page);
  }

  /** The product that the page was opened with. */
  seed(page: number): Product {
    const product = this._products[page];
    if (!product) throw new RangeError(`No page ${page}`);
    return product;
  }

  /** The same with its details, as soon as they are known. */
  detailProduct(page: number): Product {
    const seed = this.seed(page);
    return this._hub.productDetail(seed.id) ?? once(this._withoutMatch, seed, () => seed.withoutSearchMatch);
  }

  /** The family to which everything on the page belongs; a product without one is its own. */
  parent(page: number): Product {
    const product = this.detailProduct(page);
    const { parentId, name } = product;
    if (parentId <= 0) return product;
    return (
      this._hub.productDetail(parentId) ??
      once(this._unknownFamilies, product, () => new Product({ id: parentId, type: 'variable', name }))
    );
  }

  /** The id of the model to show, if it is one. */
  selected(page: number): number | undefined {
    if (this._selectedModels.has(page)) return this._selectedModels.get(page);
    const product = this.detailProduct(page);
    if (product.parentId > 0) return product.id;
    const match = this.seed(page).matchedVariationId;
    if (match === undefined || product.type !== 'variable' || !this._hub.modelsReady(product.id))
      return undefined;
    const [model, ...others] = (this._hub.modelsFor(product.id) ?? []).filter(({ id }) => id === match);
    const isConfirmed =
      model?.type === 'variation' &&
      model.parentId === product.id &&
      model.isPublicCatalogItem &&
      others.length === 0;
    return isConfirmed ? match : undefined;
  }

  /** All models of a family, or those that are known until all have come. */
  models(parent: Product): readonly Product[] {
    const known = this._hub.modelsFor(parent.id);
    if (this._hub.modelsReady(parent.id)) return known ?? none;
    const models = new Map(
      [...once(this._previews, parent, () => modelsNamedBy(parent))].filter(
        ([id]) => !this._hub.productRemoved(id),
      ),
    );
    for (const model of known ?? none) models.set(model.id, model);
    const before = this._models.get(parent);
    const list = [...models.values()];
    if (before && sameItems(before, list)) return before;
    this._models.set(parent, list);
    return list;
  }

  /** The product that the page is about now. */
  presentation(page: number): Product {
    const product = this.detailProduct(page);
    const parent = this.parent(page);
    const selected = this.selected(page);
    if (selected === undefined) return product.parentId < 1 ? product : parent;
    if (this._hub.productRemoved(selected)) return parent;
    const model = this.models(parent).find(({ id }) => id === selected);
    if (model) {
      const detail = this._hub.productDetail(selected);
      return detail?.hasResolvedPresentation ? detail : model;
    }
    if (this._hub.modelsReady(parent.id)) return parent;
    return product.id === selected ? product : parent;
  }

  /** The shop no longer has it. A model that has gone leaves the page to its family. */
  removed(page: number): boolean {
    const parentId = this.parent(page).id;
    return this._hub.productRemoved(parentId);
  }
}

const none: readonly Product[] = [];

/** The models that a family itself names, by their ids. They can't be bought before the shop has told more. */
function modelsNamedBy(parent: Product): ReadonlyMap<number, Product> {
  const models = new Map<number, Product>();
  for (const item of parent.variations) {
    const id = intValue(item.id);
    if (id > 0) models.set(id, new Product(previewOf(item, parent)));
  }
  return models;
}

function previewOf(item: JsonObject, parent: Product): JsonObject {
  const image = objectMap(item.image);
  return {
    ...item,
    type: 'variation',
    parent_id: parent.id,
    is_purchasable: false,
    prices: {
      price: item.price ?? null,
      currency_code: parent.currency,
      currency_minor_unit: parent.minorUnit,
    },
    images: Object.keys(image).length > 0 ? [image] : [],
  };
}

/** Makes something of a product once, so that it stays the same object. */
function once<T>(made: WeakMap<Product, T>, of: Product, make: () => T): T {
  const known = made.get(of);
  if (known !== undefined) return known;
  const value = make();
  made.set(of, value);
  return value;
}
