/*
 * Answers listing questions from a stored catalog held in memory. A page that passes the check is
 * kept twice, as bytes in the stored pages and as facts in the table, and both count products by
 * the same running number. `begin`, `add` and `finish` must succeed in that order before `page`
 * answers. A question then becomes a set of product numbers, narrowed by category, stock, photos,
 * search and filters, put in order and cut out of the stored bytes. Where the data can't settle
 * the question, the result is undefined rather than a guess.
 */
import { type JsonObject, objectList, parseObject } from '../../../base/json.ts';
import { CatalogFeature } from '../../../domain/catalog-feature.ts';
import { CatalogFilters } from '../../../domain/catalog-filters.ts';
import { CatalogQuery, productsPerPage } from '../../../domain/catalog-query.ts';
import { PortableProduct } from '../../../domain/portable-product.ts';
import { Product } from '../../../domain/product.ts';
import { withDescendants } from '../snapshot/category-tree.ts';
import { SnapshotCheck, storedModels } from '../snapshot/snapshot-check.ts';
import { CatalogTable } from './catalog-table.ts';
import { DocumentSet } from './document-set.ts';
import { ModelMatch } from './model-match.ts';
import { searchTokens } from './search-text.ts';
import type { PageQuestion, PortableRow, SnapshotIndex } from './snapshot-index.ts';
import { StoredPages } from './stored-pages.ts';

/**
 * Both limits are inclusive: 256 UTF-16 units in 16 tokens are still answered, one more of either
 * is not.
 */
const longestSearch = 256;
const mostTokens = 16;
/** The sorts for which the stored order stands; it is the shop's own. */
const shopSorts: readonly string[] = ['auto', 'explore', 'relevance'];

/** Query engine over the stored catalog: answers listings as the shop would, or not at all. */
export class LocalCatalog implements SnapshotIndex {
  private _check: SnapshotCheck | undefined;
  private _isWhole = false;
  private _table = new CatalogTable(0);
  private readonly _pages = new StoredPages();
  /** Where each product is stored, by its id. */
  private readonly _places = new Map<number, number>();
  /** The same for products with models. */
  private readonly _families = new Map<number, number>();
  /**
   * Built by the first question that needs it, since that means parsing the products one by one.
   */
  private _withPhoto: DocumentSet | undefined;

  /**
   * A refused pointer leaves `_check` undefined, so the first page given to `add` fails, and so
   * does `finish`.
   */
  begin(pointer: string): boolean {
    this._check = SnapshotCheck.begin(pointer);
    this._table = new CatalogTable(this._check?.total ?? 0);
    return this._check !== undefined;
  }

  /**
   * Pages must come in stored order, because products are numbered as they arrive. An array may be
   * kept without copying, so its bytes must not change afterwards.
   */
  add(pages: readonly Uint8Array[]): boolean {
    for (const page of pages) {
      const products = this._check?.next(page);
      if (!products) return false;
      this._pages.add(page);
      for (const checked of products) {
        // Taken before the table grows: with 100 products stored, the next one gets 100, which is
        // also its number in `_pages`.
        this._places.set(checked.product.id, this._table.facts.length);
        if (checked.models) this._families.set(checked.product.id, this._table.facts.length);
        this._table.add(checked);
      }
    }
    return true;
  }

  finish(): boolean {
    this._isWhole = this._check?.isWhole() ?? false;
    if (this._isWhole) this._table.finish();
    return this._isWhole;
  }

  /**
   * Undefined means that the question can't be answered here; a search without hits still gets an
   * answer, with an empty list.
   */
  page(question: PageQuestion): string | undefined {
    if (!this._isWhole) return undefined;
    const { features, minPrice, maxPrice, page } = question;
    const wanted = CatalogFeature.values.filter((feature) => features.includes(feature.parameter));
    const filters = new CatalogFilters(wanted, minPrice, maxPrice);
    const query = new CatalogQuery({ ...question, filters });
    const tokens = searchTokens(query.search);
    const candidates = isAnswerable(query, tokens) ? this._candidates(query) : undefined;
    // Undefined stands for no search at all, which keeps all candidates; an empty set stands for a
    // search that found nothing.
    const found = tokens.length > 0 ? this._table.containing(tokens) : undefined;
    const rows = candidates && this._search(candidates, found, query.inStock);
    if (!rows || !this._filter(rows, filters)) return undefined;

    // Pages count from 1. With n products a page, page 2 has end 2n: `_ordered` yields up to 2n
    // rows and the slice drops the first n.
    const end = page * productsPerPage;
    const match = new ModelMatch(query.search, tokens);
    const items = this._ordered(rows, query, end)
      .slice(end - productsPerPage)
      .map((product) => {
        // A model is named only where the product itself lacks the tokens. Otherwise the list
        // stays empty and `meant` gives undefined.
        const isFoundByModel = found && !found.has(product);
        const models = isFoundByModel ? this._table.modelsOf(product, query.inStock) : [];
        return this._row(product, match.meant(models));
      });
    const rest = {
      revision: this._revision,
      local_query: true,
      applied_filters: filters.active ? Object.fromEntries(filters.parameters) : undefined,
      pagination: { page, per_page: productsPerPage, total: rows.count, has_more: end < rows.count },
    };
    // The slice removes the opening brace of `rest`, so its members continue the object begun by
    // hand. Product texts thus go in without being parsed and written again.
    return `{"items":[${items.join(',')}],${JSON.stringify(rest).slice(1)}`;
  }

  products(ids: readonly number[]): string {
    // Compared with undefined because place 0 is a valid one. Unknown ids drop out; the order
    // asked for and repeated ids remain.
    const places = ids.map((id) => this._places.get(id)).filter((place) => place !== undefined);
    return `[${places.map((place) => this._pages.product(place)).join()}]`;
  }

  models(productId: number): string | undefined {
    const product = this._families.get(productId);
    if (product === undefined) return undefined;
    // The models are read from the page that holds their product, hence the whole page is parsed.
    const page = this._pages.pageOf(product);
    const models = storedModels(new Product(this._json(product)), page, this._revision);
    return models && JSON.stringify(models.answer);
  }

  portableRows(): readonly PortableRow[] {
    const rows: PortableRow[] = [];
    for (let index = 0; index < this._pages.count; index++) {
      const page = this._pages.page(index);
      for (const product of objectList(page.items).map(Product.fromJson)) {
        for (const each of [product, ...(storedModels(product, page, this._revision)?.products ?? [])]) {
          const { id, code, name } = PortableProduct.fromProduct(each);
          rows.push([id, code, name]);
        }
      }
    }
    return rows;
  }

  dispose(): void {
    // Nothing outlives the object itself.
  }

  private get _revision(): string {
    return this._check?.revision ?? '';
  }

  /** Everything that the query would show if nothing were searched; nothing when that can't be told. */
  private _candidates(query: CatalogQuery): DocumentSet | undefined {
    const { textless, stockless, stocked } = this._table;
    const candidates = this._productsOf(query.category);
    // One such product among the candidates leaves the whole question open; outside the chosen
    // category it does no harm.
    if (!candidates || textless.some((product) => candidates.has(product))) return undefined;
    if (query.inStock) {
      if (stockless.some((product) => candidates.has(product))) return undefined;
      candidates.intersect(stocked);
    }
    if (query.requiresBrowsePhoto) candidates.intersect(this._photographed(query));
    return candidates;
  }

  private _productsOf(category: number | undefined): DocumentSet | undefined {
    if (category === undefined) return this._table.allProducts;
    const tree = this._check?.tree;
    // A category that the tree doesn't know gives undefined, not an empty listing.
    return tree?.has(category) ? this._table.productsIn(withDescendants(tree, category)) : undefined;
  }

  /** The candidates that were found themselves or through a model; nothing when a model can't be judged. */
  private _search(
    candidates: DocumentSet,
    found: DocumentSet | undefined,
    inStock: boolean,
  ): DocumentSet | undefined {
    if (!found) return candidates;
    const { productCount, modelless, stocked } = this._table;
    // A product found by its own text is a row whatever its models say, so only those not found
    // make the result uncertain.
    if (modelless.some((product) => candidates.has(product) && !found.has(product))) return undefined;
    // A copy, because `page` still needs `found` to tell direct hits from those through a model.
    const rows = found.copy();
    // Documents from `productCount` on are models: with 10 products, document 12 is a model and
    // brings in its parent. If stock is asked for, a model outside `stocked` brings in nothing.
    for (const model of found.from(productCount)) {
      if (!inStock || stocked.has(model)) rows.add(this._table.parentOf(model));
    }
    // Takes out parents outside the candidates, along with the model numbers that came with the
    // copy.
    rows.intersect(candidates);
    return rows;
  }

  /** Leaves only what passes the filters; false when the data of a product can't tell. */
  private _filter(rows: DocumentSet, filters: CatalogFilters): boolean {
    if (!filters.active) return true;
    for (const product of rows) {
      const facts = this._table.facts[product];
      const matches = facts && filters.matches(facts, { models: this._table.modelFacts.get(product) });
      // Undefined and false differ: the first gives up the whole answer, the second removes just
      // this product.
      if (matches === undefined) return false;
      if (!matches) rows.delete(product);
    }
    return true;
  }

  /** The first `count` rows in the order of the answer. */
  private _ordered(rows: DocumentSet, { orderBy, order }: CatalogQuery, count: number): number[] {
    const ordered: number[] = [];
    // Any sort but the title takes the rows as the set yields them, and stops once the page is
    // filled.
    if (orderBy !== 'title') {
      for (const product of rows) {
        if (ordered.length === count) break;
        ordered.push(product);
      }
      return ordered;
    }
    const { byTitle } = this._table;
    for (let at = 0; at < byTitle.length && ordered.length < count; at++) {
      // Descending reads the same list from its end: of 5 titles, step 0 takes index 4. Equal
      // titles are therefore reversed too.
      const product = byTitle[order === 'asc' ? at : byTitle.length - 1 - at] ?? 0;
      if (rows.has(product)) ordered.push(product);
    }
    return ordered;
  }

  /** Products that a shopper who looks through photos may see. */
  private _photographed(query: CatalogQuery): DocumentSet {
    // The set made for one query serves later ones, which holds only while `acceptsBrowseRow`
    // judges these products alike for each query that requires photos.
    if (!this._withPhoto) {
      this._withPhoto = new DocumentSet(this._table.size);
      for (const product of this._table.allProducts) {
        if (query.acceptsBrowseRow(new Product(this._json(product)))) this._withPhoto.add(product);
      }
    }
    return this._withPhoto;
  }

  private _json(product: number): JsonObject {
    return parseObject(this._pages.product(product));
  }

  private _row(product: number, matchedModel: number | undefined): string {
    // Without a model the stored text goes out unchanged; only a row that names one is parsed and
    // written anew.
    if (matchedModel === undefined) return this._pages.product(product);
    return JSON.stringify({ ...this._json(product), matched_variation_id: matchedModel });
  }
}

function isAnswerable(query: CatalogQuery, tokens: readonly string[]): boolean {
  const { search, orderBy, order, filters } = query;
  // Titles can be read both ways, but the stored order has one direction: `auto` with `asc` is
  // refused.
  const isSortable = orderBy === 'title' ? order === 'asc' || order === 'desc' : order === 'desc';
  return (
    filters.valid &&
    search.length <= longestSearch &&
    tokens.length <= mostTokens &&
    isSortable &&
    (orderBy === 'title' || shopSorts.includes(orderBy))
  );
}
