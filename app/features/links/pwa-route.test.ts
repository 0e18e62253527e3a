/*
 * Checks how addresses become pages and how products and categories become addresses. The first
 * tables feed paths to PwaRoute.parse and compare the kind of page and the normalized location, or
 * expect nothing at all; full links go through fromAppLink. The last tests build products and
 * categories from JSON and read their paths from page-paths.ts, including the cases in which there
 * is none.
 */
import { expect, test } from 'vitest';
import { buildSettings } from '../../base/build-settings.ts';
import type { JsonObject } from '../../base/json.ts';
import { encodePath } from '../../base/uri.ts';
import { Category } from '../../domain/category.ts';
import { Product } from '../../domain/product.ts';
import { categoryPath, productPath, productUrl } from './page-paths.ts';
import { PwaRoute } from './pwa-route.ts';

const store = `https://${buildSettings.storeHost}`;
const webApp = `https://${buildSettings.webAppHost}`;

test.each([
  ['/', 'home /'],
  ['/index.html', 'home /'],
  ['/product/id/123', 'productId /product/id/123/'],
  ['/product/abc/#gallery', 'product /product/abc/#gallery'],
  ['/product/abc/#cart-status', 'product /product/abc/'],
  ['/cart/#gallery', 'cart /cart/'],
  ['/cart/#cart-status', 'cart /cart/#cart-status'],
  ['/shop/?s=a%20b#filters', 'shop /shop/?s=a+b#filters'],
  ['/?s=led', 'shop /shop/?s=led'],
  ['/product-category/sensors/?s=+dht&utm_source=x', 'category /product-category/sensors/?s=dht'],
  ['/wishlist', 'favorites /favorites/'],
  ['/favorites', 'favorites /favorites/'],
  ['/settings/#x', 'settings /settings/'],
  ['/my-account/?action=register', 'login /login/'],
  ['/my-account/', 'account /my-account/'],
  ['/ورود-ثبت-نام/', 'login /login/'],
  [encodePath('/واردات-محصولات-الکترونیک'), 'importRequest /import-of-electronic-products/'],
  [PwaRoute.pcbPath, `pcbRequest ${PwaRoute.pcbPath}`],
  [PwaRoute.supportPath, `support ${PwaRoute.supportPath}`],
])('%s shows %s', (path, expected) => {
  const route = PwaRoute.parse(path);
  expect(`${route?.link.kind} ${route?.location}`).toBe(expected);
  // A location has to lead back to the same kind of page, or an address written from a route could
  // not be opened again.
  expect(PwaRoute.parse(route?.location ?? '')?.link.kind).toBe(route?.link.kind);
});

// Several of these lie just past a limit: an id of 16 digits where 15 are allowed, a search of 97
// characters where 96 are, and a path longer than 2048.
test.each([
  '',
  'cart',
  '//cart',
  '/a//cart',
  '/product/../cart',
  '/product/a%2fb',
  '/product/%ff',
  '/cart/?s=%ff',
  '/product/a b',
  '/product/id/0123/',
  '/product/id/1234567890123456',
  '/product/id/123?',
  '/wishlist/?x=1',
  '/my-account/?action=other',
  '/my-account/?action=register&action=register',
  '/index.html?s=x',
  '/catalog/?zvl_sort=cheap',
  '/catalog/?zvl_sort=name&zvl_sort=name',
  '/catalog/?x=1',
  '/catalog/?zvl_category=01',
  `/catalog/?zvl_search=${'a'.repeat(97)}`,
  '/product-category/sensors/?s=%20',
  `/product/${'a'.repeat(2048)}`,
])('%s is no page', (path) => {
  expect(PwaRoute.parse(path)).toBeUndefined();
});

test('the catalog page says how to search, sort and filter', () => {
  const route = PwaRoute.parse(
    '/catalog?zvl_sort=price-low&zvl_category=0&zvl_search=%20esp%2032#categories',
  );
  // The location keeps the leading space of the search as a plus sign, while the query is trimmed.
  // Category 0 stands for no category and so reads as undefined.
  expect(route).toMatchObject({
    link: { kind: 'shop', query: 'esp 32' },
    location: '/catalog/?zvl_sort=price-low&zvl_category=0&zvl_search=+esp+32#categories',
    catalogQuery: { search: 'esp 32', orderBy: 'price', order: 'asc', category: undefined, inStock: true },
  });
  expect(PwaRoute.parse('/catalog/?zvl_category=12')?.catalogQuery).toMatchObject({
    category: 12,
    orderBy: 'auto',
  });
});

// A link without a path counts as the root, so a bare query becomes a search in the shop. The port
// has to fit the scheme, which is why https on port 80 shows nothing.
test.each([
  [webApp, 'home'],
  [`${webApp}:443/cart`, 'cart'],
  [`http://${buildSettings.webAppHost}/cart#cart-status`, 'cart'],
  [`${webApp}?s=led`, 'shop'],
  [`${webApp}#filters`, 'home'],
  [`${webApp}:80/cart`, undefined],
  [`https://me@${buildSettings.webAppHost}/cart`, undefined],
  [`${store}/cart`, undefined],
  ['/cart', undefined],
  [`${webApp}/a/../cart`, undefined],
])('the link %s shows %s', (link, kind) => {
  expect(PwaRoute.fromAppLink(link)?.link.kind).toBe(kind);
});

// A variation and a product whose link is no product page fall back to the path by id; with
// neither a usable link nor an id there is no address.
test.each<[JsonObject, string | undefined, string | undefined]>([
  [{ id: 5, permalink: `${store}/product/abc` }, '/product/abc/', `${store}/product/abc/`],
  [
    { id: 5, type: 'variation', permalink: `${store}/product/abc` },
    '/product/id/5/',
    `${webApp}/product/id/5/`,
  ],
  [{ id: 5, permalink: `${store}/cart` }, '/product/id/5/', `${webApp}/product/id/5/`],
  [{ permalink: 'x' }, undefined, undefined],
])('the page of %j', (json, path, url) => {
  expect(productPath(new Product(json))).toBe(path);
  expect(productUrl(new Product(json))?.toString()).toBe(url);
});

test('a category has a path when the way to the top is whole', () => {
  const level = (id: number, parent: number, slug = `c${id}`) => new Category({ id, parent, slug });
  // Category 1 is at the top and each further one lies below the one before it. Category 7 needs
  // seven levels, the most allowed; category 8 would need an eighth, so the walk stops before it
  // reaches the top.
  const chain = Array.from({ length: 8 }, (_, at) => level(at + 1, at));
  const path = (category: Category | undefined, all = chain) => category && categoryPath(category, all);
  expect(path(chain[6])).toBe('/product-category/c1/c2/c3/c4/c5/c6/c7/');
  expect(path(chain[7])).toBeUndefined();
  // Category 2 names 1 as its parent, but the list holds only 2, so the walk ends without reaching
  // the top.
  expect(path(level(1, 2), [level(2, 1)])).toBeUndefined();
  expect(path(level(9, 99))).toBeUndefined();
  // Escapes next to a plain Persian letter count as damage. Escapes alone are decoded and encoded
  // anew, which turns their lower-case digits into capitals.
  expect(path(level(1, 0, '%D8%A8%d8%b1د'))).toBeUndefined();
  expect(path(level(1, 0, '%d8%a8%d8%b1'))).toBe('/product-category/%D8%A8%D8%B1/');
  // Some of these fail only after decoding: a%2Fb would add a slash and a%25 leaves a bare percent
  // sign.
  for (const slug of ['', '..', 'a%2Fb', 'a%25', 'a%zz', '%ff', 'a b'])
    expect(path(level(1, 0, slug))).toBeUndefined();
});
