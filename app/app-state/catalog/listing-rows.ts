import { sameItems } from '../../base/same-items.ts';
import { CatalogFeature } from '../../domain/catalog-feature.ts';
import type { CatalogQuery } from '../../domain/catalog-query.ts';
import type { Product } from '../../domain/product.ts';

/** Sorts rows for display: where photos are browsed, products with a photo come first. */
export function listingOrder(query: CatalogQuery, rows: readonly Product[]): readonly Product[] {
  if (query.requiresBrowsePhoto) return rows.filter((row) => query.acceptsBrowseRow(row));
  if (query.search.trim() !== '' || query.effectiveSort !== 'explore') return rows;
  const withPhoto = rows.filter((row) => row.hasCardPhoto);
  return withPhoto.length === rows.length ? rows : [...withPhoto, ...rows.filter((row) => !row.hasCardPhoto)];
}

/** Adds the rows of the next page, in display order. */
export function appendRows(
  query: CatalogQuery,
  shown: readonly Product[],
  news: readonly Product[],
): readonly Product[] {
  // Among photos every shown row has passed already, and judging is what takes time in a long listing.
  if (query.requiresBrowsePhoto) return [...shown, ...listingOrder(query, news)];
  return listingOrder(query, [...shown, ...news]);
}

/** The query without its photo filter. */
export function withoutPhotoFilter(query: CatalogQuery): CatalogQuery {
  return query.copyWith({ browsePhotos: false, filters: query.filters.toggle(CatalogFeature.images) });
}

/** Structural sharing: rows in which nothing has changed stay the same objects, so that no tile is drawn again. */
export function keepRows(shown: readonly Product[], next: readonly Product[]): readonly Product[] {
  const known = new Map(shown.map((row) => [row.id, row]));
  const rows = next.map((row) => {
    const old = known.get(row.id);
    return old?.json === row.json && old.matchedVariationId === row.matchedVariationId ? old : row;
  });
  return sameItems(shown, rows) ? shown : rows;
}

/** The rows with their newest copies; a row that has lost its photo leaves a listing of photos. */
export function updatedRows(
  query: CatalogQuery,
  rows: readonly Product[],
  newest: Pick<ReadonlyMap<number, Product>, 'get'>,
): readonly Product[] {
  let hasChanged = false;
  const next = rows.flatMap((row) => {
    const product = newest.get(row.id);
    if (!product || product.json === row.json) return [row];
    hasChanged = true;
    const current = row.withCatalogUpdate(product);
    return query.acceptsBrowseRow(current) ? [current] : [];
  });
  return hasChanged ? next : rows;
}
