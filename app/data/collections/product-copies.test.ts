import { expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import type { SecureStore } from '../../platform/platform.ts';
import { ProductCopies } from './product-copies.ts';

const name = 'products';
const ids = Array.from({ length: 900 }, (_, place) => 1000 + place);

/** A phone's store, which takes `room` more texts, and none under the keys that `refuses` names. */
class Store implements SecureStore {
  refuses: (key: string) => boolean = () => false;
  room = Number.POSITIVE_INFINITY;
  written: string[] = [];
  readonly texts = new Map<string, string>();

  async read(key: string): Promise<string | undefined> {
    return this.texts.get(key);
  }

  async write(key: string, value: string): Promise<void> {
    if (--this.room < 0 || this.refuses(key)) throw new Error('Killed, or full');
    this.written.push(value);
    this.texts.set(key, value);
  }

  async delete(key: string): Promise<void> {
    if (--this.room < 0) throw new Error('Killed');
    this.texts.delete(key);
  }

  async readAll(): Promise<ReadonlyMap<string, string>> {
    return this.texts;
  }
}

const products = (of: readonly number[]) =>
  new Map<number, JsonObject>(of.map((id) => [id, { id, name: `Board ${id}` }]));

/** What the next run finds of these products. */
async function found(store: Store, of: readonly number[]): Promise<readonly number[]> {
  const copies = await new ProductCopies(store, name).read(of);
  return of.filter((id) => copies.get(id)?.name === `Board ${id}`);
}

test('a product more is written with few others, one that goes and comes again not at all', async () => {
  const store = new Store();
  const copies = new ProductCopies(store, name);
  await copies.keep(products(ids));
  store.written = [];
  await copies.keep(products([...ids, 5]));
  expect(store.written).toHaveLength(1);
  expect(JSON.parse(store.written[0] ?? '').length).toBeLessThanOrEqual(5);
  await copies.keep(products(ids));
  await copies.keep(products([...ids, 5]));
  expect(store.written).toHaveLength(1);
  expect(await found(store, [...ids, 5])).toHaveLength(901);
  await copies.keep(products([]));
  expect(store.texts.size).toBe(0);
});

/** Fewer and larger drawers, as they once were. */
function formerStore(): Store {
  const store = new Store();
  for (let drawer = 0; drawer < 64; drawer++) {
    const contents = products(ids.filter((id) => id % 64 === drawer));
    store.texts.set(`${name}:${drawer}`, JSON.stringify([...contents.values()]));
  }
  return store;
}

test.each([0, 1, 100, 200, 1000])(
  'products from fewer and larger drawers are all found, also after %i writes',
  async (room) => {
    const store = formerStore();
    const copies = new ProductCopies(store, name);
    const former = await copies.read(ids);
    store.room = room;
    await copies.keep(new Map([...former, ...products([5])]));
    expect(await found(store, ids)).toEqual(ids);
    expect(await found(store, [1255])).toEqual([1255]);
  },
);

test('a drawer is not emptied before another one has taken what was in it', async () => {
  const store = formerStore();
  const copies = new ProductCopies(store, name);
  const former = await copies.read(ids);
  store.refuses = (key) => /:(?:7\d|200)$/.test(key);
  expect(await copies.keep(former)).toBe(false);
  expect(await found(store, ids)).toEqual(ids);
  store.refuses = () => false;
  expect(await copies.keep(former)).toBe(true);
  expect(await found(store, ids)).toEqual(ids);
});
