/*
 * Tests the offline copies of a list's products against a store in memory that can refuse a write
 * or stop after a number of operations. Lists are given to one instance with `keep`, and a new
 * instance on the same store then reads them, as the next run would. So what an instance relies on
 * is compared with what was really stored. The last tests begin with texts in the drawers of
 * former versions.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import type { SecureStore } from '../../platform/platform.ts';
import { ProductCopies } from './product-copies.ts';

const name = 'products';
const ids = Array.from({ length: 900 }, (_, place) => 1000 + place);

/** A phone's store, which takes `room` more texts, and none under the keys that `refuses` names. */
class Store implements SecureStore {
  refuses: (key: string) => boolean = () => false;
  /**
   * Writes and deletes both use it up, and a refused write counts too. Infinity less one stays
   * infinity, so by default there is no end.
   */
  room = Number.POSITIVE_INFINITY;
  written: string[] = [];
  readonly texts = new Map<string, string>();

  async read(key: string): Promise<string | undefined> {
    return this.texts.get(key);
  }

  async write(key: string, value: string): Promise<void> {
    // Throws before the text is set, so the one stored earlier under this key stays.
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

/**
 * New objects at each call, so a copy is recognised by what it shows and not by being the same
 * object.
 */
const products = (of: readonly number[]) =>
  new Map<number, JsonObject>(of.map((id) => [id, { id, name: `Board ${id}` }]));

/** What the next run finds of these products. */
async function found(store: Store, of: readonly number[]): Promise<readonly number[]> {
  const copies = await new ProductCopies(store, name).read(of);
  return of.filter((id) => copies.get(id)?.name === `Board ${id}`);
}

test('a product more costs little, one that goes and comes again nothing, and a list that is given up leaves nothing', async () => {
  const store = new Store();
  const copies = new ProductCopies(store, name);
  await copies.keep(products(ids));
  const whole = store.written.splice(0).join('').length;
  await copies.keep(products([...ids, 5]));
  expect(store.written).toHaveLength(1);
  expect(store.written.join('').length).toBeLessThan(whole / 20);
  // Product 5 stays in the short text although the list no longer has it. When it comes back its
  // copy still counts, so there is still one write.
  await copies.keep(products(ids));
  await copies.keep(products([...ids, 5]));
  expect(store.written).toHaveLength(1);
  expect(await found(store, [...ids, 5])).toHaveLength(901);
  await copies.keep(products([]));
  expect(store.texts.size).toBe(0);
});

test('a list is whole at every moment, whatever comes, goes and changes, and whenever the phone refuses a text', async () => {
  const store = new Store();
  let copies = new ProductCopies(store, name);
  let wanted = products(ids.slice(0, 100));
  let asked = 0;
  // Each fifth write fails, whichever text it was for.
  store.refuses = () => ++asked % 5 === 0;
  for (let round = 0; round < 200; round++) {
    const [first = 0] = wanted.keys();
    wanted = new Map([...wanted, ...products([2000 + round])]);
    if (round % 3 > 0) wanted.delete(first);
    // Renames a recent product, in round 9 the one with id 2007, so that a copy with the old name
    // must no longer count.
    wanted.set(2000 + round - (round % 7), { id: 2000 + round - (round % 7), name: `Edition ${round}` });
    const isKept = await copies.keep(wanted);
    const next = new ProductCopies(store, name);
    const kept = await next.read(wanted.keys());
    const relied = [...wanted].filter(([id, product]) => copies.has(id, product));
    // Whatever the writing instance claims to have must be what a new one reads, also after a
    // failed write.
    expect(relied.filter(([id, product]) => kept.get(id)?.name !== product.name)).toEqual([]);
    expect(relied.length === wanted.size).toBe(isKept);
    // Goes on with an instance that knows the texts from reading them and has written none itself.
    if (round % 10 === 9) copies = next;
  }
});

test('nobody relies on a product that has left the list while the phone was writing', async () => {
  const store = new Store();
  const copies = new ProductCopies(store, name);
  const [few, some] = [ids.slice(0, 3), ids.slice(0, 10)];
  await copies.keep(products(some));
  // Serves as a hook: it is called in the middle of the long write and changes the list twice. The
  // three products are all on the phone by then, so `keep` must see that a pass is running, or it
  // would return early and leave the other seven relied on.
  store.refuses = () => {
    store.refuses = () => false;
    void copies.keep(products([...some, 5]));
    void copies.keep(products(few));
    return false;
  };
  await copies.keep(products(ids));
  const relied = [...products(ids)].filter(([id, product]) => copies.has(id, product)).map(([id]) => id);
  expect(relied).toEqual(few);
  expect(await found(store, relied)).toEqual(relied);
});

/** Many small texts, as they once were: of so many, then of more. */
function formerStore(): Store {
  const store = new Store();
  const put = (drawers: number, of: readonly number[]) => {
    for (let drawer = 0; drawer < drawers; drawer++) {
      const contents = products(of.filter((id) => id % drawers === drawer));
      const key = `${name}:${drawer}`;
      // Both ways of spreading use the keys 0 to 63, so the second adds to what the first put
      // there. Drawer 20 gets 1108 by 64 and 1300 by 256.
      const others = JSON.parse(store.texts.get(key) ?? '[]') as JsonObject[];
      store.texts.set(key, JSON.stringify([...others, ...contents.values()]));
    }
  };
  put(64, ids.slice(0, 300));
  put(256, ids.slice(300));
  return store;
}

// Moving takes 258 operations: the long text that names the old keys, 256 deletes, and the long
// text again without those names. So 0 fails at the first write, 1 at the first delete, 100 among
// the deletes, 257 at the last write, and 1000 is enough.
test.each([0, 1, 100, 257, 1000])(
  'products that lay in many small texts are all found, also after %i writes, and leave none behind',
  async (room) => {
    const store = formerStore();
    const copies = new ProductCopies(store, name);
    const former = await copies.read(ids);
    store.room = room;
    const isDone = await copies.keep(new Map([...former, ...products([5])]));
    expect(isDone).toBe(room === 1000);
    expect(await found(store, ids)).toEqual(ids);
    if (isDone) expect(store.texts.size).toBe(1);
    store.room = Number.POSITIVE_INFINITY;
    // The next run finishes the move, from the drawers if no long text was written, otherwise from
    // the old keys that the long text names.
    const next = new ProductCopies(store, name);
    expect(await next.keep(await next.read(ids))).toBe(true);
    expect(await found(store, ids)).toEqual(ids);
    expect(store.texts.size).toBe(1);
  },
);
