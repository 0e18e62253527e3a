/*
 * Checks how the inline gallery carries its photos, its place and its zoom over to a renewed
 * product. Each test opens a list, zooms the photo in view and then renews; the result is read as
 * the names in order, the index and whether the zoom is still on.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../../base/json.ts';
import { Product } from '../../../domain/product.ts';
import type { ProductImage } from '../../../domain/product-image.ts';
import { ProductPhotoStage } from '../../../domain/product-photo-stage.ts';
import { InlineGalleryState } from './inline-gallery-state.ts';

/** Every letter is a captured photo; a number behind it names a rendition that was made anew. */
function product(photos: string, more: JsonObject = {}): Product {
  // The identity comes from the first letter alone, so b and b2 are the same photo at two
  // addresses.
  const images = photos
    .split(' ')
    .filter(Boolean)
    .map((name) => ({
      src: `https://media.zelvora.example/${name}.webp`,
      source_product_id: 7,
      file_identity: { photo_id: (name[0] ?? '').repeat(24) },
    }));
  return new Product({ id: 7, name: 'رله', images, ...more });
}

function open(photos: string, index = 0) {
  // Read at the moment a stage is asked for, so a letter added before renew counts in that
  // renewal.
  const inPreparation = new Set<string>();
  const inputs = (shown: Product, generation = 0, photoOwner = 7) => ({
    product: shown,
    photoOwner,
    generation,
    photoStage: ({ captureId }: ProductImage) =>
      inPreparation.has(captureId[0] ?? '') ? ProductPhotoStage.queued : undefined,
  });
  // The order matters: the state is attached, then turned to the photo, then zoomed. Starting
  // zoomed lets the last value of a result tell whether the view survived.
  const state = new InlineGalleryState(inputs(product(photos)));
  state.attach();
  state.turned(index);
  state.photoZoomed(index, true);
  return {
    state,
    inPreparation,
    renew(fresh: Product, generation?: number, photoOwner?: number) {
      state.update(inputs(fresh, generation, photoOwner));
      // Cuts the name out of the address: what follows the last slash, without the five characters
      // of .webp.
      const names = state.images.map(({ url }) => url.slice(url.lastIndexOf('/') + 1, -5)).join(' ');
      return [names, state.index, state.zoomed];
    },
  };
}

// The columns are the title, the list before, the index, the new list and the result. In the
// second row a and b keep their places, b takes the newer address b2, and c joins at the end.
test.each<[string, string, number, string, readonly [string, number, boolean]]>([
  ['stays as it is', 'a b c', 1, 'a b c', ['a b c', 1, true]],
  ['keeps its places and takes what is newer', 'a b', 1, 'c b2 a', ['a b2 c', 1, true]],
  ['loses a photo before the one in view', 'a b c', 2, 'b c', ['b c', 1, false]],
  ['loses the one in view', 'a b c', 2, 'a b', ['a b', 1, false]],
  ['has another photo in its place', 'a b', 1, 'a c', ['a c', 1, false]],
  ['holds the one in view twice', 'a b a', 2, 'a b a', ['a b a', 2, true]],
])('a list that %s', (_, before, index, fresh, expected) => {
  expect(open(before, index).renew(product(fresh))).toEqual(expected);
});

test('photos that the shop can not show for now stay; one in preparation does too', () => {
  const { renew, inPreparation } = open('a b', 1);
  expect(renew(product('', { photo_status: 'temporarily_unavailable' }))).toEqual(['a b', 1, true]);
  inPreparation.add('b');
  // The new list lacks b, yet it stays because it is in preparation, while a goes. So b moves from
  // 1 to 0, and the zoom is lost with the move.
  expect(renew(product('c'))).toEqual(['b c', 0, false]);
});

test('photos that were read anew on purpose come as the shop has arranged them', () => {
  const { renew } = open('a b c', 1);
  // A higher generation gives up the old order. Here b is in the middle both times and keeps its
  // zoom; in the next renewal it moves to the front, the index follows it and the zoom ends.
  expect(renew(product('c b a'), 1)).toEqual(['c b a', 1, true]);
  expect(renew(product('b a c'), 2)).toEqual(['b a c', 0, false]);
});

test('a photo is known again when the shop tells more of it, and when another model shows it too', () => {
  // These photos carry no identity, just an address and a product, so the later match with the
  // full b rests on those.
  const listed = (marks: string) =>
    [...marks].map((mark) => ({ src: `https://media.zelvora.example/${mark}.webp`, source_product_id: 7 }));
  const { state, renew } = open('');
  renew(product('', { images: listed('b') }));
  const [name] = state.names;
  state.photoZoomed(0, true);
  expect(renew(product('a b c'))).toEqual(['b a c', 0, true]);
  // The name of b survives the richer description, and the three photos have three different
  // names.
  expect([state.names[0], new Set(state.names).size]).toEqual([name, 3]);
  state.turned(2);
  // Another owner starts at the first photo without zoom, though the place before was 2. The photo
  // b still keeps its name.
  expect(renew(product('b d'), 0, 8)).toEqual(['b d', 0, false]);
  expect(state.names[0]).toBe(name);
});
