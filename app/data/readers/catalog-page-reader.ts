/*
 * Turns a listing's JSON into a page and decides whether its rows may stand for the query. Rows
 * become products, and those that are not public or that the query does not accept are dropped,
 * which can also cost the page its total. A cached answer must first pass `checkAppliedFilters`; a
 * fresh one is not checked here, so a caller that needs the proof runs that check itself.
 */
import {
  isInteger,
  isJsonObject,
  type JsonValue,
  objectList,
  objectMap,
  parseInteger,
  textForm,
} from '../../base/json.ts';
import { CatalogFeature } from '../../domain/catalog-feature.ts';
import type { CatalogPage } from '../../domain/catalog-page.ts';
import { type CatalogQuery, productsPerPage } from '../../domain/catalog-query.ts';
import { Product } from '../../domain/product.ts';
import { publicCatalogProduct } from '../../domain/public-catalog-product.ts';
import { CatalogFilterUnavailable } from '../catalog-read-errors.ts';

/** Builds a page from a listing's answer: a list of products, or an object that holds one. */
export function readCatalogPage(body: JsonValue, query: CatalogQuery, { cached = false } = {}): CatalogPage {
  if (cached) checkAppliedFilters(body, query);
  const document = Array.isArray(body) ? {} : objectMap(body);
  const rows = objectList(Array.isArray(body) ? body : document.items);
  const products = rows
    .map((row) => Product.catalogRow(publicCatalogProduct(row), query))
    .filter((product) => product.isPublicCatalogItem && query.acceptsBrowseRow(product));
  // When photos are required, any dropped row counts: with 20 rows and 17 products kept, the
  // shop's total would include hidden rows, so the page gives none and reports partial coverage.
  const lacksPhotos = query.requiresBrowsePhoto && products.length < rows.length;
  const partialFilter =
    query.filters.features.has(CatalogFeature.images) &&
    objectMap(document.photo_filter).coverage === 'partial';

  const pagination = objectMap(document.pagination);
  // Without the shop's word a full page has a successor, whatever was dropped from it here.
  const hasMore = pagination.has_more ?? rows.length === productsPerPage;
  // A null `has_more` takes the row count's verdict like a missing one, but the text "true" fails
  // here.
  if (typeof hasMore !== 'boolean') throw new TypeError('Listing does not say whether it goes on');
  return {
    products,
    hasMore,
    total: lacksPhotos ? undefined : parseInteger(textForm(pagination.total)),
    cached,
    local: cached && document.local_query === true,
    partialCoverage: lacksPhotos || partialFilter,
    taxonomySnapshot: isJsonObject(document.taxonomy_snapshot) ? document.taxonomy_snapshot : undefined,
    revision: typeof document.revision === 'string' ? document.revision : undefined,
  };
}

/** Fails with `CatalogFilterUnavailable` unless the answer proves that exactly the query's filters were applied. */
export function checkAppliedFilters(body: JsonValue, query: CatalogQuery): void {
  const { filters } = query;
  if (!filters.active) return;
  const wanted = filters.parameters;
  const document = objectMap(body);
  const applied = objectMap(document.applied_filters);
  // Equal counts rule out extra filters, and the strict comparison means a number 1 does not prove
  // a wanted '1'.
  const appliedByServer =
    Object.keys(applied).length === wanted.size &&
    [...wanted].every(([name, value]) => applied[name] === value);
  const { coverage } = objectMap(document.photo_filter);
  // An answer without `applied_filters` can prove just one case: the images filter alone, backed
  // by a stated photo coverage.
  const knowsPhotosOnly =
    wanted.size === 1 &&
    wanted.get(CatalogFeature.images.parameter) === '1' &&
    document.applied_filters === undefined &&
    (coverage === 'partial' || coverage === 'complete');
  const { total, has_more: hasMore } = objectMap(document.pagination);
  // Rows the query would drop anyway need no match; for the others anything but true is no proof.
  // An empty list passes if its total and `has_more` are well formed, while a bare array fails.
  const proven =
    (appliedByServer || knowsPhotosOnly) &&
    Array.isArray(document.items) &&
    isInteger(total) &&
    typeof hasMore === 'boolean' &&
    objectList(document.items)
      .map(Product.fromJson)
      .every((row) => !query.acceptsBrowseRow(row) || filters.matches(row, { appliedByServer }) === true);
  if (!proven) throw new CatalogFilterUnavailable();
}
