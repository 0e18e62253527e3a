/*
 * Tries the rules for sharing a page through both entrances: the function, which answers undefined
 * for a refused link or title, and the constructor, which throws. The shop's hosts come from the
 * build settings, so the cases hold for whichever shop is built.
 */
import { expect, test } from 'vitest';
import { buildSettings } from '../../base/build-settings.ts';
import { MiniAppPublicShare, miniAppPublicShareForLink } from './mini-app-public-share.ts';

const shop = `https://${buildSettings.storeHost}`;
const urlOf = (link: string) => miniAppPublicShareForLink(link, 'رله')?.url;

test('only plain public pages of the shop can be shared', () => {
  const public_ = [
    `${shop}/`,
    `${shop}/product/esp32/`,
    `https://${buildSettings.webAppHost}/product-category/%D8%B1%D9%84%D9%87/`,
  ];
  expect(public_.map(urlOf)).toEqual(public_);
  // Capitals in scheme and host, the default port and unencoded Persian letters are accepted, but
  // come out in normal form.
  expect(urlOf(`${shop.toUpperCase()}:443/shop/رله/`)).toBe(`${shop}/shop/%D8%B1%D9%84%D9%87/`);
  // Some are near misses: `/products` lacks the slash after a public word, a bare `?` or `#` still
  // counts as query or fragment, and the shop's address alone has no root slash.
  const refused = [
    `http://${buildSettings.storeHost}/product/a/`,
    'https://other.example/product/a/',
    `https://me@${buildSettings.storeHost}/product/a/`,
    `${shop}:8443/product/a/`,
    `${shop}/product/a/?from=x`,
    `${shop}/product/a/#models`,
    `${shop}/product/a/?`,
    `${shop}/product/a/#`,
    `${shop}/product/a%2Fb/`,
    `${shop}/product/../my-account/`,
    `${shop}/product/%2E%2e/my-account/`,
    `${shop}/product\\a/`,
    `${shop}/product/a b/`,
    `${shop}/my-account/`,
    `${shop}/products`,
    `${shop}/product/${'a'.repeat(2048)}`,
    shop,
  ];
  expect(refused.filter((link) => urlOf(link) !== undefined)).toEqual([]);
});

test('a title is cut between characters, and refused when it is still too long', () => {
  const titleOf = (title: string) => miniAppPublicShareForLink(`${shop}/`, title)?.title;
  expect(titleOf('رله\tدو\u007fکاناله')).toBe('رله دو کاناله');
  expect(titleOf('ا'.repeat(300))).toBe('ا'.repeat(240));
  // Each of these emoji is one character to the eye but 5 UTF-16 units, so 240 of them make 1200,
  // far above the limit of 256.
  expect(titleOf('👩‍🔧'.repeat(240))).toBeUndefined();
});

test('its text form tells nothing of the page', () => {
  const share = new MiniAppPublicShare(`${shop}/product/esp32/`, 'رله');
  expect(`${share}`).toBe('MiniAppPublicShare(public catalog link)');
  expect(() => new MiniAppPublicShare(`${shop}/account/`, 'رله')).toThrow('invalid_public_share');
  // The constructor does not shorten, so 257 letters, one too many, are refused.
  expect(() => new MiniAppPublicShare(`${shop}/`, 'ر'.repeat(257))).toThrow('invalid_public_share');
});
