import type { ReactNode } from 'react';
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { PortPreferences } from '../../platform/port-stores.ts';
import { TestFinger } from '../../toolkit/gestures/test-finger.testing.ts';
import { listen } from '../../toolkit/heard.testing.ts';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import { ZvNativeFeedback } from '../native-feedback.ts';
import { ZvAppearance } from '../theme/appearance.ts';
import { ZvAppearanceScope } from '../theme/appearance-scope.tsx';
import { NativeFeedbackContext, useViewContext } from '../use-view-context.tsx';
import type { ViewContext } from '../view-context.ts';
import { ZvToast } from './toast.ts';
import { ZvToastHost } from './toast-host.tsx';
import '../theme/theme.css';

type Options = Parameters<typeof ZvToast.show>[2];

function Page({ lend }: { lend: (context: ViewContext) => void }) {
  lend(useViewContext());
  return <button type="button">خرید</button>;
}

async function open({ around = (pages) => pages }: { around?: (pages: ReactNode) => ReactNode } = {}) {
  const clock = new FakeClock();
  const device = new TestDevice();
  let context: ViewContext | undefined;
  const { screen, stack } = await renderPage(<Page lend={(lent) => (context = lent)} />, device, (pages) =>
    around(<ZvToastHost clock={clock}>{pages}</ZvToastHost>),
  );
  const show = (text: string, options?: Options) => context && ZvToast.show(context, text, options);
  return { screen, stack, clock, device, show };
}

test('messages follow each other, alike ones become one, and each goes in its time', async () => {
  const { screen, clock, show } = await open();
  show('در حال افزودن…', { kind: 'loading', key: 'cart-add' });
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

test('a window that has lost the focus for a moment says only what is new', async () => {
  const { device, show } = await open();
  const heard = listen();
  show('به سبد افزوده شد.', { key: 'cart' });
  await expect.poll(() => heard).toEqual(['به سبد افزوده شد.']);
  device.state = 'inactive';
  await new Promise(requestAnimationFrame);
  device.state = 'resumed';
  await new Promise((done) => setTimeout(done, 400));
  device.state = 'paused';
  show('سبد ذخیره شد.', { key: 'cart' });
  await new Promise((done) => setTimeout(done, 400));
  expect(heard).toEqual(['به سبد افزوده شد.']);
  device.state = 'resumed';
  await expect.poll(() => heard).toEqual(['به سبد افزوده شد.', 'سبد ذخیره شد.']);
});

test('a message that has had its time stays as long as a finger is on it', async () => {
  const { screen, clock, device, show } = await open();
  device.change({ accessibleNavigation: true });
  show('حذف شد.', { action: { label: 'بازگردانی', onPressed: () => undefined } });
  const message = screen.getByRole('status');
  await expect.element(message).toHaveTextContent('حذف شد.');
  await clock.advance(7000);
  const { x, y } = message.element().getBoundingClientRect();
  const finger = new TestFinger();
  await finger.down(x + 20, y + 20);
  await finger.rest(0);
  show('کپی شد.');
  await clock.advance(7000);
  await expect.element(message).toHaveTextContent('حذف شد.');
  await finger.up();
  await clock.advance(7000);
  await expect.element(message).toHaveTextContent('کپی شد.');
});

test('the same words are said again, and what is soon over is not said', async () => {
  const { screen, clock, show } = await open();
  const heard = listen();
  const action = { label: 'بازگردانی', onPressed: () => undefined };
  const work = show('در حال حذف…', { kind: 'loading', key: 'removal' });
  await clock.advance(1000);
  work?.update('حذف شد.', 'info', { action });
  await expect.poll(() => heard).toEqual(['حذف شد.']);
  show('حذف شد.', { key: 'removal', action });
  await expect.poll(() => heard).toEqual(['حذف شد.', 'حذف شد.']);
  show('کپی نشد.', { kind: 'error' });
  await screen.getByRole('button', { name: 'بستن پیام' }).click();
  await expect.poll(() => heard.slice(2)).toEqual(['کپی نشد.']);
});

test('a message stands at the head of the screen, whatever is opened or touched there', async () => {
  const { screen, stack, show } = await open();
  show('ذخیره نشد. '.repeat(100), { kind: 'error' });
  const card = () => document.querySelector('[data-key=zv-toast-surface]')?.getBoundingClientRect();
  await expect.element(screen.getByRole('alert')).toBeVisible();
  await expect.poll(() => card()?.top).toBe(68);
  expect(card()?.height).toBeCloseTo(innerHeight * 0.55);
  const field = { position: 'fixed', insetBlockStart: 80, insetInline: 0 } as const;
  stack.open({ view: () => <input type="search" aria-label="جستجو" style={field} /> });
  const search = screen.getByRole('searchbox');
  await expect.element(search).toBeInTheDocument();
  (search.element() as HTMLElement).focus();
  await userEvent.keyboard('LM358');
  expect(card()?.top).toBe(68);
  // Something that stands above all pages moves them down, with their bars.
  const { style } = document.documentElement;
  style.setProperty('--above', '56px');
  onTestFinished(() => void style.removeProperty('--above'));
  expect(card()?.top).toBe(124);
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
