/*
 * Feeds `ProductMemory` with shop answers through `remember` and kept copies through `recall`,
 * then reads back the merged copy, its staleness or what listeners heard. The merging cases draw
 * largely on JSON from the sample shop, the others on small products made by hand. Each test has a
 * memory of its own, so generations start at 0. The order of calls is what matters: only `outdate`
 * moves the generation, and an answer without `asked` belongs to the present one.
 */
import { describe, expect, test } from 'vitest';
import {
  listingRow,
  modelDetail,
  modelRow,
  productDetail,
} from '../../../sample-shop/catalog/product-json.ts';
import { openShop } from '../../../sample-shop/server.ts';
import type { JsonObject } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { tileJson } from '../../domain/tile-json.ts';
import { product } from './listing-scene.testing.ts';
import { ProductMemory } from './product-memory.ts';

function newMemory() {
  // The ids of all calls end up in one flat list, so a test sees their order and any repeats.
  const invalidated: number[] = [];
  const memory = new ProductMemory({ invalidateProducts: (ids) => invalidated.push(...ids) });
  return { memory, invalidated };
}

test('a row never wipes out what a page has read, but price and stock follow the newest', () => {
  const { memory } = newMemory();
  // Both copies are asked for in generation 0. On such a tie the later arrival counts as the newer
  // one, which here is the row.
  memory.remember([product(1, { description: 'Long', stock_quantity: 5, is_purchasable: false })], {
    by: 'page',
  });
  memory.remember([product(1, { name: 'New' })]);
  // The second call gives neither stock nor purchasability, and 5 and false still give way to
  // null, while the description stays.
  expect(memory.get(1)?.json).toMatchObject({
    name: 'New',
    description: 'Long',
    stock_quantity: null,
    is_purchasable: null,
  });
});

describe('whatever is told first, nothing that is known of a product is lost', () => {
  const { catalog } = openShop({ products: 300 });
  // With a single model or photo, a copy cut down to its first entry would look complete, and a
  // loss would go unnoticed.
  const family = catalog.list.find(({ models, photoCount }) => models.length > 1 && photoCount > 1);
  const model = family?.models[0];
  if (!family || !model) throw new Error('No product with models');
  const page = productDetail(catalog, family, 0);
  const modelPage = modelDetail(catalog, family, model, 0);
  // The first step of the cart case puts an empty attribute list in the place of the one taken out
  // here, which must not displace the full list in any order.
  const { attributes: _, ...brief } = modelRow(family, model);
  type Step = (memory: ProductMemory) => void;
  // Without `by` the options are undefined, so `remember` falls back to a row of the present
  // generation.
  const said = (json: JsonObject, by?: 'family' | 'page'): Step => {
    return (memory) => memory.remember([new Product(json)], by && { by });
  };
  /** As another run of the application finds it. */
  const kept = (json: JsonObject, by: 'family' | 'page'): Step => {
    // The copy passes through a memory of its own and is cut down to tile JSON. It comes back
    // through `recall`, which ranks it below anything the shop has said in this run.
    const former = newMemory().memory;
    said(json, by)(former);
    const tiles = [...former.known.values()].map((product) => new Product(tileJson(product.json)));
    return (memory) => memory.recall(tiles);
  };

  test.each<[string, JsonObject, readonly string[], readonly Step[]]>([
    [
      'a row and a page',
      page,
      ['attributes', 'variations', 'images', 'description'],
      [said(listingRow(catalog, family)), said(page, 'page')],
    ],
    [
      'a row, and what an earlier run knew from the page',
      page,
      ['attributes'],
      [said(listingRow(catalog, family)), kept(page, 'page')],
    ],
    [
      'a kept row, a page, and what was kept of it',
      page,
      ['attributes', 'variations', 'images', 'description'],
      [
        (memory) => memory.recall([new Product(listingRow(catalog, family))]),
        said(page, 'page'),
        kept(page, 'page'),
      ],
    ],
    [
      'a model in the cart, among its family and on its page',
      modelPage,
      ['attributes', 'images', 'description'],
      [
        said({ ...brief, attributes: [] }),
        said(modelRow(family, model), 'family'),
        said(modelRow(family, model), 'family'),
        said(modelPage, 'page'),
      ],
    ],
  ])('%s', (_name, whole, keys, steps) => {
    // Two steps give 2 orders, three give 6 and four give 24. The outcome has to be the same in
    // each, so no step may rely on another having come first.
    for (const order of ordersOf(steps)) {
      const { memory } = newMemory();
      for (const step of order) step(memory);
      const known = memory.get(new Product(whole).id)?.json ?? {};
      for (const key of keys) expect(known[key], key).toEqual(whole[key]);
    }
  });

  test('what a row says as well as the page is the newest: its price, its stock, its name and its photo', () => {
    const { memory } = newMemory();
    said(page, 'page')(memory);
    const photo = { src: 'https://x.example/new.webp' };
    const row = { ...listingRow(catalog, family), name: 'New', is_in_stock: false, images: [photo] };
    said(row)(memory);
    const known = memory.get(family.id);
    expect([known?.json.name, known?.inStock, known?.cardImage?.url]).toEqual(['New', false, photo.src]);
    // The page was read before this row, yet a model code that only the row brings has to show up
    // among the card codes.
    said({ ...row, variation_count: 1, variations: [{ id: 5, sku: 'NEW' }] })(memory);
    expect(memory.get(family.id)?.cardCodes()).toContain('NEW');
  });

  test.each<[string, JsonObject, (known: Product) => unknown, unknown]>([
    ['that it has models now', { type: 'variable', variation_count: 2 }, ({ type }) => type, 'variable'],
    ["another maker's number", { mpn: 'N2' }, ({ partNumber }) => partNumber, 'N2'],
    [
      "another maker's number, among the features",
      { attributes: [{ name: 'MPN', terms: [{ name: 'N2' }] }] },
      ({ partNumber }) => partNumber,
      'N2',
    ],
    [
      'one model in the place of another',
      { type: 'variable', variation_count: 1, variations: [{ id: 6, sku: 'M6' }] },
      (known) => known.cardCodes(),
      ['S1', 'M6'],
    ],
    ['where it belongs', { category_ids: [4] }, ({ json }) => json.category_ids, [4]],
  ])('after its page was read, a row tells %s', (_, news, look, expected) => {
    const { memory } = newMemory();
    const model = { type: 'variable', variation_count: 1, variations: [{ id: 5, sku: 'M5', name: 'Five' }] };
    const attributes = [{ name: 'MPN', terms: [{ name: 'N1' }] }];
    const page = { id: 1, name: 'Board', sku: 'S1', category_ids: [3], attributes };
    // The page starts with model 5 only when the news brings models. Then M5 has to disappear in
    // favour of M6; otherwise the product starts as a simple one.
    said({ ...page, ...(news.variations ? model : { type: 'simple' }) }, 'page')(memory);
    // The row repeats the page except for the news, so a changed result can only come from that
    // one difference.
    said({ ...page, ...news })(memory);
    const known = memory.get(1);
    expect(known && look(known)).toEqual(expected);
  });
});

/**
 * Gives every permutation, by putting each item first and ordering the rest. Items are told apart
 * by identity: the same function listed twice would drop out twice, so repeated steps must be
 * separate closures, as `said` makes them.
 */
function ordersOf<T>(items: readonly T[]): T[][] {
  if (items.length < 2) return [[...items]];
  return items.flatMap((item) =>
    ordersOf(items.filter((other) => other !== item)).map((rest) => [item, ...rest]),
  );
}

test.each([
  ['another price', { prices: { price: '2' } }, [1, 9]],
  ['sold out', { is_in_stock: false }, [1, 9]],
  ['another name', { name: 'New' }, []],
])('%s makes the pages of the product and its family old, or not', (_, change, expected) => {
  const { memory, invalidated } = newMemory();
  const known = { parent_id: 9, prices: { price: '1' } };
  // Nothing is invalidated here, since there is no earlier copy to compare with. Only the second
  // call can fill the list.
  memory.remember([product(1, known)]);
  memory.remember([product(1, { ...known, ...change })]);
  // Parent 9 makes the family's page old along with that of product 1. The name is not among the
  // terms compared, so a new one leaves both pages alone.
  expect(invalidated).toEqual(expected);
});

test('a kept copy counts until the shop speaks of the product, and what was handed out never changes', () => {
  const { memory } = newMemory();
  const names = () => [...memory.known.values()].map(({ name }) => name);
  memory.remember([product(1, { name: 'New' })]);
  // Taken while only product 1 is known. Later changes must build a new map instead of adding to
  // this one, hence the size of 1 at the end.
  const before = memory.known;
  memory.recall([product(1, { name: 'Old' }), product(2, { name: 'Kept' })]);
  memory.recall([product(2, { name: 'Kept later' })]);
  expect(names()).toEqual(['New', 'Kept later']);
  // A renewed copy ranks at -1: above the ordinary kept copy of product 2 at -2, but below the
  // shop's word on product 1 at 0, which is not out of date.
  memory.recall([product(1, { name: 'Old' }), product(2, { name: 'From the cart' })], { renewed: true });
  memory.recall([product(2, { name: 'Kept' })]);
  expect(names()).toEqual(['New', 'From the cart']);
  memory.remember([product(2, { name: 'New too' })]);
  memory.recall([product(2, { name: 'Kept' })]);
  expect(names()).toEqual(['New', 'New too']);
  expect(before.size).toBe(1);
});

test('the answer counts for which the shop was asked last, and only one asked for after a change is up to date', () => {
  const { memory } = newMemory();
  const state = () => [memory.get(1)?.price, memory.staleSince(1)];
  const answer = (price: string, asked: number) =>
    memory.remember([product(1, { prices: { price } })], { asked });
  answer('10', 0);
  expect(state()).toEqual([10, undefined]);
  memory.outdate([1]);
  // This answer was asked for before the change. Its price is taken, as 0 is no older than the
  // copy held, but the product stays stale since generation 1.
  answer('20', 0);
  expect([...state(), memory.isNamed(1)]).toEqual([20, 1, true]);
  answer('30', 1);
  // The copy held was asked for in generation 1 by now, so this late answer from generation 0 is
  // ignored and 30 stays.
  answer('20', 0);
  expect(state()).toEqual([30, undefined]);
  // A change of everything clears the changes noted for single products. The product is stale
  // since generation 2, but no longer named.
  memory.outdate();
  expect([...state(), memory.isNamed(1)]).toEqual([30, 2, false]);
});

test('what is known from an earlier run is out of date once the start has read what it reads', () => {
  const { memory } = newMemory();
  memory.recall([product(1)]);
  memory.remember([product(2)]);
  const stale = () => [1, 2].map((id) => memory.staleSince(id));
  expect(stale()).toEqual([undefined, undefined]);
  // Raises the mark for all products from -2 to 0. The recalled copy at -2 falls below it, the
  // remembered one at 0 does not.
  memory.outdateKept();
  expect(stale()).toEqual([0, undefined]);
});

test('removed products stay away, and an unchanged copy stays the same object', () => {
  const { memory } = newMemory();
  const heard: (readonly Product[])[] = [];
  memory.onUpdate((updated) => heard.push([...updated.values()]));
  memory.remember([product(1)]);
  const known = memory.get(1);
  memory.remember([product(1)]);
  expect(memory.get(1)).toBe(known);
  memory.remove(1);
  memory.remember([product(1)]);
  // The listener heard once: neither the unchanged copy, nor the removal, nor the row that came
  // after it was passed on.
  expect([memory.known.size, heard]).toEqual([0, [[known]]]);
});
