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
import { OfferPlace } from './offer-place-view.tsx';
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

test('the card stands in the cart; after a yes it says what the phone still wants, and closes', async () => {
  const { hub, navigation } = openCart();
  const { screen } = await renderPage(<OfferPlace />, undefined, (pages) => (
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

/** A list of one high line, in a view of this height, to which the offer may come. */
async function openLines(blockSize: number) {
  const { hub, navigation } = openCart();
  const isAllowed = new ValueNotifier(false);
  const lines = (
    <div data-testid="cart" style={{ blockSize, overflowY: 'auto', containerType: 'size' }}>
      <p style={{ blockSize: 400, margin: 0 }}>برد توسعه</p>
      <OfferPlace />
    </div>
  );
  const { screen } = await renderPage(lines, undefined, (pages) => (
    <TestHub hub={hub}>
      {pages}
      <Companion {...{ navigation, isAllowed }} lend={() => undefined} />
    </TestHub>
  ));
  const cart = screen.getByTestId('cart').element();
  const line = () => screen.getByText('برد توسعه').element().getBoundingClientRect();
  return {
    isAllowed,
    no: screen.getByRole('button', { name: 'فعلاً نه' }),
    placeOfLine: () => line().top,
    inSight: () => line().bottom - cart.getBoundingClientRect().top,
    toEnd: () => cart.scrollTo(0, 1000),
  };
}

test('the offer moves no line of the cart, neither when it comes nor when it goes', async () => {
  const { isAllowed, no, placeOfLine, toEnd } = await openLines(400);
  toEnd();
  const before = placeOfLine();
  isAllowed.value = true;
  await expect.element(no).toBeVisible();
  expect(placeOfLine()).toBe(before);
  toEnd();
  const atEnd = placeOfLine();
  expect(atEnd).toBeLessThan(before);
  await no.click();
  await expect.element(no).not.toBeInTheDocument();
  expect(placeOfLine()).toBe(atEnd);
});

test('an offer that has filled the view leaves no empty one behind', async () => {
  const { isAllowed, no, inSight, toEnd } = await openLines(180);
  isAllowed.value = true;
  await expect.element(no).toBeInTheDocument();
  toEnd();
  expect(inSight()).toBeLessThan(20);
  await no.click();
  await expect.element(no).not.toBeInTheDocument();
  expect(inSight()).toBeGreaterThan(120);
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

test('a message that stands aside leaves the offer free', async () => {
  const { hub, navigation } = openCart();
  const isAllowed = new ValueNotifier(true);
  let context: ViewContext | undefined;
  const cart = (
    <div style={{ position: 'fixed', insetBlockEnd: 100, insetInline: 0 }}>
      <OfferPlace />
    </div>
  );
  const { screen } = await renderPage(cart, undefined, (pages) => (
    <TestHub hub={hub}>
      <ZvToastHost clock={new FakeClock()}>
        {pages}
        <Companion {...{ navigation, isAllowed }} lend={(lent) => (context = lent)} />
      </ZvToastHost>
    </TestHub>
  ));
  const card = screen.getByRole('region', { name: 'از وضعیت سفارشتان باخبر شوید' });
  await expect.element(card).toBeVisible();
  if (context) ZvToast.show(context, 'به علاقه‌ها اضافه شد.');
  const message = screen.getByText('به علاقه‌ها اضافه شد.');
  await expect.element(message).toBeVisible();
  context?.toasts?.stepAside();
  const between = () =>
    card.element().getBoundingClientRect().top - message.element().getBoundingClientRect().bottom;
  await expect.poll(() => between() > 0 && between() < 50).toBe(true);
});
