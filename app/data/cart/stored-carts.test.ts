import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { writeOrderedJson } from '../../base/ordered-json.ts';
import { Product } from '../../domain/product.ts';
import type { SecureStore } from '../../platform/platform.ts';
import { CartRecord, withChanges } from './cart-record.ts';
import { StoredCarts } from './stored-carts.ts';

type Act = (record: CartRecord, id: number, quantity: number) => void;

const answer = (record: CartRecord, items: readonly object[]) =>
  record.accept({ items: items as [], revision: 1 }, (row) => row);
const acts: readonly Act[] = [
  (record, id, quantity) =>
    record.change({ product: new Product({ id, name: 'Board' }), quantity, baseQuantity: 0 }),
  (record) => record.depart('batch'),
  (record, id, quantity) => {
    record.flight = undefined;
    answer(record, withChanges(record.items, [{ id, quantity }]));
  },
  (record, id) => answer(record, record.items.toReversed().slice(0, id)),
  (record, id) => {
    record.displayOrder = [id];
  },
];
const step = fc.record({
  act: fc.constantFrom(...acts),
  owner: fc.constantFrom('guest', '42'),
  id: fc.integer({ min: 1, max: 30 }),
  quantity: fc.integer({ min: 0, max: 2 }),
  end: fc.constantFrom('written', 'written', 'written', 'refused', 'written, but called a failure'),
});

type Carts = ReadonlyMap<string, CartRecord>;
const inStoredForm = (carts: Carts) =>
  new Map([...carts].map(([owner, cart]) => [owner, cart.toJson((row) => row)]));
const textOf = (carts: Carts) => writeOrderedJson(inStoredForm(carts));

/** A guest's empty cart, and a long one of an account. */
function someCarts(): Carts {
  const long = new CartRecord();
  answer(
    long,
    Array.from({ length: 25 }, (_, id) => ({ id: id + 1, quantity: 1 })),
  );
  return new Map([
    ['guest', new CartRecord()],
    ['42', long],
  ]);
}

test('the phone holds the carts as they were last written, whichever writes fail', async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(step, { maxLength: 30, size: 'max' }), async (steps) => {
      const texts = new Map<string, string>();
      let end = '';
      const store = {
        read: async (key) => texts.get(key),
        write: async (key, text) => {
          if (end !== 'refused') texts.set(key, text);
          if (end !== 'written') throw new Error('The store is full');
        },
      } as Partial<SecureStore> as SecureStore;
      const stored = new StoredCarts(store);
      const carts = someCarts();
      let held = textOf(new Map());
      for (const { act, owner, id, quantity, ...step } of steps) {
        act(carts.get(owner) ?? new CartRecord(), id, quantity);
        end = step.end;
        const isHeard = await stored.write(inStoredForm(carts)).then(
          () => true,
          () => false,
        );
        if (isHeard || end !== 'refused') held = textOf(carts);
        expect(textOf(await new StoredCarts(store).read())).toBe(held);
      }
    }),
    { numRuns: 60 },
  );
});
