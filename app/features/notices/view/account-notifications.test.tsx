/*
 * Drives the notification page of account 101 through a whole hub: scrolling back to older
 * notices, switching on order push, going to an order and returning. Another scene puts spies in
 * place of the inbox reading and the account request, so that the notice turns read just when the
 * button is pressed. Pages are opened without awaiting the result, so the checks wait on the
 * screen instead.
 */
import { expect, test, vi } from 'vitest';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { openHub } from '../../../screens/open-hub.testing.tsx';

async function openInbox(eventId?: string) {
  const { hub, screen, stack, pages } = await openHub(await createBrowserTestPlatform({ account: 101 }));
  void pages.open({ kind: 'notifications', eventId });
  return { hub, screen, stack };
}

test('the inbox holds all notices, and each leads to its order', async () => {
  const { hub, screen, stack } = await openInbox();
  const notices = screen.getByRole('article');
  // aria-setsize tells the length of the whole list, so this count does not depend on how many
  // rows are drawn.
  const count = () => Number(screen.getByRole('listitem').first().element().ariaSetSize);
  await expect.poll(count).toBe(30);
  const scroller = notices.first().element().closest('[role="group"]') as HTMLElement;
  scroller.scrollTop = scroller.scrollHeight;
  await screen.getByRole('button', { name: 'اعلان‌های پیشین' }).click();
  await expect.poll(count).toBeGreaterThan(30);
  await expect.element(screen.getByRole('button', { name: 'اعلان‌های پیشین' })).not.toBeInTheDocument();

  await screen.getByRole('switch', { name: 'اعلان سفارش روی این دستگاه' }).click();
  await expect.element(screen.getByText('این دستگاه برای دریافت اعلان‌های سفارش ثبت شده است.')).toBeVisible();
  expect(hub.pushConsented).toBe(true);

  await notices.first().getByRole('button', { name: 'پیگیری سفارش' }).click();
  await expect.element(screen.getByRole('heading', { name: 'کالاهای سفارش' })).toBeVisible();
  await stack.maybePop();
  await expect.element(screen.getByRole('heading', { name: 'اعلان‌های من' })).toBeVisible();
});

test('no notice moves under the finger once the last one is read', async () => {
  const { hub, screen, pages } = await openHub(await createBrowserTestPlatform({ account: 101 }));
  const notice = (id: number, read: boolean) => ({
    event_id: `wp-panel:${id}`,
    kind: 'order.updated',
    title: `اعلان ${id}`,
    body: '',
    read,
  });
  // Shared by both spies: until a request is made, notice 2 is unread and the count is 1; any
  // reading after it gives 0. The spies must stand before the page opens, or its first reading
  // would go past them.
  let isRead = false;
  vi.spyOn(hub, 'readInbox').mockImplementation(async () => ({
    items: [notice(2, isRead), notice(1, true)],
    unread_count: isRead ? 0 : 1,
  }));
  vi.spyOn(hub.auth, 'request').mockImplementation(async () => {
    isRead = true;
    return {};
  });
  void pages.open({ kind: 'notifications' });
  const last = screen.getByText('اعلان 1');
  const top = () => last.element().getBoundingClientRect().top;
  await expect.element(last).toBeVisible();
  // Notice 1 is read from the start and follows notice 2, so its top would shift if the button
  // above it vanished without leaving its room.
  const before = top();
  const mark = screen.getByRole('button', { name: 'خواندم' });
  await mark.click();
  await expect.element(mark).not.toBeInTheDocument();
  expect(top()).toBe(before);
});

test('a notice that the account does not have is said to be missing', async () => {
  const { screen } = await openInbox('wp-panel:999999');
  await expect.element(screen.getByText('این اعلان در صندوق حساب شما پیدا نشد.')).toBeVisible();
});
