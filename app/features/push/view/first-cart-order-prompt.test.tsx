/*
 * Renders the card in a page with the real styles and walks through the path of a yes: offer,
 * request for the phone's settings, closed. The hub is a bare notifier with the few members this
 * path needs, and `TestHub` provides it to the card beside the page.
 */
import { expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { CartPromptNavigation } from './cart-prompt-navigation.ts';
import { FirstCartOrderPrompt } from './first-cart-order-prompt.tsx';
import '../../../design/theme/theme.css';
import '../../../toolkit/base.css';

function openCart() {
  // Kept in a variable of its own so that `setPushConsent` changes the very object the hub holds.
  const push = { status: 'disabled', revocationPending: false };
  const auth = {
    hasAccount: true,
    privateContextAllowed: true,
    sessionIdentity: 'one',
    accountId: 7,
    mergeNeedsRecovery: false,
  };
  const hub = Object.assign(new ChangeNotifier(), {
    tab: 3,
    hasPersonalCart: true,
    hasOrderNotificationChoice: false,
    auth,
    push,
    clientSupport: { blocksStore: false },
    platform: { preferences: { getBool: () => undefined, setBool: async () => true } },
    capability: () => true,
    // Notifies nobody, unlike a hub that announces its changes, so the new button below has to
    // come from the card's own state after `enable`.
    setPushConsent: async () => {
      push.status = 'permissionRequired';
    },
  }) as unknown as AppState;
  const navigation = new CartPromptNavigation(new PageStackController({ name: '/', view: () => null }));
  return { hub, navigation };
}

test('after a yes the card says what the phone still wants, and closes', async () => {
  const { hub, navigation } = openCart();
  const { screen } = await renderPage('سبد خرید', undefined, (pages) => (
    <TestHub hub={hub}>
      {pages}
      <FirstCartOrderPrompt navigation={navigation} allowed />
    </TestHub>
  ));
  const card = screen.getByRole('region', { name: 'از وضعیت سفارشتان باخبر شوید' });
  await expect.element(card).toBeInViewport();
  await screen.getByRole('button', { name: 'فعال‌کردن اعلان‌ها' }).click();
  // `expect.element` retries until the button is there and enabled, which covers the time that
  // saving the consent takes.
  await expect.element(screen.getByRole('button', { name: 'تنظیمات اعلان‌ها' })).toBeEnabled();
  await screen.getByRole('button', { name: 'بستن' }).click();
  await expect.element(card).not.toBeInTheDocument();
});
