/*
 * Resolves a web address to the id of the product or category that it opens. The route checks
 * scheme and host, then findTarget looks the path segments up in the catalog or the category tree.
 * The answer carries a canonical address built anew from what was found, and an address that fits
 * nothing gets a 404.
 */
import { buildSettings } from '../../app/base/build-settings.ts';
import { Uri } from '../../app/base/uri.ts';
import type { Catalog } from '../catalog/catalog.ts';
import { categories, categoryPath } from '../catalog/category-tree.ts';
import { refusal } from '../http/answer.ts';
import { taggedJson } from '../http/tagged.ts';
import type { Shop } from '../shop.ts';

export interface LinkTarget {
  readonly type: 'product' | 'category';
  readonly id: number;
  readonly path: string;
}

/** Tells which product or category stands behind an address of the shop. */
export function linkRoutes(shop: Shop): void {
  shop.router.api('GET', '/links/resolve', (request) => {
    const uri = Uri.parse(request.query.get('url') ?? '');
    // The host must be equal as a whole, so a subdomain does not count. Plain http is accepted,
    // though the canonical address is https.
    const ours = uri && /^https?$/.test(uri.scheme) && uri.host === buildSettings.storeHost;
    const target = ours && findTarget(shop.catalog, uri.pathSegments ?? []);
    if (!target) return refusal(404, 'link_not_found');
    const canonical = `https://${buildSettings.storeHost}${target.path}`;
    return taggedJson(request.header('if-none-match'), {
      type: target.type,
      id: target.id,
      canonical_url: canonical,
    });
  });
}

/** "product" and its slug, or "product-category" and the slugs from the top down. */
export function findTarget(catalog: Catalog, segments: readonly string[]): LinkTarget | undefined {
  // Dropping empty segments makes a trailing slash harmless: ["product", "abc", ""] gives the kind
  // "product" and the slugs ["abc"].
  const [kind, ...slugs] = segments.filter(Boolean);
  if (kind === 'product' && slugs.length === 1) {
    const product = catalog.list.find(({ slug }) => slug === slugs[0]);
    return product && { type: 'product', id: product.id, path: `/product/${product.slug}/` };
  }
  if (kind !== 'product-category' || slugs.length === 0) return undefined;
  const category = categories.find(({ slug }) => slug === slugs.at(-1));
  const path = category && categoryPath(category);
  // The last slug finds the category, but the whole path must agree: for b below a,
  // /product-category/a/b/ resolves and /product-category/b/ does not. An unknown category leaves
  // path undefined, which equals no text.
  return path === `/product-category/${slugs.join('/')}/`
    ? { type: 'category', id: category?.id ?? 0, path }
    : undefined;
}
