/*
 * Opens dialogs, menus, a drop-down and sheets on a page stack in a real browser and checks where
 * the focus goes, what they answer, where they stand and how they take touches. Each test renders
 * its own page with `renderPage` and works on the stack that comes back with it. An overlay's
 * answer is a promise that stays pending while it is open, so a test starts it, acts on the screen
 * and awaits it afterwards. Several tests poll `stack.top.isSettled` before they measure or touch,
 * because positions are not final earlier. `ask` and `swipe` supply the common dialog and the
 * finger.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { WithValue } from '../controls/test-value.testing.tsx';
import type { PageStackController } from '../pages/page-stack.ts';
import { renderPage } from '../pages/test-page.testing.tsx';
import { AlertDialog, showDialog } from './dialog.tsx';
import { showChoices, showMenu } from './menu.tsx';
import { showSheet } from './sheet.tsx';
import { showMenu as fetchAndShowMenu } from './show.tsx';

/**
 * The promise gives `true` only through the button; closed in another way, the dialog answers
 * `undefined`. The title is also part of the button's text, so that tests with several dialogs can
 * tell their buttons apart.
 */
const ask = (stack: PageStackController, title: string, dismissible?: boolean) =>
  showDialog<boolean>(stack, {
    dismissible,
    view: (route) => (
      <AlertDialog
        title={title}
        actions={
          <button type="button" onClick={() => route.close(true)}>
            {`تأیید ${title}`}
          </button>
        }
      >
        متن
      </AlertDialog>
    ),
  });

test('a dialog is named by its title, holds the focus, gives its answer and hands the focus back', async () => {
  const { screen, stack } = await renderPage(<button type="button">خرید</button>);
  screen.getByText('خرید').element().focus();
  const answer = ask(stack, 'حذف');
  await expect.element(screen.getByRole('dialog', { name: 'حذف' })).toHaveFocus();
  // The dialog itself has the focus, so one Tab reaches its only button and Enter presses it.
  await userEvent.keyboard('{Tab}{Enter}');
  expect(await answer).toBe(true);
  await expect.element(screen.getByText('خرید')).toHaveFocus();
});

test('a dialog with large letters above an open keyboard keeps its text in reach', async () => {
  // Registered before the viewport changes, so that the size is put back even when a later step
  // fails; the tests after it share the same browser page.
  onTestFinished(() => page.viewport(360, 780));
  await page.viewport(360, 330);
  const { screen, stack } = await renderPage(<p>خانه</p>);
  const { style } = document.documentElement;
  style.setProperty('--headline-small', '48px/60px sans-serif');
  onTestFinished(() => void style.removeProperty('--headline-small'));
  void ask(stack, 'حذف همهٔ کالاهای سبد خرید');
  const text = screen.getByText('متن');
  await expect.element(text).toBeInTheDocument();
  // Being in the document is not enough: in so low a window the title and the button could squeeze
  // the text to no height at all.
  expect(text.element().clientHeight).toBeGreaterThan(10);
  text.element().scrollIntoView();
  await expect.element(text).toBeInViewport({ ratio: 1 });
});

test('a dialog stays where it came while its inside grows and shrinks, as far as there is room', async () => {
  const { screen, stack } = await renderPage(<p>خانه</p>);
  void showDialog(stack, {
    view: () => (
      <WithValue start={100}>
        {(height, change) => (
          <AlertDialog
            title="مرحله"
            actions={[100, 200, 50, 600].map((other) => (
              <button key={other} type="button" onClick={() => change(other)}>
                {`${other} points`}
              </button>
            ))}
          >
            <div style={{ blockSize: height }} />
          </AlertDialog>
        )}
      </WithValue>
    ),
  });
  const dialog = screen.getByRole('dialog');
  await expect.poll(() => stack.top.isSettled).toBe(true);
  // Both edges are compared, since a dialog that is centred anew would keep its height right and
  // still move its top.
  const place = () => {
    const { top, bottom } = dialog.element().getBoundingClientRect();
    return [top, bottom];
  };
  const [top = 0, bottom = 0] = place();
  const show = (height: number) => screen.getByRole('button', { name: `${height} points` }).click();
  await show(200);
  // With 0 digits `closeTo` allows a difference below half a point, which absorbs fractions from
  // layout.
  const about = (...places: number[]) => places.map((at) => expect.closeTo(at, 0));
  // From 100 to 200 points the inside grows by 100, and all of it has to appear at the lower edge
  // while the top stays.
  await expect.poll(place).toEqual(about(top, bottom + 100));
  await show(50);
  await expect.poll(place).toEqual(about(top, bottom - 50));
  await show(600);
  // An inside of 600 may need more than the room below, so here only the lower edge is held, 24
  // points above the end of the window.
  await expect.poll(() => place()[1]).toBeCloseTo(innerHeight - 24, 0);
  await show(100);
  // Back at 100, the top must return as well, even if the tall content had pushed it up.
  await expect.poll(place).toEqual(about(top, bottom));
});

test('a menu that is still being fetched opens once, and not over a page that has come meanwhile', async () => {
  const { screen, stack } = await renderPage(<p>خانه</p>);
  const menu = { anchor: { x: 50, y: 50 }, label: 'گزینه‌ها', items: [{ label: 'اشتراک', value: 1 }] };
  // Both calls note the same top route before either has its code. The first then pushes its menu,
  // and the second finds another route on top and gives up. That is why `second` can be awaited
  // while the menu is still open, and `first` only after the click.
  const [first, second] = [fetchAndShowMenu(stack, menu), fetchAndShowMenu(stack, menu)];
  expect(await second).toBeUndefined();
  await screen.getByRole('menuitem', { name: 'اشتراک' }).click();
  expect(await first).toBe(1);

  const late = fetchAndShowMenu(stack, menu);
  // Pushed in the same turn as the call above, so the page is there before the awaited code can
  // continue.
  void stack.push({ view: () => <p>سفارش‌ها</p> });
  expect(await late).toBeUndefined();
  await expect.element(screen.getByText('سفارش‌ها')).toBeVisible();
  expect(stack.routes.length).toBe(2);
});

test('Escape, back and a touch beside it close the topmost dialog alone', async () => {
  const { screen, stack, device } = await renderPage(<p>خانه</p>);
  // Three dialogs over the page make four routes; the lengths 3, 2 and 1 below show that each way
  // of closing takes away exactly one.
  const dialogs = ['یک', 'دو', 'سه'].map((title) => ask(stack, title));
  await expect.element(screen.getByRole('dialog', { name: 'سه' })).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  expect([await dialogs[2], stack.routes.length]).toEqual([undefined, 3]);
  device.back();
  expect([await dialogs[1], stack.routes.length]).toEqual([undefined, 2]);
  await expect.element(screen.getByRole('dialog', { name: 'یک' })).toHaveFocus();
  await expect.poll(() => stack.top.isSettled).toBe(true);
  (document.elementFromPoint(5, 5) as HTMLElement).click();
  expect([await dialogs[0], stack.routes.length]).toEqual([undefined, 1]);

  void ask(stack, 'لازم', false);
  await expect.element(screen.getByRole('dialog', { name: 'لازم' })).toHaveFocus();
  await expect.poll(() => stack.top.isSettled).toBe(true);
  (document.elementFromPoint(5, 5) as HTMLElement).click();
  // The dialog that must be answered is still on the stack after the touch.
  expect(stack.canPop).toBe(true);
});

test('the second tap of an impatient finger does nothing on the page that the first one opened', async () => {
  const whole = { position: 'fixed', inset: 0 } as const;
  const bought: string[] = [];
  const { screen, stack } = await renderPage(
    <button
      type="button"
      style={whole}
      onClick={() => {
        void stack.push({
          view: () => (
            <button type="button" style={whole} onClick={() => bought.push('once')}>
              خرید
            </button>
          ),
        });
      }}
    >
      کالا
    </button>,
  );
  // Both buttons fill the screen, so the second click falls on the very spot where the new page
  // has its button.
  await userEvent.dblClick(screen.getByText('کالا'));
  await expect.poll(() => stack.top.isSettled).toBe(true);
  expect([stack.routes.length, bought]).toEqual([2, []]);
  // A later tap does count, which shows that the empty list above did not come from a dead button.
  await screen.getByText('خرید').click();
  expect(bought).toEqual(['once']);
});

test('the second tap on a button that closes its dialog does not reach the page below', async () => {
  const opened: string[] = [];
  const { screen, stack } = await renderPage(
    <button type="button" style={{ position: 'fixed', inset: 0 }} onClick={() => opened.push('product')}>
      کالا
    </button>,
  );
  const answer = ask(stack, 'حذف');
  await expect.poll(() => stack.top.isSettled).toBe(true);
  await userEvent.dblClick(screen.getByRole('button', { name: 'تأیید حذف' }));
  expect([await answer, opened]).toEqual([true, []]);
  await screen.getByText('کالا').click();
  expect(opened).toEqual(['product']);
});

test('the arrows and first letters lead through a menu, past what cannot be chosen', async () => {
  const { screen, stack } = await renderPage(<button type="button">گزینه‌ها</button>);
  const anchor = screen.getByText('گزینه‌ها').element();
  // Value 1 is disabled, which leaves 0, 2 and 3 to walk through. End goes to 3, the next
  // ArrowDown wraps round to 0 and another one skips to 2.
  const items = ['مشاهده', 'مقایسه', 'کپی', 'QR'].map((label, value) => ({
    label,
    value,
    disabled: value === 1,
  }));
  // Every call opens a new menu and waits for the focus on its first entry; keys sent sooner would
  // go to whatever had the focus before.
  const open = async (keys: string) => {
    const choice = showMenu(stack, { anchor, items });
    await expect.element(screen.getByRole('menuitem', { name: 'مشاهده' })).toHaveFocus();
    await userEvent.keyboard(keys);
    return choice;
  };
  expect(await open('{ArrowDown}{Enter}')).toBe(2);
  expect(await open('{ArrowUp}{Enter}')).toBe(3);
  expect(await open('{End}{ArrowDown}{ArrowDown}{Enter}')).toBe(2);
  expect(await open('q{Enter}')).toBe(3);
  expect(await open('{Escape}')).toBeUndefined();
});

test('after a menu and the dialog that it led to, the focus is back on the button', async () => {
  const { screen, stack } = await renderPage(<button type="button">گزینه‌ها</button>);
  const button = screen.getByText('گزینه‌ها');
  button.element().focus();
  const choice = showMenu(stack, { anchor: button.element(), items: [{ value: 'delete', label: 'حذف' }] });
  // The dialog's title is the chosen value, `delete`, and not the entry's label.
  const answer = choice.then((title) => ask(stack, title ?? ''));
  await screen.getByRole('menuitem', { name: 'حذف' }).click();
  await expect.element(screen.getByRole('dialog', { name: 'delete' })).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await answer;
  await expect.element(button).toHaveFocus();
});

test('a drop-down opens on the present value and stays on the screen, however long it is', async () => {
  const { screen, stack } = await renderPage(
    <button type="button" style={{ position: 'absolute', insetBlockStart: 600, inlineSize: 300 }}>
      استان
    </button>,
  );
  const anchor = screen.getByText('استان').element();
  const items = Array.from({ length: 40 }, (_, value) => ({ value, label: `استان ${value}` }));
  const choice = showChoices(stack, { anchor, items, selected: 30, label: 'استان' });
  const selected = screen.getByRole('option', { name: 'استان 30' });
  await expect.element(selected).toHaveFocus();
  await expect.element(selected).toBeInViewport({ ratio: 1 });
  const list = screen.getByRole('listbox', { name: 'استان' }).element().getBoundingClientRect();
  expect(list.width).toBeGreaterThan(295);
  await selected.click();
  expect(await choice).toBe(30);
});

/** A finger on the screen, moved in steps of 10 ms. */
function swipe(target: Element, distance: number, steps = 5, stepMs = 10): boolean {
  // Measured once, before the first event: the sheet moves with the finger, and positions taken
  // from the moving target would count the distance twice.
  const { x, y } = target.getBoundingClientRect();
  let prevented = false;
  const send = (type: string, moved: number, at: number) => {
    const touch = new Touch({ identifier: 1, target, clientX: x + 20, clientY: y + 5 + moved });
    const event = new TouchEvent(type, {
      touches: type === 'touchend' ? [] : [touch],
      changedTouches: [touch],
      bubbles: true,
      cancelable: true,
    });
    // The event's own time is read-only and would tell when it was dispatched. This one hides it,
    // so the speed follows from `stepMs` alone.
    Object.defineProperty(event, 'timeStamp', { value: at });
    // The dispatch stands first in the condition; behind `prevented ||` no event would be sent
    // once one had been prevented.
    prevented = !target.dispatchEvent(event) || prevented;
  };
  send('touchstart', 0, 0);
  for (let step = 1; step <= steps; step++) send('touchmove', (distance * step) / steps, step * stepMs);
  send('touchend', distance, (steps + 1) * stepMs);
  return prevented;
}

test('a finger pushes a sheet away, unless it is hesitant or still scrolls what is inside', async () => {
  const { screen, stack } = await renderPage(<p>خانه</p>);
  const sheet = showSheet(stack, {
    name: '#filters',
    label: 'فیلترها',
    view: () => (
      <div data-testid="scroller" style={{ overflowY: 'auto', blockSize: 400 }}>
        <p data-testid="text">فیلتر</p>
        <div style={{ blockSize: 900 }} />
      </div>
    ),
  });
  await expect.poll(() => stack.top.isSettled).toBe(true);
  const text = screen.getByTestId('text').element();
  const scroller = screen.getByTestId('scroller').element();

  // Slow and short: from 12 points at 100 ms to 60 at 600 ms is about 0.1 points a millisecond,
  // below the 0.5 that closes. The sheet follows, hence `true`, and then slides back.
  expect(swipe(text, 60, 5, 100)).toBe(true);
  expect(stack.canPop).toBe(true);
  expect(swipe(text, -60)).toBe(false);
  scroller.scrollTop = 30;
  // With 30 points left to scroll back, the movement belongs to the scroller, and the sheet
  // prevents nothing.
  expect(swipe(text, 200)).toBe(false);
  expect(stack.canPop).toBe(true);
  scroller.scrollTop = 0;
  // The same distance now closes it: 160 points in 50 ms is 3.2 a millisecond.
  swipe(text, 200);
  expect([await sheet, stack.canPop]).toEqual([undefined, false]);
});

test('a sheet with a least height is lowered to it before it can be pushed away', async () => {
  const { screen, stack } = await renderPage(<p>خانه</p>);
  void showSheet(stack, { label: 'دسته‌ها', height: 0.8, leastHeight: 0.5, view: () => <p>دسته</p> });
  await expect.poll(() => stack.top.isSettled).toBe(true);
  const text = screen.getByText('دسته').element();
  const share = () => screen.getByRole('dialog').element().clientHeight / innerHeight;
  expect(share()).toBeCloseTo(0.8, 1);
  // What a finger does is decided at its first move and kept until it lifts, so even 700 points
  // only lower the sheet to its least height.
  swipe(text, 700);
  expect(share()).toBeCloseTo(0.5, 1);
  swipe(text, -200);
  expect(share()).toBeGreaterThan(0.7);
  swipe(text, 700);
  // This one starts at the least height, with nothing left to lower, and therefore pushes the
  // sheet out.
  swipe(text, 200);
  expect(stack.canPop).toBe(false);
});
