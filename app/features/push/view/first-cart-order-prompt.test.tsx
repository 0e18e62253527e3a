import { expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { ChangeNotifier, ValueNotifier } from '../../../base/change-notifier.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { ZvToastHost } from '../../../design/toasts/ready-toast-host.testing.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import type { ViewContext } from '../../../design/view-context.ts';
import { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { CartPromptNavigation } from './cart-prompt-navigation.ts';
import { FirstCartOrderPrompt } from './first-cart-order-prompt.tsx';
import '../../../design/theme/theme.css';
import '../../../toolkit/base.css';

function openCart() {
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
    setPushConsent: async () => {
      push.status = 'permissionRequired';
    },
  }) as unknown as AppState;
  const navigation = new CartPromptNavigation(new PageStackController({ name: '/', view: () => null }));
  return { hub, navigation };
}

test('the card lies over the store; after a yes it says what the phone still wants, and closes', async () => {
  const { hub, navigation } = openCart();
  const { screen } = await renderPage(<p>سبد خرید</p>, undefined, (pages) => (
    <TestHub hub={hub}>
      {pages}
      <FirstCartOrderPrompt navigation={navigation} allowed />
    </TestHub>
  ));
  const card = screen.getByRole('region', { name: 'از وضعیت سفارشتان باخبر شوید' });
  await expect.element(card).toBeInViewport();
  await screen.getByRole('button', { name: 'فعال‌کردن اعلان‌ها' }).click();
  await expect.element(screen.getByRole('button', { name: 'تنظیمات اعلان‌ها' })).toBeEnabled();
  await screen.getByRole('button', { name: 'بستن' }).click();
  await expect.element(card).not.toBeInTheDocument();
});

function Companion({
  navigation,
  isAllowed,
  lend,
}: {
  navigation: CartPromptNavigation;
  isAllowed: ValueNotifier<boolean>;
  lend: (context: ViewContext) => void;
}) {
  lend(useViewContext());
  const allowed = useListenable(isAllowed, ({ value }) => value);
  return <FirstCartOrderPrompt navigation={navigation} allowed={allowed} />;
}

test('no message lies over the card, whichever of them comes first', async () => {
  const { hub, navigation } = openCart();
  const isAllowed = new ValueNotifier(false);
  let context: ViewContext | undefined;
  const { screen } = await renderPage(<p>سبد خرید</p>, undefined, (pages) => (
    <TestHub hub={hub}>
      <ZvToastHost clock={new FakeClock()}>
        {pages}
        <Companion {...{ navigation, isAllowed }} lend={(lent) => (context = lent)} />
      </ZvToastHost>
    </TestHub>
  ));
  const card = screen.getByRole('region', { name: 'از وضعیت سفارشتان باخبر شوید' });
  for (const text of ['به سبد افزوده شد.', 'به علاقه‌ها اضافه شد.']) {
    if (context) ZvToast.show(context, text);
    const message = screen.getByText(text);
    await expect.element(message).toBeVisible();
    isAllowed.value = true;
    await expect.element(card).toBeVisible();
    const between = () =>
      message.element().getBoundingClientRect().top - card.element().getBoundingClientRect().bottom;
    await expect.poll(between).toBeGreaterThan(0);
    await screen.getByRole('button', { name: 'بستن پیام' }).click();
    await expect.element(message).not.toBeInTheDocument();
  }
});
