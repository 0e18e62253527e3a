/*
 * Keeps a stored catalog in memory and answers listings, models and portable rows from it.
 * `begin`, `add` and `finish` have to succeed in this order before anything is asked, since the
 * sets are sized by the final number of documents. A listing starts with the candidates of
 * category, stock and photos, is narrowed by search and filters, then ordered and cut to one page.
 * Any of these steps may give up, and the whole answer is then `undefined` instead of a guess.
 */
import { type JsonObject, objectList, objectMap, parseJson } from '../../base/json.ts';
import { CatalogFeature } from '../../domain/catalog-feature.ts';
import { CatalogFilters } from '../../domain/catalog-filters.ts';
import { CatalogQuery, productsPerPage } from '../../domain/catalog-query.ts';
import { PortableProduct } from '../../domain/portable-product.ts';
import { Product } from '../../domain/product.ts';
import { withDescendants } from './category-tree.ts';
import { DocumentSet } from './document-set.ts';
import { filterFacts } from './filter-facts.ts';
import { ModelMatch, type SearchableModel } from './model-match.ts';
import { localText, searchableText, searchableTexts, searchTokens } from './search-text.ts';
import { type CheckedProduct, SnapshotCheck, storedModels } from './snapshot-check.ts';
import type { PageQuestion, PortableRow, SnapshotIndex } from './snapshot-index.ts';
import { StoredPages } from './stored-pages.ts';
import { WordIndex } from './word-index.ts';

const longestSearch = 256;
const mostTokens = 16;
/** The sorts for which the stored order stands; it is the shop's own. */
const shopSorts: readonly string[] = ['auto', 'explore', 'relevance'];

/**
 * Answers listings from the stored catalog as the shop would, or not at all. Products are numbered in the
 * stored order, their models behind them; every condition of a query is a set of such numbers.
 */
export class LocalCatalog implements SnapshotIndex {
  private _check: SnapshotCheck | undefined;
  /**
   * Taken from the pointer before any page is read, because the models are numbered from here on:
   * with three products the first model is number 3.
   */
  private _productCount = 0;
  private readonly _pages = new StoredPages();
  private readonly _facts: Product[] = [];
  private readonly _names: string[] = [];
  private readonly _words = new WordIndex();
  /**
   * Holds products and models alike. It becomes the set `_stocked` in `finish`, when the size is
   * known.
   */
  private readonly _inStock: number[] = [];
  private readonly _byCategory = new Map<number, number[]>();
  private readonly _models: SearchableModel[] = [];
  /** For each product the number of models before its own. */
  private readonly _modelStarts: number[] = [0];
  /**
   * Runs parallel to `_models`: the entry at 2 is the product to which the third model belongs.
   */
  private readonly _parents: number[] = [];
  /**
   * The keys are the products' numbers, not their ids.
   */
  private readonly _modelFacts = new Map<number, readonly Product[]>();
  /** Products with models, by their ids. */
  private readonly _families = new Map<number, number>();
  /** Products that make some questions unanswerable: without texts, without a word on their stock, without sound models. */
  private readonly _textless: number[] = [];
  private readonly _stockless: number[] = [];
  private readonly _modelless: number[] = [];
  private _stocked = new DocumentSet(0);
  private _byTitle: Uint32Array | undefined;
  private _withPhoto: DocumentSet | undefined;

  begin(pointer: string): boolean {
    this._check = SnapshotCheck.begin(pointer);
    this._productCount = this._check?.total ?? 0;
    return this._check !== undefined;
  }

  /**
   * Numbers follow from the order of arrival, so the pages must come as they are stored. A page is
   * kept only after its check, which keeps the page texts in step with the numbers; the first
   * unsound one ends the loading.
   */
  add(pages: readonly Uint8Array[]): boolean {
    for (const page of pages) {
      const products = this._check?.next(page);
      if (!products) return false;
      this._pages.add(page);
      for (const product of products) this._add(product);
    }
    return true;
  }

  /**
   * Nothing may be added after this: the word index and the sets are built for the size reached
   * now.
   */
  finish(): boolean {
    if (!this._check?.isWhole()) return false;
    this._words.build(this._size);
    this._stocked = this._setOf(this._inStock);
    return true;
  }

  page(question: PageQuestion): string | undefined {
    const { features, minPrice, maxPrice, page } = question;
    // Parameters that belong to no known feature drop out here without notice.
    const wanted = CatalogFeature.values.filter((feature) => features.includes(feature.parameter));
    const filters = new CatalogFilters(wanted, minPrice, maxPrice);
    const query = new CatalogQuery({ ...question, filters });
    const isTitleSort = query.orderBy === 'title';
    const tokens = searchTokens(query.search);
    // Titles can be sorted both ways. The shop's own sorts are answered only as `desc`, since the
    // stored order is the only one known for them.
    const isAnswerable =
      filters.valid &&
      query.search.length <= longestSearch &&
      tokens.length <= mostTokens &&
      (isTitleSort
        ? ['asc', 'desc'].includes(query.order)
        : shopSorts.includes(query.orderBy) && query.order === 'desc');
    const candidates = isAnswerable ? this._candidates(query) : undefined;
    // `undefined` means that nothing was searched, an empty set that nothing was found. A search
    // text that yields no token counts as no search.
    const own = tokens.length > 0 ? this._containing(tokens) : undefined;
    const rows = candidates && this._search(candidates, own, query.inStock);
    if (!rows || !this._filter(rows, filters)) return undefined;

    // With 24 products a page, page 3 collects up to 72 rows and drops the first 48. Of 50 rows
    // two remain, and a page beyond the end is empty but still tells the total.
    const end = page * productsPerPage;
    const shown = this._ordered(rows, isTitleSort, query.order === 'asc', end).slice(end - productsPerPage);
    const match = new ModelMatch(query.search, tokens);
    const items = shown.map((product) => {
      // True for a product whose own texts lack the words and which only a model has brought in.
      // Its row then names the model that was meant.
      const byModel = own && !own.has(product);
      return this._row(product, byModel ? match.meant(this._modelsOf(product, query.inStock)) : undefined);
    });
    return this._answer(items, page, rows.count, filters);
  }

  models(productId: number): string | undefined {
    const product = this._families.get(productId);
    if (product === undefined) return undefined;
    const models = storedModels(
      new Product(this._json(product)),
      this._pages.pageOf(product),
      this._revision,
    );
    return models && JSON.stringify(models.answer);
  }

  portableRows(): readonly PortableRow[] {
    const rows: PortableRow[] = [];
    for (let index = 0; index < this._pages.count; index++) {
      const page = this._pages.page(index);
      for (const item of objectList(page.items)) {
        const product = new Product(item);
        // Each product is followed directly by its models; one without readable models adds just
        // itself.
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

  /**
   * While the catalog is loaded this is also the number that the next model will get.
   */
  private get _size(): number {
    return this._productCount + this._models.length;
  }

  private _add({ product, categories, models }: CheckedProduct): void {
    const { json } = product;
    // `_facts`, `_names` and `_modelStarts` each gain one entry for every product, whatever it
    // lacks, or the numbers would no longer fit them.
    const number = this._facts.length;
    this._facts.push(filterFacts(product));
    this._names.push(product.name);
    this._words.add(number, searchableTexts(product));
    if (product.inStock) this._inStock.push(number);
    if (!hasTexts(json)) this._textless.push(number);
    if (typeof json.is_in_stock !== 'boolean') this._stockless.push(number);
    for (const category of categories ?? []) {
      const members = this._byCategory.get(category);
      if (members) members.push(number);
      else this._byCategory.set(category, [number]);
    }
    // Missing models count as unsound too, since `every` is then not called at all and `undefined`
    // is negated to true. An empty list passes.
    if (product.type === 'variable' && !models?.every((model) => hasTexts(model.json))) {
      this._modelless.push(number);
    }
    if (models) {
      this._families.set(product.id, number);
      this._addModels(number, models);
    }
    // Comes after the product's models and is written even when there are none. Products with 2, 0
    // and 3 models give 0, 2, 2, 5.
    this._modelStarts.push(this._models.length);
  }

  private _addModels(parent: number, models: readonly Product[]): void {
    for (const model of models) {
      // The words and the stock have to be noted before the model is pushed, as the push raises
      // `_size` and with it the number.
      this._words.add(this._size, searchableTexts(model));
      if (model.inStock) this._inStock.push(this._size);
      this._parents.push(parent);
      this._models.push({ id: model.id, code: localText(model.sku.trim()), text: searchableText(model) });
    }
    this._modelFacts.set(parent, models.map(filterFacts));
  }

  /** Everything that the query would show if nothing were searched; nothing when that can't be told. */
  private _candidates(query: CatalogQuery): DocumentSet | undefined {
    let candidates: DocumentSet;
    if (query.category === undefined) candidates = DocumentSet.full(this._productCount, this._size);
    else {
      const tree = this._check?.tree;
      // A category missing from the tree makes the question unanswerable; an empty listing would
      // claim that the shop has nothing there.
      if (!tree?.has(query.category)) return undefined;
      // A product listed under both a category and its descendant turns up twice here, and the set
      // makes it one again.
      const members = withDescendants(tree, query.category).flatMap((id) => this._byCategory.get(id) ?? []);
      candidates = this._setOf(members);
    }
    if (this._textless.some((product) => candidates.has(product))) return undefined;
    if (query.inStock) {
      // Has to precede the intersection, which could remove such a product and so hide that its
      // stock is unknown.
      if (this._stockless.some((product) => candidates.has(product))) return undefined;
      candidates.intersect(this._stocked);
    }
    if (query.requiresBrowsePhoto) candidates.intersect(this._photographed(query));
    return candidates;
  }

  /** What contains every token: products and models. */
  private _containing(tokens: readonly string[]): DocumentSet {
    const [first = '', ...others] = tokens;
    const found = this._words.containing(first);
    // All tokens must stand in the same document. One word in a product and another in its model's
    // entry do not add up to a match.
    for (const token of others) found.intersect(this._words.containing(token));
    return found;
  }

  /** The candidates that were found themselves or through a model; nothing when a model can't be judged. */
  private _search(
    candidates: DocumentSet,
    own: DocumentSet | undefined,
    inStock: boolean,
  ): DocumentSet | undefined {
    if (!own) return candidates;
    // Such a product might have been found through a model that can't be read. If its own texts
    // match, the models make no difference.
    if (this._modelless.some((product) => candidates.has(product) && !own.has(product))) return undefined;
    // A copy, because `page` still needs the untouched set to tell which products were found only
    // through a model.
    const found = own.copy();
    for (const model of own.from(this._productCount)) {
      // With three products, model 5 leads to the entry at 2 of `_parents`. When stock is asked
      // for, a model that is sold out doesn't bring in its product.
      if (!inStock || this._stocked.has(model)) found.add(this._parents[model - this._productCount] ?? 0);
    }
    // The candidates are products only, so this also takes the numbers of the models out again.
    found.intersect(candidates);
    return found;
  }

  /** Leaves only what passes the filters; false when the data of a product can't tell. */
  private _filter(rows: DocumentSet, filters: CatalogFilters): boolean {
    if (!filters.active) return true;
    for (const product of rows) {
      const facts = this._facts[product];
      const matches = facts && filters.matches(facts, { models: this._modelFacts.get(product) });
      // `undefined` is not a no: a single product that can't be judged spoils the total, and thus
      // the whole answer.
      if (matches === undefined) return false;
      if (!matches) rows.delete(product);
    }
    return true;
  }

  /** The first `count` rows in the order of the answer. */
  private _ordered(rows: DocumentSet, byTitle: boolean, ascending: boolean, count: number): number[] {
    const ordered: number[] = [];
    if (!byTitle) {
      for (const product of rows) {
        // Relies on the set giving its numbers in rising order, which is the stored order.
        if (ordered.length === count) break;
        ordered.push(product);
      }
      return ordered;
    }
    const titles = this._titleOrder;
    for (let at = 0; at < titles.length && ordered.length < count; at++) {
      // Descending order reads the same list from its end, so products with equal titles are
      // turned round as well.
      const product = titles[ascending ? at : titles.length - 1 - at] ?? 0;
      if (rows.has(product)) ordered.push(product);
    }
    return ordered;
  }

  private get _titleOrder(): Uint32Array {
    if (!this._byTitle) {
      const titles = this._names.map(localText);
      // Sorts the product numbers, not the titles. Strings are compared by code units after
      // `localText`, and equal titles fall back to the id, so that pages don't overlap.
      this._byTitle = Uint32Array.from(titles.keys()).sort((a, b) => {
        const [first = '', second = ''] = [titles[a], titles[b]];
        if (first !== second) return first < second ? -1 : 1;
        return (this._facts[a]?.id ?? 0) - (this._facts[b]?.id ?? 0);
      });
    }
    return this._byTitle;
  }

  /** Products that a shopper who looks through photos may see. */
  private _photographed(query: CatalogQuery): DocumentSet {
    if (!this._withPhoto) {
      this._withPhoto = new DocumentSet(this._size);
      // Parses every product, so it is done at the first need and then kept.
      for (let product = 0; product < this._productCount; product++) {
        if (query.acceptsBrowseRow(new Product(this._json(product)))) this._withPhoto.add(product);
      }
    }
    return this._withPhoto;
  }

  private _modelsOf(product: number, inStock: boolean): readonly SearchableModel[] {
    const start = this._modelStarts[product] ?? 0;
    const models = this._models.slice(start, this._modelStarts[product + 1]);
    if (!inStock) return models;
    // `at` counts within the slice. With three products and the starts 0, 2, 2, 5, the second
    // model of product 2 is 3 + 2 + 1 = 6.
    return models.filter((_, at) => this._stocked.has(this._productCount + start + at));
  }

  private _json(product: number): JsonObject {
    return objectMap(parseJson(this._pages.product(product)));
  }

  private _row(product: number, matchedModel: number | undefined): string {
    // The stored text goes out as it is, without being parsed and written anew.
    if (matchedModel === undefined) return this._pages.product(product);
    return JSON.stringify({ ...this._json(product), matched_variation_id: matchedModel });
  }

  private _answer(items: readonly string[], page: number, total: number, filters: CatalogFilters): string {
    const rest = {
      revision: this._revision,
      local_query: true,
      applied_filters: filters.active ? Object.fromEntries(filters.parameters) : undefined,
      pagination: { page, per_page: productsPerPage, total, has_more: productsPerPage * page < total },
    };
    // The items are JSON text already and are only joined. `slice(1)` takes off the opening brace
    // of the rest, so that its fields continue the same object.
    return `{"items":[${items.join(',')}],${JSON.stringify(rest).slice(1)}`;
  }

  private _setOf(documents: Iterable<number>): DocumentSet {
    const set = new DocumentSet(this._size);
    for (const document of documents) set.add(document);
    return set;
  }
}

function hasTexts({ name, sku }: JsonObject): boolean {
  // An empty text passes; a missing or null one does not.
  return typeof name === 'string' && typeof sku === 'string';
}
