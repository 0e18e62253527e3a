/*
 * Checks product codes from link to picture: which short link a product gets, whether a reader
 * gets the same text back from the drawing, and where the mark lands. draw() paints a code
 * offscreen and its pixels go to readQr(), straight away or through photograph() for a slanted
 * view. The links differ in kind because the artwork encodes digits, capitals and other text
 * differently.
 */
import { expect, test } from 'vitest';
import { buildSettings } from '../../base/build-settings.ts';
import { Product } from '../../domain/product.ts';
import { photograph } from './photograph.testing.ts';
import { ProductQrArtwork } from './product-qr-artwork.ts';
import { productQrLink } from './product-qr-link.ts';
import { readQr } from './read-qr.testing.ts';
import { qrIcon } from './vector-picture.ts';

const host = `https://${buildSettings.qrHost}`;

test.each([
  [' 00412 ', '/p/00412'],
  ['9'.repeat(32), `/p/${'9'.repeat(32)}`],
  ['9'.repeat(33), '/w/7'],
  ['12-A', '/w/7'],
  ['۱۲', '/w/7'],
  ['', '/w/7'],
])('a product with the code "%s" has the link %s', (sku, path) => {
  expect(productQrLink(new Product({ id: 7, sku })).toString()).toBe(host + path);
});

/**
 * `side` counts device pixels: the rect is divided by the density and the brush scaled by it, so
 * at 2.5 a side of 212 becomes 84.8 units that cover the same 212 pixels.
 */
function draw(link: string, side: number, { dark = false, density = 1 } = {}): ImageData {
  const brush = new OffscreenCanvas(side + 20, side + 20).getContext('2d');
  if (!brush) throw new Error('No canvas');
  brush.scale(density, density);
  const rect = { x: 10 / density, y: 10 / density, width: side / density, height: side / density };
  new ProductQrArtwork(link).paint(brush, rect, dark, { density, logo: qrIcon });
  return brush.getImageData(0, 0, side + 20, side + 20);
}

test.each([
  [`${host}/p/00412`, 212],
  [`${host}/w/${'8'.repeat(15)}`, 130],
  [`https://${buildSettings.storeHost}/product/${'relay-'.repeat(20)}/`, 300],
  ['سلام', 200],
  ['0123456789', 100],
  ['HELLO WORLD', 100],
])('a scanner reads %s', async (link, side) => {
  expect(await readQr(draw(link, side))).toEqual([link]);
  expect(await readQr(draw(link, side, { dark: true, density: 2.5 }))).toEqual([link]);
});

test('the mark lies on whole modules in the middle, and only in codes that can spare them', () => {
  const place = (link: string, side: number) => {
    const rect = new ProductQrArtwork(link).logoRect({ x: 5, y: 7, width: side, height: side + 40 }, 1);
    return rect && [rect.x, rect.y, rect.width];
  };
  // One digit gives 21 modules, 29 with the quiet zone. 295 / 29 floors to 10 pixels, which leaves
  // an offset of 42, and the mark starts at module 9.
  expect(place('1', 295)).toEqual([5 + 42 + 9 * 10, 7 + 42 + 9 * 10, 30]);
  // 33 modules of 5 pixels: the mark takes 5 of them.
  expect(place(`${host}/p/00412`, 212)).toEqual([5 + 23 + 14 * 5, 7 + 23 + 14 * 5, 25]);
  // Version 6 holds at most 58 bytes at level H; one more makes it version 7, which has no mark.
  expect(place('a'.repeat(58), 300)).toBeDefined();
  expect(place('a'.repeat(59), 300)).toBeUndefined();
  expect(place('1', 20)?.[2]).toBeCloseTo((3 * 20) / 29);
});

test.each([
  [`${host}/p/00412`, false],
  [`${host}/w/${'8'.repeat(15)}`, true],
])('a small print of %s is read from a photo that was taken askew', async (link, dark) => {
  // Two and a half pixels of the photo for each module.
  const photo = photograph(draw(link, 410, { dark }), {
    width: 320,
    height: 240,
    corners: [
      [92, 60],
      [207, 42],
      [222, 170],
      [80, 158],
    ],
  });
  expect(await readQr(photo)).toEqual([link]);
});
