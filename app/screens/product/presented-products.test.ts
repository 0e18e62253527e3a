/*
 * Checks how PresentedProducts chooses the product for a page while knowledge of it arrives piece
 * by piece. The hub here is a plain object whose four lookups read the variables below, so a test
 * plays loading, removal and arrival by changing these between calls on the same instance. Many
 * checks use toBe, because keeping the same object is part of what is promised.
 */
import { beforeEach, expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { PresentedProducts } from './presented-products.ts';

const model = (id: number, more: JsonObject = {}) =>
  new Product({ id, name: `Board - ${id}`, type: 'variation', parent_id: 7, ...more });
const family = new Product({
  id: 7,
  name: 'Board',
  type: 'variable',
  prices: { currency_code: 'IRT', currency_minor_unit: 0 },
  variations: [
    {
      id: 71,
      name: 'Board - red',
      price: '500',
      image: { src: 'https://a.example/1.jpg' },
      is_in_stock: true,
    },
    { id: 0 },
    { id: 72, name: 'Board - blue' },
  ],
});

/**
 * What the hub knows at the moment; beforeEach sets these back, so no test sees what another has
 * changed.
 */
let details: Map<number, Product>;
let removed: Set<number>;
let models: readonly Product[] | undefined;
let ready: boolean;
/**
 * The lookups read the variables at each call, so a list assigned later also reaches an instance
 * that was built before.
 */
const hub = {
  productDetail: (id: number) => details.get(id),
  productRemoved: (id: number) => removed.has(id),
  modelsFor: (id: number) => (id === 7 ? models : undefined),
  modelsReady: (id: number) => id === 7 && ready,
};

beforeEach(() => {
  details = new Map([[7, family]]);
  removed = new Set();
  models = undefined;
  ready = false;
});

// The entry with id 0 is skipped. The price '500' is read as 500 because the family's minor unit
// is 0, and neither preview can be bought.
test('the models that a family names stand in until all have come', () => {
  const presented = new PresentedProducts(hub, [family]);
  const preview = presented.models(family);
  expect(
    preview.map(({ id, price, purchasable, images }) => [id, price, purchasable, images.length]),
  ).toEqual([
    [71, 500, false, 1],
    [72, undefined, false, 0],
  ]);
  expect(presented.models(family)).toBe(preview);
  const known = model(72);
  models = [known, model(73)];
  // The preview of 71 falls out, the known 72 takes the place of its preview, and 73 is added
  // behind it.
  removed.add(71);
  expect(presented.models(family).map(({ id }) => id)).toEqual([72, 73]);
  expect(presented.models(family)[0]).toBe(known);
  // From here the hub's own list is handed out as it is, without previews.
  ready = true;
  expect(presented.models(family)).toBe(models);
});

test('what a search has found is shown once all models are there, until the shopper chooses', () => {
  const found = new Product(family.json, 72);
  const presented = new PresentedProducts(hub, [found]);
  models = [model(71), model(72)];
  // The match is not looked at before the models are ready, so the family is shown although 72 is
  // already in the list.
  expect(presented.presentation(0)).toBe(family);
  ready = true;
  expect(presented.presentation(0).id).toBe(72);
  // A match that names another family, here 8 instead of 7, is not confirmed.
  models = [model(71), model(72, { parent_id: 8 })];
  expect(presented.presentation(0)).toBe(family);
  models = [model(71), model(72)];
  // Choosing undefined still makes an entry for the page, and that entry outranks the match of the
  // search.
  presented.select(0, undefined);
  expect(presented.presentation(0)).toBe(family);
  presented.select(0, 71);
  expect(presented.presentation(0)).toBe(models[0]);
});

test('a chosen model is shown with its own details, and gives way to its family when it has gone', () => {
  const presented = new PresentedProducts(hub, [family]);
  models = [model(71)];
  ready = true;
  presented.select(0, 71);
  // Details that are not marked as resolved don't replace the model from the list.
  details.set(71, model(71, { description: 'half' }));
  expect(presented.presentation(0)).toBe(models[0]);
  const whole = model(71, { content_presentation_resolved: true });
  details.set(71, whole);
  expect(presented.presentation(0)).toBe(whole);
  removed.add(71);
  // Page 0 belongs to family 7, so the loss of model 71 alone doesn't count as the loss of the
  // page.
  expect([presented.presentation(0), presented.removed(0)]).toEqual([family, false]);
  removed.add(7);
  expect(presented.removed(0)).toBe(true);
});

test('a page opened with a model belongs to its family, also while that is not known', () => {
  details.clear();
  const seed = model(71, { name: 'Board - red' });
  const presented = new PresentedProducts(hub, [seed]);
  // The family is made up from the model's parent_id and name until its own details arrive.
  expect(presented.parent(0).json).toEqual({ id: 7, type: 'variable', name: 'Board - red' });
  expect([presented.selected(0), presented.presentation(0)]).toEqual([71, seed]);
  presented.select(0, undefined);
  expect(presented.presentation(0).id).toBe(7);
  details.set(7, family);
  expect(presented.presentation(0)).toBe(family);
  // With all models there and no 99 among them, the choice leads back to the family.
  presented.select(0, 99);
  ready = true;
  models = [model(71)];
  expect(presented.presentation(0)).toBe(family);
});
