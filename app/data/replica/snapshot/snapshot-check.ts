/*
 * Reads a stored snapshot back and holds it to the rules of `SnapshotBuilder`. `begin` tests the
 * pointer and gives a checker, `next` takes the pages one after another from the first, and
 * `isWhole` gives the verdict on the sums once all are through. Ids, bytes and model counts add up
 * across the pages, so a page can't be skipped or given twice. A broken rule is told by returning
 * nothing or false; the pointer's own flags decide whether the tree and the completeness of models
 * are demanded.
 */
import { isInteger, isJsonObject, type JsonObject, objectMap, parseObject } from '../../../base/json.ts';
import { productsPerPage } from '../../../domain/catalog-query.ts';
import { isCatalogRevision } from '../../../domain/catalog-revision.ts';
import { Product } from '../../../domain/product.ts';
import { publicCatalogProduct } from '../../../domain/public-catalog-product.ts';
import {
  maxSnapshotBytes,
  maxSnapshotPages,
  maxStoredBytes,
  snapshotPageKey,
} from '../../catalog-storage.ts';
import { type CategoryTree, categoryIdsOf, maxPageMemberships, readCategoryTree } from './category-tree.ts';
import { expectedItems } from './snapshot-builder.ts';
import { completeModels } from './stored-models.ts';

/**
 * An empty `categories` is not the same as nothing: the product is then known to be in no
 * category.
 */
export interface CheckedProduct {
  readonly product: Product;
  /** Nothing when the category tree is not complete. */
  readonly categories: readonly number[] | undefined;
  /** Nothing for a product without models, or whose models are not all there. */
  readonly models: readonly Product[] | undefined;
}

/** Validates a stored snapshot page by page, by the rules under which it was written. */
export class SnapshotCheck {
  readonly revision: string;
  readonly total: number;
  private readonly _pointer: JsonObject;
  private readonly _pageCount: number;
  private _tree: CategoryTree | undefined;
  private _page = 0;
  private _bytes = 0;
  private _modelParents = 0;
  private readonly _productIds = new Set<number>();
  private readonly _modelIds = new Set<number>();

  /**
   * Private, so that a checker exists only for a pointer that passed `begin`.
   */
  private constructor(pointer: JsonObject, revision: string, total: number, pageCount: number) {
    this._pointer = pointer;
    this.revision = revision;
    this.total = total;
    this._pageCount = pageCount;
  }

  /** Nothing when the pointer names no complete snapshot. */
  static begin(text: string): SnapshotCheck | undefined {
    const pointer = parseObject(text);
    const { complete, revision, total, pages } = pointer;
    if (complete !== true || !isCatalogRevision(revision) || !isInteger(total) || total < 0) return undefined;
    // With 20 products a page, 45 products need 3 pages; an empty catalog still has 1. A total
    // beyond the cap can pass here, but the capped pages can't hold that many products, so
    // `isWhole` fails.
    const count = Math.min(maxSnapshotPages, Math.max(1, Math.ceil(total / productsPerPage)));
    const isListed =
      Array.isArray(pages) &&
      pages.length === count &&
      pages.every((key, index) => key === snapshotPageKey(revision, index + 1));
    return isListed ? new SnapshotCheck(pointer, revision, total, count) : undefined;
  }

  /** The categories; nothing when they are not complete. */
  get tree(): CategoryTree | undefined {
    return this._tree;
  }

  /** The products of the next page; nothing when it breaks a rule. */
  next(bytes: Uint8Array): readonly CheckedProduct[] | undefined {
    // Counted before anything is tested: after a refused page the counters have moved on, and the
    // same checker can't try it again.
    this._page++;
    this._bytes += bytes.length;
    if (bytes.length > maxStoredBytes || this._bytes > maxSnapshotBytes) return undefined;
    const page = parseObject(bytes);
    // The tree must be taken before the products, whose categories are looked up in it.
    // `_isInPlace` also proves that `items` is a list of objects, on which the cast below relies.
    if (!this._isInPlace(page) || !this._takeTree(page)) return undefined;
    const checked: CheckedProduct[] = [];
    let memberships = 0;
    for (const item of page.items as JsonObject[]) {
      const product = this._check(item, page);
      if (!product) return undefined;
      memberships += product.categories?.length ?? 0;
      checked.push(product);
    }
    // The builder only lowers its flag at this limit. That agrees with a refusal here, because
    // without the flag no tree is loaded and each product adds 0.
    return memberships <= maxPageMemberships ? checked : undefined;
  }

  /** After the last page: nothing is missing and nothing stands there twice. */
  isWhole(): boolean {
    const {
      models_complete: modelsComplete,
      model_parent_count: parents,
      model_count: models,
    } = this._pointer;
    const hasAllModels =
      modelsComplete !== true || (parents === this._modelParents && models === this._modelIds.size);
    // Since `_check` lets no product id through twice, an equal size means that none is missing.
    return this._page === this._pageCount && this._productIds.size === this.total && hasAllModels;
  }

  private _isInPlace({ items, revision, pagination }: JsonObject): boolean {
    const { page, per_page: perPage, total, has_more: hasMore } = objectMap(pagination);
    return (
      Array.isArray(items) &&
      items.every(isJsonObject) &&
      items.length === expectedItems(this.total, this._page) &&
      revision === this.revision &&
      page === this._page &&
      perPage === productsPerPage &&
      total === this.total &&
      hasMore === this._page < this._pageCount
    );
  }

  /** The tree stands on the first page and nowhere else. */
  private _takeTree({ taxonomy_snapshot: snapshot }: JsonObject): boolean {
    // The stored tree is not even looked at then: `_tree` stays empty, and products pass without
    // categories.
    if (this._pointer.taxonomy_complete !== true) return true;
    if (this._page > 1) return snapshot === undefined;
    this._tree = readCategoryTree(snapshot, this.revision);
    return this._tree !== undefined;
  }

  private _check(item: JsonObject, page: JsonObject): CheckedProduct | undefined {
    const product = new Product(item);
    const categories = this._tree && categoryIdsOf(item, this._tree);
    // An id may come first as a model and later as a product, or the other way round. This line
    // finds the first case, the loop over the models below the second.
    const isNew = !this._productIds.has(product.id) && !this._modelIds.has(product.id);
    if (!isNew || !product.isPublicCatalogItem || (this._tree && !categories)) return undefined;
    // Added before the models are tested, so that a model with the id of its own parent is refused
    // too.
    this._productIds.add(product.id);
    // Read whatever the pointer says. Unless it promises all models, a gap is passed on as
    // nothing, and no model is counted or its id remembered.
    const models = storedModels(product, page, this.revision)?.products;
    if (this._pointer.models_complete === true && product.type === 'variable') {
      if (!models) return undefined;
      this._modelParents++;
      for (const { id } of models) {
        if (this._modelIds.has(id) || this._productIds.has(id)) return undefined;
        this._modelIds.add(id);
      }
    }
    return { product, categories, models };
  }
}

/** The stored answer with all models of a product; nothing when it has none, or not all of them are there. */
export function storedModels(
  product: Product,
  page: JsonObject,
  revision: string,
): { readonly answer: JsonObject; readonly products: readonly Product[] } | undefined {
  if (product.type !== 'variable') return undefined;
  const answer = objectMap(objectMap(page.models)[product.id]);
  // The test the answer passed before it was stored: revision, parent, total and each model must
  // still agree.
  const models = completeModels(answer, product, revision);
  if (typeof models === 'string') return undefined;
  const products = models.map(({ json }) => new Product(publicCatalogProduct(json)));
  return { answer: { ...answer, items: products.map(({ json }) => json) }, products };
}
