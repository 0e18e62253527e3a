import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
// Loaded here, so that no test waits for all of it.
import './application.tsx';
import './screens/root/completion.tsx';
import { main } from './main.tsx';
import { createBrowserTestPlatform } from './platform/browser-test-platform.testing.ts';

// The failures below are meant to happen.
vi.mock('./base/report-error.ts', () => ({ reportError: () => undefined }));

const startFailure = /نسخهٔ برنامه قابل تأیید نیست/;

afterEach(() => document.body.replaceChildren());

/** A page as the host serves it. */
function emptyPage(): HTMLElement {
  const element = document.createElement('div');
  element.style.blockSize = '100dvh';
  document.body.replaceChildren(element);
  return element;
}

test('a phone that does not say how the application was distributed gets a page that says so', async () => {
  const { platform, host, dispose } = await createBrowserTestPlatform();
  await host.channels.silence('zelvora/platform', 'getDistributionContext');
  await main(emptyPage(), () => platform);
  await expect.element(page.getByText(startFailure)).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'تلاش دوباره' })).toBeVisible();
  dispose();
});

test('whatever else goes wrong, the window is never empty', async () => {
  await main(emptyPage(), () => {
    throw new Error('No host');
  });
  await expect.element(page.getByText(startFailure)).toBeVisible();
});

test('a version that is no longer served can be renewed from the page that says so', async () => {
  const asked: string[] = [];
  const note = (method: string) => () => {
    asked.push(method);
    return null;
  };
  const { platform, dispose } = await createBrowserTestPlatform({
    channels: { 'zelvora/updates': { check: note('check') } },
  });
  await platform.preferences.setInt('client_support.direct.required_minimum', 1000);
  await main(emptyPage(), () => platform);
  await page.getByRole('button', { name: 'بررسی فایل به‌روزرسانی' }).click();
  await vi.waitFor(() => expect(asked).toEqual(['check']), { timeout: 10_000 });
  dispose();
});

test('a new shopper is welcomed, goes back a page, and enters the store', async () => {
  const { platform, host, dispose } = await createBrowserTestPlatform({ shop: true });
  await main(emptyPage(), () => platform);
  const next = page.getByRole('button', { name: 'ادامه' });
  await next.click();
  await expect.element(page.getByRole('img', { name: 'صفحه ۲ از ۳' })).toBeVisible();
  await next.click();
  const enter = page.getByRole('button', { name: 'ورود به فروشگاه' });
  await expect.element(enter).toBeVisible();
  expect(await host.device.back()).toBe(true);
  await expect.element(next).toBeVisible();
  await next.click();
  await enter.click();
  await expect.element(page.getByRole('button', { name: 'خانه' })).toBeVisible();
  expect(platform.preferences.getBool('welcomed')).toBe(true);
  dispose();
});
