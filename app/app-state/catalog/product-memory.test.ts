import { expect, test } from 'vitest';
import type { Product } from '../../domain/product.ts';
import { product } from './listing-scene.testing.ts';
import { ProductMemory } from './product-memory.ts';

function newMemory() {
  const invalidated: number[] = [];
  const memory = new ProductMemory({ invalidateProducts: (ids) => invalidated.push(...ids) });
  return { memory, invalidated };
}

test('a row never wipes out what a page has read, but price and stock follow the newest', () => {
  const { memory } = newMemory();
  memory.remember([product(1, { description: 'Long', stock_quantity: 5, is_purchasable: false })], {
    detail: true,
  });
  memory.remember([product(1, { name: 'New' })]);
  expect(memory.get(1)?.json).toMatchObject({
    name: 'New',
    description: 'Long',
    stock_quantity: null,
    is_purchasable: null,
  });
});

test.each([
  ['another price', { prices: { price: '2' } }, [1, 9]],
  ['sold out', { is_in_stock: false }, [1, 9]],
  ['another name', { name: 'New' }, []],
])('%s makes the pages of the product and its family old, or not', (_, change, expected) => {
  const { memory, invalidated } = newMemory();
  const known = { parent_id: 9, prices: { price: '1' } };
  memory.remember([product(1, known)]);
  memory.remember([product(1, { ...known, ...change })]);
  expect(invalidated).toEqual(expected);
});

test('a kept copy counts until the shop speaks of the product, and what was handed out never changes', () => {
  const { memory } = newMemory();
  const names = () => [...memory.known.values()].map(({ name }) => name);
  memory.remember([product(1, { name: 'New' })]);
  const before = memory.known;
  memory.recall([product(1, { name: 'Old' }), product(2, { name: 'Kept' })]);
  memory.recall([product(2, { name: 'Kept later' })]);
  expect(names()).toEqual(['New', 'Kept later']);
  memory.recall([product(1, { name: 'Old' }), product(2, { name: 'From the cart' })], { renewed: true });
  memory.recall([product(2, { name: 'Kept' })]);
  expect(names()).toEqual(['New', 'From the cart']);
  memory.remember([product(2, { name: 'New too' })]);
  memory.recall([product(2, { name: 'Kept' })]);
  expect(names()).toEqual(['New', 'New too']);
  expect(before.size).toBe(1);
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
  expect([memory.known.size, heard]).toEqual([0, [[known], [known]]]);
});
