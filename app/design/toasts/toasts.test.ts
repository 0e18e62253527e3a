import { afterEach, expect, test } from 'vitest';
import { createTestPlatform } from '../../../host/test-platform.testing.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { HostValue } from '../../platform/platform.ts';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import { ZvNativeFeedback } from '../native-feedback.ts';
import { plainLook } from '../theme/plain-look.testing.ts';
import type { ViewContext } from '../view-context.ts';
import { ZvToast } from './toast.ts';
import { ToastPresenter } from './toast-presenter.ts';

const channel = 'zelvora/native_feedback';

/** A phone that may show toasts of its own: one at a time, each in place of the last. */
class Phone {
  shown: { message: HostValue; icon: HostValue; token: number } | undefined;
  canShow = true;
  /** Answers wait until the test lets them go. */
  held: (() => void)[] | undefined;

  async toast(argument: HostValue): Promise<boolean> {
    const { message = '', icon = '', token } = argument as Record<string, HostValue>;
    const { canShow, held } = this;
    if (held) await new Promise<void>((resolve) => held.push(resolve));
    if (canShow) this.shown = { message, icon, token: Number(token) };
    return canShow;
  }

  dismissToast(argument: HostValue): boolean {
    const { token } = argument as { token: number };
    if (this.shown?.token === token) this.shown = undefined;
    return true;
  }
}

const endings: (() => unknown)[] = [];
afterEach(async () => {
  for (const end of endings.splice(0)) await end();
});

function open({ canShow = false, accessibleNavigation = false } = {}) {
  const phone = new Phone();
  phone.canShow = canShow;
  const { platform, host, dispose } = createTestPlatform({
    channels: {
      [channel]: { toast: (toast) => phone.toast(toast), dismissToast: (toast) => phone.dismissToast(toast) },
    },
  });
  const clock = new FakeClock();
  const device = new TestDevice({ accessibleNavigation });
  const toasts = new ToastPresenter(new ZvNativeFeedback(platform.channels, () => plainLook), device, clock);
  const leave = toasts.attach();
  endings.push(leave, dispose);
  const context: { -readonly [K in keyof ViewContext]: ViewContext[K] } = {
    mounted: true,
    isCurrent: true,
    toasts,
    device,
  };
  return {
    phone,
    clock,
    device,
    toasts,
    leave,
    context,
    show: (text: string, options?: Parameters<typeof ZvToast.show>[2]) =>
      ZvToast.show(context, text, options),
    tell: (method: string, argument: HostValue = null) => host.channels.invoke(channel, method, argument),
    /** The messages as they come up, each dismissed once it was read. */
    async read() {
      const texts: string[] = [];
      await clock.advance(0);
      for (let card = toasts.card; card; card = toasts.card) {
        texts.push(card.text);
        toasts.dismiss(card.id);
        await clock.advance(0);
      }
      return texts;
    },
  };
}

test('messages wait for each other; errors come next, and the queue holds five', async () => {
  const { show, read } = open();
  show('یک');
  show('خطای تنها', { kind: 'error' });
  show('سه');
  show('چهار');
  show('پنج');
  show('شش');
  show('خطا', { kind: 'error' });
  expect(await read()).toEqual(['یک', 'خطا', 'خطای تنها', 'سه', 'چهار']);
});

test('nothing to say, nowhere to say it or nobody who says it: no message', async () => {
  const { show, read, context } = open();
  expect(show(' \n ')).toBeUndefined();
  context.mounted = false;
  expect(show('متن')).toBeUndefined();
  expect(ZvToast.show({ ...context, mounted: true, toasts: undefined }, 'متن')).toBeUndefined();
  expect(await read()).toEqual([]);
});

test('a message takes the place of its like, and the earlier one has no say any more', async () => {
  const { show, clock, toasts, read } = open();
  const first = show('ذخیره شد', { kind: 'success' });
  const second = show('ذخیره شد', { kind: 'success' });
  show('ذخیره شد', { kind: 'info' });
  show('در حال افزودن', { kind: 'loading', key: 'cart-add' });
  show('یادآوری');
  show('به سبد افزوده شد', { kind: 'success', key: 'cart-add' });
  await clock.advance(0);
  first?.update('قدیمی', 'error');
  first?.dismiss();
  expect(toasts.card).toMatchObject({ text: 'ذخیره شد' });
  second?.update('ذخیره نشد', 'error');
  expect(await read()).toEqual(['ذخیره نشد', 'ذخیره شد', 'به سبد افزوده شد', 'یادآوری']);
});

const undo = { label: 'بازگردانی', onPressed: () => undefined };
test.each<[string, Parameters<typeof ZvToast.show>[2], number]>([
  ['الف'.repeat(28), {}, 4000],
  [`${'الف'.repeat(28)}ب`, {}, 4000],
  [`${'الف'.repeat(28)}بپ`, {}, 7000],
  ['خطا', { kind: 'error' }, 7000],
  ['حذف شد', { action: undo }, 7000],
  ['در حال ارسال', { kind: 'loading' }, Number.POSITIVE_INFINITY],
])('«%s» %o stays %i ms', async (text, options, ms) => {
  const { show, clock, toasts } = open();
  show(text, options);
  await clock.advance(Math.min(ms, 100_000) - 1);
  expect(toasts.card?.text).toBe(text);
  await clock.advance(1);
  expect(toasts.card).toBe(ms === Number.POSITIVE_INFINITY ? toasts.card : undefined);
});

test('work that has ended gives its message a time to go', async () => {
  const { show, clock, toasts } = open();
  const handle = show('در حال ارسال', { kind: 'loading' });
  await clock.advance(60_000);
  handle?.update('ارسال شد', 'success');
  await clock.advance(3999);
  expect(toasts.card?.text).toBe('ارسال شد');
  await clock.advance(1);
  expect(toasts.card).toBeUndefined();
});

test('a message stays while a mouse or the focus rests on it, then has its whole time again', async () => {
  const { show, clock, toasts } = open();
  show('متن');
  await clock.advance(3000);
  const id = toasts.card?.id ?? 0;
  toasts.hold(id, 'pointer', true);
  toasts.hold(id, 'focus', true);
  await clock.advance(20_000);
  toasts.hold(id, 'pointer', false);
  await clock.advance(20_000);
  toasts.hold(id, 'focus', false);
  await clock.advance(3999);
  expect(toasts.card?.text).toBe('متن');
  await clock.advance(1);
  expect(toasts.card).toBeUndefined();
});

test('whoever listens to the screen has all the time to reach a button, unless more is to be said', async () => {
  const { show, clock, toasts } = open({ accessibleNavigation: true });
  show('حذف شد', { action: undo });
  await clock.advance(100_000);
  expect(toasts.card?.text).toBe('حذف شد');
  show('ذخیره نشد', { kind: 'error', action: undo });
  await clock.advance(0);
  expect(toasts.card?.text).toBe('ذخیره نشد');
  show('کپی شد');
  await clock.advance(6999);
  expect(toasts.card?.text).toBe('ذخیره نشد');
  await clock.advance(1);
  expect(toasts.card?.text).toBe('کپی شد');
});

test('the button works only while its page is on top', async () => {
  const { show, clock, toasts, context } = open();
  const pressed: string[] = [];
  const offer = (text: string) => ({ action: { label: 'باز', onPressed: () => void pressed.push(text) } });
  const press = async () => {
    await clock.advance(0);
    if (toasts.card) toasts.act(toasts.card);
  };
  show('الف', offer('الف'));
  show('ب', offer('ب'));
  const handle = show('پ');
  handle?.update('پ', 'warning', offer('پ'));
  await press();
  context.isCurrent = false;
  await press();
  await press();
  expect([pressed, toasts.card]).toEqual([['الف'], undefined]);
});

test('a phone with toasts of its own shows them, and the application draws nothing', async () => {
  const { show, clock, toasts, phone, tell } = open({ canShow: true });
  const pressed: string[] = [];
  show('یک', { icon: 'copy' });
  show('دو', { kind: 'error', action: { label: 'باز', onPressed: () => void pressed.push('دو') } });
  show('سه');
  await clock.advance(0);
  expect(phone.shown).toMatchObject({ message: 'یک', icon: 'copy' });
  await tell('dismiss', 99);
  await clock.advance(0);
  expect(phone.shown?.message).toBe('یک');
  await tell('dismiss', phone.shown?.token);
  await clock.advance(0);
  expect(phone.shown).toMatchObject({ message: 'دو', icon: 'error' });
  await tell('action', phone.shown?.token);
  await clock.advance(0);
  expect([phone.shown?.message, pressed, toasts.card]).toEqual(['سه', ['دو'], undefined]);
  await clock.advance(4000);
  expect(phone.shown).toBeUndefined();
  await tell('screenCaptureReported');
  await clock.advance(0);
  expect(phone.shown?.message).toBe('اندروید ثبت تصویر صفحه را گزارش کرد.');
});

test('late answers of the phone never bring an old card back, nor leave an old toast behind', async () => {
  const { show, clock, toasts, phone } = open({ canShow: true });
  const first = show('یک', { kind: 'loading' });
  await clock.advance(0);
  phone.canShow = false;
  phone.held = [];
  first?.update('دو', 'loading');
  first?.update('سه', 'loading');
  await clock.advance(0);
  const [second, third] = phone.held;
  second?.();
  await clock.advance(0);
  expect([toasts.card, phone.shown?.message]).toEqual([undefined, 'یک']);
  third?.();
  await clock.advance(0);
  expect([toasts.card?.text, phone.shown]).toEqual(['سه', undefined]);
});

test('in the background nothing is shown and no time runs; back in front the message begins anew', async () => {
  const { show, clock, device, phone } = open({ canShow: true });
  show('متن');
  await clock.advance(3000);
  device.state = 'inactive';
  await clock.advance(60_000);
  expect([phone.shown, clock.pending]).toEqual([undefined, 0]);
  device.state = 'resumed';
  await clock.advance(3999);
  expect(phone.shown?.message).toBe('متن');
  await clock.advance(1);
  expect(phone.shown).toBeUndefined();
});

test('a host that leaves takes everything with it', async () => {
  const { show, clock, phone, leave } = open({ canShow: true });
  const handle = show('یک');
  show('دو');
  await clock.advance(0);
  leave();
  handle?.update('سه', 'info');
  await clock.advance(0);
  expect([phone.shown, clock.pending]).toEqual([undefined, 0]);
});
