/*
 * Checks how the name and data of a live event become a `CatalogChange`. The expected values start
 * from a change that says nothing, and each case adds just the fields its event should set. An
 * absent `productIds` means all products, while an empty set names none, so the two must not be
 * mixed up.
 */
import { expect, test } from 'vitest';
import { CatalogChange } from './catalog-change.ts';
import { ProductPhotoStage } from './product-photo-stage.ts';

const none = {
  productIds: undefined,
  deletedId: undefined,
  catalogWide: false,
  media: false,
  photoActivity: undefined,
};

// Ids come from four keys and a list, as numbers or text: 3, "2", 2, "7" and 8 give four products,
// while 0, "x" and 2.5 fall out. A deletion prefers `object_id` and falls back to `product_id`.
test.each<[string, unknown, Partial<CatalogChange>]>([
  ['product.updated', { product_id: '42' }, { productIds: new Set([42]) }],
  ['product.updated', { product_id: 0 }, {}],
  ['product.updated', 'nonsense', {}],
  [
    'product.stock.changed',
    { variation_id: 3, parent_id: '2', product_id: 2, product_ids: ['7', 8, 0, 'x', 2.5] },
    { productIds: new Set([2, 3, 7, 8]) },
  ],
  [
    'product.deleted',
    { object_id: 7, product_id: 9 },
    { productIds: new Set([9, 7]), deletedId: 7, catalogWide: true },
  ],
  ['product.deleted', { product_id: 9 }, { productIds: new Set([9]), deletedId: 9, catalogWide: true }],
  ['product.created', {}, { catalogWide: true }],
  ['search.invalidated', null, { productIds: new Set(), catalogWide: true }],
  ['product.media.updated', { product_id: 5 }, { productIds: new Set([5]), media: true }],
  ['currency.updated', { product_id: 5 }, { catalogWide: true }],
])('%s with %j', (name, data, change) => {
  expect(CatalogChange.event(name, data)).toEqual({ ...none, ...change });
});

test('photo preparation concerns one product, also when its rows cannot be trusted', () => {
  const captureId = 'ab'.repeat(12);
  const sourceRevision = 'c'.repeat(64);
  const photos = [{ photo_id: captureId, source_revision: sourceRevision, state: 'queued' }];
  const change = (data: unknown) => CatalogChange.event('media.preparation.changed', data);
  expect(change({ product_id: 5, photos })).toEqual({
    ...none,
    productIds: new Set(),
    photoActivity: {
      productId: 5,
      activities: new Map([[captureId, { sourceRevision, stage: ProductPhotoStage.queued }]]),
    },
  });
  // Here the id must be a real number: "5" becomes 0, though "42" is accepted in
  // `product.updated`.
  expect(change({ product_id: '5', photos: [{}] }).photoActivity).toEqual({
    productId: 0,
    activities: undefined,
  });
});
