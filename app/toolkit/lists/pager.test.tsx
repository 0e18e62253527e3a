/*
 * Drives a Pager in a browser, by its PagerPosition, by finger, by mouse and by keys, and checks
 * where pages stand, which are built and what is reported. show() makes the position itself and
 * hands it to the pager, so a test can move the pages and read their place from outside. Movements
 * end some time after they are asked for, so many expectations poll until they hold. The layout
 * runs from right to left: a higher page stands further to the left.
 */
import { useLayoutEffect, useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { rest, TestFinger } from '../gestures/test-finger.testing.ts';
import { listen } from '../heard.testing.ts';
import { Pager, type PagerProps } from './pager.tsx';
import { PagerPosition } from './pager-position.ts';
import '../base.css';

/**
 * The count of taps is state of the page itself: its mark is lost when the page is taken down, and
 * tells whether a click got through.
 */
function Page({ index }: { index: number }) {
  const [taps, setTaps] = useState(0);
  return (
    <button type="button" style={{ inlineSize: '100%', blockSize: 400 }} onClick={() => setTaps(taps + 1)}>
      <b>صفحه {index}</b> {taps > 0 && <i>دیده شد</i>}
    </button>
  );
}

/**
 * Calls `measure` in a layout effect, the moment at which a page that measures itself would have
 * the pager laid out.
 */
function MeasuredPage({ measure }: { measure: () => void }) {
  useLayoutEffect(measure, [measure]);
  return <Page index={0} />;
}

/**
 * The numbers count on a window 360 wide. The pager holds to the right edge, so at a width of 300
 * the page in view begins at 60. Props given by a test come last and replace the defaults.
 */
async function show({ start, ...props }: Partial<PagerProps> & { start: number }) {
  document.documentElement.dir = 'rtl';
  const position = new PagerPosition(start);
  const turned: number[] = [];
  const view = (width: number) => (
    <div style={{ position: 'fixed', insetBlock: 0, insetInlineStart: 0, width }}>
      <Pager
        count={2000}
        page={(index) => <Page index={index} />}
        position={position}
        onPage={(index) => turned.push(index)}
        {...props}
      />
    </div>
  );
  const screen = await render(view(360));
  const text = (index: number) => screen.getByText(`صفحه ${index}`, { exact: true });
  return {
    screen,
    position,
    turned,
    text,
    resize: (to: number) => screen.rerender(view(to)),
    leftOf: (index: number) =>
      Math.round(text(index).element().closest('button')?.getBoundingClientRect().left ?? Number.NaN),
    built: () => screen.getByText(/صفحه/).elements().length,
  };
}

test('from right to left, page after page, each built when it comes near', async () => {
  const { position, turned, leftOf, built, resize } = await show({ start: 1200 });
  expect([leftOf(1200), position.page]).toEqual([0, 1200]);
  await expect.poll(built).toBe(3);
  expect([leftOf(1199), leftOf(1201)]).toEqual([360, -360]);
  const fractions: number[] = [];
  position.addListener(() => fractions.push(position.page));
  await position.animateToPage(1201, 600);
  await expect.poll(() => turned).toEqual([1201]);
  expect(fractions.some((page) => page > 1200 && page < 1201)).toBe(true);
  await expect.poll(() => [leftOf(1201), leftOf(1202)]).toEqual([0, -360]);
  position.jumpToPage(5);
  await expect.poll(() => turned).toEqual([1201, 5]);
  await resize(300);
  await expect.poll(() => [leftOf(5), position.page]).toEqual([60, 5]);
});

// animateToPage() sets `home` before it moves, so when the width changes on the way, fit() stops
// the movement and places the view at that page.
test('a phone that is turned while the pages move shows the page that they moved to', async () => {
  const { position, leftOf, resize } = await show({ start: 5 });
  for (const [page, width] of [
    [6, 180],
    [7, 360],
  ] as const) {
    const turning = position.animateToPage(page, 300);
    await rest(60);
    await resize(width);
    await turning;
    await expect.poll(() => leftOf(page)).toBe(360 - width);
    // Gives the timer that settles `home` after 120 ms time to run, so a late change of it would
    // show.
    await rest(200);
    expect([position.page, position.home]).toEqual([page, page]);
  }
});

// At a width of 180 the browser cuts the offset from 720 to 360. Divided by the old width of 360
// that would read as page 1, so moved() has to fit the new width before it works out a page.
test('the last page stays in view when there is less room for it', async () => {
  const { position, leftOf, resize } = await show({ start: 2, count: 3 });
  await resize(180);
  await expect.poll(() => [leftOf(2), position.page]).toEqual([180, 2]);
  await rest(200);
  expect(position.home).toBe(2);
});

test('a finger turns one page at a time, however hard it pushes', async () => {
  const { turned, leftOf } = await show({ start: 3 });
  await rest(100);
  const finger = new TestFinger();
  await finger.down(40, 300);
  // From right to left, a push to the right brings in the next page, here 4.
  await finger.move(300, 0, 4);
  await finger.up();
  await expect.poll(() => turned).toEqual([4]);
  await expect.poll(() => leftOf(4)).toBe(0);
});

test('another hand drags the pages, lets go or takes them back; fingers then do nothing by themselves', async () => {
  const { position, turned, leftOf } = await show({ start: 3, dragBy: 'mouse' });
  await rest(100);
  const finger = new TestFinger();
  await finger.down(40, 300);
  await finger.move(300, 0, 4);
  await finger.up();
  expect([leftOf(3), turned]).toEqual([0, []]);
  const drag = position.drag();
  drag.by(250);
  // The offset goes from 3 * 360 = 1080 to 1330, and 1330 / 360 is page 3.69.
  expect([leftOf(3), position.page]).toEqual([250, 3 + 250 / 360]);
  drag.cancel();
  expect([leftOf(3), position.page]).toEqual([0, 3]);
  let isCancelled = false;
  const second = position.drag(() => {
    isCancelled = true;
  });
  second.by(-250);
  // At 3 - 250 / 360 = 2.31 the nearest page is 2. end() forgets the drag before it starts to
  // move, so the callback isn't called.
  second.end();
  await expect.poll(() => leftOf(2)).toBe(0);
  expect(isCancelled).toBe(false);
  position.drag(() => {
    isCancelled = true;
  });
  // A jump stops whatever is under way first, and that cancels the drag still in hand.
  position.jumpToPage(7);
  expect([isCancelled, position.page]).toEqual([true, 7]);
});

test('a mouse turns the pages as a finger does, and presses nothing by that', async () => {
  const { text, position, leftOf, screen } = await show({ start: 3, dragBy: 'any' });
  const page = text(3).element();
  const point = (type: string, clientX: number, to: EventTarget = window) =>
    to.dispatchEvent(
      new PointerEvent(type, { clientX, clientY: 300, pointerType: 'mouse', button: 0, bubbles: true }),
    );
  point('pointerdown', 100, page);
  for (const x of [140, 180, 220]) point('pointermove', x);
  // The mouse went 120 of 360, a third of the width and more than the 0.15 that turns a page.
  await expect.poll(() => position.page).toBeGreaterThan(3.2);
  point('pointerup', 220);
  // Events sent by a script bring no click of their own, so the one that would follow the release
  // is sent here.
  page.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
  await expect.poll(() => leftOf(4)).toBe(0);
  expect(screen.getByText('دیده شد').elements()).toHaveLength(0);
});

test('nothing snaps while pages come beside the one in view, also when they measure themselves', async () => {
  const snapping: (string | undefined)[] = [];
  const pager = () => document.querySelector<HTMLElement>('[data-drag]')?.style.scrollSnapType;
  const measure = () => {
    snapping.push(pager());
  };
  const { built } = await show({
    start: 3,
    // Page 3 draws nothing, so the two pages that are counted, and that measure, are its
    // neighbours 2 and 4.
    page: (index) => (index === 3 ? null : <MeasuredPage measure={measure} />),
  });
  await expect.poll(built).toBe(2);
  expect(snapping).toEqual(['none', 'none']);
  // Snapping comes back a little later, once the neighbours have been laid out.
  await expect.poll(pager).toBe('');
});

test('pages that are let go move on from where they are', async () => {
  const { position, leftOf } = await show({ start: 3, dragBy: 'nobody' });
  await rest(100);
  const places: number[] = [];
  position.addListener(() => places.push(Math.round(position.offset)));
  const drag = position.drag();
  drag.by(-40);
  drag.end();
  const turning = position.animateToPage(2, 190);
  // Whatever asks for its place now would see it jump to a page.
  expect(leftOf(3)).toBe(-40);
  await turning;
  // The offset falls from 1080 to 1040 by the drag and on to 720 by the turn. A step back towards
  // page 3, where end() was heading, would break the order.
  expect(places).toEqual(places.toSorted((a, b) => b - a));
  expect(leftOf(2)).toBe(0);
});

test('pages that were seen keep their state when asked to', async () => {
  const { position, text, screen } = await show({ start: 3, keepAlive: true });
  await text(3).click();
  position.jumpToPage(900);
  await expect.element(text(900)).toBeVisible();
  // Page 3 is far out of view but still built; without `keepAlive` it would be gone, and its taps
  // with it.
  expect(screen.getByText('دیده شد').element()).toBeInTheDocument();
  position.jumpToPage(3);
  await expect.element(screen.getByText('دیده شد')).toBeVisible();
});

test('whoever reads or uses keys hears which page has come, and goes on there', async () => {
  const { position, text } = await show({ start: 3, count: 12, nameOf: (index) => `خازن ${index}` });
  (text(3).element().closest('button') as HTMLElement).focus();
  const heard = listen();
  await position.animateToPage(4, 60);
  // The name keeps its own digits; the place, counted from one, and the total are said in Persian
  // ones.
  await expect.poll(() => heard).toEqual(['خازن 4، ۵ از ۱۲']);
  // Page 3 became inert while its button had the focus, so the pager took it, and the next stop
  // from there is the button of page 4.
  await userEvent.keyboard('{Tab}');
  await expect.element(text(4).element().closest('button')).toHaveFocus();
});
