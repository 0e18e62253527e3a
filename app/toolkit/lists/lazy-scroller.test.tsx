/*
 * Mounts virtual lists in a real browser and checks where their tiles stand and which nodes carry
 * them. A test renders through `show`, then scrolls, presses keys or changes the items, lets
 * frames pass where the list needs them, and reads the result from the page. The expected numbers
 * rest on fixed sizes: a view of 360 by 780, a header of 56, and grid lines of 188 with a gap of
 * 12.
 */
import { memo, type ReactNode, StrictMode } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { LazyGrid, LazyList, LazyScroller } from './lazy-scroller.tsx';
import { ListPosition, scrollMemory } from './list-position.ts';

/**
 * `to` itself is left out: `ids(0, 3)` gives 0, 1 and 2.
 */
const ids = (from: number, to: number) => Array.from({ length: to - from }, (_, at) => from + at);
const keyOf = (id: number) => id;

/**
 * A set, because StrictMode renders components twice. `memo` keeps a tile whose `id` is unchanged
 * out of it.
 */
const drawn = new Set<number>();
const Tile = memo(function Tile({ id }: { id: number }) {
  drawn.add(id);
  return <button type="button">کالا {id}</button>;
});
/**
 * Declared once: the nodes compare their `tile` function by identity, and a new one at every
 * render would draw them again.
 */
const tile = (id: number) => <Tile id={id} />;

// Both outlive a test: a place remembered for `home` would otherwise await the next list of that
// name.
afterEach(() => {
  drawn.clear();
  scrollMemory.clear();
});

/**
 * The fixed box fills the window, so tops count from the upper edge of the view. StrictMode runs
 * effects twice, so attaching a list must bear being undone and repeated. `again` renders into the
 * same wrapper, which keeps a mounted list and its state.
 */
async function show(list: ReactNode) {
  document.documentElement.dir = 'rtl';
  const page = (children: ReactNode) => (
    <StrictMode>
      <div style={{ position: 'fixed', inset: 0, lineHeight: '20px' }}>{children}</div>
    </StrictMode>
  );
  const screen = await render(page(list));
  // Without `exact`, the text of item 5 would also be found in items 50 to 59.
  const text = (id: number) => screen.getByText(`کالا ${id}`, { exact: true });
  return {
    screen,
    again: (next: ReactNode) => screen.rerender(page(next)),
    tile: (id: number) => text(id).element(),
    topOf: (id: number) => text(id).element().getBoundingClientRect().top,
    nodes: () => [...document.querySelectorAll('[data-slot]')],
  };
}

/** Two frames: the first one scrolls and fills, the second one has drawn it. */
const frames = async (count = 2) => {
  for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame);
};

const header = <div style={{ height: 56 }}>سربرگ</div>;
/**
 * Lines begin 188 + 12 = 200 apart, and index `n` stands in line `n / 2`, rounded down.
 */
const grid = (items: readonly number[]) => (
  <LazyGrid items={items} keyOf={keyOf} tile={tile} columns={2} gap={12} height={188} />
);

test('a scrolled grid gives its nodes to new items and draws only those', async () => {
  const list = new ListPosition();
  const view = await show(
    <LazyScroller position={list} header={header}>
      <div style={{ height: 100 }} />
      {grid(ids(0, 5000))}
    </LazyScroller>,
  );
  await frames(10);
  // Header, box and 2500 lines without the gap behind the last one, less the 780 in view: 499,364.
  expect(list.maxOffset).toBe(56 + 100 + 2500 * 200 - 12 - 780);
  drawn.clear();
  list.jumpTo(400);
  // Items 0 to 15 had their nodes before the jump; one of them drawn again would lower the
  // minimum.
  await frames(8);
  // Tiles that stay are left alone.
  expect(Math.min(...drawn)).toBe(16);
  list.jumpTo(9000);
  await frames(16);
  const nodes = view.nodes();
  expect(nodes.length).toBeLessThanOrEqual(24);
  list.jumpTo(200_000);
  await frames(8);
  // Compared as elements: even a jump this far brings no new node.
  expect(view.nodes().every((node) => nodes.includes(node))).toBe(true);
  expect(view.topOf(2000)).toBe(56 + 100 + 1000 * 200 - 200_000);
});

test('a list that grows says so at every node, and draws none of them anew', async () => {
  const counted = vi.fn(tile);
  const list = (count: number) => (
    <LazyScroller>
      <LazyGrid items={ids(0, count)} keyOf={keyOf} tile={counted} columns={2} height={188} />
    </LazyScroller>
  );
  const view = await show(list(500));
  await frames(10);
  counted.mockClear();
  await view.again(list(700));
  await frames(8);
  // One value in the set means that every node was told. Keys, `keyOf` and the tile function are
  // as before, so no slot has anything new to draw.
  expect(new Set(view.nodes().map((node) => node.ariaSetSize))).toEqual(new Set(['700']));
  expect(counted).not.toHaveBeenCalled();
});

test('an item is found by its key and shown, built or not, below the pinned header', async () => {
  const list = new ListPosition();
  const view = await show(
    <LazyScroller position={list} header={header}>
      {grid(ids(0, 5000))}
    </LazyScroller>,
  );
  const rect = list.rectOf(3001);
  expect(rect).toMatchObject({ left: 0, width: 174, top: 56 + 1500 * 200, height: 188 });
  expect(list.scrollToKey(3001, { align: 'start' })).toBe(true);
  await expect.poll(() => view.topOf(3001)).toBe(56);
  expect(view.tile(3001).closest('[data-slot]')?.getBoundingClientRect()).toEqual(list.rectOf(3001));
  // Item 3003 is one line further down, at 256 to 444, so it is in view as a whole and nothing
  // moves.
  expect(list.scrollToKey(3003, { align: 'center', unlessVisible: true })).toBe(false);
  expect(list.scrollToKey(3003, { align: 'center' })).toBe(true);
  // Centred in what the header leaves free: 56 + 536 / 2 = 324.
  await expect.poll(() => view.topOf(3003)).toBe(56 + (780 - 56 - 188) / 2);
  for (const { align, top } of [
    { align: 'end', top: 780 - 188 },
    { align: 'start', top: 56 },
    { align: 'nearest', top: 56 },
  ] as const) {
    // Nearest is tried with 2999, two lines above 3003 and so out of view: it comes in from above
    // and stops below the header.
    list.scrollToKey(align === 'nearest' ? 2999 : 3003, { align });
    await expect.poll(() => view.topOf(align === 'nearest' ? 2999 : 3003)).toBe(top);
  }
  list.scrollToKey(7, { animate: 60 });
  await expect.poll(() => list.moving).toBe(false);
  expect(view.topOf(7)).toBe(56);
  expect(list.scrollToKey(9999)).toBe(false);
});

test('rows are as high as they are: also an unbuilt one is reached exactly', async () => {
  const list = new ListPosition();
  // Heights run from 30 to 119 against an estimate of 40. Item 1500 gets 30 + 60 = 90, so with the
  // gap 1501 begins 95 below it.
  const row = (id: number) => <div style={{ height: 30 + ((id * 37) % 90) }}>{tile(id)}</div>;
  const view = await show(
    <LazyScroller position={list}>
      <LazyList items={ids(0, 2000)} keyOf={keyOf} tile={row} gap={5} estimate={40} />
    </LazyScroller>,
  );
  list.scrollToKey(1500, { align: 'start' });
  await frames(10);
  expect(view.topOf(1500)).toBeCloseTo(0, 0);
  const bottomOf = (id: number) => view.topOf(id) + 30 + ((id * 37) % 90);
  expect(view.topOf(1501)).toBeCloseTo(bottomOf(1500) + 5, 0);
  // Rows above turn out higher than they were taken for; what is in view stays where the finger puts it.
  for (let step = 0; step < 20; step++) {
    const before = view.topOf(1500 - step);
    list.jumpTo(list.offset - 60);
    await frames();
    expect(view.topOf(1500 - step) - before).toBeCloseTo(60, 0);
  }
});

test('recycled rows are built once, and each item has the height that is its own', async () => {
  const heightOf = (id: number) => 30 + (id % 7) * 10;
  const row = (id: number) => (
    <div className="row" style={{ height: heightOf(id) }}>
      <Tile id={id} />
    </div>
  );
  const list = new ListPosition();
  const view = await show(
    <LazyScroller position={list}>
      <LazyList items={ids(0, 2000)} keyOf={keyOf} tile={row} estimate={60} recycled />
    </LazyScroller>,
  );
  await frames(30);
  const rows = () => [...document.querySelectorAll('.row')];
  list.jumpTo(9000);
  await frames(30);
  const built = rows();
  list.jumpTo(50_000);
  await frames(30);
  // With `recycled` the content gets no key of its own, so React keeps the row's elements and
  // changes what they hold.
  expect(rows().every((one) => built.includes(one))).toBe(true);
  // Nodes need not stand in the order of their items, so the numbers are read from the text and
  // sorted.
  const [first = 0] = rows()
    .map(({ textContent }) => Number(textContent?.replace('کالا ', '')))
    .sort((a, b) => a - b);
  // Without a gap, the distance between two tops is the height of the upper row. One kept from the
  // item shown before would give itself away here.
  for (let id = first; id < first + 8; id++) expect(view.topOf(id + 1) - view.topOf(id)).toBe(heightOf(id));
});

test('the view keeps its place when items come in above, and shows them at the very top', async () => {
  const list = new ListPosition();
  const scroller = (items: readonly number[], above = 100) => (
    <LazyScroller position={list} header={header}>
      <div style={{ height: above }} />
      {grid(items)}
      <footer style={{ height: 50 }} />
    </LazyScroller>
  );
  const view = await show(scroller(ids(100, 900)));
  list.jumpTo(3000);
  await frames();
  const top = view.topOf(130);
  await view.again(scroller(ids(80, 900)));
  // Twenty items in front are ten lines, so the offset must grow by 2000. No frame is awaited: the
  // correction has to come with the rendering itself.
  expect(view.topOf(130)).toBe(top);
  await view.again(scroller(ids(80, 900), 340));
  await frames();
  expect(view.topOf(130)).toBe(top);
  // More items below move nothing; another order neither.
  const offset = list.offset;
  await view.again(scroller(ids(80, 2000), 340));
  await view.again(scroller(ids(80, 2000).reverse(), 340));
  expect(list.offset).toBe(offset);
  list.jumpTo(0);
  await view.again(scroller(ids(0, 2000), 340));
  // At offset 0 the place is not kept, so that items 0 to 79 come into view.
  expect(list.offset).toBe(0);
});

test('a grid that becomes a list of rows, and a grid again, keeps the view where it was', async () => {
  const list = new ListPosition();
  // The extra `div` makes React drop the grid and mount the list anew, so the place must pass from
  // one section to another.
  const rows = (
    <div>
      <LazyList items={ids(0, 400)} keyOf={keyOf} tile={tile} gap={12} estimate={60} />
    </div>
  );
  const scroller = (isGrid: boolean) => (
    <LazyScroller position={list}>
      <div style={{ height: 300 }} />
      {isGrid ? grid(ids(0, 400)) : rows}
    </LazyScroller>
  );
  const view = await show(scroller(true));
  const toggle = async (isGrid: boolean) => {
    await view.again(scroller(isGrid));
    await frames(4);
  };
  // What stands above the products stays under the finger.
  list.jumpTo(140);
  await frames();
  await toggle(false);
  expect(list.offset).toBe(140);
  await toggle(true);
  expect(list.offset).toBe(140);
  // An item that was cut by the upper edge is seen whole.
  list.jumpTo(300 + 50 * 200 + 150);
  await frames();
  for (const isGrid of [false, true, false, true]) {
    await toggle(isGrid);
    expect(Math.round(view.topOf(100))).toBe(0);
  }
});

test('a named list comes back where it was left, as does one that was hidden', async () => {
  const page = (list: ListPosition | undefined, display = 'block') => (
    <div style={{ height: '100%', display }}>
      {list && <LazyScroller position={list}>{grid(ids(0, 900))}</LazyScroller>}
    </div>
  );
  const left = new ListPosition({ name: 'home' });
  const view = await show(page(left));
  left.jumpTo(12_345);
  await frames();
  await view.again(page(undefined));
  // A new object: the name alone links it to the place that was left.
  const list = new ListPosition({ name: 'home' });
  await view.again(page(list));
  // 62 lines are 12,400, so item 124 stands at 55, and does so without waiting for a frame.
  expect([list.offset, view.topOf(124)]).toEqual([12_345, 62 * 200 - 12_345]);
  // The scroller stays mounted here, but has no size while it is hidden.
  await view.again(page(list, 'none'));
  await frames();
  await view.again(page(list));
  await frames();
  expect([list.offset, view.topOf(124)]).toEqual([12_345, 62 * 200 - 12_345]);
});

test('a conversation begins at its end and stays there, unless the shopper reads older lines', async () => {
  const list = new ListPosition({ fromEnd: true });
  const scroller = (items: readonly number[]) => (
    <LazyScroller position={list}>
      <LazyList
        items={items}
        keyOf={keyOf}
        tile={(id) => <div style={{ height: 80 }}>{tile(id)}</div>}
        estimate={40}
      />
    </LazyScroller>
  );
  const view = await show(scroller(ids(50, 53)));
  await frames();
  // Three rows fill 240 of 780, yet the last one ends at the lower edge. The estimate is half the
  // true height, so measuring must not move the end away.
  expect(view.topOf(52)).toBeCloseTo(780 - 80, 0);
  await view.again(scroller(ids(50, 90)));
  await frames(4);
  expect(view.topOf(89)).toBeCloseTo(780 - 80, 0);
  list.jumpTo(list.offset - 1000);
  await frames(4);
  const top = view.topOf(70);
  // Fifty older lines come in above and one below: row 70 goes from index 20 to 70.
  await view.again(scroller(ids(0, 91)));
  await frames(4);
  expect(view.topOf(70)).toBeCloseTo(top, 0);
});

test('the keyboard walks through all items in their order', async () => {
  const list = new ListPosition();
  const view = await show(<LazyScroller position={list}>{grid(ids(0, 60))}</LazyScroller>);
  list.scrollToKey(40, { align: 'start' });
  await frames(10);
  // Tab follows the order in the document, which recycling can upset; the poll waits until it is
  // right again.
  await expect.poll(() => view.nodes().map((node) => Number(node.ariaPosInSet))).toSatisfy(isRising);
  (view.tile(40) as HTMLElement).focus();
  for (let step = 0; step < 15; step++) await userEvent.keyboard('{Tab}');
  expect(document.activeElement).toHaveTextContent('کالا 55');
  // The focus stays on its item, however far the view goes.
  list.jumpTo(0);
  await frames(10);
  // Item 55 is far below the view now. Had its node been handed on, the focused text would be
  // another.
  expect(document.activeElement).toHaveTextContent('کالا 55');
});

test('a key that is held down leads on through the list, and back', async () => {
  const view = await show(<LazyScroller>{grid(ids(0, 300))}</LazyScroller>);
  await frames(10);
  (view.tile(0) as HTMLElement).focus();
  // Keys go in fours with two frames between, so that the next nodes can be built before the focus
  // runs out of them.
  const hold = async (key: string, times: number) => {
    for (let pressed = 0; pressed < times; pressed += 4) {
      await userEvent.keyboard(key.repeat(4));
      await frames();
    }
  };
  await hold('{Tab}', 80);
  expect(document.activeElement).toHaveTextContent('کالا 80');
  await hold('{Shift>}{Tab}{/Shift}', 60);
  expect(document.activeElement).toHaveTextContent('کالا 20');
});

test('new items stand in their order for the keyboard and screen readers, also when nothing has moved', async () => {
  const scroller = (items: readonly number[]) => <LazyScroller>{grid(items)}</LazyScroller>;
  const view = await show(scroller(ids(0, 60)));
  await frames(10);
  // No earlier key is left and the offset stays 0: the nodes change their items without any
  // scrolling.
  await view.again(scroller(ids(100, 160)));
  await expect.poll(() => view.nodes().map((node) => Number(node.ariaPosInSet))).toSatisfy(isRising);
  // Three in front is an odd number, so the old items change columns too.
  await view.again(scroller([...ids(200, 203), ...ids(100, 160)]));
  await frames(10);
  await expect.poll(() => view.nodes().map((node) => Number(node.ariaPosInSet))).toSatisfy(isRising);
});

test('the end is announced in time, once more at every movement', async () => {
  const list = new ListPosition();
  let notices = 0;
  await show(
    <LazyScroller position={list} onNearEnd={() => notices++} nearEnd={700}>
      {grid(ids(0, 100))}
    </LazyScroller>,
  );
  expect(notices).toBe(0);
  list.jumpTo(list.maxOffset - 800);
  // 800 left is more than 700. The list's pace raises that limit, so the jump must add less than
  // 100 to it.
  expect(notices).toBe(0);
  list.jumpTo(list.maxOffset - 600);
  list.jumpTo(list.maxOffset - 500);
  // One call for each jump within the limit, made at once. A listener left over from StrictMode's
  // repeated effects would double them.
  expect(notices).toBe(2);
});

/**
 * Strictly: a position held by two nodes fails. The first number has nothing before it to be
 * compared with.
 */
function isRising(numbers: readonly number[]): boolean {
  return numbers.every((number, at) => at === 0 || number > (numbers[at - 1] ?? 0));
}
