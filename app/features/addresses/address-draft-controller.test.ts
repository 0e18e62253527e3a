/*
 * Checks AddressDraftController, which holds the edits of an address beside the account's values,
 * merges the two and keeps a record of the draft in a vault. Before each test a draft is restored
 * with city a and street b. The vault is a map whose changes are counted and can be made to fail,
 * and the clock is a fake one, so pauses are exact. Calling open again over the same map plays a
 * restart, with draft then pointing to the new controller.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { AddressDraftController } from './address-draft-controller.ts';
import { AddressLocation } from './address-location.ts';
import { plainFields } from './address-snapshot.ts';

/**
 * Names both the account and the section, so drafts of different scopes do not share a record.
 */
const key = 'zelvora.address-draft.7.billing';
const here = new AddressLocation(35.7, 51.4);

let clock: FakeClock;
let texts: Map<string, string>;
let fails: boolean;
let isThere: boolean;
let writes: number;
let draft: AddressDraftController;

/** The next run of the application. */
function open(): AddressDraftController {
  // Counts before it fails, so writes includes refused attempts, and deletions too. The change
  // lands a microtask later, which lets a test catch code that does not wait for the vault.
  const change = (act: () => void) => async () => {
    writes++;
    await Promise.resolve();
    if (fails) throw new Error('The store is full');
    act();
  };
  const vault = {
    read: async (name: string) => texts.get(name),
    write: (name: string, text: string) => change(() => texts.set(name, text))(),
    delete: (name: string) => change(() => texts.delete(name))(),
  };
  return new AddressDraftController({ isActive: () => isThere, owner: 7, section: 'billing', vault, clock });
}

beforeEach(async () => {
  clock = new FakeClock();
  texts = new Map();
  fails = false;
  isThere = true;
  writes = 0;
  draft = open();
  // With true as the last argument a save can be captured afterwards; restored with false,
  // captureSave gives undefined, as a test further down shows.
  await draft.restore({ city: 'a', street: 'b' }, undefined, true);
});

const fields = () => plainFields(draft.working);
const stored = () => JSON.parse(texts.get(key) ?? 'null') as JsonObject | null;

test('a draft belongs to one section of one account', () => {
  const make = (owner: number, section: string) =>
    new AddressDraftController({
      isActive: () => true,
      owner,
      section: section as 'billing',
      vault: { read: async () => undefined, write: async () => undefined, delete: async () => undefined },
    });
  // Neither owner 0 nor the section home is accepted; the cast in make gets the wrong section past
  // the compiler.
  expect(() => make(0, 'billing')).toThrow('Invalid address draft scope');
  expect(() => make(7, 'home')).toThrow('Invalid address draft scope');
});

describe('what the account says', () => {
  test('reaches every field that the shopper has left alone, and no other', async () => {
    draft.edit('street', 'mine');
    // Measured against the restored a and b: city was left alone and becomes c, floor is new and
    // comes in, and street is still b in the account, so the edit stays without a question.
    await draft.rebase({ city: 'c', floor: '1', street: 'b' }, here);
    expect(fields()).toEqual({ city: 'c', street: 'mine', floor: '1' });
    expect(draft.working['@location']).toEqual(here.toJson());
    // City and floor have gone from the account and were not edited, so they go here too. The
    // edited street stays and keeps the draft dirty.
    await draft.rebase({ street: 'b' }, undefined);
    expect(fields()).toEqual({ street: 'mine' });
    expect([draft.conflicts.size, draft.dirty]).toEqual([0, true]);
  });

  test('is a question where both have changed a field, until it is answered', async () => {
    draft.edit('city', 'mine');
    // Three different values meet: a before, mine here and theirs in the account. That makes a
    // conflict.
    await draft.rebase({ city: 'theirs', street: 'b' }, undefined);
    expect(draft.conflicts.get('city')).toEqual({ field: 'city', mine: 'mine', server: 'theirs' });
    // Typing the old value back is no answer.
    draft.edit('city', 'a');
    expect(draft.conflicts.get('city')).toMatchObject({ mine: 'a' });
    // An open conflict holds back the whole save.
    expect(await draft.captureSave()).toBeUndefined();
    // Typing the account's own value does settle it, and leaves nothing to save.
    draft.edit('city', 'theirs');
    expect([draft.conflicts.size, draft.dirty]).toEqual([0, false]);
  });

  test.each([
    [true, 'mine', true],
    [false, 'theirs', false],
  ])('gives way or not, as the shopper decides (keeps their own: %s)', async (keepMine, city, dirty) => {
    draft.edit('city', 'mine');
    await draft.rebase({ city: 'theirs', street: 'b' }, undefined);
    expect(draft.resolve('city', { keepMine })).toBe(true);
    // The conflict is gone after the first answer, so a second one finds nothing to resolve.
    expect(draft.resolve('city', { keepMine })).toBe(false);
    expect([fields().city, draft.dirty, draft.conflicts.size]).toEqual([city, dirty, 0]);
    // The same account values once more must not raise the answered question again.
    await draft.rebase({ city: 'theirs', street: 'b' }, undefined);
    expect([fields().city, draft.conflicts.size]).toEqual([city, 0]);
  });

  test('can be the same as the edit: then nothing is left to save', async () => {
    draft.edit('city', 'c');
    await draft.rebase({ city: 'c', street: 'b' }, undefined);
    expect([draft.dirty, draft.conflicts.size, texts.size]).toEqual([false, 0, 0]);
  });
});

describe('the record of the draft', () => {
  test('is written once after a pause in typing, and deleted when nothing differs any more', async () => {
    expect(writes).toBe(0);
    draft.edit('city', 'x');
    // Each change starts the pause of 250 ms again: x is typed at 0 and xy at 200, so the write
    // comes at 450 and not at 250.
    await clock.advance(200);
    draft.edit('city', 'xy');
    expect(draft.edit('city', 'xy')).toBe(true);
    await clock.advance(249);
    expect(writes).toBe(0);
    await clock.advance(1);
    expect([writes, stored()?.working]).toMatchObject([1, { city: 'xy' }]);
    // Compares the order of the keys as well. No pending key is there while no save has been
    // captured.
    expect(Object.keys(stored() ?? {})).toEqual([
      'version',
      'owner',
      'section',
      'revision',
      'base',
      'working',
      'server',
      'conflicts',
    ]);
    await draft.discard();
    expect([writes, texts.size]).toEqual([2, 0]);
    // With nothing left to store, flush leaves the count at 2: one write and one deletion.
    await draft.flush();
    expect(writes).toBe(2);
  });

  test('survives the page, with its questions', async () => {
    draft.edit('city', 'mine');
    await draft.rebase({ city: 'theirs', street: 'b' }, undefined);
    draft.edit('city', 'a');
    // The last edit has had no pause after it, yet the next run must find it: mine is then a, no
    // longer mine.
    draft.dispose();
    draft = open();
    // Restored with false, the draft does not take in the values passed: street stays b although
    // new is given.
    await draft.restore({ city: 'a', street: 'new' }, undefined, false);
    expect(fields()).toEqual({ city: 'a', street: 'b' });
    expect(draft.conflicts.get('city')).toMatchObject({ mine: 'a', server: 'theirs' });
    expect(await draft.captureSave()).toBeUndefined();
  });

  test.each<[string, string | JsonObject]>([
    ['text', 'no JSON'],
    ['a list', '[]'],
    ['another version', { version: 2 }],
    ['another account', { owner: 8 }],
    ['a draft without edits', { working: null }],
    ['a wrong point', { base: { '@location': { lat: 99, lon: 0 } } }],
    ['no point', { working: { city: 'a' } }],
    ['half a save', { pending: { id: 'x' } }],
  ])('that holds %s is left alone, and can be dropped', async (_, change) => {
    // A small record of version 1. Rows with an object override parts of it, rows with a string
    // replace the whole text.
    const snapshot = { '@location': null };
    const record = { version: 1, owner: 7, section: 'billing', base: snapshot, working: snapshot };
    const text = typeof change === 'string' ? change : JSON.stringify({ ...record, ...change });
    texts.set(key, text);
    draft = open();
    await draft.restore({ city: 'a' }, undefined, true);
    expect(draft).toMatchObject({
      ready: false,
      error: 'بازیابی پیش‌نویس نشانی کامل نشد. دوباره تلاش کنید.',
    });
    // A draft that is not ready refuses edits and points but still shows the account's values.
    expect([draft.edit('city', 'b'), draft.setLocation(here), fields()]).toEqual([
      false,
      false,
      { city: 'a' },
    ]);
    // The failed restore has not touched the stored text. Only after dropStored does the same
    // restore succeed and editing work.
    expect(texts.get(key)).toBe(text);
    await draft.dropStored();
    await draft.restore({ city: 'a' }, undefined, true);
    expect([draft.ready, draft.error, draft.edit('city', 'b')]).toEqual([true, undefined, true]);
  });

  test('that could not be written is told, until a later one is', async () => {
    draft.edit('city', 'x');
    fails = true;
    const first = draft.flush();
    await expect(first).rejects.toThrow('The store is full');
    expect(draft.error).toBe('ذخیره پیش‌نویس نشانی انجام نشد. دوباره تلاش کنید.');
    // A save has to be stored before it is handed out; since the vault refuses, there is none, and
    // no pending save is left behind.
    expect(await draft.captureSave()).toBeUndefined();
    expect(draft.pending).toBeUndefined();
    fails = false;
    await draft.flush();
    expect([draft.error, stored()?.working]).toMatchObject([undefined, { city: 'x' }]);
  });

  test('is no longer touched once the account has gone', async () => {
    draft.edit('city', 'x');
    isThere = false;
    // 300 ms is past the pause of 250, so a write would be due. With isActive false it does not
    // happen, nor does dispose make up for it.
    await clock.advance(300);
    draft.dispose();
    expect([writes, draft.edit('city', 'y'), fields().city]).toEqual([0, false, 'x']);
  });
});

describe('a save', () => {
  // Changes a field and the point and captures both, which leaves a save pending for the test to
  // go on with.
  const send = async () => {
    draft.edit('city', 'x');
    draft.setLocation(here);
    const save = await draft.captureSave();
    if (!save) throw new Error('Nothing was captured');
    return save;
  };

  test('holds what differs, and is stored before it can be sent', async () => {
    const save = await send();
    expect(save).toMatchObject({ changes: { city: 'x' }, locationChanged: true });
    expect(save.location?.toJson()).toEqual(here.toJson());
    expect(stored()?.pending).toMatchObject({ id: save.id });
    // One save at a time: while the first is pending, a second capture gives nothing.
    expect(await draft.captureSave()).toBeUndefined();
  });

  test('that was taken leaves only what was edited since', async () => {
    const save = await send();
    draft.edit('street', 'later');
    // The account answers with X where x was sent, and city takes its value. Street was edited
    // after the capture, so it stays as later and is not a conflict, because the account still has
    // b.
    await draft.confirmSaved(save, { city: 'X', street: 'b' }, here);
    expect([fields(), draft.pending, draft.conflicts.size]).toEqual([
      { city: 'X', street: 'later' },
      undefined,
      0,
    ]);
    await draft.discard();
    expect(texts.size).toBe(0);
  });

  // In the first row the account has the sent city and point, so the save counts as taken and the
  // new street comes in. In the others a sent part is not there, so the save stays pending and
  // asks for a review.
  test.each([
    ['shows it', { city: 'x', street: 'new' }, here, { pending: false, review: false, dirty: false }],
    ['lacks its point', { city: 'x', street: 'b' }, undefined, { pending: true, review: true, dirty: true }],
    ['lacks a field', { city: 'a', street: 'b' }, here, { pending: true, review: true, dirty: true }],
  ])(
    'without an answer is settled after a restart when the account %s',
    async (_, values, point, expected) => {
      await send();
      draft.dispose();
      draft = open();
      await draft.restore(values, point, true);
      expect({
        pending: draft.pending !== undefined,
        review: draft.reviewNeeded,
        dirty: draft.dirty,
      }).toEqual(expected);
      if (!expected.pending) return;
      // Discarding drops the edits but not the pending save, whose outcome is unknown, so there is
      // still unsaved work and a record. reviewPendingSave lets go of it, and the vault is empty.
      await draft.discard();
      expect([draft.dirty, draft.hasUnsavedWork, stored()?.pending]).toMatchObject([false, true, {}]);
      expect(await draft.reviewPendingSave()).toBe(true);
      expect([draft.hasUnsavedWork, texts.size]).toEqual([false, 0]);
    },
  );

  test('needs a look at the account first', async () => {
    draft.dispose();
    draft = open();
    await draft.restore({ city: 'a' }, undefined, false);
    draft.edit('city', 'x');
    expect(await draft.captureSave()).toBeUndefined();
  });
});

test('wrong points and values are refused', async () => {
  expect(() => draft.setLocation(new AddressLocation(99, 0))).toThrow('Invalid address location');
  // The point travels as an argument of its own; among the plain fields its key is refused, and
  // edit turns it down as well, like an empty name.
  const wrong = { '@location': null };
  await expect(draft.rebase(wrong, undefined)).rejects.toThrow('Invalid canonical address snapshot');
  expect([draft.edit('', 'x'), draft.edit('@location', null)]).toEqual([false, false]);
});
