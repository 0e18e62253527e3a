/*
 * Holds the sort, stock, feature and price choices apart from the query they started from. The
 * constructor drops the filters that the shop does not offer; `choose` and `toggle` then replace
 * the private query, while prices stay raw text until `finish` parses them. Listeners are told of
 * each change. Only `finish` sets the error, and the next edit of a price clears it.
 */
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { type JsonObject, objectMap } from '../../../base/json.ts';
import { CatalogFeature } from '../../../domain/catalog-feature.ts';
import { CatalogFilters } from '../../../domain/catalog-filters.ts';
import type { CatalogOrder, CatalogQuery, CatalogSort } from '../../../domain/catalog-query.ts';
import { sortLabel } from './sort-label.ts';

export interface SortOption {
  readonly label: string;
  readonly orderBy: CatalogSort;
  readonly order: CatalogOrder;
  readonly selected: boolean;
}

/**
 * The order in which the options are shown. `price` stands here twice, so an option is identified
 * by sort and order together.
 */
const sorts: readonly (readonly [CatalogSort, CatalogOrder])[] = [
  ['auto', 'desc'],
  ['date', 'desc'],
  ['popularity', 'desc'],
  ['price', 'asc'],
  ['price', 'desc'],
  ['title', 'asc'],
];

/** Working copy of the query while the filter sheet is open: nothing of it counts before `finish`. */
export class FilterDraft extends ChangeNotifier {
  /** What the shop can filter by. */
  readonly features: readonly CatalogFeature[];
  readonly hasMinPrice: boolean;
  readonly hasMaxPrice: boolean;
  /**
   * Its filters keep the prices that the draft began with; edits live in the two texts below until
   * `finish` puts them in.
   */
  private _query: CatalogQuery;
  private _minPrice: string;
  private _maxPrice: string;
  private _error: string | undefined;

  constructor(query: CatalogQuery, bootstrap: JsonObject) {
    super();
    const offered = objectMap(objectMap(bootstrap.capabilities).catalog_filters);
    // Images need no offer. Any other feature needs exactly `true` under its parameter, so a
    // missing entry or the text "true" leaves it out.
    this.features = CatalogFeature.values.filter(
      (feature) => feature === CatalogFeature.images || offered[feature.parameter] === true,
    );
    this.hasMinPrice = offered.min_price === true;
    this.hasMaxPrice = offered.max_price === true;
    const { features, minPrice, maxPrice } = query.filters;
    // A filter without a control in the sheet could not be taken off there, so it must not stay in
    // the query unseen.
    const filters = new CatalogFilters(
      [...features].filter((feature) => this.features.includes(feature)),
      this.hasMinPrice ? minPrice : undefined,
      this.hasMaxPrice ? maxPrice : undefined,
    );
    this._query = query.copyWith({ filters });
    // A missing bound becomes an empty field, not the text "undefined".
    this._minPrice = String(filters.minPrice ?? '');
    this._maxPrice = String(filters.maxPrice ?? '');
  }

  get query(): CatalogQuery {
    return this._query;
  }

  get error(): string | undefined {
    return this._error;
  }

  get sortOptions(): readonly SortOption[] {
    // `auto` is compared with the sort as asked, the others with the sort in effect. For `price`
    // and `asc`, `auto` fails on the sort and `price desc` on the order, which leaves one option
    // selected.
    const query = this._query;
    return sorts.map(([orderBy, order]) => ({
      orderBy,
      order,
      label: sortLabel(orderBy === 'auto' ? query.defaultSort : orderBy, order),
      selected:
        order === query.order && orderBy === (orderBy === 'auto' ? query.orderBy : query.effectiveSort),
    }));
  }

  get minPrice(): string {
    return this._minPrice;
  }

  set minPrice(text: string) {
    this._minPrice = text;
    this._priceChanged();
  }

  get maxPrice(): string {
    return this._maxPrice;
  }

  set maxPrice(text: string) {
    this._maxPrice = text;
    this._priceChanged();
  }

  /** Takes a sort or the restriction to what is in stock. */
  choose(choices: { orderBy?: CatalogSort; order?: CatalogOrder; inStock?: boolean }): void {
    // A price error outlives this change, since only the price setters clear it.
    this._query = this._query.copyWith(choices);
    this.notifyListeners();
  }

  toggle(feature: CatalogFeature): void {
    this._query = this._query.copyWith({ filters: this._query.filters.toggle(feature) });
    this.notifyListeners();
  }

  /** The query as chosen; nothing, and an `error`, when the prices make no range. */
  finish(): CatalogQuery | undefined {
    const min = CatalogFilters.parseToman(this._minPrice);
    const max = CatalogFilters.parseToman(this._maxPrice);
    const filters = this._query.filters.prices(min, max);
    // Empty and unreadable texts can both parse to undefined. The first is an open side, but the
    // second must be refused, or a mistyped price would pass as no limit. 500 to 400 is readable
    // on both sides and fails on `valid` instead.
    const isReadable = (text: string, price: number | undefined) => text.trim() === '' || price !== undefined;
    if (isReadable(this._minPrice, min) && isReadable(this._maxPrice, max) && filters.valid) {
      return this._query.copyWith({ filters });
    }
    this._error = 'مبلغ را به عدد وارد کنید. حداقل قیمت نباید بیشتر از حداکثر باشد.';
    this.notifyListeners();
    return undefined;
  }

  private _priceChanged(): void {
    this._error = undefined;
    this.notifyListeners();
  }
}
