/*
 * Renders the tile with a small hub that never holds a catalog and follows the status element
 * through two sendings. The first is declined and leaves it empty; the second is agreed to and
 * fills it. The element is looked up before anything is sent, because a live region has to be in
 * the page before its text changes.
 */
import { expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { ZvCatalogExchange } from './catalog-exchange.tsx';
import '../../../design/theme/theme.css';

test('how a sending ends is told where a screen reader already listens', async () => {
  const device = new TestDevice();
  const hub = Object.assign(new ChangeNotifier(), {
    clientSupport: Object.assign(new ChangeNotifier(), { blocksStore: false }),
    auth: { accountSuspension: undefined },
    repository: { portableCatalog: async () => undefined, syncCatalogReplica: async () => true },
    platform: { device },
  }) as unknown as AppState;
  const { screen } = await renderPage(<ZvCatalogExchange />, device, (pages) => (
    <TestHub hub={hub}>{pages}</TestHub>
  ));
  const outcome = screen.getByRole('status');
  const send = screen.getByRole('button', { name: 'ارسال فهرست آفلاین' });
  await expect.element(outcome).toBeEmptyDOMElement();
  await send.click();
  await screen.getByRole('button', { name: 'انصراف' }).click();
  // Lets the declined sending end first, so the emptiness checked next is that of its outcome.
  await expect.element(send).toBeEnabled();
  await expect.element(outcome).toBeEmptyDOMElement();

  await send.click();
  await screen.getByRole('button', { name: 'دریافت', exact: true }).click();
  // The fetch reports true, yet portableCatalog still gives undefined, which leads to this text.
  await expect.element(outcome).toHaveTextContent('فهرست کامل در دسترس نیست. پس از اتصال دوباره تلاش کنید.');
});
