/*
 * Draws the store destinations in a browser page with a scripted phone and checks both forms: the
 * list of markets when none was requested, and the panel when one was. The phone answers the
 * channel calls by method name and records their arguments, so the tests can compare what was
 * shown with what was asked.
 */
import { expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { ZvToastHost } from '../../../design/toasts/ready-toast-host.testing.ts';
import type { HostValue } from '../../../platform/platform.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { DistributionPolicy } from '../distribution-policy.ts';
import { StoreUpdateDestinations } from './store-update-destinations.tsx';
import { ScriptedPhone } from './update-screen-scene.testing.tsx';

/**
 * The defaults describe a verified store installation; a test adds only what differs, such as the
 * requested market.
 */
async function show(policy: Partial<DistributionPolicy>) {
  const phone = new ScriptedPhone({});
  const { channels, device } = phone;
  // Only the platform's channels and device are filled in, hence the cast.
  const hub = { platform: { channels, device } } as unknown as AppState;
  const view = (
    <StoreUpdateDestinations
      policy={new DistributionPolicy({ distribution: 'store', verified: true, ...policy })}
    />
  );
  const { screen } = await renderPage(view, device, (pages) => (
    <TestHub hub={hub}>
      <ZvToastHost>{pages}</ZvToastHost>
    </TestHub>
  ));
  return { screen, phone };
}

test('who came by an unknown market chooses one; only its plain yes counts as opened', async () => {
  const { screen, phone } = await show({});
  // Handed out one per call. The second also says opened, but its additional key makes it count as
  // a failure.
  const answers: HostValue[] = [{ opened: true }, { opened: true, more: 1 }];
  phone.answer = (method) => (method === 'openStoreListing' ? answers.shift() : undefined);
  const myket = screen.getByRole('button', { name: 'باز کردن مایکت' });
  await myket.click();
  // The rows are disabled while a market opens, so an enabled one shows that the answer has been
  // handled. Only then does the missing failure text prove anything.
  await expect.element(myket).toBeEnabled();
  const failure = screen.getByText('باز کردن فروشگاه ممکن نشد. دوباره تلاش کنید.');
  expect(failure.elements()).toEqual([]);
  await screen.getByRole('button', { name: 'باز کردن بازار' }).click();
  await expect.element(failure).toBeVisible();
  // One call for each press, in the order of the presses.
  expect(phone.calls.map(({ argument }) => argument)).toEqual([{ market: 'myket' }, { market: 'bazaar' }]);
});

test('what the market has downloaded is installed when the shopper says so', async () => {
  const { screen, phone } = await show({ requestedMarket: 'bazaar' });
  const answer = (state: string) => ({ schema_version: 1, market: 'bazaar', state });
  phone.answer = (method) =>
    method === 'checkMarketplaceUpdate'
      ? answer('downloaded')
      : method === 'installMarketplaceUpdate'
        ? answer('handoff')
        : undefined;
  // Shown before anything has been asked, when there is no result yet.
  await expect.element(screen.getByText('به‌روزرسانی این نسخه از طریق بازار انجام می‌شود.')).toBeVisible();
  await screen.getByRole('button', { name: 'بررسی به‌روزرسانی در بازار' }).click();
  // This button appears only after the check has answered 'downloaded'.
  const install = screen.getByRole('button', { name: 'آغاز نصب از بازار' });
  await install.click();
  await expect.element(screen.getByText(/^درخواست به بازار سپرده شد/)).toBeVisible();
  // The result is now 'handoff' and nothing is being installed, so the button is gone.
  await expect.element(install).not.toBeInTheDocument();
});
