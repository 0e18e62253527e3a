/*
 * Runs the appearance on preferences held in memory and watches three things: what it shows, what
 * it writes and how often it tells its listeners. Mode and palette tell before they write, the
 * mark on photos only afterwards.
 */
import { expect, test } from 'vitest';
import type { PreferenceValue } from '../../platform/contract.ts';
import { PortPreferences } from '../../platform/port-stores.ts';
import { ZvAppearance } from './appearance.ts';
import { ZelvoraTheme } from './theme.ts';

/**
 * With `refuses`, every write fails. `notices` is a function because a plain number would stay at
 * its value from when `open` returned.
 */
function open(stored: [string, PreferenceValue][] = [], refuses = false) {
  const writes: unknown[] = [];
  const set = async (entry: unknown) => {
    if (refuses) throw new Error('The disk is full');
    writes.push(entry);
  };
  const appearance = new ZvAppearance(new PortPreferences({ set, remove: async () => undefined }, stored));
  let notices = 0;
  appearance.addListener(() => notices++);
  return { appearance, writes, notices: () => notices };
}

test('what is stored is taken up; unknown names fall back', () => {
  const known = open([
    ['appearance.theme', 'dark'],
    ['appearance.palette', 'copper'],
  ]).appearance;
  expect(known.effectiveMode).toBe('dark');
  // `toBe` asks for the very same object: a theme is compared by identity where the page decides
  // whether it changed.
  expect(known.themeFor('dark')).toBe(ZelvoraTheme.forPalette('dark', 'copper'));
  const unknown = open([
    ['appearance.theme', 'auto'],
    ['appearance.palette', 'blue'],
  ]).appearance;
  // Neither «auto» nor «blue» is among the known names, so both count as not stored.
  expect([unknown.effectiveMode, unknown.palette, unknown.showDiagonalMark]).toEqual([
    'system',
    'zelvora',
    false,
  ]);
});

test('a choice shows at once and is stored; the same choice again does nothing', async () => {
  const { appearance, writes, notices } = open();
  // Not awaited yet, so the next line sees the state before the write is done.
  const stored = appearance.setMode('dark');
  expect([appearance.effectiveMode, notices()]).toEqual(['dark', 1]);
  await stored;
  await appearance.setMode('dark');
  // `zelvora` is the palette by default, so this is no change either.
  await appearance.setPalette('zelvora');
  expect(notices()).toBe(1);
  expect(writes).toEqual([{ key: 'appearance.theme', value: 'dark' }]);
});

test('the mark on photos is told only once it is stored', async () => {
  const kept = open();
  await kept.appearance.setDiagonalMark(false);
  // The mark is off by default; choosing that again writes nothing.
  expect(kept.writes).toEqual([]);
  await kept.appearance.setDiagonalMark(true);
  expect(kept.notices()).toBe(1);
  // The last word counts, also when it comes before the one before it is stored.
  await Promise.all([false, true].map((value) => kept.appearance.setDiagonalMark(value)));
  expect(kept.appearance.showDiagonalMark).toBe(true);
  const refused = open([], true);
  await refused.appearance.setDiagonalMark(true);
  // A failed write does not reject: the mark stays as it was, and nobody is told.
  expect([refused.appearance.showDiagonalMark, refused.notices()]).toEqual([false, 0]);
});
