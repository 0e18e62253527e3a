/*
 * Checks which photos resolve to a target, with which owner and key, and when a share address is
 * used instead of the product page. The cases are built by spreading two sound photos and changing
 * a few fields, so a refusal comes from what was changed.
 */
import { expect, test } from 'vitest';
import { buildSettings } from '../base/build-settings.ts';
import type { JsonObject } from '../base/json.ts';
import { GalleryPhotoTarget } from './gallery-photo-target.ts';
import { ProductImage } from './product-image.ts';

const media = `https://${buildSettings.mediaHost}`;
const hash = 'a'.repeat(64);
/**
 * Differs from `hash`, so a result shows which of the two went into the key.
 */
const photoKey = 'b'.repeat(64);
/**
 * Path and key hold the same three parts in another order: product, hash, slot in the path, but
 * product, slot, hash in the key.
 */
const managed = { src: `${media}/zv-product-media/5/${hash}/2/600.webp`, viewer_photo_key: `5/2/${hash}` };
const uploaded = {
  src: `https://${buildSettings.storeHost}/wp-content/uploads/2024/05/A.JPG`,
  viewer_photo_key: 'upload/2024/05/A.JPG',
};

function resolve(json: JsonObject, productId = 5): string | undefined {
  const target = GalleryPhotoTarget.resolve(new ProductImage(json), productId);
  return target && `${target.productId} ${target.pictureKey}`;
}

// In the last case the path's 77 must match `source_sku`, while the key still starts with product
// 5. Its `photo_key` replaces the hash because owner, slot and revision are all given and agree
// with the path.
test.each<[JsonObject, string]>([
  [managed, `5 5/2/${hash}`],
  [{ ...managed, slot: 2, revision: hash, source_product_id: 5 }, `5 5/2/${hash}`],
  [uploaded, '5 upload/2024/05/A.JPG'],
  [{ ...uploaded, source_product_id: 9 }, '9 upload/2024/05/A.JPG'],
  [
    {
      src: managed.src.replace('product-media/5', 'sku-media/77'),
      source_sku: '77',
      source_product_id: 5,
      slot: 2,
      revision: hash,
      photo_key: photoKey,
      viewer_photo_key: `5/2/${photoKey}`,
    },
    `5 5/2/${photoKey}`,
  ],
])('%j is a target', (json, expected) => {
  expect(resolve(json)).toBe(expected);
});

// The last photo agrees with its own key, but that key has 7 + 8 + 510 + 4 = 529 characters, over
// the limit of 512.
test.each<JsonObject>([
  { ...managed, viewer_photo_key: `5/3/${hash}` },
  { ...managed, slot: 3 },
  { ...managed, revision: photoKey },
  { ...managed, photo_key: photoKey, viewer_photo_key: `5/2/${photoKey}` },
  { ...managed, source_product_id: 6 },
  { ...managed, viewer_photo_key: '' },
  { ...uploaded, src: uploaded.src.replace('https', 'http') },
  { ...uploaded, src: uploaded.src.replace('/wp', ':8443/wp') },
  { ...uploaded, src: `${uploaded.src}#x` },
  { ...uploaded, src: 'https://elsewhere.example/2024/05/A.JPG' },
  {
    src: `${media}/2024/05/${'a'.repeat(510)}.jpg`,
    viewer_photo_key: `upload/2024/05/${'a'.repeat(510)}.jpg`,
  },
])('%j is none', (json) => {
  expect(resolve(json)).toBeUndefined();
});

test('a signed share address counts only when it says the same as the photo', () => {
  const share = (payload: string, owner = 5) => {
    // A leading `!` puts the rest into the address as it is, which allows a payload that is no
    // base64url: five characters leave one over, too few bits for a byte.
    const code = payload.startsWith('!') ? payload.slice(1) : Buffer.from(payload).toString('base64url');
    const json = {
      ...uploaded,
      share_owner_id: 5,
      share_url: `${media}/gallery/1.${owner}.${code}.signature`,
    };
    return GalleryPhotoTarget.resolve(new ProductImage(json), 5)?.shareUrl.toString();
  };
  const page = `https://${buildSettings.storeHost}/5#photo=upload%2F2024%2F05%2FA.JPG`;
  expect(share('upload/2024/05/A.JPG')).toMatch(/^https:.*\.signature$/);
  expect(share('upload/2024/05/B.JPG')).toBe(page);
  expect(share('upload/2024/05/A.JPG', 6)).toBe(page);
  expect(share('!abcde')).toBe(page);
});
