/*
 * Turns checked catalog pages into the UTF-8 texts that are stored, and writes the pointer that
 * lists them. The first page fixes revision, total and category tree in the constructor; then
 * every page, the first included, goes through `add` in order, because its number comes from the
 * count of pages kept so far. Wrong products or models, or too many bytes, end the run with a
 * `RunEnd`, while trouble with categories merely lowers a flag. `checkWhole` belongs after the
 * last page and before `pointer`, which states completeness without testing it.
 */
import type { JsonObject } from '../../../base/json.ts';
import { encodeUtf8, utf8Length } from '../../../base/utf8.ts';
import type { CatalogPage } from '../../../domain/catalog-page.ts';
import { productsPerPage } from '../../../domain/catalog-query.ts';
import type { Product } from '../../../domain/product.ts';
import { publicCatalogProduct } from '../../../domain/public-catalog-product.ts';
import {
  maxSnapshotBytes,
  maxSnapshotPages,
  maxStoredBytes,
  snapshotPageKey,
} from '../../catalog-storage.ts';
import { RunEnd } from '../run-end.ts';
import {
  type CategoryTree,
  categoryIdsOf,
  maxPageMemberships,
  projectCategoryTree,
  readCategoryTree,
} from './category-tree.ts';
import { completeModels } from './stored-models.ts';

/** A page whose total and revision have been checked. */
export interface ReplicaPage extends CatalogPage {
  readonly total: number;
  readonly revision: string;
}

/** Builds a snapshot page by page, and validates it. The stored format is written here and nowhere else. */
export class SnapshotBuilder {
  /**
   * Insertion order matters: `pointer` lists these keys as they stand, and `SnapshotCheck.begin`
   * accepts them only in page order.
   */
  readonly pages = new Map<string, Uint8Array>();
  private readonly _revision: string;
  private readonly _total: number;
  private readonly _tree: CategoryTree | undefined;
  /**
   * Goes from true to false and never back. Page 1 may already be encoded with a complete tree
   * when a later page lowers it, so the pointer has the last word.
   */
  private _taxonomyComplete: boolean;
  private readonly _productIds = new Set<number>();
  private readonly _modelIds = new Set<number>();
  private _modelParents = 0;
  private _storedBytes = 0;

  constructor(first: ReplicaPage) {
    if (first.total > productsPerPage * maxSnapshotPages) throw new RunEnd('capacityExceeded');
    this._revision = first.revision;
    this._total = first.total;
    this._tree = readCategoryTree(first.taxonomySnapshot, first.revision);
    this._taxonomyComplete = this._tree !== undefined;
  }

  /** Takes the next page, with the shop's answers about the models of its products. */
  add(page: ReplicaPage, answers: ReadonlyMap<number, JsonObject>): void {
    const number = this.pages.size + 1;
    if (number > 1 && page.taxonomySnapshot !== undefined) this._taxonomyComplete = false;
    this._takeProducts(page, number);

    const items = JSON.stringify(page.products.map(({ json }) => publicCatalogProduct(json)));
    let text = `{"items":${items},"revision":${JSON.stringify(this._revision)}`;
    if (number === 1) text += `,"taxonomy_snapshot":${JSON.stringify(this._taxonomy)}`;
    this._mustFit(text);
    const models: string[] = [];
    for (const product of page.products) {
      if (product.type !== 'variable') continue;
      // A variable product without an answer gets an empty one, which `completeModels` turns down
      // as 'models': the run ends instead of storing a gap.
      const answer = this._takeModels(answers.get(product.id) ?? {}, product);
      models.push(`"${product.id}":${JSON.stringify(answer)}`);
      this._mustFit(text, ...models);
      this._modelParents++;
    }
    if (models.length > 0) text += `,"models":{${models.join(',')}}`;
    const pagination = {
      page: number,
      per_page: productsPerPage,
      total: this._total,
      has_more: productsPerPage * number < this._total,
    };
    text += `,"pagination":${JSON.stringify(pagination)}}`;
    // The checks above left out the pagination and the commas and braces around the models; this
    // one measures the final text.
    this._mustFit(text);
    const stored = encodeUtf8(text);
    this._storedBytes += stored.length;
    this.pages.set(snapshotPageKey(this._revision, number), stored);
  }

  /** After the last page: every product is there once, and none is another one's model. */
  checkWhole(): void {
    // Only possible at the end, since a model's id may turn up as a product on a later page.
    // Repeated products were refused in `add`, so a size below the total means that some are
    // missing.
    const overlaps = [...this._modelIds].some((id) => this._productIds.has(id));
    if (overlaps || this._productIds.size !== this._total) throw new RunEnd('invalidResponse', 'overlap');
  }

  /** The categories were not the same when the first page was read again. */
  distrustTaxonomy(): void {
    this._taxonomyComplete = false;
  }

  pointer(at: number, dirtyToken: string): string {
    return JSON.stringify({
      revision: this._revision,
      total: this._total,
      complete: true,
      models_complete: true,
      taxonomy_requested: true,
      taxonomy_complete: this._taxonomyComplete,
      model_parent_count: this._modelParents,
      model_count: this._modelIds.size,
      at,
      pages: [...this.pages.keys()],
      dirty_token: dirtyToken,
    });
  }

  private get _taxonomy(): JsonObject {
    return projectCategoryTree(this._tree, this._revision);
  }

  /** Refuses a page as soon as what is known of it breaks the limits. */
  private _mustFit(...texts: readonly string[]): void {
    const room = Math.min(maxStoredBytes, maxSnapshotBytes - this._storedBytes);
    const units = texts.reduce((sum, text) => sum + text.length, 0);
    // With 1,000 units there are at most 3,000 bytes, so if 5,000 are left the exact count is
    // skipped.
    if (units * 3 <= room) return; // no character takes more bytes than that: nothing to count
    const bytes = texts.reduce((sum, text) => sum + utf8Length(text), 0);
    if (bytes > room) throw new RunEnd('capacityExceeded');
  }

  private _takeProducts({ products, hasMore }: ReplicaPage, number: number): void {
    let memberships = 0;
    for (const product of products) {
      if (!product.isPublicCatalogItem || this._productIds.has(product.id)) {
        throw new RunEnd('invalidResponse', 'productIdentity');
      }
      this._productIds.add(product.id);
      // An empty list still counts as known categories. Nothing comes back without a tree, or when
      // an id is repeated or not in the tree.
      const categories = this._tree && categoryIdsOf(product.json, this._tree);
      if (!categories) this._taxonomyComplete = false;
      else memberships += categories.length;
    }
    if (memberships > maxPageMemberships) this._taxonomyComplete = false;
    const expected = expectedItems(this._total, number);
    if (products.length !== expected || hasMore !== productsPerPage * number < this._total) {
      throw new RunEnd('invalidResponse', 'pagination');
    }
  }

  private _takeModels(answer: JsonObject, product: Product): JsonObject {
    const models = completeModels(answer, product, this._revision);
    if (typeof models === 'string') throw new RunEnd('invalidResponse', models);
    // `completeModels` has already refused doubles within one answer; this finds a model that two
    // products claim.
    for (const { id } of models) {
      if (this._modelIds.has(id)) throw new RunEnd('invalidResponse', 'modelIdentity');
      this._modelIds.add(id);
    }
    // The other fields of the answer stay, because `storedModels` puts it through `completeModels`
    // again when it is read.
    return { ...answer, items: models.map(({ json }) => publicCatalogProduct(json)) };
  }
}

/** How many products page `number` of a catalog has. */
export function expectedItems(total: number, number: number): number {
  // With 20 products a page and 45 in all, page 3 has 45 - 40 = 5, and page 4 has 0 rather than
  // -15.
  return Math.min(productsPerPage, Math.max(0, total - productsPerPage * (number - 1)));
}

/** What must not change while the catalog is read: the first page's tree and its products' places in it. */
export function categoryFingerprint({
  taxonomySnapshot,
  products,
  revision,
}: ReplicaPage): string | undefined {
  const tree = readCategoryTree(taxonomySnapshot, revision);
  if (!tree) return undefined;
  const memberships: JsonObject[] = [];
  for (const { id, json } of products) {
    const categories = categoryIdsOf(json, tree);
    if (!categories) return undefined;
    // Sorted, so that the same categories in another order give the same text. The order of the
    // products is kept and does count.
    memberships.push({ id, category_ids: categories.toSorted((a, b) => a - b) });
  }
  return JSON.stringify({ tree: projectCategoryTree(tree, revision), memberships });
}
