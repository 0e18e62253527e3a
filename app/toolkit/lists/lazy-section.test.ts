/*
 * Drives `LazySection` without drawing anything: content goes in through `show`, `fill` gives
 * nodes to the items in reach, and `slots` tells which node has which item. `show` comes first,
 * since `fill` works on the content given there. With lines of 90 and a gap of 10, line `n` of the
 * usual grid begins at `n * 100`.
 */
import { expect, test } from 'vitest';
import { LazySection, linesAtOnce, type SectionContent } from './lazy-section.ts';

const ids = (from: number, to: number) => Array.from({ length: to - from }, (_, at) => from + at);

function grid(
  items: readonly number[],
  change: Partial<SectionContent<number>> = {},
): SectionContent<number> {
  return { items, keyOf: (id) => id, columns: 2, gap: 10, height: 90, measured: false, ...change };
}

function shown(section: LazySection<number>): number[] {
  // Sorted, because a slot that is used again may hold an item from anywhere.
  return section.slots.map((slot) => slot.item).sort((a, b) => a - b);
}

test('what is in view has its node at once, what is near it two lines at a time, in the direction of the movement', () => {
  const section = new LazySection<number>();
  section.show(grid(ids(0, 1000)));
  const view = { from: 1000, to: 1199 };
  const near = { from: 900, to: 1399 };
  expect(section.fill(view, near, 0)).toBe(false);
  expect(shown(section)).toEqual(ids(20, 24));
  expect(section.fill(view, near, linesAtOnce)).toBe(false);
  expect(shown(section)).toEqual(ids(20, 28));
  expect(section.fill(view, near, linesAtOnce)).toBe(true);
  expect(shown(section)).toEqual(ids(16, 28));
});

test('nodes that have gone out of reach are used again, the one with the focus is not', () => {
  const section = new LazySection<number>();
  section.show(grid(ids(0, 1000)));
  const at = (from: number, held?: number) =>
    section.fill({ from, to: from + 199 }, { from, to: from + 199 }, 9, () => held);
  at(0);
  const nodes = section.slots.map((slot) => slot.id);
  at(5000);
  expect(shown(section)).toEqual(ids(100, 104));
  expect(section.slots.map((slot) => slot.id)).toEqual(nodes);
  const held = section.slots[0];
  // One of four nodes is held, so three are used again and a fifth is added.
  at(9000, held?.id);
  expect(shown(section)).toEqual([100, ...ids(180, 184)]);
  expect(section.slots).toContain(held);
});

test('new content leaves the nodes with their items, at their new places', () => {
  const section = new LazySection<number>();
  const view = { from: 0, to: 199 };
  section.show(grid(ids(0, 100)));
  section.fill(view, view, 0);
  const nodeOf = (id: number) => section.slots.find((slot) => slot.item === id);
  const before = { first: nodeOf(0), second: nodeOf(1), third: nodeOf(2) };
  section.show(grid([0, 1, 50, 2, 3]));
  section.fill(view, view, 0);
  expect(nodeOf(0)).toBe(before.first);
  expect(nodeOf(2)).toMatchObject({ id: before.third?.id, index: 3, top: 100 });
  // Fewer items than nodes: the rest goes.
  section.show(grid([1]));
  section.fill(view, view, 0);
  expect(section.slots).toEqual([{ ...before.second, index: 0 }]);
});

test('every item has its place without being built', () => {
  const section = new LazySection<number>();
  section.show(grid(ids(0, 999)));
  // 999 items need 500 lines, the last one half full; no gap is counted behind it.
  expect([section.extent, section.spanOf(998)]).toEqual([500 * 100 - 10, { from: 49_900, to: 49_990 }]);
  section.show(grid(ids(0, 5), { columns: 1, height: (id) => (id + 1) * 10 }));
  // Item 3 begins after 10 + 20 + 30 and three gaps, at 90.
  expect([section.extent, section.spanOf(3)]).toEqual([
    10 + 20 + 30 + 40 + 50 + 4 * 10,
    { from: 90, to: 130 },
  ]);
  section.show(grid([]));
  expect([section.extent, section.fill({ from: 0, to: 500 }, { from: 0, to: 900 }, 1)]).toEqual([0, true]);
});

test('measured heights move what lies below and stay known when the item moves', () => {
  const section = new LazySection<number>();
  section.show(grid(ids(0, 50), { columns: 1, measured: true }));
  expect(section.measure(3, 190)).toBe(true);
  // False, as this height is known already and nothing has to move.
  expect(section.measure(3, 190)).toBe(false);
  expect([section.spanOf(4).from, section.extent]).toEqual([500, 50 * 100 + 100 - 10]);
  section.show(grid([3, ...ids(10, 20)], { columns: 1, measured: true }));
  // Heights go by key, not by index: item 3 keeps its 190 at index 0.
  expect(section.spanOf(0)).toEqual({ from: 0, to: 190 });
});

test('a place is found again after a change above it, not in another order', () => {
  const section = new LazySection<number>();
  section.show(grid(ids(100, 200)));
  const place = section.placeAt(1005);
  expect(place).toEqual({ key: 120, index: 20, next: 121 });
  if (!place) return;
  // In turn: ten more items above, fifteen fewer, item 120 gone so that 121 stands in for it, the
  // order reversed with 121 before 120, and both gone.
  for (const { items, found } of [
    { items: ids(90, 200), found: 30 },
    { items: ids(115, 200), found: 5 },
    { items: [...ids(100, 120), ...ids(121, 200)], found: 20 },
    { items: ids(100, 200).reverse(), found: undefined },
    { items: ids(300, 400), found: undefined },
  ]) {
    section.show(grid(items));
    expect(section.findPlace(place)).toBe(found);
  }
});
