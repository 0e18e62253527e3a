/*
 * Runs the controller in a HubScene with a scripted shop and a clock of its own, and judges it by
 * the data it passes to the phone over the home widgets channel. open starts a scene without an
 * account and collects that data in sent; signIn adds an account. Sending is asynchronous, so a
 * test acts, lets the scene settle and then reads sent, whose last entry is what the widgets now
 * show.
 */
import { expect, onTestFinished, test } from 'vitest';
import { HubScene } from '../../app-state/hub-scene.testing.ts';
import { instantText } from '../../base/instant.ts';
import type { JsonObject } from '../../base/json.ts';
import { sampleProduct } from '../../data/scripted-shop.testing.ts';
import { HomeWidgetController } from './home-widget-controller.ts';

/**
 * Only the dollar price varies, so two payloads with rates differ in that one number.
 */
const currency = (dollar: number): JsonObject => ({
  unit: 'IRT',
  state_revision: `sha256:${'a'.repeat(64)}`,
  dollar_price: dollar,
  usd_effective_date: '2026-12-21',
  usd_display_date: '۱۴۰۵/۰۹/۳۰',
  yuan_price: 18_000,
  cny_effective_date: '2026-12-21',
});
const ratesRoute = '/wp-json/zelvora/v1/events/search-freshness';
/**
 * The yuan has no display date in the data above, so its effective date appears, merely in Persian
 * digits.
 */
const rates = { usdDate: '۱۴۰۵/۰۹/۳۰', cny: '۱۸٬۰۰۰', cnyDate: '۲۰۲۶-۱۲-۲۱' };
const products = [{ id: 1, name: 'Board 1' }];

/**
 * Order 1 is cancelled and others are completed, so the status text alone reveals whose order was
 * sent.
 */
const event = (order: number): JsonObject => ({
  kind: 'order.updated',
  order_id: order,
  event_id: `wp-panel:${order}`,
  read: false,
  created_at: '2026-12-30T08:00:00Z',
  status: order === 1 ? 'cancelled' : 'completed',
});

async function signIn(scene: HubScene, { id = 7, lasts = 100 * 86_400_000 } = {}): Promise<void> {
  const profile = { id, identity: { phone_verified: true } };
  scene.shop.on('/app-api/account/profile', { body: { profile } });
  await scene.state.auth.acceptPhoneAuthentication({
    registered: true,
    access_token: `token-${id}`,
    session_id: `session-${id}`,
    expires_at: instantText(scene.clock.now() + lasts),
    profile,
  });
  scene.state.auth.notifyListeners();
  await scene.settle();
}

async function open() {
  const scene = new HubScene();
  onTestFinished(() => scene.dispose());
  Object.assign(scene.capabilities, {
    account_notifications: true,
    customer_orders: true,
    cloud_favorites: true,
    cloud_cart: true,
  });
  Object.assign(scene.bootstrap, { featured: [sampleProduct(1)], currency: currency(125_000) });
  scene.shop.on(ratesRoute, { body: { currency: currency(126_000) } });
  scene.shop.on('/app-api/account/notifications', { body: { items: [], unread_count: 0 } });
  await scene.start();
  // Refused payloads are recorded too, so the length counts attempts, not successes.
  const sent: unknown[] = [];
  let takes = true;
  scene.phone.host.channels.answer('zelvora/home_widgets', {
    replace: (data) => {
      sent.push(data);
      return takes;
    },
  });
  // Created after the channel can answer, so that the very first payload is caught.
  const widgets = new HomeWidgetController(scene.state);
  onTestFinished(() => widgets.dispose());
  await scene.settle();
  return {
    scene,
    widgets,
    sent,
    refuse: (refused: boolean) => {
      takes = !refused;
    },
  };
}

test('without an account only the offers of the shop are shown, and nothing can be switched on', async () => {
  const { scene, widgets, sent } = await open();
  // 125,000 comes from the bootstrap data; the route for rates answers 126,000, which tells a
  // later payload from the first.
  expect(sent).toEqual([{ products, rates: { usd: '۱۲۵٬۰۰۰', ...rates } }]);
  widgets.choose('cart', true);
  expect([widgets.enabled('cart'), widgets.canShow('cart')]).toEqual([false, false]);

  // A notification without any change sends nothing. Exactly one more payload follows, and it
  // comes from the replaced catalog.
  scene.state.notifyListeners();
  await scene.happen('catalog.replaced');
  expect(sent.slice(1)).toEqual([{ products, rates: { usd: '۱۲۶٬۰۰۰', ...rates } }]);
});

test("a person's lists go out only as she allows it, and end with her session", async () => {
  const { scene, widgets, sent } = await open();
  const hour = 3_600_000;
  await signIn(scene, { lasts: hour });
  expect([...widgets.availableLists]).toEqual(['orders', 'favorites', 'cart']);
  // Signing in makes the lists available, but none goes out before it is chosen.
  expect(sent.at(-1)).not.toHaveProperty('expiresAt');

  widgets.choose('cart', true);
  widgets.choose('orders', true);
  await scene.settle();
  const { expiresAt } = scene.state.auth;
  expect(sent.at(-1)).toMatchObject({ expiresAt, orders: [], cart: [] });
  // A list that was not chosen is absent, whereas a chosen one without entries is sent as an empty
  // array.
  expect(sent.at(-1)).not.toHaveProperty('favorites');

  // Moves the clock to the end of the session, which lasts exactly this hour.
  await scene.settle(hour);
  expect([...widgets.availableLists, ...widgets.enabledLists]).toEqual([]);
  expect(Object.keys(sent.at(-1) as object)).toEqual(['products', 'rates']);
});

test('another account allows anew, and hears nothing of the orders of the one before', async () => {
  const { scene, widgets, sent } = await open();
  await signIn(scene);
  // Holds back the answer for account 7 until account 8 has signed in and made its own choice.
  const late = Promise.withResolvers<void>();
  scene.shop.on('/app-api/account/notifications', async () => {
    await late.promise;
    return { body: { items: [event(1)], unread_count: 1 } };
  });
  widgets.choose('orders', true);
  await scene.settle();
  expect(widgets.enabled('orders')).toBe(true);
  await signIn(scene, { id: 8 });
  expect(widgets.enabled('orders')).toBe(false);

  scene.shop.on('/app-api/account/notifications', { body: { items: [event(2)], unread_count: 1 } });
  widgets.choose('orders', true);
  await scene.settle();
  late.resolve();
  await scene.settle();
  // Looks through everything ever sent: just one payload has orders, and it shows the completed
  // one of account 8. The late answer would have added a cancelled one.
  expect(sent.filter((data) => 'orders' in (data as object))).toEqual([
    expect.objectContaining({ orders: ['تکمیل شده'] }),
  ]);
});

test('what the phone did not take is sent again, and everything when the application comes back', async () => {
  const { scene, widgets, sent, refuse } = await open();
  refuse(true);
  await scene.happen('catalog.replaced');
  const refused = sent.length;
  refuse(false);
  scene.state.notifyListeners();
  await scene.settle();
  scene.state.notifyListeners();
  await scene.settle();
  // Two notifications lead to one new payload: the first repeats what was refused, and the second
  // finds it taken.
  expect([sent.length, sent.at(-1)]).toEqual([refused + 1, sent[refused - 1]]);
  // Coming back sends the same data again, although the phone had accepted it.
  widgets.resumed();
  await scene.settle();
  expect([sent.length, sent.at(-1)]).toEqual([refused + 2, sent[refused - 1]]);
});

test('the end of the application takes the lists of the shopper along', async () => {
  const { scene, widgets, sent } = await open();
  await signIn(scene);
  widgets.choose('favorites', true);
  await scene.settle();
  expect(sent.at(-1)).toHaveProperty('favorites');
  // open has registered dispose as well, so it runs twice here and has to bear that.
  widgets.dispose();
  await scene.settle();
  expect(Object.keys(sent.at(-1) as object)).toEqual(['products', 'rates']);
});
