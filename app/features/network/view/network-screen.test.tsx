/*
 * Runs the network page in a browser over a real `NetworkConfiguration`, with a small hub in place
 * of the application's state. Saving is followed from the input fields through the hub's `refresh`
 * to the page closing or staying open. The hub never contacts a shop in `refresh`: its `offline`
 * flag alone says whether one was reached.
 */
import { expect, onTestFinished, test } from 'vitest';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { StoreRepository } from '../../../data/store-repository.ts';
import { ZvToastHost } from '../../../design/toasts/ready-toast-host.testing.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import {
  SettingsCapabilitiesScope,
  useSettingsCapabilities,
} from '../../settings/view/settings-capabilities.tsx';
import { NetworkConfiguration } from '../network-configuration.ts';
import { NetworkScreen } from './network-screen.tsx';
import '../../../design/theme/theme.css';

async function open({ reachable = true } = {}) {
  const { platform, dispose } = await createBrowserTestPlatform();
  // Registered at once, so that the platform is released even if a later step of `open` fails.
  onTestFinished(dispose);
  const network = new NetworkConfiguration(platform);
  const read: string[] = [];
  const state = {
    network,
    repository: new StoreRepository(platform),
    offline: !reachable,
    // Notes the choice as stored at the moment of the call, which proves that saving came before
    // the catalog was asked.
    refresh: async () => void read.push(`${network.proxyEnabled} ${network.proxyHost}:${network.proxyPort}`),
  };
  const { screen, stack } = await renderPage('home', new TestDevice(), (pages) => (
    <TestHub hub={state}>
      <ZvToastHost>{pages}</ZvToastHost>
    </TestHub>
  ));
  // Opened on top of a home page, so that it can close; `route.isActive` then tells whether it
  // has.
  const route = stack.open({ view: () => <NetworkScreen /> });
  const save = screen.getByRole('button', { name: 'ذخیره و بررسی اتصال' });
  await expect.element(save).toBeVisible();
  return { screen, route, network, read, save };
}

test('a proxy is checked, stored and tried on the catalog before the page closes', async () => {
  const { screen, route, read, save } = await open();
  await screen.getByRole('switch', { name: 'پروکسی HTTP' }).click();
  const host = screen.getByLabelText('آدرس پروکسی');
  const port = screen.getByLabelText('پورت');
  // The default port, since nothing is stored yet.
  await expect.element(port).toHaveValue('8080');
  // Persian digits for 65536, one above the highest port. The host is still empty, so a single
  // click must bring up both complaints.
  await port.fill('۶۵۵۳۶');
  await save.click();
  await expect.element(screen.getByText('نام میزبان یا IP معتبر وارد کنید')).toBeVisible();
  await expect.element(screen.getByText('پورت باید بین ۱ و ۶۵۵۳۵ باشد')).toBeVisible();
  // Refused input neither closes the page nor reaches `refresh`.
  expect([route.isActive, read]).toEqual([true, []]);
  // Spaces around the host and Persian digits are accepted here, and must be gone from what is
  // stored.
  await host.fill(' ۱۰.۰.۲.۲ ');
  await port.fill('۳۱۲۸');
  await save.click();
  // Closing is the last step, so once it is seen `read` is complete and must hold exactly one
  // entry.
  await expect.poll(() => route.isActive).toBe(false);
  expect(read).toEqual(['true 10.0.2.2:3128']);
});

test('the page stays open when the shop cannot be reached on the new way', async () => {
  const { screen, route, save, network } = await open({ reachable: false });
  // The switch is left off, so no host is needed; what keeps the page open is `offline`.
  await save.click();
  await expect
    .element(screen.getByText('ذخیره تنظیم اتصال انجام نشد. دوباره تلاش کنید.', { exact: false }))
    .toBeVisible();
  expect([route.isActive, network.proxyEnabled]).toEqual([true, false]);
  // The button has to be usable again, so that the shopper can retry without leaving the page.
  await expect.element(save).toBeEnabled();
});

function Elsewhere() {
  // Copies the surrounding capabilities and withdraws just `network`, so the page finds the others
  // as usual.
  const offered = { ...useSettingsCapabilities(), network: false };
  return (
    <SettingsCapabilitiesScope value={offered}>
      <NetworkScreen />
    </SettingsCapabilitiesScope>
  );
}

test('where the application has no connections of its own there is nothing to choose', async () => {
  const { screen } = await renderPage(<Elsewhere />);
  await expect.element(screen.getByText('تنظیمی برای اتصال در این محیط وجود ندارد.')).toBeVisible();
});
