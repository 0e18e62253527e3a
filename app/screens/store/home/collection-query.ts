import type { JsonObject } from '../../../base/json.ts';
import { CatalogQuery, type CatalogSort } from '../../../domain/catalog-query.ts';

const sorts: readonly CatalogSort[] = [
  'auto',
  'explore',
  'relevance',
  'date',
  'price',
  'popularity',
  'title',
];

/** The listing behind one of the shop's selections. A sort that this version does not know means the newest. */
export function collectionQuery({ orderby, stock_status }: JsonObject): CatalogQuery {
  return new CatalogQuery({
    orderBy: sorts.find((sort) => sort === orderby) ?? 'date',
    inStock: stock_status === 'instock',
  });
}
