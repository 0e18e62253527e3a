/*
 * Checks that a mark shows at once, is written as part of the whole list, and is withdrawn only
 * under certain conditions when storing fails. The preferences here answer when a test says so,
 * which lets it act between a toggle and its outcome.
 */
import { expect, test } from 'vitest';
import { PhotoFavorites } from './photo-favorites.ts';

function open(stored?: readonly string[]) {
  const written: (readonly string[])[] = [];
  const answers: ((isStored: boolean) => void)[] = [];
  const favorites = new PhotoFavorites({
    getStringList: () => stored,
    setStringList: (_, keys) => {
      written.push(keys);
      return new Promise((resolve) => answers.push(resolve));
    },
  });
  // Answers the oldest waiting write first. `toggle` calls the store before it first waits, so an
  // answer may follow it directly.
  return { favorites, written, answer: (isStored: boolean) => answers.shift()?.(isStored) };
}

test('a mark is stored with those that were there', async () => {
  const { favorites, written, answer } = open(['a', 'b']);
  const toggling = favorites.toggle('c', () => true);
  expect(favorites.has('c')).toBe(true);
  answer(true);
  expect([await toggling, written]).toEqual([true, [['a', 'b', 'c']]]);
});

test('a mark that can not be stored is taken back, unless the shopper has gone on', async () => {
  const { favorites, answer } = open();
  const first = favorites.toggle('a', () => true);
  answer(false);
  expect([await first, favorites.has('a')]).toEqual([false, false]);

  const second = favorites.toggle('a', () => true);
  const third = favorites.toggle('b', () => true);
  // The write of ['a'] fails when the keys are already ['a', 'b']; going back would lose the later
  // mark, so both stay.
  answer(false);
  expect([await second, favorites.has('a')]).toEqual([true, true]);
  answer(true);
  await third;

  const last = favorites.toggle('c', () => false);
  answer(false);
  expect([await last, favorites.has('c')]).toEqual([true, true]);
});
