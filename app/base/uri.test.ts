/*
 * Follows an address through Uri: parse keeps the raw parts, and the getters decode them when
 * asked. A reference is parsed alone and then resolved against a page. What cannot be read comes
 * back as undefined, not as an exception.
 */
import { expect, test } from 'vitest';
import { decodeComponent, encodeQuery, Uri } from './uri.ts';

test('keeps what a tidying parser would hide', () => {
  const uri = Uri.parse('HTTPS://Shop.Example:443/a/../b%2Fc\\d?');
  expect(uri).toMatchObject({
    scheme: 'https',
    host: 'shop.example',
    port: 443,
    path: '/a/../b%2Fc\\d',
    query: '',
  });
  expect(uri?.fragment).toBeUndefined();
  expect(Uri.parse('https://h/#')?.fragment).toBe('');
  expect(String(uri)).toBe('https://shop.example/a/../b%2Fc\\d?');
});

// In turn: a space in the host, a port above 65535, a port that is no number, an escape in the
// host, a scheme that begins with a digit, a second "@".
test.each(['https://a b/', 'https://h:99999/', 'https://h:x/', 'https://a%2eb/', '1a:b', 'https://a@b@c/'])(
  'refuses %s',
  (text) => {
    expect(Uri.parse(text)).toBeUndefined();
  },
);

test('decodes segments and query values, and says when they are not UTF-8', () => {
  const uri = Uri.parse('/product/%D8%A8%D8%B1%D8%AF/?s=a+b&s=%20c&post_type&x=100%');
  expect(uri?.pathSegments).toEqual(['product', 'برد', '']);
  expect([...(uri?.queryValues ?? [])]).toEqual([
    ['s', ['a b', ' c']],
    ['post_type', ['']],
    ['x', ['100%']],
  ]);
  expect(Uri.parse('/%FF')?.pathSegments).toBeUndefined();
  // %C3 opens a two-byte character, but %28 is "(" and cannot continue it.
  expect(Uri.parse('/?a=%C3%28')?.queryValues).toBeUndefined();
  expect(decodeComponent('50%')).toBe('50%');
  expect(encodeQuery([['s', "سنسور دما's"]])).toBe('s=%D8%B3%D9%86%D8%B3%D9%88%D8%B1+%D8%AF%D9%85%D8%A7%27s');
});

// For "../../../g" the folder /b/c/ loses c, then b; the third step up finds only the root and
// changes nothing.
test.each([
  ['../g', 'https://a/b/g'],
  ['./', 'https://a/b/c/'],
  ['..', 'https://a/b/'],
  ['../../../g', 'https://a/g'],
  ['/product/x/', 'https://a/product/x/'],
  ['//other/x/./y', 'https://other/x/y'],
  ['', 'https://a/b/c/d?q'],
  ['?y', 'https://a/b/c/d?y'],
  ['#s', 'https://a/b/c/d?q#s'],
  ['g;x=1/../y', 'https://a/b/c/y'],
  ['HTTP://b/c/..', 'http://b/'],
])('on the page https://a/b/c/d?q#f the reference "%s" leads to %s', (reference, target) => {
  const page = Uri.parse('https://a/b/c/d?q#f');
  const uri = Uri.parse(reference);
  expect(String(uri && page?.resolve(uri))).toBe(target);
});
