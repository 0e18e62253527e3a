import { encodeQuery, Uri } from '../base/uri.ts';
import { CatalogFeature } from './catalog-feature.ts';
import { CatalogFilters } from './catalog-filters.ts';
import type { Product } from './product.ts';
import { isPlaceholderPhoto } from './product-photos.ts';

/** "auto" leaves the choice to the application, "explore" is the shop's own recommendation, "date" means newest. */
export type CatalogSort = 'auto' | 'explore' | 'relevance' | 'date' | 'price' | 'popularity' | 'title';
export type CatalogOrder = 'asc' | 'desc';

export const productsPerPage = 24;

interface Choices {
  readonly search: string;
  readonly orderBy: CatalogSort;
  readonly order: CatalogOrder;
  readonly category: number | undefined;
  readonly inStock: boolean;
  readonly filters: CatalogFilters;
  readonly browsePhotos: boolean;
}

/** Query of a listing: search text, category, sort order and filters. */
export class CatalogQuery implements Choices {
  /** The whole catalog. */
  static readonly all = new CatalogQuery();

  /** As typed; only the trimmed text counts. */
  readonly search: string;
  readonly orderBy: CatalogSort;
  readonly order: CatalogOrder;
  readonly category: number | undefined;
  readonly inStock: boolean;
  readonly filters: CatalogFilters;
  /** The shopper looks through products by their photos. */
  readonly browsePhotos: boolean;

  constructor(choices: Partial<Choices> = {}) {
    this.search = choices.search ?? '';
    this.orderBy = choices.orderBy ?? 'auto';
    this.order = choices.order ?? 'desc';
    this.category = choices.category;
    this.inStock = choices.inStock ?? false;
    this.filters = choices.filters ?? CatalogFilters.none;
    this.browsePhotos = choices.browsePhotos ?? false;
  }

  get effectiveSort(): CatalogSort {
    return this.orderBy === 'auto' ? this.defaultSort : this.orderBy;
  }

  get defaultSort(): CatalogSort {
    return this._searching ? 'relevance' : 'explore';
  }

  get hasCustomSort(): boolean {
    return this.orderBy !== 'auto';
  }

  get requiresBrowsePhoto(): boolean {
    return this.browsePhotos && !this._searching && this.filters.features.has(CatalogFeature.images);
  }

  /** False for rows that would leave an empty place among photos. */
  acceptsBrowseRow(product: Product): boolean {
    if (!this.requiresBrowsePhoto) return true;
    if (product.json.has_images === false || product.photoStatus === 'none') return false;
    const thumbnail = product.cardImage?.thumbnailUrl;
    const uri = thumbnail === undefined ? undefined : Uri.parse(thumbnail);
    return uri?.scheme === 'https' && uri.host !== '' && !uri.userInfo && !isPlaceholderPhoto(uri.toString());
  }

  /** Request parameters of one page, counted from 1. The store's own product route knows fewer sort keys. */
  parameters(page: number, { wooFallback = false } = {}): Map<string, string> {
    const sort = this.effectiveSort;
    const unknownToStore = wooFallback && (sort === 'relevance' || sort === 'explore');
    const parameters = new Map([
      ['page', String(page)],
      ['per_page', String(productsPerPage)],
      ['orderby', unknownToStore ? 'date' : sort],
      ['order', this.order],
    ]);
    if (this._searching) parameters.set('search', this.search.trim());
    if (this.category !== undefined) parameters.set('category', String(this.category));
    if (this.inStock) parameters.set('stock_status', 'instock');
    for (const [name, value] of this.filters.parameters) parameters.set(name, value);
    return parameters;
  }

  /** Names the listing whatever the page. Stored pages carry it, so its form must stay. */
  get key(): string {
    const parameters = this.parameters(1);
    parameters.delete('page');
    if (this.filters.active) return `filtered&${encodeQuery(parameters)}`;
    return [...parameters].map(([name, value]) => `${name}=${value}`).join('&');
  }

  /** The same query with some choices changed. A search leaves the photo view, and the photo filter with it. */
  copyWith({
    clearCategory = false,
    ...changes
  }: Partial<Choices> & { clearCategory?: boolean }): CatalogQuery {
    const search = changes.search ?? this.search;
    const searching = search.trim() !== '';
    let filters = changes.filters ?? this.filters;
    if (searching && this.requiresBrowsePhoto && filters.features.has(CatalogFeature.images)) {
      filters = filters.toggle(CatalogFeature.images);
    }
    return new CatalogQuery({
      search,
      orderBy: changes.orderBy ?? this.orderBy,
      order: changes.order ?? this.order,
      category: clearCategory ? undefined : (changes.category ?? this.category),
      inStock: changes.inStock ?? this.inStock,
      filters,
      browsePhotos: searching ? false : (changes.browsePhotos ?? this.browsePhotos),
    });
  }

  private get _searching(): boolean {
    return this.search.trim() !== '';
  }
}
