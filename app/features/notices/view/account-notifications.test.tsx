import { expect, onTestFinished, test } from 'vitest';
import { AppState } from '../../../app-state/app-state.ts';
import { Pages } from '../../../app-state/pages.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { StoreRepository } from '../../../data/store-repository.ts';
import { ZvToastHost } from '../../../design/toasts/toast-host.tsx';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { routeOfPage } from '../../../screens/pages.tsx';
import { busyMachine } from '../../../screens/store/store-scene.testing.tsx';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import '../../../design/theme/theme.css';

async function openInbox(eventId?: string) {
  const { platform, dispose } = await createBrowserTestPlatform({ account: 101 });
  const state = new AppState(new StoreRepository(platform), { platform });
  onTestFinished(() => {
    state.repository.dispose();
    dispose();
  });
  await state.initialize();
  const { screen, stack } = await renderPage(null, new TestDevice(), (pages) => (
    <TestHub hub={state}>
      <ZvToastHost>{pages}</ZvToastHost>
    </TestHub>
  ));
  void new Pages(stack, routeOfPage).open({ kind: 'notifications', eventId });
  return { state, screen, stack };
}

test(
  'the inbox holds all notices, and each leads to its order',
  async () => {
    const { state, screen, stack } = await openInbox();
    const notices = screen.getByRole('article');
    await expect.poll(() => notices.elements().length).toBe(30);
    await screen.getByRole('button', { name: 'اعلان‌های پیشین' }).click();
    await expect.poll(() => notices.elements().length).toBeGreaterThan(30);
    await expect.element(screen.getByRole('button', { name: 'اعلان‌های پیشین' })).not.toBeInTheDocument();

    await screen.getByRole('switch', { name: 'اعلان سفارش روی این دستگاه' }).click();
    await expect
      .element(screen.getByText('این دستگاه برای دریافت اعلان‌های سفارش ثبت شده است.'))
      .toBeVisible();
    expect(state.pushConsented).toBe(true);

    await notices.first().getByRole('button', { name: 'پیگیری سفارش' }).click();
    await expect.element(screen.getByRole('heading', { name: 'کالاهای سفارش' })).toBeVisible();
    await stack.maybePop();
    await expect.element(screen.getByRole('heading', { name: 'اعلان‌های من' })).toBeVisible();
  },
  busyMachine,
);

test(
  'a notice that the account does not have is said to be missing',
  async () => {
    const { screen } = await openInbox('wp-panel:999999');
    await expect.element(screen.getByText('این اعلان در صندوق حساب شما پیدا نشد.')).toBeVisible();
  },
  busyMachine,
);
