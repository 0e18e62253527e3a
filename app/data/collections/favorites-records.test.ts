/*
 * Checks that favourites written to a phone come back the same in its next run. A fake host writes
 * into a map, and start builds new preferences and records over a copy of that map, so what a new
 * instance reads is what reached the disk and not what an earlier one remembers. A table reads
 * stored texts directly, a second test saves over an older pair of texts, and a property test
 * mixes saves, failures and restarts at random.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { PortPreferences } from '../../platform/port-stores.ts';
import { FavoritesRecords } from './favorites-records.ts';

const account = 7;

/** A phone with these texts, which takes all writes unless it is full. */
function open(texts: readonly (readonly [string, string])[] = []) {
  const disk = { isFull: false, texts: new Map(texts) };
  const host = {
    set: async ({ key, value }: { key: string; value: unknown }) => {
      // Thrown before the map is touched, so a failed write leaves the former text for the next
      // start.
      if (disk.isFull) throw new Error('The disk is full');
      disk.texts.set(key, String(value));
    },
    remove: async () => undefined,
  };
  const start = () => new FavoritesRecords(new PortPreferences(host, [...disk.texts]));
  return { disk, start };
}

/** As the version before has written them: a whole text, and what has changed since. */
const whole =
  '{"items":[10,11,12,13,14],"changes":{},"legacy_consent":true,"edition":"c3900482-e4b3-401c-ad39-ba83a707b010"}';
/**
 * Its edition equals that of the whole text, so it counts: 13 leaves 10 to 14, then 900 and 5 go
 * to the end, which gives 10, 11, 12, 14, 900, 5.
 */
const later =
  '{"changes":{"900":true,"13":false,"5":true},"legacy_consent":true,"removed":[13],"added":[900,5],"edition":"c3900482-e4b3-401c-ad39-ba83a707b010"}';

test.each<[string, string[], number[], [number, boolean][], boolean]>([
  [
    'in one text',
    ['{"items":[10,900,5],"changes":{"5":true},"legacy_consent":false}'],
    [10, 900, 5],
    [[5, true]],
    false,
  ],
  ['with an edition', [whole], [10, 11, 12, 13, 14], [], true],
  [
    'with what has changed since',
    [whole, later],
    [10, 11, 12, 14, 900, 5],
    [
      [900, true],
      [13, false],
      [5, true],
    ],
    true,
  ],
  ['beside changes to another text', [whole.replace('c39', 'c40'), later], [10, 11, 12, 13, 14], [], true],
])('favourites are read as phones hold them: %s', (_, [text = '', since], items, changes, consent) => {
  const { start } = open([
    ['favorites.account:7', text],
    ...(since === undefined ? [] : [['favorites.changes:7', since] as const]),
  ]);
  const record = start().read(account);
  expect([[...record.items], [...record.changes], record.legacyConsent]).toEqual([items, changes, consent]);
});

test('the first change on a phone of the version before counts for good', async () => {
  const { disk, start } = open([
    ['favorites.account:7', whole],
    ['favorites.changes:7', later],
  ]);
  const records = start();
  const { items, legacyConsent } = records.read(account);
  const record = { items: new Set([...items, 6]), changes: new Map([[6, true]]), legacyConsent };
  disk.isFull = true;
  await expect(records.save(account, record)).rejects.toThrow('not_acknowledged');
  expect([...start().read(account).items]).toEqual([10, 11, 12, 14, 900, 5]);
  disk.isFull = false;
  // The saved text carries no edition, so the second text, which stays on the phone, no longer
  // matches it and stops counting.
  await records.save(account, record);
  expect(start().read(account)).toEqual(record);
});

test('whatever becomes of a list, the next run finds it as it was last stored, in its order', async () => {
  const step = fc.record({
    id: fc.integer({ min: 1, max: 40 }),
    // On and off, anew from the shop in another order, and the phone's own troubles.
    kind: fc.constantFrom('on', 'off', 'off', 'on', 'first', 'full', 'restart'),
  });
  await fc.assert(
    fc.asyncProperty(fc.array(step, { maxLength: 60 }), async (steps) => {
      const { disk, start } = open();
      let records = start();
      let stored = records.read(account);
      for (const { id, kind } of steps) {
        if (kind === 'restart') records = start();
        disk.isFull = kind === 'full';
        const others = [...stored.items].filter((other) => other !== id);
        // With 1, 2, 3 stored and id 2, off gives 1, 3, first gives 2, 1, 3, and the other kinds
        // give 1, 3, 2.
        const items = kind === 'off' ? others : kind === 'first' ? [id, ...others] : [...others, id];
        const record = {
          items: new Set(items),
          changes: new Map([[id, kind !== 'off']]),
          legacyConsent: false,
        };
        // Only a save that succeeds moves the expectation. On a full disk that includes one whose
        // text is already stored, as it ends without a write.
        await records.save(account, record).then(
          () => {
            stored = record;
          },
          () => undefined,
        );
        const found = start().read(account);
        expect([[...found.items], found.changes]).toEqual([[...stored.items], stored.changes]);
      }
    }),
  );
});
