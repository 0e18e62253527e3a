/*
 * Checks which photo nextCardPhoto picks when a card's product is read anew. A row gives the
 * product before and after, whether a stage is reported, and the name of the expected photo. The
 * current photo is the old product's own cardImage.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { ProductPhotoStage } from '../../domain/product-photo-stage.ts';
import { nextCardPhoto } from './card-photo.ts';

/**
 * Without a capture the spread of undefined adds no fields, so nextCardPhoto can tell such photos
 * apart only by their url.
 */
const photo = (name: string, capture?: string): JsonObject => ({
  src: `https://x.example/${name}.jpg`,
  ...(capture && { source_product_id: 5, file_identity: { photo_id: capture.repeat(24) } }),
});
/**
 * The json is spread last, so a row with id 6 replaces the default id.
 */
const product = (json: JsonObject) => new Product({ id: 5, ...json });

test.each<[string, JsonObject, JsonObject, boolean, string | undefined]>([
  ['another photo of the same product', { images: [photo('a')] }, { images: [photo('b')] }, false, 'a'],
  ['another product', { images: [photo('a')] }, { id: 6, images: [photo('b')] }, false, 'b'],
  ['a first photo', {}, { images: [photo('b')] }, false, 'b'],
  ['no photo any more', { images: [photo('a')] }, {}, false, undefined],
  ['no photo for now', { images: [photo('a')] }, { photo_status: 'temporarily_unavailable' }, false, 'a'],
  ['no photo while it is prepared', { images: [photo('a')] }, {}, true, 'a'],
  [
    'another capture first, while the old one is prepared',
    { images: [photo('a', 'a')] },
    { images: [photo('b', 'b'), photo('a2', 'a')] },
    true,
    'a2',
  ],
  ['another capture', { images: [photo('a', 'a')] }, { images: [photo('b', 'b')] }, false, 'b'],
  [
    'a capture that is gone while it is prepared',
    { images: [photo('a', 'a')] },
    { images: [photo('b', 'b')] },
    true,
    'a',
  ],
])('a card whose product comes back with %s', (_, before, after, isPrepared, expected) => {
  const old = product(before);
  const stageOf = () => (isPrepared ? ProductPhotoStage.processing : undefined);
  // While a stage is reported, a sole image of the old capture wins: a2 is picked though b comes
  // first. With no such image, a stays.
  const next = nextCardPhoto(old.cardImage, old, product(after), stageOf);
  expect(next?.url).toBe(expected && `https://x.example/${expected}.jpg`);
});
