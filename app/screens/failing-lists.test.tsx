/*
 * Opens three lists in turn, cuts the network, provokes a request that fails, and checks that the
 * message about it comes into view and goes once the network is back. `lists` tells how each
 * failure is provoked: by a button on the open page or, where `press` is missing, by opening the
 * page again offline.
 */
import { expect, test } from 'vitest';
import type { Page } from '../app-state/page.ts';
import { createBrowserTestPlatform } from '../platform/browser-test-platform.testing.ts';
import { openHub } from './open-hub.testing.tsx';

interface FailingList {
  readonly page: Page;
  readonly name: string;
  /** What fails without a network. */
  readonly press?: string;
  readonly told: RegExp;
}

const lists: readonly FailingList[] = [
  { page: { kind: 'messages' }, name: 'گفت‌وگوها', press: 'تازه‌سازی پیام‌ها', told: /^اتصال کامل نشد/ },
  { page: { kind: 'notifications' }, name: 'اعلان‌ها', press: 'اعلان‌های پیشین', told: /^دریافت اعلان‌ها/ },
  { page: { kind: 'requestHistory' }, name: 'درخواست‌ها', told: /^اطلاعات ذخیره‌شده/ },
];

test('what a list could not do is told above its rows, until the shop answers', async () => {
  const { host, screen, stack, pages } = await openHub(await createBrowserTestPlatform({ account: 101 }));
  for (const { page, name, press, told } of lists) {
    const row = () => screen.getByRole('list', { name }).getByRole('listitem').first();
    pages.open(page);
    await expect.element(row()).toBeVisible();
    // The rows must be gone before the page is opened again, or the old page could pass for the
    // new one.
    if (press === undefined) {
      await stack.maybePop();
      await expect.element(row()).not.toBeInTheDocument();
    }
    await host.network.setOnline(false);
    if (press === undefined) pages.open(page);
    // Not by a hand that first scrolls to the button.
    else (screen.getByRole('button', { name: press }).element() as HTMLElement).click();
    await expect.element(screen.getByText(told)).toBeInViewport();
    await host.network.setOnline(true);
    // Nothing is pressed after the network returns: the message has to go by itself.
    await expect.element(screen.getByText(told)).not.toBeInTheDocument();
    await stack.maybePop();
  }
});
