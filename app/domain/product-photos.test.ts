/*
 * Checks how photos are read from shop data, which one a card shows, how a preparation stage finds
 * its photo and how a gallery on screen takes in new photos. The fixtures `hashes`, `captureId`
 * and `row` have the exact shapes that the patterns of the domain code demand. The refusal tests
 * change a valid value in one place, so a fixture that lost its shape would let them pass for the
 * wrong reason.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../base/json.ts';
import { Product } from './product.ts';
import { ProductImage } from './product-image.ts';
import { currentProductPhotoActivities, productPhotoActivityRows } from './product-photo-activities.ts';
import { ProductPhotoStage } from './product-photo-stage.ts';
import { reconcileVisibleProductPhotos } from './reconcile-visible-product-photos.ts';

/**
 * 64 hexadecimal digits, as `managedPath` wants them in an address; the same texts serve as
 * revisions.
 */
const hashes = { a: 'a'.repeat(64), b: 'b'.repeat(64), c: 'c'.repeat(64) };
/**
 * Six hexadecimal digits four times make the 24 that `captureIdShape` asks for.
 */
const captureId = 'c0ffee'.repeat(4);

/**
 * Owner, hash and the `1` after it identify the photo, while the width only names the file. Two
 * widths of one hash are therefore renditions of the same photo.
 */
function managed(hash: keyof typeof hashes, width = 1200, owner = '12'): string {
  return `https://media.zelvora.example/zv-product-media/${owner}/${hashes[hash]}/1/${width}.webp`;
}

test('the first usable address is the photo, and serves as its thumbnail too', () => {
  expect(new ProductImage({ src: 'https://x.example/a.jpg' })).toMatchObject({
    url: 'https://x.example/a.jpg',
    thumbnailUrl: 'https://x.example/a.jpg',
    renditionUrls: [],
  });
  // Blanks are trimmed before the comparison with `null`, so `src` is passed over and `asset_url`
  // comes out without its spaces.
  expect(new ProductImage({ src: ' null ', asset_url: ' https://x.example/b.jpg ' }).url).toBe(
    'https://x.example/b.jpg',
  );
  expect(new ProductImage({}).url).toBe('');
});

test('a rendition of another photo is never taken for this one', () => {
  const image = new ProductImage({
    renditions: {
      full: { url: managed('a') },
      card: { url: managed('b', 240) },
      strip: { url: managed('a', 150) },
      odd: { url: managed('a').replace('https', 'http') },
    },
  });
  // The card rendition is tried first, but its hash differs; the search goes on to the strip.
  expect(image.thumbnailUrl).toBe(managed('a', 150));
  // The order is that of the keys in `renditions`. The `odd` one has the right path and drops out
  // for its scheme alone.
  expect(image.renditionUrls).toEqual([managed('a'), managed('a', 150)]);
  // Nothing is known about addresses of another form, so they are believed.
  const plain = { full: { url: 'https://x.example/a.jpg' }, card: { url: managed('b', 240) } };
  expect(new ProductImage({ renditions: plain }).thumbnailUrl).toBe(managed('b', 240));
});

test('a board caption needs an owner, a revision and known words', () => {
  const json = { source_product_id: 4, revision: hashes.a, orientation_caption: 'نمای روی برد' };
  expect(new ProductImage(json).orientationCaption).toBe('نمای روی برد');
  // Each fault breaks one condition and leaves the other two intact. The last caption is the
  // beginning of a known one, which shows that the whole text has to match.
  for (const fault of [{ source_product_id: 0 }, { revision: 'a' }, { orientation_caption: 'نما' }]) {
    expect(new ProductImage({ ...json, ...fault }).orientationCaption).toBe('');
  }
});

test("the photo pipeline's list counts only when it is about this product", () => {
  const photos: JsonObject[] = [{ src: 'https://x.example/a.jpg' }, {}];
  // The product's own `{}` has no address and is filtered out, so `photosOf` turns to the
  // pipeline. The same filter leaves one of the two photos there.
  const count = (identity: JsonObject, id = 5) =>
    new Product({ id, images: [{}], product_photos: { identity, photos } }).images.length;
  expect(count({ woocommerce_id: 5 })).toBe(1);
  expect(count({ woocommerce_id: '5' })).toBe(0);
  expect(count({ woocommerce_id: 6 })).toBe(0);
  // Both ids are 0 and thus equal, yet an id has to be above 0 to identify a product.
  expect(count({ woocommerce_id: 0 }, 0)).toBe(0);
});

test('the card shows the chosen photo, then the one of the listing thumbnail, then the first', () => {
  const images: JsonObject[] = [
    { src: managed('a'), thumbnail: managed('c', 240) },
    { src: managed('b') },
    { src: managed('c') },
  ];
  // The first image's thumbnail points to `c` in width 240. Without the file name it equals the
  // address of the third image, which wins over the first.
  expect(new Product({ images }).cardImage?.url).toBe(managed('c'));
  // With `c` gone from the list nothing matches the thumbnail, and the first photo is used.
  expect(new Product({ images: images.slice(0, 2) }).cardImage?.url).toBe(managed('a'));
  expect(new Product({ images, card_image: { src: 'https://x.example/d.jpg' } }).cardImage?.url).toBe(
    'https://x.example/d.jpg',
  );
  expect(new Product({ photo_status: 'none' }).confirmedMissingPhoto).toBe(true);
  expect(new Product({}).confirmedMissingPhoto).toBe(false);
  expect(new Product({ photo_status: 'none', card_image: { src: 'x' } }).confirmedMissingPhoto).toBe(false);
});

const row = { photo_id: captureId, source_revision: hashes.a, state: 'queued' };

test.each<[string, unknown]>([
  ['257 rows', Array.from({ length: 257 }, () => row)],
  ['a photo twice', [row, row]],
  ['a failure without its stage', [{ ...row, state: 'failed' }]],
  ['a stage that did not fail', [{ ...row, failed_stage: 'processing' }]],
  ['a short revision', [{ ...row, source_revision: hashes.a.slice(1) }]],
  ['no list', { 0: row }],
  ['something between the rows', [row, null]],
])('preparation rows with %s are not trusted at all', (_, rows) => {
  expect(productPhotoActivityRows(rows)).toBeUndefined();
});

test('preparation is shown only from a current document of this product, on a photo that it owns', () => {
  // The document's own `state` may be any word but `unknown`; the words of `ProductPhotoStage`
  // apply to the rows in `photos`.
  const preparation = {
    schema: 'zelvora.product-photo-preparation',
    owner: { woocommerce_id: 5 },
    freshness: 'current',
    state: 'busy',
    revision: hashes.b,
    photos: [{ ...row, state: 'failed', failed_stage: 'publishing' }],
  };
  expect(currentProductPhotoActivities(preparation, 6)).toBeUndefined();
  for (const fault of [{ freshness: 'stale' }, { state: 'unknown' }, { revision: 1 }, { schema: 'x' }]) {
    expect(currentProductPhotoActivities({ ...preparation, ...fault }, 5)).toBeUndefined();
  }

  const photo = { src: managed('a'), source_product_id: 5, file_identity: { photo_id: captureId } };
  const product = new Product({ id: 5, images: [photo], product_photos: { preparation } });
  expect(product.stageForPhoto(product.images[0])).toBe(ProductPhotoStage.publishingFailed);
  // Two photos with one capture id leave it open which of them the row means, so neither address
  // gets the stage.
  const twice = new Product({ ...product.json, images: [photo, { ...photo, src: managed('b') }] });
  expect(twice.stageForPhoto(twice.images[0])).toBeUndefined();
  const foreign = new Product({ ...product.json, images: [{ ...photo, source_product_id: 9 }] });
  expect(foreign.stageForPhoto(foreign.images[0])).toBeUndefined();
});

test('a gallery on screen keeps its order while its photos change', () => {
  // One letter repeated 24 times makes a capture id. The default stays empty, which gives a photo
  // without a capture.
  const photo = (name: string, capture = '') =>
    new ProductImage({
      src: `https://x.example/${name}.jpg`,
      source_product_id: 5,
      file_identity: { photo_id: capture.repeat(24) },
    });
  const [a, b, newB, c, plain] = [
    photo('a', 'a'),
    photo('b', 'b'),
    photo('b2', 'b'),
    photo('c', 'c'),
    photo('p'),
  ];
  const reconcile = (visible: ProductImage[], fresh: ProductImage[], keep = false) =>
    reconcileVisibleProductPhotos(visible, fresh, () => keep).map((image) => image.url.slice(18, -4));
  // `b` and `newB` share a capture, so the new photo takes the place of the old one. `a` is
  // missing from the fresh list and goes, unless the callback keeps it as in the next case.
  expect(reconcile([a, b], [newB, c])).toEqual(['b2', 'c']);
  expect(reconcile([a, b], [newB, c], true)).toEqual(['a', 'b2', 'c']);
  // `p` has no capture and stays although the callback says no; `c` is new and joins at the end,
  // despite coming first in the fresh list.
  expect(reconcile([plain, b], [c, b])).toEqual(['p', 'b', 'c']);
  // Two photos of one capture cannot be told apart by it, so only their addresses count.
  expect(reconcile([b, newB], [newB])).toEqual(['b', 'b2']);
});
