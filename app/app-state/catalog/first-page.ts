import type { StoreRepository } from '../../data/store-repository.ts';
import type { CatalogPage } from '../../domain/catalog-page.ts';
import type { CatalogQuery } from '../../domain/catalog-query.ts';
import type { CatalogMoment } from './catalog-marks.ts';
import { withoutPhotoFilter } from './listing-rows.ts';

export interface FirstPage {
  readonly page: CatalogPage;
  /** The shop could not find products by their photos: these are all, to be picked from. */
  readonly photoFallback: boolean;
}

/** The empty result says nothing: the shop can't filter by photos now. */
export function isBlindToPhotos(query: CatalogQuery, firstPage: CatalogPage): boolean {
  const { partialCoverage, products, hasMore } = firstPage;
  return query.requiresBrowsePhoto && partialCoverage && products.length === 0 && !hasMore;
}

/** Reads the first page of a listing; without the photo filter where the shop can't apply it now. */
export async function readFirstPage(
  repository: Pick<StoreRepository, 'products'>,
  query: CatalogQuery,
  moment: CatalogMoment,
): Promise<FirstPage> {
  const page = await repository.products(query, 1);
  const photoFallback = isBlindToPhotos(query, page);
  if (!photoFallback || !moment.isCurrent) return { page, photoFallback };
  return { page: await repository.products(withoutPhotoFilter(query), 1), photoFallback };
}
