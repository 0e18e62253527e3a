import { buildSettings } from '../../base/build-settings.ts';
import { encodePath, Uri } from '../../base/uri.ts';
import type { Category } from '../../domain/category.ts';
import type { Product } from '../../domain/product.ts';
import { StoreLink } from '../../domain/store-link.ts';

export const checkoutPath = '/checkout/';
export const loginPath = '/login/';

/** Route name of the page on which an order is paid: the page is found again by it. */
export function paymentName(orderId: string): string {
  return `#payment-${orderId}`;
}

const deepestCategory = 7;

/** The path of a product's page; nothing for a product that has neither an own page nor an id. */
export function productPath(product: Product): string | undefined {
  return ownPage(product)?.path ?? (product.id >= 1 ? `/product/id/${product.id}/` : undefined);
}

/** The public address of a product, for sharing. */
export function productUrl(product: Product): Uri | undefined {
  const own = ownPage(product);
  if (own) return own;
  const path = productPath(product);
  return path === undefined ? undefined : Uri.https(buildSettings.webAppHost, path);
}

/** Links name a product by fifteen digits at most. */
export const highestLinkedId = 999_999_999_999_999;

/** The address under which the shop's web application has any product, whatever its name. */
export function productIdUrl(id: number | string): Uri {
  return Uri.https(buildSettings.webAppHost, `/product/id/${id}/`);
}

function ownPage(product: Product): Uri | undefined {
  const link = product.type === 'variation' ? undefined : StoreLink.parse(product.link);
  return link?.kind === 'product' ? link.uri : undefined;
}

/** The path of a category, through all its parents; nothing when the way to the top is broken or too long. */
export function categoryPath(category: Category, categories: readonly Category[]): string | undefined {
  const byId = new Map(categories.map((each) => [each.id, each]));
  const seen = new Set<number>();
  const slugs: string[] = [];
  for (
    let level: Category | undefined = category;
    level && seen.size < deepestCategory;
    level = byId.get(level.parent)
  ) {
    const slug = readSlug(level.slug);
    if (slug === undefined || seen.has(level.id)) return undefined;
    seen.add(level.id);
    slugs.unshift(slug);
    if (level.parent === 0) return encodePath(`/product-category/${slugs.join('/')}/`);
  }
  return undefined;
}

/** The decoded slug, which may be stored with escapes; nothing when it can't stand in a path. */
function readSlug(text: string): string | undefined {
  // With escapes in it a text is all ASCII; what mixes both was damaged on its way.
  if (text.includes('%') && /[^\x00-\x7f]/.test(text)) return undefined;
  let slug: string;
  try {
    slug = decodeURIComponent(text);
  } catch {
    return undefined; // a broken escape
  }
  return /^(?:\.\.?)?$|[\0-\x20/%?#\\]/.test(slug) ? undefined : slug;
}
