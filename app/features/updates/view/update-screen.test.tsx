/*
 * Shows the update screen in a browser against a simulated phone. The first argument of the scene
 * changes the reported status, the second the properties of the screen. What the shopper reads is
 * checked on the page; what was really asked of the phone is checked in `phone.methods`, and
 * `phone.answer` decides what comes back.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { release, showUpdateScreen } from './update-screen-scene.testing.tsx';

test('a connection that costs money is asked for; waiting starts nothing', async () => {
  const { screen, phone } = await showUpdateScreen({ phase: 'awaiting_metered_consent', metered: true });
  const start = screen.getByRole('button', { name: 'دریافت با این اتصال' });
  // The first round ends with the choice to wait, the second with consent. A single `start` at the
  // end thus shows that waiting called nothing.
  await start.click();
  await expect.element(screen.getByText('حجم فایل کامل: ۱۰۰٫۰ مگابایت')).toBeVisible();
  await screen.getByRole('button', { name: 'انتظار برای اتصال نامحدود' }).click();
  await start.click();
  await screen.getByRole('button', { name: 'دریافت این نسخه' }).click();
  await expect.poll(() => phone.methods).toEqual(['start']);
  expect(phone.calls[0]?.argument).toEqual({ confirm_metered: true, candidate_sha256: release.sha256 });
});

test('an offer that was accepted elsewhere begins by itself, unless it has changed', async () => {
  const sha256 = String(release.sha256);
  const { phone } = await showUpdateScreen({}, { selectedSha: sha256 });
  await expect.poll(() => phone.methods).toEqual(['start']);
  const other = await showUpdateScreen({}, { selectedSha: 'b'.repeat(64) });
  // Waiting for the button first lets the screen come to rest; an empty list straight after
  // showing it would prove little.
  await expect.element(other.screen.getByRole('button', { name: 'دریافت نسخهٔ تازه' }).last()).toBeEnabled();
  expect(other.phone.methods).toEqual([]);
});

test('a required update can be installed or the application closed, nothing else', async () => {
  const { screen, stack, phone } = await showUpdateScreen(
    { phase: 'ready', verified_ready: true, ready_at: 1 },
    { mandatory: true },
  );
  phone.answer = (method) => (method === 'installPrepared' ? 'installer_opened' : undefined);
  const close = screen.getByRole('button', { name: 'بستن برنامه' });
  await expect.element(close).toBeVisible();
  // True means that the back gesture was used up, not that a page went: the update page is still
  // on top.
  expect(stack.maybePop()).toBe(true);
  expect(stack.top.isFirst).toBe(false);
  await expect.element(screen.getByRole('button', { name: 'بازگشت' })).not.toBeInTheDocument();
  await close.click();
  expect(phone.device.closed).toBe(true);

  // As it covers the whole application, back leaves that.
  const [below] = stack.routes;
  // With the page below removed, `canPop` turns false and the guard lets go. The result is polled,
  // as the guard changes only with the next drawing.
  if (below) stack.remove(below);
  await expect.poll(() => stack.maybePop()).toBe(false);
});

test.each([
  ['the permission that is missing', 'permission_required', /^اجازهٔ نصب را در تنظیمات Android فعال کنید/],
  ['that it failed', undefined, 'به‌روزرسانی کامل نشد. وضعیت اتصال و فایل را دوباره بررسی کنید.'],
])('whoever wants to install reads %s without looking for it', async (_, answer, text) => {
  // The low screen makes the page longer than the view, so the notice has to be scrolled to. The
  // old height comes back even when the test fails.
  await page.viewport(360, 640);
  onTestFinished(() => page.viewport(360, 780));
  const { screen, phone } = await showUpdateScreen({ phase: 'ready', verified_ready: true, ready_at: 1 });
  phone.answer = (method) => {
    if (method !== 'installPrepared') return undefined;
    // An undefined answer in the table stands for a phone that throws, not for one that returns
    // nothing.
    if (answer === undefined) throw new Error('Failed');
    return { status: answer };
  };
  await screen.getByRole('button', { name: 'نصب به‌روزرسانی' }).click();
  await expect.element(screen.getByText(text)).toBeInViewport({ ratio: 1 });
});

// The first row adds up in megabytes: 1024 to be kept free plus 100 for the package, less the 500
// that are free, leaves 624 to clear.
test.each([
  [
    'without free space',
    { free_bytes: 500 * 1024 ** 2 },
    'فضای کافی نیست. دست‌کم ۶۲۴ مگابایت دیگر آزاد کنید.',
  ],
  ['with the newest version', { phase: 'idle', installed_version_code: 2 }, 'برنامه به‌روز است'],
  [
    'with a newer version than the shop',
    { phase: 'idle', installed_version_code: 3 },
    'نسخهٔ شما از نسخهٔ عمومی جدیدتر است',
  ],
  [
    'with a service that failed',
    { phase: 'error', error_code: 'apk_digest' },
    'فایل دریافت‌شده سالم نیست؛ آن را دوباره دریافت کنید.',
  ],
])('%s the shopper is told so', async (_, status, text) => {
  const { screen } = await showUpdateScreen(status);
  await expect.element(screen.getByText(text)).toBeInTheDocument();
});
