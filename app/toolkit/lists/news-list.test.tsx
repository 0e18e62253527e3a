/*
 * Checks in a browser where the rows of a news list stand after other items arrive. Each test
 * opens a scroller with a head, the list and a closing line, sends new items and compares the tops
 * of rows. A few frames pass after each change, because rows are measured once they are drawn.
 * Expected tops add up a head of 40 or 70 and rows of 100.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { LazyScroller } from './lazy-scroller.tsx';
import { ListPosition } from './list-position.ts';
import { NewsList } from './news-list.tsx';

/** Higher than a row is taken for. */
const rowHeight = 100;

/**
 * Renders the list empty and awaited, then shows `first` in a second render, so a test begins with
 * a list that has been filled once.
 */
async function open(first: readonly number[]) {
  const list = new ListPosition();
  const page = (items: readonly number[], { isAwaited = false, headHeight = 40 } = {}) => (
    <div style={{ position: 'fixed', inset: 0 }}>
      <LazyScroller position={list}>
        <div style={{ height: headHeight }}>
          <input aria-label="جستجو" />
        </div>
        <NewsList
          isAwaited={isAwaited}
          items={items}
          keyOf={(id) => id}
          tile={(id) => <div style={{ height: rowHeight }}>اعلان {id}</div>}
          estimate={60}
        />
        <p style={{ height: 20, margin: 0 }}>پایان</p>
      </LazyScroller>
    </div>
  );
  const screen = await render(page([], { isAwaited: true }));
  const frames = async () => {
    for (let frame = 0; frame < 6; frame++) await new Promise(requestAnimationFrame);
  };
  const show = async (...change: Parameters<typeof page>) => {
    await screen.rerender(page(...change));
    await frames();
  };
  await show(first);
  return {
    list,
    show,
    frames,
    /** A finger rests on the list. */
    touch: () => list.element?.dispatchEvent(new PointerEvent('pointerdown')),
    // The exact match keeps row 1 from being taken for row 10 or 11.
    topOf: (id: number) =>
      screen.getByText(`اعلان ${id}`, { exact: true }).element().getBoundingClientRect().top,
    search: () => screen.getByRole('textbox').element() as HTMLElement,
  };
}

test.each([
  ['a long list', [9, 8, 7, 6, 5, 4, 3, 2, 1, 0]],
  ['a list that does not fill the screen', [9, 8]],
])('what arrives in %s moves no row, and stands above them', async (_, items) => {
  const { list, show, frames, touch, topOf } = await open(items);
  touch();
  // Row 9 now lies 270 down the content, below a head of 70 and two rows of 100, so staying at 40
  // takes a shift of 230.
  await show([11, 10, ...items], { headHeight: 70 });
  expect([topOf(9), topOf(8)]).toEqual([40, 140]);
  list.jumpTo(0);
  await frames();
  expect([topOf(11), topOf(10), topOf(9)]).toEqual([70, 170, 270]);
  // No more room is left below than there was.
  expect(list.maxOffset).toBe(Math.max(0, 70 + (items.length + 2) * rowHeight + 20 - list.viewport));
});

test('a row in view that would come first stays and shows its news, one from out of view stands above', async () => {
  const items = [9, 8, 7, 6, 5, 4, 3, 2, 1, 0];
  const { show, touch, topOf } = await open(items);
  touch();
  // Row 7 is in view, so it keeps its place at 240 although the items now begin with it.
  await show([7, 9, 8, 6, 5, 4, 3, 2, 1, 0]);
  expect([9, 8, 7, 6].map(topOf)).toEqual([40, 140, 240, 340]);
  // Row 0 began 940 down, out of view, so it may move: one row above row 9 is 40 - 100 = -60.
  await show([0, 7, 9, 8, 6, 5, 4, 3, 2, 1]);
  expect([9, 8, 7, 6].map(topOf)).toEqual([40, 140, 240, 340]);
  expect(topOf(0)).toBe(-60);
});

test('whoever asks for the list, or has just come to it, sees what is new; whoever writes keeps the field', async () => {
  vi.spyOn(performance, 'now').mockReturnValue(performance.now()); // on a busy machine, too, she has just come
  onTestFinished(() => void vi.restoreAllMocks());
  const { show, touch, topOf, search } = await open([3, 2, 1]);
  await show([4, 3, 2, 1]);
  expect(topOf(4)).toBe(40);
  touch();
  // The same items, now awaited, end the hold that the touch began, so the 5 that follows stands
  // first.
  await show([4, 3, 2, 1], { isAwaited: true });
  await show([5, 4, 3, 2, 1]);
  expect(topOf(5)).toBe(40);
  search().focus();
  await show([6, 5, 4, 3, 2, 1]);
  expect(search().getBoundingClientRect().top).toBeGreaterThanOrEqual(0);
});
