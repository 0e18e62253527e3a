/*
 * Checks that the short JSON from `tileJson` reads the same through `Product` as the full JSON it
 * was cut from. One test goes through the products of a generated sample shop, the other through
 * hand-written photo cases.
 */
import { expect, test } from 'vitest';
import { productDetail } from '../../sample-shop/catalog/product-json.ts';
import { openShop } from '../../sample-shop/server.ts';
import type { JsonObject } from '../base/json.ts';
import { Product } from './product.ts';
import { tileJson } from './tile-json.ts';

/** What a shopper reads of a product in a list or in the cart. */
function shown(json: JsonObject): unknown {
  const product = new Product(json);
  const { name, partNumber, sku, formattedPrice, condition, stockQuantity, purchasable, link } = product;
  const photo = product.cardImage?.thumbnailUrl;
  const codes = product.cardCodes();
  return { name, partNumber, sku, formattedPrice, condition, stockQuantity, purchasable, link, photo, codes };
}

test('a tile shows the same of little as of all that a page knows', () => {
  const { catalog } = openShop({ products: 300 });
  const length = { page: 0, tile: 0 };
  for (const product of catalog.list) {
    const page = productDetail(catalog, product, 0);
    const tile = tileJson(page);
    expect(shown(tile)).toEqual(shown(page));
    // A tile is also accepted as input and comes out equal, so a caller needn't know whether it
    // holds a page or a tile.
    expect(tileJson(tile)).toEqual(tile);
    length.page += JSON.stringify(page).length;
    length.tile += JSON.stringify(tile).length;
  }
  // The sums are compared, not single products: one with a short page may shrink by less than
  // half.
  expect(length.tile).toBeLessThan(length.page / 2);
});

test.each<[string, JsonObject]>([
  [
    'the shop has chosen another one',
    { images: [{ src: 'a.webp' }, { src: 'b.webp' }], card_image: { src: 'b.webp' } },
  ],
  [
    'it lies with those in preparation',
    {
      product_photos: { identity: { woocommerce_id: 5 }, photos: [{ src: 'c.webp' }, { src: 'd.webp' }] },
    },
  ],
  ['there is none', { photo_status: 'none' }],
])('the photo of a tile stays when %s', (_, photos) => {
  // None of the cases has exactly one entry in `images`, so each takes the path that looks for the
  // photo by its URL, not the shortcut that returns the only image.
  const json = { id: 5, name: 'Board', ...photos };
  const [tile, page] = [new Product(tileJson(json)), new Product(json)];
  expect([tile.cardImage?.url, tile.confirmedMissingPhoto]).toEqual([
    page.cardImage?.url,
    page.confirmedMissingPhoto,
  ]);
});
