import { buildSettings } from '../../app/base/build-settings.ts';
import type { JsonObject } from '../../app/base/json.ts';
import type { Shop } from '../shop.ts';
import { categories, type ShopCategory } from './category-tree.ts';
import { pageSize, readPageQuery } from './listing-query.ts';
import { hexDigest } from './photos.ts';
import { listingRow, modelRow } from './product-json.ts';
import { Search } from './search.ts';
import type { ShopProduct } from './shop-product.ts';

/** One page of the catalog. The HTTP route and the catalog socket both give exactly this. */
export function listingPage(shop: Shop, query: URLSearchParams): JsonObject {
  const { page, listing, filters, withTree } = readPageQuery(query);
  const found = shop.listing.find(listing);
  const revision = shop.catalog.revision;
  const search = new Search(listing.search);
  return {
    items: found.slice((page - 1) * pageSize, page * pageSize).map((product) => {
      const model = search.modelOf(product, listing.inStock);
      return { ...listingRow(shop.catalog, product), ...(model && { matched_variation_id: model }) };
    }),
    revision,
    pagination: { total: found.length, has_more: page * pageSize < found.length },
    ...(filters && { applied_filters: { ...filters } }),
    ...(listing.features.includes('has_images') && {
      photo_filter: { coverage: shop.switches.take('photo_filter_partial') ? 'partial' : 'complete' },
    }),
    // Later pages must not repeat it: clients take a second tree for a changed one.
    ...(withTree && page === 1 && { taxonomy_snapshot: categoryTree(revision) }),
  };
}

/** One page of a variable product's models, lowest id first. */
export function modelsPage(shop: Shop, product: ShopProduct, page: number): JsonObject {
  const total = product.models.length;
  return {
    revision: shop.catalog.revision,
    parent_id: product.id,
    pagination: { page, per_page: pageSize, total, total_pages: Math.ceil(total / pageSize) },
    items: product.models
      .slice((page - 1) * pageSize, page * pageSize)
      .map((model) => modelRow(product, model)),
  };
}

function categoryTree(revision: string): JsonObject {
  return {
    schema: 'zelvora.product-category-tree.v1',
    revision,
    complete: true,
    terms: categories.map(({ id, parent }) => ({ id, parent })),
  };
}

export function categoryList(shop: Shop): JsonObject[] {
  const counts = shop.listing.counts();
  return categories.map((category) => ({
    id: category.id,
    name: category.name,
    slug: category.slug,
    count: counts.get(category.id) ?? 0,
    parent: category.parent,
    image: { src: `https://${buildSettings.mediaHost}/2024/05/${categoryPicture(category)}` },
  }));
}

/** Pictures that were given out under these versions, and are known by them. */
const givenOut: ReadonlyMap<number, string> = new Map([
  [110, 'e66455801d9b'],
  [131, 'aa3714daf182'],
  [186, 'f0ed1510e688'],
  [189, '619c3eefb2f2'],
]);

/** The file name holds a digest of the picture, by which a client knows whether it already has this one. */
export function categoryPicture({ id, look }: ShopCategory): string {
  const version = givenOut.get(id) ?? hexDigest('category', look).slice(0, 12);
  return `zelvora-category-${id}-${version}.webp`;
}
