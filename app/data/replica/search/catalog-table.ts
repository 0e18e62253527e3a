import type { JsonObject } from '../../../base/json.ts';
import { localText } from '../../../base/local-text.ts';
import type { Product } from '../../../domain/product.ts';
import type { CheckedProduct } from '../snapshot/snapshot-check.ts';
import { DocumentSet } from './document-set.ts';
import { filterFacts } from './filter-facts.ts';
import type { SearchableModel } from './model-match.ts';
import { searchableText, searchableTexts } from './search-text.ts';
import { WordIndex } from './word-index.ts';

/**
 * Bitmap index of products and models: a set of numbers for each thing that listings ask. Products are numbered in the
 * stored order, their models behind them. Filled product by product, then asked.
 */
export class CatalogTable {
  readonly productCount: number;
  /** What decides about filters, by product. */
  readonly facts: Product[] = [];
  /** The same for the models of a product, where they are known. */
  readonly modelFacts = new Map<number, readonly Product[]>();
  /** Products that make some questions unanswerable: without texts, without a word on their stock, without sound models. */
  readonly textless: number[] = [];
  readonly stockless: number[] = [];
  readonly modelless: number[] = [];
  private readonly _names: string[] = [];
  private readonly _words = new WordIndex();
  private readonly _byCategory = new Map<number, number[]>();
  private readonly _models: SearchableModel[] = [];
  /** For each product the number of models before its own. */
  private readonly _modelStarts: number[] = [0];
  private readonly _parents: number[] = [];
  private readonly _inStock: number[] = [];
  private _stocked = new DocumentSet(0);
  private _byTitle: Uint32Array | undefined;

  constructor(productCount: number) {
    this.productCount = productCount;
  }

  /** Of products and models together. */
  get size(): number {
    return this.productCount + this._models.length;
  }

  add({ product, categories = [], models }: CheckedProduct): void {
    const { json } = product;
    const number = this.facts.length;
    this.facts.push(filterFacts(product));
    this._names.push(product.name);
    this._words.add(number, searchableTexts(product));
    if (product.inStock) this._inStock.push(number);
    if (!hasTexts(json)) this.textless.push(number);
    if (typeof json.is_in_stock !== 'boolean') this.stockless.push(number);
    for (const category of categories) {
      const members = this._byCategory.get(category);
      if (members) members.push(number);
      else this._byCategory.set(category, [number]);
    }
    if (product.type === 'variable' && !models?.every((model) => hasTexts(model.json))) {
      this.modelless.push(number);
    }
    if (models) this._addModels(number, models);
    this._modelStarts.push(this._models.length);
  }

  /** After the last product, before the first question. */
  finish(): void {
    this._words.build(this.size);
    this._stocked = this._setOf(this._inStock);
  }

  /** Everything that is in stock: products and models. */
  get stocked(): DocumentSet {
    return this._stocked;
  }

  get allProducts(): DocumentSet {
    return DocumentSet.full(this.productCount, this.size);
  }

  productsIn(categories: readonly number[]): DocumentSet {
    return this._setOf(categories.flatMap((category) => this._byCategory.get(category) ?? []));
  }

  /** What contains every token: products and models. */
  containing([first = '', ...others]: readonly string[]): DocumentSet {
    const found = this._words.containing(first);
    for (const token of others) found.intersect(this._words.containing(token));
    return found;
  }

  /** The product that a model belongs to. */
  parentOf(model: number): number {
    return this._parents[model - this.productCount] ?? 0;
  }

  modelsOf(product: number, inStock: boolean): readonly SearchableModel[] {
    const start = this._modelStarts[product] ?? 0;
    const models = this._models.slice(start, this._modelStarts[product + 1]);
    return inStock ? models.filter((_, at) => this._stocked.has(this.productCount + start + at)) : models;
  }

  /** All products by their names; equal ones by their ids. */
  get byTitle(): Uint32Array {
    if (!this._byTitle) {
      const titles = this._names.map(localText);
      this._byTitle = Uint32Array.from(titles.keys()).sort((a, b) => {
        const [first = '', second = ''] = [titles[a], titles[b]];
        if (first !== second) return first < second ? -1 : 1;
        return (this.facts[a]?.id ?? 0) - (this.facts[b]?.id ?? 0);
      });
    }
    return this._byTitle;
  }

  private _addModels(parent: number, models: readonly Product[]): void {
    for (const model of models) {
      this._words.add(this.size, searchableTexts(model));
      if (model.inStock) this._inStock.push(this.size);
      this._parents.push(parent);
      const code = localText(model.sku.trim());
      this._models.push({ id: model.id, code, text: searchableText(model) });
    }
    this.modelFacts.set(parent, models.map(filterFacts));
  }

  private _setOf(documents: readonly number[]): DocumentSet {
    const set = new DocumentSet(this.size);
    for (const document of documents) set.add(document);
    return set;
  }
}

function hasTexts({ name, sku }: JsonObject): boolean {
  return typeof name === 'string' && typeof sku === 'string';
}
