/*
 * Checks which texts `StoreLink.parse` takes as links into the shop, the canonical form they get,
 * and when two texts count as the same page. Accepted links are flattened to one string by `read`,
 * so a single comparison covers kind, address, search and section. Refused texts give undefined.
 */
import { expect, test } from 'vitest';
import { buildSettings } from '../base/build-settings.ts';
import { StoreLink } from './store-link.ts';

const shop = `https://${buildSettings.storeHost}`;

/**
 * An empty query still takes its place in the join, hence the two spaces before "billing" in the
 * expected texts.
 */
function read(text: string): string | undefined {
  const link = StoreLink.parse(text);
  return link && [link.kind, link.uri, link.query, link.section].join(' ');
}

// `+led%20` decodes to " led " and is trimmed, and the lone percent in `5%+led` stays. The seven
// category slugs make eight segments with the prefix, the most that is allowed.
test.each([
  [`http://${buildSettings.storeHost}/cart`, `cart ${shop}/cart/  billing`],
  [`HTTPS://${buildSettings.storeHost.toUpperCase()}:443`, `home ${shop}/  billing`],
  [`${shop}/?utm_source=x&gclid=y`, `home ${shop}/  billing`],
  [`${shop}/?s=+led%20&post_type=product`, `shop ${shop}/ led billing`],
  [`${shop}/shop/?s=5%+led`, `shop ${shop}/shop/ 5% led billing`],
  [`${shop}/product/abc`, `product ${shop}/product/abc/  billing`],
  [`${shop}/product/%d8%a8رد/`, `product ${shop}/product/%D8%A8%D8%B1%D8%AF/  billing`],
  [`${shop}/product-category/1/2/3/4/5/6/7/`, `category ${shop}/product-category/1/2/3/4/5/6/7/  billing`],
  [
    `${shop}/my-account/edit-address/shipping/`,
    `addresses ${shop}/my-account/edit-address/shipping/  shipping`,
  ],
  [`${shop}/my-account/edit-address`, `addresses ${shop}/my-account/edit-address/  billing`],
  ['zelvora://product/A.B_C-1', 'productCode zelvora://product/A.B_C-1  billing'],
])('%s leads into the shop', (text, expected) => {
  expect(read(text)).toBe(expected);
});

// Port 443 fails with http, which needs 80. A search of blanks is refused, not read as no search,
// and 97 letters are one too many.
test.each([
  '',
  '/cart',
  'javascript:alert(1)',
  'https://elsewhere.example/cart',
  `https://${buildSettings.storeHost}.elsewhere.example/cart`,
  `https://me@${buildSettings.storeHost}/cart`,
  `${shop}:8443/`,
  `http://${buildSettings.storeHost}:443/`,
  `${shop}/#`,
  `${shop}//cart`,
  `${shop}/a%2Fb`,
  `${shop}/product/%2e%2e`,
  `${shop}/product/..`,
  `${shop}/product/./x`,
  `${shop}/product/a%zz`,
  `${shop}/product/%ff`,
  `${shop}/product\\x`,
  `${shop}/product/a b`,
  `${shop}/product/abc/def/`,
  `${shop}/product-category/1/2/3/4/5/6/7/8/`,
  `${shop}/Cart`,
  `${shop}/?s=%20%20`,
  `${shop}/?s=${'a'.repeat(97)}`,
  `${shop}/?post_type=product`,
  `${shop}/?s=a&post_type=page`,
  `${shop}/shop/?s=a&s=b`,
  `${shop}/cart/?s=a`,
  `${shop}/cart/?x=a`,
  'zelvora://product',
  'zelvora://product/AB-12/',
  'zelvora://product/AB-12?',
  'zelvora://product:1/AB-12',
  'zelvora://order/AB-12',
  `zelvora://product/${'a'.repeat(65)}`,
])('%s is no link into the shop', (text) => {
  expect(read(text)).toBeUndefined();
});

test('a link has at most 2048 characters', () => {
  // Subtracting the prefix makes the whole text exactly 2048 characters, then 2049.
  const start = `${shop}/product/`;
  expect(read(start + 'a'.repeat(2048 - start.length))).toBeDefined();
  expect(read(start + 'a'.repeat(2049 - start.length))).toBeUndefined();
});

test('the same page is known in every way of writing it', () => {
  expect(
    StoreLink.samePage(`${shop}/product/abc`, `http://${buildSettings.storeHost}:80/product/abc/?fbclid=1`),
  ).toBe(true);
  expect(StoreLink.samePage(`${shop}/?s=a`, `${shop}/?s=b`)).toBe(false);
  // Equal texts are not enough: both must parse.
  expect(StoreLink.samePage('x', 'x')).toBe(false);
});
