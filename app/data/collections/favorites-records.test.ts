import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { PortPreferences } from '../../platform/port-stores.ts';
import type { FavoritesRecord } from './favorites-record.ts';
import { FavoritesRecords } from './favorites-records.ts';

const account = 7;
const many = Array.from({ length: 900 }, (_, place) => 1000 + place);

/** A phone's disk. `writes` are all that it has taken, `isFull` makes it take none. */
class Disk {
  isFull = false;
  readonly texts = new Map<string, string>();
  readonly writes: string[] = [];

  /** The application as it finds its texts when it starts. */
  start(): FavoritesRecords {
    const host = {
      set: async ({ key, value }: { key: string; value: unknown }) => {
        if (this.isFull) throw new Error('The disk is full');
        this.writes.push(String(value));
        this.texts.set(key, String(value));
      },
      remove: async () => undefined,
    };
    return new FavoritesRecords(new PortPreferences(host, [...this.texts]));
  }
}

function recordOf(items: Iterable<number>, changes: FavoritesRecord['changes'] = new Map()): FavoritesRecord {
  return { items: new Set(items), changes, legacyConsent: false };
}

test('one heart more costs a few bytes, however many there are', async () => {
  const disk = new Disk();
  const records = disk.start();
  await records.save(account, recordOf(many));
  disk.writes.length = 0;
  await records.save(account, recordOf([...many, 5], new Map([[5, true]])));
  await records.save(account, recordOf([...many, 5]));
  await records.save(account, recordOf([...many, 5]));
  expect(disk.writes).toHaveLength(2);
  expect(disk.writes.join().length).toBeLessThan(400);
});

test('whatever becomes of a list, the next run finds it as it was last stored, in its order', async () => {
  const step = fc.record({
    id: fc.integer({ min: 1, max: 40 }),
    // On and off, anew from the shop in another order, and the phone's own troubles.
    kind: fc.constantFrom('on', 'off', 'off', 'on', 'first', 'full', 'restart'),
  });
  await fc.assert(
    fc.asyncProperty(fc.array(step, { maxLength: 60 }), async (steps) => {
      const disk = new Disk();
      let records = disk.start();
      let stored = recordOf(many.slice(0, 50));
      await records.save(account, stored);
      for (const { id, kind } of steps) {
        if (kind === 'restart') records = disk.start();
        disk.isFull = kind === 'full';
        const others = [...stored.items].filter((other) => other !== id);
        const items = kind === 'off' ? others : kind === 'first' ? [id, ...others] : [...others, id];
        const record = recordOf(items, new Map([[id, kind !== 'off']]));
        await records.save(account, record).then(
          () => {
            stored = record;
          },
          () => undefined,
        );
        const found = disk.start().read(account);
        expect([...found.items]).toEqual([...stored.items]);
        expect(found.changes).toEqual(stored.changes);
      }
    }),
  );
});

test('changes that an older version did not know of never count for the list that it has written', async () => {
  const disk = new Disk();
  const records = disk.start();
  await records.save(account, recordOf(many));
  await records.save(account, recordOf([...many, 5], new Map([[5, true]])));
  disk.texts.set('favorites.account:7', '{"items":[1,2],"changes":{},"legacy_consent":true}');
  const found = disk.start().read(account);
  expect([[...found.items], found.changes.size, found.legacyConsent]).toEqual([[1, 2], 0, true]);
});
