import { onTestFinished } from 'vitest';
import { Pages } from '../app-state/pages.ts';
import { noRecovery, TestHub } from '../app-state/test-hub.testing.tsx';
import { WholeAppState } from '../app-state/whole-app-state.testing.ts';
import { StoreRepository } from '../data/store-repository.ts';
import { ZvToastHost } from '../design/toasts/ready-toast-host.testing.ts';
import type { BrowserTestPlatform } from '../platform/browser-test-platform.testing.ts';
import { renderPage } from '../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../toolkit/test-device.testing.ts';
import { routeOfPage } from './pages.tsx';
import '../design/theme/theme.css';

/**
 * An empty page on this phone with the whole hub behind it, from which a test opens others. Unless it `heals`, what the
 * shop could not be asked for waits for the shopper's own hand.
 */
export async function openHub(phone: BrowserTestPlatform, { heals = true } = {}) {
  const { platform } = phone;
  const hub = new WholeAppState(new StoreRepository(platform), { platform });
  if (!heals) Object.defineProperty(hub, 'recovery', { value: noRecovery });
  onTestFinished(() => {
    hub.repository.dispose();
    phone.dispose();
  });
  await hub.initialize();
  const { screen, stack, device } = await renderPage(null, new TestDevice(), (pages) => (
    <TestHub hub={hub}>
      <ZvToastHost>{pages}</ZvToastHost>
    </TestHub>
  ));
  return { ...phone, hub, screen, stack, device, pages: new Pages(stack, routeOfPage) };
}
