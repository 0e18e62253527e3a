/*
 * Pins down which scanned texts lead to a product and which lead nowhere, mostly by texts just
 * inside or just outside a rule.
 */
import { expect, test } from 'vitest';
import { parseProductQr } from './parse-product-qr.ts';

/**
 * These three have to agree with the hosts in the build settings that the tests run with.
 */
const short = 'https://qr.zelvora.example';
const webApp = 'https://app.zelvora.example';
const store = 'https://zelvora.example';
/**
 * Contains a zero-width non-joiner, which Persian words need and which is accepted in its escaped
 * form.
 */
const persian = encodeURIComponent('برد\u200cآردوینو-uno_3');

// Codes are text and keep their zeros, as in "007"; ids are numbers. The repeated digits are the
// longest allowed, 32 for a code and 15 for an id.
test.each([
  [`${short}/p/007`, 'productCode', '007'],
  [`${short}/p/${'1'.repeat(32)}/`, 'productCode', '1'.repeat(32)],
  [`${short}/w/42`, 'productId', 42],
  [`${short}/w/${'9'.repeat(15)}/`, 'productId', 999_999_999_999_999],
  [`${webApp}/product/id/42/`, 'productId', 42],
  [`${store}/product/arduino-uno`, 'product', 'arduino-uno'],
  [`${store}/product/${persian}/`, 'product', 'برد\u200cآردوینو-uno_3'],
  [`${webApp}/product/${persian}`, 'product', 'برد\u200cآردوینو-uno_3'],
  [`${store}/product/برد`, 'product', 'برد'],
])('%s leads to a product', (text, kind, name) => {
  const link = parseProductQr(text);
  expect(link?.kind).toBe(kind);
  // Takes whichever the link carries: a code, an id, or the second segment of its path, which is
  // the page name in `/product/arduino-uno`.
  expect(link?.code ?? link?.productId ?? link?.uri.pathSegments?.[1]).toBe(name);
});

// `qrxzelvora` would pass if the dots of the host were not escaped, and `a%2Eb` if the name were
// not checked again after decoding to `a.b`.
test.each([
  '',
  `${short}/p/${'1'.repeat(33)}`,
  `${short}/p/12a`,
  `${short}/p/1//`,
  `${short}/w/0`,
  `${short}/w/042`,
  `${short}/w/${'9'.repeat(16)}`,
  `${short}:443/p/1`,
  `${short}/p/1?a=b`,
  `${short}/p/1#a`,
  `${short}/P/1`,
  'http://qr.zelvora.example/p/1',
  'HTTPS://qr.zelvora.example/p/1',
  'https://qrxzelvora.example/p/1',
  'https://me@qr.zelvora.example/p/1',
  `${webApp}/product/id/0/`,
  `${store}/product/%FF`,
  `${store}/product/a%2Eb`,
  `${store}/product/a%20b`,
  `${store}/product/a.b`,
  `${store}/product/a/b`,
  `${store}/product-category/boards/`,
  `${store}/cart/`,
  `${store}/product/a b`,
  `${store}/product/a\\b`,
  `${store}/product/a\n`,
  `${store}/product/${'a'.repeat(2048)}`,
  'zelvora://product/42',
])('%j leads to no product', (text) => {
  expect(parseProductQr(text)).toBeUndefined();
});
