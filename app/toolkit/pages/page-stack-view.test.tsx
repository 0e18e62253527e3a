/*
 * Exercises the page stack in a rendered page: small views print what the hooks tell them, while
 * the tests open, close and replace routes, send device backs and look at the drawn layers. Routes
 * come and go over time, so the tests poll `isSettled` or await `closed` before they judge an end
 * state. Where the middle of a motion matters, `holdMotion` stops new animations at a given
 * millisecond; it has to be called before the motion begins.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { AppBar } from '../controls/app-bar.tsx';
import { TestDevice } from '../test-device.testing.ts';
import { holdMotion } from './hold-motion.testing.ts';
import { PageStackController } from './page-stack.ts';
import { PageStack, useBackGuard, usePageStack, useRootPageStack, useRoute } from './page-stack-view.tsx';
import { PlaceScope, usePlace } from './place.tsx';
import { renderPage } from './test-page.testing.tsx';
import { useHeldEntrance } from './use-held-entrance.tsx';

function Standing() {
  const { isCurrent } = useRoute();
  const { offstage, mayAnimate } = usePlace();
  return <p data-testid="standing">{`${isCurrent} ${offstage} ${mayAnimate}`}</p>;
}

/**
 * Calls `onDraw` while drawing, so the calls count how often this view was drawn. The 3000 pixel
 * block gives it something to scroll.
 */
function List({ onDraw }: { onDraw: () => void }) {
  const stack = usePageStack();
  const [count, setCount] = useState(0);
  onDraw();
  return (
    <div data-testid="list" style={{ blockSize: '100%', overflowY: 'auto' }}>
      <Standing />
      <button type="button" onClick={() => setCount(count + 1)}>{`شمار ${count}`}</button>
      <button type="button" onClick={() => stack.push({ view: () => <h1>کالا</h1> })}>
        باز کردن
      </button>
      <div style={{ blockSize: 3000 }} />
    </div>
  );
}

test('a page below keeps its state, scroll position and focus, is out of reach and not redrawn', async () => {
  const draw = vi.fn();
  const { screen, stack, device } = await renderPage(<List onDraw={draw} />);
  await screen.getByText('شمار 0').click();
  await screen.getByText('باز کردن').click();
  const drawn = draw.mock.calls.length;
  await expect.poll(() => stack.top.isSettled).toBe(true);
  const list = screen.getByTestId('list').element();
  const standing = screen.getByTestId('standing').element();
  expect(standing.textContent).toBe('false true false');
  expect(list.closest('[inert]')).not.toBeNull();
  // Even while nobody sees it, a list can follow the product that the shopper has reached.
  list.scrollTop = 700;

  expect(device.back()).toBe(true);
  await expect.element(screen.getByText('کالا')).not.toBeInTheDocument();
  expect([standing.textContent, list.scrollTop]).toEqual(['true false true', 700]);
  expect(document.activeElement?.textContent).toBe('باز کردن');
  expect(screen.getByText('شمار 1').element()).toBeTruthy();
  // `Standing` has changed its text on the way back, but it asks for its standing itself, so
  // `List` around it must not be drawn again.
  expect(draw).toHaveBeenCalledTimes(drawn);
  expect(device.back()).toBe(false);
});

function Form() {
  const [step, setStep] = useState(2);
  // `step` keeps the value of this drawing: at 1 the guard asks for 0 and still returns true, and
  // it refuses no more once 0 is drawn.
  useBackGuard(() => {
    if (step > 0) setStep(step - 1);
    return step > 0;
  });
  return <p>{`گام ${step}`}</p>;
}

test('a page may take a step back itself, and tells so on every try', async () => {
  const { screen, stack, device } = await renderPage(<p>خانه</p>);
  void stack.push({ view: () => <Form /> });
  for (const step of [2, 1]) {
    // The guard reads the step last drawn, so each new text must be there before the next back: 2
    // to 1, then 1 to 0.
    await expect.element(screen.getByText(`گام ${step}`)).toBeVisible();
    expect(device.back()).toBe(true);
  }
  await expect.element(screen.getByText('گام 0')).toBeVisible();
  expect([device.back(), stack.canPop]).toEqual([true, false]);
});

test('a nested stack goes back before the page around it, and leaves nothing to what lies below a gate', async () => {
  const inner = new PageStackController({ view: () => <p>داخل</p> });
  const { stack, device } = await renderPage(<p>خانه</p>);
  const page = stack.open({ view: () => <PageStack controller={inner} /> });
  await expect.poll(() => page.isSettled).toBe(true);
  void inner.push({ view: () => <p>داخل‌تر</p> });
  device.back();
  expect([inner.canPop, page.isActive]).toEqual([false, true]);
  // The inner stack is down to its first view and has no `onLeave`, so its guard returns false and
  // the page around it closes.
  device.back();
  expect(page.isActive).toBe(false);

  const left = vi.fn();
  const gate = stack.open({
    // With `onLeave` the nested stack claims even a back that closes nothing in it. Its guard
    // returns true, so the gate stays open and nothing below it is asked.
    view: () => <PageStack controller={new PageStackController({ view: () => null })} onLeave={left} />,
  });
  await expect.poll(() => gate.isSettled).toBe(true);
  expect([device.back(), gate.isActive, left.mock.calls.length]).toEqual([true, true, 1]);
});

function Both({ inner }: { inner: PageStackController }) {
  return <p>{`${usePageStack() === inner} ${useRootPageStack() === inner}`}</p>;
}

test('a view in a nested stack finds both stacks', async () => {
  const inner = new PageStackController({ view: (route) => <Both inner={route.stack} /> });
  const { screen } = await renderPage(<PageStack controller={inner} />);
  // The nearest stack is the inner one; the root is the one that `renderPage` has drawn around it,
  // hence the second false.
  await expect.element(screen.getByText('true false')).toBeVisible();
});

test('a page that is left while it still arrives goes back the way it came, and ends', async () => {
  const { stack } = await renderPage(<p>خانه</p>);
  const page = stack.open({ view: () => <p>کالا</p> });
  await expect.poll(() => document.getAnimations().length).toBeGreaterThan(0);
  page.close();
  await page.closed;
  expect(stack.drawn).toHaveLength(1);
  expect(document.getAnimations()).toHaveLength(0);
});

function Awaited() {
  useHeldEntrance(true);
  return <p>سفارش</p>;
}

test('a page is in sight again when what took the place of an arriving one was left before it came', async () => {
  const { screen, stack } = await renderPage(<p>خانه</p>);
  // Stops the first page 100 ms into its entrance, so it can't arrive before its replacement is
  // opened.
  holdMotion(100);
  stack.open({ view: () => <p>کالا</p> });
  await expect.poll(() => document.getAnimations().length).toBeGreaterThan(0);
  // `Awaited` holds back its entrance for as long as it is drawn, so the replacement is sure to be
  // left before it comes in.
  void stack.replace({ view: () => <Awaited /> });
  await expect.element(screen.getByText('سفارش')).toBeInTheDocument();
  stack.pop();
  await expect.poll(() => stack.drawn.length).toBe(1);
  await expect.element(screen.getByText('کالا')).not.toBeInTheDocument();
  expect(document.getAnimations()).toHaveLength(0);
});

test('beside a page that comes nothing of the last one is left to see; one that leaves keeps its head', async () => {
  holdMotion(140);
  const moving = () => expect.poll(() => document.getAnimations().length).toBeGreaterThan(0);
  const { screen, stack } = await renderPage(<p>خانه</p>);
  const page = stack.open({ view: () => <AppBar title="کالا" /> });
  await moving();
  const opacity = (text: string) => {
    const layer = screen.getByText(text).element().closest('[data-kind]');
    return layer && getComputedStyle(layer).opacity;
  };
  // At 140 ms of the way the old page is already fully transparent and the new one fully opaque.
  expect([opacity('خانه'), opacity('کالا')]).toEqual(['0', '1']);
  // Paused animations never end by themselves, and without an end the page would not settle.
  for (const animation of document.getAnimations()) animation.finish();
  await expect.poll(() => page.isSettled).toBe(true);
  page.close();
  await moving();
  // The page is closed but still drawn while it moves out, and its bar must keep the back button
  // for that time.
  expect(document.querySelector('[aria-label="بازگشت"]')).not.toBeNull();
});

test('a sheet gives way together with its page to the one that it has opened', async () => {
  const { screen, stack } = await renderPage(<p>خانه</p>);
  const sheet = stack.open({ kind: 'sheet', view: () => <p>دسته‌ها</p> });
  await expect.poll(() => sheet.isSettled).toBe(true);
  const animate = vi.spyOn(Element.prototype, 'animate');
  const page = stack.open({ view: () => <p>کالا</p> });
  await expect.poll(() => page.isSettled).toBe(true);
  const moved = new Set(animate.mock.contexts);
  animate.mockRestore();
  const layers = ['خانه', 'دسته‌ها', 'کالا'].map((text) =>
    screen.getByText(text).element().closest('[data-kind]'),
  );
  // Page, sheet and newcomer have each been animated: a sheet left standing would give false in
  // the middle.
  expect(layers.map((layer) => moved.has(layer))).toEqual([true, true, true]);
});

test('a menu is gone before the page that was opened from it comes into sight', async () => {
  const { screen, stack } = await renderPage(<p>خانه</p>);
  const menu = stack.open({ kind: 'sheet', view: () => <p data-part="surface">تنظیمات</p> });
  await expect.poll(() => menu.isSettled).toBe(true);
  holdMotion(0);
  menu.close();
  const page = stack.open({ view: () => <h1>ظاهر</h1> });
  const layerOf = (text: string) => screen.getByText(text).element().closest('[data-kind]');
  await expect.poll(() => layerOf('ظاهر')?.getAnimations().length).toBeGreaterThan(0);
  const layers = [layerOf('تنظیمات'), layerOf('ظاهر')];
  const seen: string[][] = [];
  // Walks both motions through the same 81 moments, from 0 to 400 ms in steps of 5, so the result
  // does not depend on how fast the machine draws.
  for (let at = 0; at <= 400; at += 5) {
    for (const animation of document.getAnimations()) animation.currentTime = at;
    seen.push(layers.map((layer) => (layer ? getComputedStyle(layer).opacity : '')));
  }
  expect(seen.filter(([before, after]) => before !== '0' && after !== '0')).toEqual([]);
  // Without this the check above would also pass if neither layer ever came into sight.
  expect(seen.at(-1)).toEqual(['0', '1']);
  for (const animation of document.getAnimations()) animation.finish();
  await expect.poll(() => page.isSettled).toBe(true);
});

test('a page with its own way to leave can aim at what it uncovers', async () => {
  const { screen, stack } = await renderPage(<button type="button">کالا</button>);
  const tile = screen.getByText('کالا').element();
  const aimed: boolean[] = [];
  const page = stack.open({
    view: () => null,
    transition: {
      // An empty list is a valid entrance: nothing moves, and the page still has to settle.
      enter: () => [],
      leave: ({ layer, below }) => {
        // Looks at the moment `leave` is called: the tile must be visible again by then, or the
        // motion would aim at something hidden.
        aimed.push(below[0]?.contains(tile) === true && tile.checkVisibility({ visibilityProperty: true }));
        return [layer.animate({ scale: 0.1 }, 50)];
      },
    },
  });
  await expect.poll(() => page.isSettled).toBe(true);
  // Once the page has settled, the one below is hidden by `visibility`; that is what gives the
  // check in `leave` its meaning.
  expect(tile.checkVisibility({ visibilityProperty: true })).toBe(false);
  page.close();
  await page.closed;
  expect(aimed).toEqual([true]);
});

test('nothing moves for a shopper who asked for less motion', async () => {
  const { screen, stack } = await renderPage(<p>خانه</p>, new TestDevice({ reducedMotion: true }));
  const animate = vi.spyOn(Element.prototype, 'animate');
  const page = stack.open({ view: () => <p>کالا</p> });
  await expect.element(screen.getByText('کالا')).toBeVisible();
  page.close();
  await page.closed;
  expect(animate).not.toHaveBeenCalled();
  animate.mockRestore();
});

function Tabs() {
  const [isHidden, setHidden] = useState(false);
  // Read outside the `PlaceScope` and used as the button's text, so the test finds the button by
  // the state of the application.
  const application = usePlace((place) => place.applicationState);
  return (
    <>
      <button type="button" onClick={() => setHidden(!isHidden)}>
        {application}
      </button>
      <PlaceScope offstage={isHidden}>
        <Standing />
        <input aria-label="جستجو" />
      </PlaceScope>
    </>
  );
}

test('a hidden tab stays alive off the stage, and answers for the application state', async () => {
  const { screen, device } = await renderPage(<Tabs />);
  await screen.getByLabelText('جستجو').fill('خازن');
  await screen.getByText('resumed').click();
  expect(screen.getByTestId('standing').element().textContent).toBe('true true false');
  await expect.element(screen.getByTestId('standing')).not.toBeVisible();
  // Changed while the tab is hidden. The same button now reads `inactive`, and pressing it brings
  // the tab back.
  device.state = 'inactive';
  await screen.getByText('inactive').click();
  await expect.element(screen.getByLabelText('جستجو')).toHaveValue('خازن');
  await expect.element(screen.getByLabelText('جستجو')).toBeVisible();
});
