/*
 * Plays the shop for tests: it answers page and model reads from JSON objects in memory and logs
 * them in `reads`. A page goes through the real `readCatalogPage` before `spoilPage` may change
 * it, so tests damage a parsed page, while `spoilModels` gets the raw answer. Tests may change
 * `revision` and `products` between reads, and the next page shows it. `snapshot` uses the same
 * two read methods and packs the result without a replica or a database.
 */
import type { JsonObject } from '../../base/json.ts';
import type { CatalogPage } from '../../domain/catalog-page.ts';
import { CatalogQuery, productsPerPage } from '../../domain/catalog-query.ts';
import type { Product } from '../../domain/product.ts';
import { readCatalogPage } from '../readers/catalog-page-reader.ts';
import { isTransientCatalogFailure } from '../shop-failures.ts';
import type { ReplicaReaders } from './reading/page-source.ts';
import { type ReplicaPage, SnapshotBuilder } from './snapshot/snapshot-builder.ts';

/** For tests: a shop with any catalog, whose answers can be spoiled on their way. */
export class SampleCatalog implements ReplicaReaders {
  revision = 'r1';
  products: JsonObject[];
  /** Categories with their parents. */
  terms: JsonObject[] = [
    { id: 1, parent: 0 },
    { id: 2, parent: 1 },
    { id: 3, parent: 0 },
  ];
  /** Models by the product that has them. */
  models = new Map<number, JsonObject[]>();
  /** What was read: page numbers, and "m" with the product for models. */
  readonly reads: (number | string)[] = [];
  spoilPage: (page: CatalogPage, number: number) => CatalogPage | Promise<CatalogPage> = (page) => page;
  spoilModels: (answer: JsonObject) => JsonObject = (answer) => answer;

  constructor(products: number | JsonObject[]) {
    this.products = Array.isArray(products)
      ? products
      : Array.from({ length: products }, (_, index) => sampleProduct(index + 1));
  }

  /** Gives a product these models. */
  addModels(productId: number, models: JsonObject[]): this {
    this.models.set(productId, models);
    // The product is changed in place, so it must be there already; with an unknown id only the
    // models are kept and no product becomes variable.
    const product = this.products.find(({ id }) => id === productId);
    if (product) Object.assign(product, { type: 'variable', variation_count: models.length });
    return this;
  }

  async readPage(number: number): Promise<CatalogPage> {
    this.reads.push(number);
    const { revision } = this;
    // With 30 products and 24 to a page, page 2 ends at 48: the slice holds the last 6, and
    // `has_more` is false because 48 is not below 30.
    const end = number * productsPerPage;
    const total = this.products.length;
    const answer: JsonObject = {
      items: structuredClone(this.products.slice(end - productsPerPage, end)),
      revision,
      pagination: { page: number, per_page: productsPerPage, total, has_more: end < total },
    };
    if (number === 1) {
      const schema = 'zelvora.product-category-tree.v1';
      answer.taxonomy_snapshot = { schema, revision, complete: true, terms: this.terms };
    }
    return this.spoilPage(readCatalogPage(answer, CatalogQuery.all), number);
  }

  async readModels({ id }: Product, revision: string): Promise<JsonObject> {
    this.reads.push(`m${id}`);
    // A product without models gets a complete, empty list. The revision is the one that the
    // caller named, not the shop's present one.
    const items = this.models.get(id) ?? [];
    return this.spoilModels({
      parent_id: id,
      revision,
      total: items.length,
      items,
      complete: true,
      cached: false,
    });
  }

  /** The first page, as the offline catalog stores it. */
  async snapshot(): Promise<SnapshotBuilder> {
    // Nothing after the first page is taken, so a larger shop is cut short here.
    const page = (await this.readPage(1)) as ReplicaPage;
    const answers = await Promise.all(
      page.products.map((product) => this.readModels(product, page.revision)),
    );
    const snapshot = new SnapshotBuilder(page);
    snapshot.add(page, new Map(answers.map((answer) => [Number(answer.parent_id), answer])));
    return snapshot;
  }

  isTransient(error: unknown): boolean {
    return isTransientCatalogFailure(error);
  }
}

/**
 * Category 2 lies under 1, so a sample product is found in both unless `more`, which is spread
 * last, says otherwise.
 */
export function sampleProduct(id: number, more: JsonObject = {}): JsonObject {
  return {
    id,
    name: `Board ${id}`,
    sku: `S${id}`,
    type: 'simple',
    is_in_stock: true,
    prices: { price: '1000', currency_code: 'IRT', currency_minor_unit: 0 },
    categories_complete: true,
    category_ids: [2],
    ...more,
  };
}

export function sampleModel(parent: number, id: number, more: JsonObject = {}): JsonObject {
  return sampleProduct(id, { type: 'variation', parent_id: parent, name: `Model ${id}`, ...more });
}
