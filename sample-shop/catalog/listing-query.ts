/*
 * Turns the query string of a listing into a PageQuery, or throws BadRequest with a code that
 * names the faulty parameter. Numbers, order and feature flags are checked strictly, while a long
 * search is merely cut and an unknown stock_status counts as no filter. The listing part is what
 * Listing.find takes; the rest concerns the answer around it.
 */
import { parseInteger } from '../../app/base/json.ts';
import { BadRequest } from '../http/shop-request.ts';
import { features, type ListingQuery } from './listing.ts';

export const pageSize = 24;

const orders = new Set(['explore', 'relevance', 'date', 'price', 'popularity', 'title']);

/** One page of a listing, as its address asks for it. */
export interface PageQuery {
  readonly page: number;
  readonly listing: ListingQuery;
  /** The filters as they came, to be repeated in the answer; nothing when there are none. */
  readonly filters: Readonly<Record<string, string>> | undefined;
  readonly withTree: boolean;
}

/** Reads the query of a listing; what cannot be served exactly as asked is refused. */
export function readPageQuery(query: URLSearchParams): PageQuery {
  // Absent gives undefined, so each caller picks its own default. Only 1 to 12 plain digits pass:
  // "", "-5" and "1.5" are refused.
  const number = (name: string, least: number) => {
    const text = query.get(name);
    if (text === null) return undefined;
    const value = /^[0-9]{1,12}$/.test(text) ? parseInteger(text) : undefined;
    if (value === undefined || value < least) throw new BadRequest(400, `invalid_${name}`);
    return value;
  };
  const orderBy = query.get('orderby') ?? 'explore';
  const order = query.get('order') ?? 'desc';
  if (!orders.has(orderBy) || (order !== 'asc' && order !== 'desc'))
    throw new BadRequest(400, 'invalid_order');
  if ((number('per_page', 1) ?? pageSize) !== pageSize) throw new BadRequest(400, 'invalid_per_page');
  // A flag is either absent or "1"; even "0" is refused. The result follows the order of the
  // features list, not that of the address, so the same flags in another order lead to the same
  // key in Listing.
  const wanted = features.filter((feature) => {
    const value = query.get(feature);
    if (value !== null && value !== '1') throw new BadRequest(422, `invalid_${feature}`);
    return value === '1';
  });
  const minPrice = number('min_price', 0);
  const maxPrice = number('max_price', 0);
  // A missing bound counts as 0 or infinity, so only two given bounds can clash. Equal bounds are
  // allowed.
  if ((minPrice ?? 0) > (maxPrice ?? Number.POSITIVE_INFINITY))
    throw new BadRequest(422, 'invalid_price_range');
  // Prices are repeated as text, not as parsed numbers: "0500" stays "0500".
  const filters = Object.fromEntries([
    ...wanted.map((feature) => [feature, '1']),
    ...['min_price', 'max_price'].flatMap((name) => (query.has(name) ? [[name, query.get(name) ?? '']] : [])),
  ]) as Record<string, string>;
  return {
    page: number('page', 1) ?? 1,
    listing: {
      search: (query.get('search') ?? '').slice(0, 256),
      orderBy,
      ascending: order === 'asc',
      category: number('category', 1),
      inStock: query.get('stock_status') === 'instock',
      features: wanted,
      minPrice,
      maxPrice,
    },
    filters: Object.keys(filters).length > 0 ? filters : undefined,
    withTree: query.get('taxonomy_snapshot') === '1',
  };
}
