import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { PortPreferences } from '../../platform/port-stores.ts';
import { listen } from '../../toolkit/heard.testing.ts';
import { dialogRoute } from '../../toolkit/overlays/dialog.tsx';
import { showMenu } from '../../toolkit/overlays/menu.tsx';
import { showSheet } from '../../toolkit/overlays/sheet.tsx';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import { ZvNativeFeedback } from '../native-feedback.ts';
import { ZvAppearance } from '../theme/appearance.ts';
import { ZvAppearanceScope } from '../theme/appearance-scope.tsx';
import { NativeFeedbackContext, useViewContext } from '../use-view-context.tsx';
import type { ViewContext } from '../view-context.ts';
import { ZvToast } from './toast.ts';
import { ZvToastHost } from './toast-host.tsx';
import { noteTaps } from './touched-control.ts';
import '../theme/theme.css';

type Options = Parameters<typeof ZvToast.show>[2];

function Page({ lend }: { lend: (context: ViewContext) => void }) {
  lend(useViewContext());
  return <button type="button">خرید</button>;
}

async function open({ around = (pages) => pages }: { around?: (pages: ReactNode) => ReactNode } = {}) {
  const clock = new FakeClock();
  let context: ViewContext | undefined;
  const { screen, stack } = await renderPage(
    <Page lend={(lent) => (context = lent)} />,
    new TestDevice(),
    (pages) => around(<ZvToastHost clock={clock}>{pages}</ZvToastHost>),
  );
  const show = (text: string, options?: Options) => context && ZvToast.show(context, text, options);
  const stepAside = () => context?.toasts?.stepAside();
  return { screen, stack, clock, show, stepAside };
}

test('messages follow each other, alike ones become one, and each goes in its time', async () => {
  const { screen, clock, show } = await open();
  show('در حال افزودن…', { kind: 'loading', key: 'cart-add' });
  await clock.advance(200);
  show('کپی انجام نشد.', { kind: 'error' });
  show('کپی انجام نشد.', { kind: 'error' });
  await expect.element(screen.getByRole('status')).toHaveTextContent('در حال افزودن…');
  await clock.advance(60_000);
  show('به سبد افزوده شد.', { kind: 'success', key: 'cart-add' });
  await expect.element(screen.getByRole('status')).toHaveTextContent('به سبد افزوده شد.');
  await clock.advance(4000);
  await expect.element(screen.getByRole('alert')).toHaveTextContent('کپی انجام نشد.');
  await screen.getByRole('button', { name: 'بستن پیام' }).click();
  await expect.element(screen.getByRole('alert')).not.toBeInTheDocument();
  await expect.element(screen.getByRole('status')).not.toBeInTheDocument();
});

test('what a message offers is done only while its page is on top', async () => {
  const { screen, stack, show } = await open();
  const done: string[] = [];
  const offer = (text: string): Options => ({
    action: { label: 'بازگردانی', onPressed: () => void done.push(text) },
  });
  show('حذف شد.', offer('یک'));
  await screen.getByRole('button', { name: 'بازگردانی' }).click();
  await expect.element(screen.getByRole('status')).not.toBeInTheDocument();
  show('حذف شد.', offer('دو'));
  await expect.element(screen.getByRole('button', { name: 'بازگردانی' })).toBeVisible();
  stack.open({ kind: 'page', view: () => <p>صفحهٔ بعد</p> });
  await screen.getByRole('button', { name: 'بازگردانی' }).click();
  await expect.element(screen.getByRole('status')).not.toBeInTheDocument();
  expect(done).toEqual(['یک']);
});

test('a message offers nothing that its covered page would not do, and offers it again when that is back', async () => {
  const { screen, stack, show, stepAside } = await open();
  const done = vi.fn();
  show('حذف شد.', { action: { label: 'بازگردانی', onPressed: done } });
  const undo = screen.getByRole('button', { name: 'بازگردانی' });
  await expect.element(undo).toBeVisible();
  stack.open({ kind: 'page', view: () => <p>صفحهٔ بعد</p> });
  stepAside();
  await expect.element(undo).not.toBeInTheDocument();
  await expect.element(screen.getByText('حذف شد.')).toBeVisible();
  stack.maybePop();
  await undo.click();
  expect(done).toHaveBeenCalled();
});

test('the same words are said again, what is soon over is not said, and what comes back is no news', async () => {
  const { screen, clock, show } = await open();
  const heard = listen();
  const action = { label: 'بازگردانی', takesBack: true, onPressed: () => undefined };
  const work = show('در حال حذف…', { kind: 'loading', key: 'removal' });
  await clock.advance(1000);
  work?.update('حذف شد.', 'info', { action });
  await expect.poll(() => heard).toEqual(['حذف شد.']);
  show('حذف شد.', { key: 'removal', action });
  await expect.poll(() => heard).toEqual(['حذف شد.', 'حذف شد.']);
  show('حذف شد.', { key: 'removal', action, isKnown: true });
  show('کپی نشد.', { kind: 'error' });
  await screen.getByRole('button', { name: 'بستن پیام' }).click();
  await expect.poll(() => heard.slice(2)).toEqual(['کپی نشد.']);
});

test('a message gives way when the keys lead below it', async () => {
  const { screen, show } = await open();
  const buy = screen.getByRole('button', { name: 'خرید' });
  (buy.element() as HTMLElement).style.cssText = 'position: fixed; inset: 90px 40% auto; height: 48px';
  show('کالا حذف شد.');
  const message = screen.getByText('کالا حذف شد.');
  const isAtHead = () => message.element().getBoundingClientRect().top < 200;
  await expect.element(message).toBeVisible();
  expect(isAtHead()).toBe(true);
  await userEvent.keyboard('{Tab}');
  await expect.element(buy).toHaveFocus();
  await expect.poll(isAtHead).toBe(false);
});

test('a message leaves the head of the screen to what is opened after it', async () => {
  const { screen, clock, show, stepAside } = await open();
  const message = screen.getByRole('status');
  const top = () => message.element().getBoundingClientRect().top;
  show('در حال افزودن…', { kind: 'loading', key: 'cart-add' });
  await clock.advance(200);
  await expect.element(message).toBeVisible();
  expect(top()).toBeLessThan(120);
  stepAside();
  await expect.poll(top).toBeGreaterThan(window.innerHeight / 2);
  show('به سبد افزوده شد.', { kind: 'success', key: 'cart-add' });
  await expect.element(message).toHaveTextContent('به سبد افزوده شد.');
  expect(top()).toBeGreaterThan(window.innerHeight / 2);
  show('کپی شد.');
  await clock.advance(4000);
  await expect.element(message).toHaveTextContent('کپی شد.');
  await expect.poll(top).toBeLessThan(120);
});

test('a message stands aside for a product at the head, and over no button that is pressed again and again', async () => {
  const { screen, stack, clock, show } = await open();
  stack.open({
    kind: 'page',
    view: () => (
      <div style={{ position: 'fixed', inset: 0 }}>
        <article data-product="1" style={{ height: 200 }}>
          کالا
        </article>
        <button type="button" data-repeats style={{ position: 'absolute', insetBlockEnd: 120, height: 48 }}>
          افزایش
        </button>
      </div>
    ),
  });
  await expect.element(screen.getByRole('button', { name: 'افزایش' })).toBeVisible();
  show('کالا حذف شد.');
  await clock.advance(0);
  const card = () => document.querySelector('[data-key=zv-toast-surface]')?.getBoundingClientRect();
  await expect.poll(() => card()?.top).toBeGreaterThan(200);
  const plus = screen.getByRole('button', { name: 'افزایش' }).element().getBoundingClientRect();
  await expect.poll(() => card()?.bottom).toBeLessThanOrEqual(plus.top);
});

test('a message does not come up over what was just tapped', async () => {
  noteTaps();
  const { screen, clock, stack, show } = await open();
  const amount = (top: number) => (
    <button type="button" style={{ position: 'fixed', insetBlockStart: top, insetInline: '60%', height: 48 }}>
      {`تعداد ${top}`}
    </button>
  );
  const wide = { position: 'fixed', insetBlockStart: 60, insetInline: 0, height: 80 } as const;
  stack.open({
    kind: 'page',
    view: () => (
      <>
        <button type="button" style={wide} />
        {[90, 130, 300].map(amount)}
      </>
    ),
  });
  const message = screen.getByRole('status');
  for (const [top, isAtTop] of [
    [90, false],
    [130, false],
    [300, true],
  ] as const) {
    await screen.getByRole('button', { name: `تعداد ${top}` }).click();
    show('در حال افزودن…', { kind: 'loading', key: 'cart-add' });
    await clock.advance(200);
    await expect.element(message).toBeVisible();
    await expect.poll(() => message.element().getBoundingClientRect().top < 200).toBe(isAtTop);
    show('به سبد افزوده شد.', { kind: 'success', key: 'cart-add' });
    await clock.advance(4000);
    await expect.element(message).not.toBeInTheDocument();
  }
  // Where a message was answered the next one comes, whatever lies below.
  show('کالا حذف شد.');
  await screen.getByRole('button', { name: 'بستن پیام' }).click();
  await expect.element(message).not.toBeInTheDocument();
  (document.activeElement as HTMLElement).blur();
  show('کالای دیگر حذف شد.');
  await expect.element(message).toHaveTextContent('کالای دیگر حذف شد.');
  expect(message.element().getBoundingClientRect().top).toBeLessThan(200);
});

test('whoever goes on to search has the field free, and what went well out of the way once she writes', async () => {
  const { screen, stack, show } = await open();
  const field = {
    position: 'fixed',
    insetBlockStart: 60,
    insetInlineStart: 0,
    width: '100%',
    height: 56,
  } as const;
  stack.open({ kind: 'page', view: () => <input type="search" aria-label="جستجو" style={field} /> });
  const search = screen.getByRole('searchbox');
  const message = screen.getByRole('status');
  await search.click(); // as soon as the page rests
  show('به علاقه‌ها اضافه شد.', {
    kind: 'success',
    action: { label: 'بازگردانی', onPressed: () => undefined },
  });
  await expect.element(message).toBeVisible();
  await search.click();
  await search.fill('LM358');
  await expect.element(message).toBeVisible();
  await screen.getByRole('button', { name: 'بستن پیام' }).click();
  await expect.element(message).not.toBeInTheDocument();
  show('به سبد افزوده شد.', { kind: 'success' });
  await expect.element(message).toBeVisible();
  await search.fill('NE555');
  await expect.element(message).not.toBeInTheDocument();
});

test('a message that has made room does not lie over what was just used', async () => {
  const { screen, stack, show, stepAside } = await open();
  const view = () => (
    <button type="button" style={{ position: 'fixed', insetBlockEnd: 130, insetInline: '60%', height: 48 }}>
      تعداد
    </button>
  );
  stack.open({ kind: 'page', view });
  const amount = screen.getByRole('button', { name: 'تعداد' });
  show('به سبد افزوده شد.');
  const message = screen.getByRole('status');
  await expect.element(message).toBeVisible();
  await amount.click();
  stepAside();
  const between = () =>
    amount.element().getBoundingClientRect().top - message.element().getBoundingClientRect().bottom;
  await expect.poll(() => between() > 0 && between() < 50).toBe(true);
});

test('a long message over a high foot stays on the screen', async () => {
  const { screen, stack, show, stepAside } = await open();
  const foot = { position: 'absolute', inset: `${innerHeight * 0.45}px 0 0` } as const;
  stack.open({
    kind: 'page',
    view: () => (
      <>
        <div style={{ height: '45%', overflowY: 'auto' }} />
        <p style={foot}>جمع کالاها</p>
      </>
    ),
  });
  show('نشانی ذخیره نشد. '.repeat(60), { kind: 'error' });
  const card = () => screen.getByRole('alert').element().closest<HTMLElement>('[data-key=zv-toast-surface]');
  await expect.element(screen.getByRole('alert')).toBeVisible();
  stepAside();
  await expect.poll(() => card()?.style.getPropertyValue('--lift')).not.toBe('');
  expect(card()?.getBoundingClientRect().top).toBeGreaterThan(0);
  expect(card()?.getBoundingClientRect().height).toBeGreaterThan(innerHeight / 2);
});

test('a message that has made room fades where it stands', async () => {
  const { screen, clock, show, stepAside } = await open();
  show('ذخیره شد.');
  const message = screen.getByRole('status');
  await expect.element(message).toBeVisible();
  stepAside();
  await expect.poll(() => message.element().closest('[data-aside]')).not.toBeNull();
  const layer = message.element().closest('[data-aside]');
  await clock.advance(4000);
  await expect.element(message).not.toBeInTheDocument();
  expect(layer).toHaveAttribute('data-aside');
});

test.each([
  ['page', (view: () => ReactNode) => ({ view })],
  ['dialog as large as the screen', (view: () => ReactNode) => dialogRoute({ fullScreen: true, view })],
])('a message that has made room leaves the buttons at the foot of a %s free', async (_, route) => {
  const { screen, stack, show, stepAside } = await open();
  show('به مقایسه اضافه شد.');
  const message = screen.getByRole('status');
  await expect.element(message).toBeVisible();
  stack.open(
    route(() => (
      <div style={{ display: 'flex', flexDirection: 'column', height: '100%' }}>
        <div style={{ flex: 1, overflowY: 'auto' }} />
        <aside style={{ position: 'fixed', inset: '10% 0 50%', overflowY: 'auto' }}>پیشنهاد</aside>
        <button type="button" style={{ flex: 'none', height: 200 }}>
          ادامه خرید
        </button>
      </div>
    )),
  );
  stepAside();
  const next = screen.getByRole('button', { name: 'ادامه خرید' });
  const between = () =>
    next.element().getBoundingClientRect().top - message.element().getBoundingClientRect().bottom;
  await expect.poll(() => between() > 0 && between() < 50).toBe(true);
});

test('a message that stands aside looks for what it covers only when something has moved', async () => {
  const { screen, stack, show, stepAside } = await open();
  stack.open({
    kind: 'page',
    view: () => (
      <div style={{ display: 'flex', flexDirection: 'column', height: '100%' }}>
        <div style={{ flex: 1, overflowY: 'auto' }} />
        <button type="button" style={{ flex: 'none', height: 100 }}>
          ادامه خرید
        </button>
      </div>
    ),
  });
  show('ذخیره شد.');
  const message = screen.getByRole('status');
  await expect.element(message).toBeVisible();
  stepAside();
  const look = vi.spyOn(document, 'elementsFromPoint');
  const looksInHalfSecond = async () => {
    look.mockClear();
    await new Promise((resolve) => setTimeout(resolve, 500));
    return look.mock.calls.length;
  };
  await expect.poll(looksInHalfSecond, { timeout: 10_000 }).toBe(0);
  const foot = screen.getByRole('button', { name: 'ادامه خرید' }).element() as HTMLElement;
  foot.style.height = '300px';
  const between = () => foot.getBoundingClientRect().top - message.element().getBoundingClientRect().bottom;
  await expect.poll(between).toBeGreaterThan(0);
  look.mockRestore();
});

test.each([
  ['a menu that reaches to the foot of the screen', { y: 500, entries: 5 }, 'visible'],
  ['a menu that leaves the foot free', { y: 100, entries: 5 }, 'visible'],
  ['a menu as high as the screen', { y: 100, entries: 20 }, 'hidden'],
])('an older message does not lie over %s', async (_, { y, entries }, visibility) => {
  const { screen, stack, show, stepAside } = await open();
  show('به سبد افزوده شد.');
  const message = screen.getByText('به سبد افزوده شد.');
  await expect.element(message).toBeVisible();
  const items = Array.from({ length: entries }, (_, value) => ({ value, label: `گزینهٔ ${value}` }));
  void showMenu(stack, { anchor: { x: 100, y }, items });
  stepAside();
  const menu = screen.getByRole('menu');
  await expect.element(menu).toBeVisible();
  await expect.poll(() => getComputedStyle(message.element()).visibility).toBe(visibility);
  if (visibility === 'visible') {
    const isApart = () => {
      const [card, list] = [message.element(), menu.element()].map((part) => part.getBoundingClientRect());
      return card && list && (card.bottom < list.top || card.top > list.bottom);
    };
    await expect.poll(isApart).toBe(true);
  }
  stack.maybePop();
  await expect.element(message).toBeVisible();
});

test('a message that a menu hides waits until it can be read', async () => {
  const { screen, clock, stack, show, stepAside } = await open();
  show('دو کالا به سبد اضافه نشد.', { kind: 'warning' });
  const message = screen.getByText('دو کالا به سبد اضافه نشد.');
  await expect.element(message).toBeVisible();
  const items = Array.from({ length: 20 }, (_, value) => ({ value, label: `گزینهٔ ${value}` }));
  void showMenu(stack, { anchor: { x: 100, y: 100 }, items });
  stepAside();
  await expect.element(message).not.toBeVisible();
  await clock.advance(10_000);
  stack.maybePop();
  await expect.element(message).toBeVisible();
  await clock.advance(4000);
  await expect.element(message).not.toBeInTheDocument();
});

test('what is said about a touch on a high sheet is seen there', async () => {
  noteTaps();
  const { screen, stack, show } = await open();
  void showSheet(stack, {
    label: 'مدل‌ها',
    view: () => (
      <div style={{ height: innerHeight }}>
        <button type="button" style={{ height: 48, marginBlockStart: 24 }}>
          افزودن
        </button>
      </div>
    ),
  });
  await screen.getByRole('button', { name: 'افزودن' }).click();
  show('موجودی کافی نیست.', { kind: 'warning' });
  const message = screen.getByText('موجودی کافی نیست.');
  await expect.poll(() => message.element().closest('[data-aside]')).not.toBeNull();
  await new Promise((resolve) => setTimeout(resolve, 400));
  await expect.element(message).toBeVisible();
});

test('a message waits for the mouse and the focus, and gives the focus back', async () => {
  const { screen, clock, show } = await open();
  const buy = screen.getByText('خرید');
  buy.element().focus();
  show('ذخیره شد.');
  const message = screen.getByRole('status');
  await message.hover();
  await clock.advance(10_000);
  await expect.element(message).toBeVisible();
  screen.getByRole('button', { name: 'بستن پیام' }).element().focus();
  await buy.hover();
  await clock.advance(10_000);
  await expect.element(message).toBeVisible();
  await userEvent.keyboard('{Enter}');
  await expect.element(message).not.toBeInTheDocument();
  await expect.element(buy).toHaveFocus();
});

test('a message that shrinks away from below the mouse does not wait for it', async () => {
  const { screen, clock, show } = await open();
  show('در حال افزودن محصول‌ها به سبد خرید، از همهٔ فهرست‌هایی که انتخاب کرده‌اید…', {
    kind: 'loading',
    key: 'cart-add',
  });
  await clock.advance(200);
  const message = screen.getByRole('status');
  await expect.element(message).toBeVisible();
  const { height } = message.element().getBoundingClientRect();
  await message.hover({ position: { x: 40, y: height - 2 } });
  show('افزوده شد.', { kind: 'success', key: 'cart-add' });
  await expect.element(message).toHaveTextContent('افزوده شد.');
  await clock.advance(4000);
  await expect.element(message).not.toBeInTheDocument();
});

test('a message on the phone changes its colours with the page', async () => {
  const shown: unknown[] = [];
  const feedback = new ZvNativeFeedback({
    invoke: async (_channel, _method, toast) => {
      shown.push((toast as { surface: number }).surface.toString(16));
      return true;
    },
    handle: () => () => undefined,
  });
  const nowhere = { set: async () => undefined, remove: async () => undefined };
  const appearance = new ZvAppearance(new PortPreferences(nowhere, []));
  const { show } = await open({
    around: (pages) => (
      <ZvAppearanceScope notifier={appearance}>
        <NativeFeedbackContext value={feedback}>{pages}</NativeFeedbackContext>
      </ZvAppearanceScope>
    ),
  });
  show('ذخیره شد.');
  void appearance.setMode('dark');
  await expect.poll(() => shown).toEqual(['ffffffff', 'ff242c3d']);
});

/** A finger that moves sideways in steps of 10 ms. */
function swipe(card: Element, distance: number, stepMs: number) {
  const send = (type: string, clientX: number, at: number) => {
    const event = new PointerEvent(type, {
      pointerId: 1,
      isPrimary: true,
      pointerType: 'touch',
      clientX,
      bubbles: true,
    });
    Object.defineProperty(event, 'timeStamp', { value: at });
    card.dispatchEvent(event);
  };
  send('pointerdown', 100, 0);
  for (let step = 1; step <= 10; step++) send('pointermove', 100 + (distance * step) / 10, step * stepMs);
  send('pointerup', 100 + distance, 10 * stepMs);
}

test('a message can be thrown out to either side, but not pushed', async () => {
  const { screen, show } = await open();
  for (const side of [-1, 1]) {
    show('ذخیره شد.');
    const message = screen.getByRole('status');
    await expect.element(message).toBeVisible();
    const card = message.element().parentElement;
    if (!card) throw new Error('No card');
    card.setPointerCapture = () => undefined;
    swipe(card, side * 140, 100);
    expect(card.isConnected).toBe(true);
    swipe(card, side * 141, 100);
    await expect.element(message).not.toBeInTheDocument();
  }
});
