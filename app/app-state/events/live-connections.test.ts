/*
 * Drives the hub through lost lines, repeated events, a busy shop and changes of account, and
 * checks what it reads again and whom it tells. `HubScene` supplies the shop, the sockets and the
 * fake clock; a test lets something happen, lets the scene settle for some time, and then looks at
 * the state or at the paths that were asked. Taking those paths also empties the list, so a test
 * takes them once before the step that it measures.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import { instantText } from '../../base/instant.ts';
import type { JsonObject } from '../../base/json.ts';
import type { AccountEventKind } from '../../data/live/event-kinds.ts';
import { Notice } from '../../features/notices/notice.ts';
import { ViewPlace } from '../../toolkit/pages/view-place.ts';
import { HubScene } from '../hub-scene.testing.ts';
import { followNews } from './follow-news.ts';
import { OrderHints } from './order-hints.ts';

let scene: HubScene;
beforeEach(() => {
  scene = new HubScene();
  // Set before a test starts the scene; single tests switch some of them off again or add others
  // before their own start.
  Object.assign(scene.capabilities, { account_notifications: true, websocket: true, sse: true });
  scene.endpoints.websocket = 'wss://zelvora.example/wordpress-ws';
  scene.endpoints.events = 'https://zelvora.example/app-api/public-events';
});
afterEach(() => scene.dispose());

/**
 * The first frame that a test lets each new websocket say. The tests of lost lines send it again
 * after every new connection, and only then expect the application to know that it is back.
 */
const greeting = { event: 'connected', data: { cursor: 1, cursor_reset_required: false } };
/**
 * The `event_id` follows from the number, as "shop:2" from 2. A test that wants the same event
 * twice overrides it and leaves the number different.
 */
const event = (id: number, kind: string, data: JsonObject = {}) => ({
  id,
  event: kind,
  event_id: `shop:${id}`,
  data,
});

/**
 * Speaks through the newest socket, since the earlier ones are lost after a reconnection. Without
 * a socket nothing is said, and the test goes on.
 */
async function say(...frames: JsonObject[]): Promise<void> {
  scene.sockets.at(-1)?.say(...frames);
  await scene.settle();
}

describe('the roads of events', () => {
  test('the websocket tells everything; while it is lost the public stream stands in', async () => {
    await scene.start();
    await say(greeting);
    expect(scene.takeAsked()).toEqual([]);
    scene.put(1, { prices: { price: '7' } });
    // The event names only the product, so the price of 7 has to come from a reading of the shop,
    // for which the 400 ms leave time.
    await say(event(2, 'product.updated', { product_id: 1 }));
    await scene.settle(400);
    expect(scene.state.products[0]?.price).toBe(7);

    scene.takeAsked();
    scene.sockets.at(-1)?.break();
    await scene.settle();
    expect(scene.takeAsked()).toContain('/public-events');
    // The public stream alone does not count as being back; the revision rises to 1 only with the
    // greeting of the second websocket.
    expect(scene.state.reconnectRevision.value).toBe(0);
    await scene.settle(4000);
    await say(greeting);
    expect([scene.sockets.length, scene.state.reconnectRevision.value]).toEqual([2, 1]);
    await scene.settle(400);
    expect(scene.takeAsked()).toContain('/products');
  });

  test('an event that comes again is applied once, whatever it is about', async () => {
    await scene.signIn();
    await scene.start();
    await say(greeting);
    const { accountRevision } = scene.state.auth;
    // Number 3 with the event id of number 2: what makes an event the same is its `event_id`, not
    // its place in the stream.
    const again = { ...event(3, 'order.updated'), event_id: 'shop:2' };
    await say(event(2, 'order.updated'), again);
    expect(scene.state.auth.accountRevision).toBe(accountRevision + 1);
    // `EventIntake` calls this only after its gate has accepted an event, so one call means that
    // the second one was held back there.
    const changes = vi.spyOn(scene.hub.changes, 'apply');
    await say(event(4, 'product.updated', { product_id: 1 }), {
      ...event(5, 'product.updated', { product_id: 1 }),
      event_id: 'shop:4',
    });
    expect(changes).toHaveBeenCalledOnce();
  });

  test('a websocket that is lost again and again does not have everything read each time', async () => {
    await scene.start();
    await say(greeting);
    scene.takeAsked();
    for (let loss = 0; loss < 6; loss++) {
      scene.sockets.at(-1)?.break();
      await scene.settle(4000);
      await say(greeting);
    }
    await scene.settle(400);
    // The first socket and one for each of the six losses.
    expect(scene.sockets).toHaveLength(7);
    // One look for all of them; the offline catalog reads a page, too.
    expect(scene.shop.takePaths().filter((path) => path === '/app-api/products').length).toBeLessThan(5);
  });

  test('however soon the line is lost again, the list tells each time that it is back', async () => {
    await scene.start();
    await say(greeting);
    for (let loss = 0; loss < 2; loss++) {
      scene.shop.online = false;
      scene.sockets.at(-1)?.break();
      // The failed refresh is what makes the list offline. Nobody refreshes it again below, so it
      // has to turn online through the new connection alone, in the second round too, which begins
      // only some seconds after the first.
      await scene.state.refresh();
      expect(scene.state.offline).toBe(true);
      scene.shop.online = true;
      await scene.settle(4000);
      await say(greeting);
      await scene.settle(400);
      expect(scene.state.offline).toBe(false);
    }
  });

  test('a product that was opened while the line was lost is read when it is back, however soon that was', async () => {
    await scene.start();
    await say(greeting);
    const { state, shop } = scene;
    // The second product is opened shortly after the first return, so a limit on how often
    // everything is read must not swallow its own reading.
    for (const id of [1, 2]) {
      const product = state.products.find((row) => row.id === id) ?? expect.fail();
      shop.online = false;
      scene.sockets.at(-1)?.break();
      state.watchPdp({}, product);
      await scene.settle(8000);
      // Forgets the attempts that were made without a network; the path has to be asked again
      // after this.
      shop.takePaths();
      shop.online = true;
      await scene.settle(8000);
      await say(greeting);
      await scene.settle(1000);
      expect(shop.takePaths()).toContain(`/app-api/products/${id}`);
    }
  });

  test('a product that was opened in a busy shop is read soon after it has time again', async () => {
    await scene.start();
    await say(greeting);
    const { state, shop } = scene;
    const product = state.products.find(({ id }) => id === 2) ?? expect.fail();
    let isBusy = true;
    // The websocket stays connected throughout, so no reconnection can cause the later reading;
    // the product has to be tried again by itself.
    shop.on('/app-api/products/2', () => (isBusy ? { status: 503, body: {} } : { body: { id: 2 } }));
    const page = {};
    state.watchPdp(page, product);
    await scene.settle(20_000);
    isBusy = false;
    shop.takePaths();
    await scene.settle(30_000);
    expect(shop.takePaths()).toContain('/app-api/products/2');
    state.unwatchPdp(page);
  });

  test('what an application without a network has shown is read anew with the first connection', async () => {
    await scene.start();
    scene.shop.online = false;
    // The application begins anew without a network, so its first connection has no earlier one to
    // follow. It still has to count as a reconnection, because what is shown until then may be
    // old.
    scene.restart();
    await scene.start();
    expect(scene.state.offline).toBe(true);
    scene.shop.online = true;
    await scene.settle(4000);
    await scene.settle(400);
    expect([scene.state.reconnectRevision.value, scene.state.offline]).toEqual([1, false]);
  });

  test('the shop is found again, although the new websocket makes old what was just read', async () => {
    await scene.start();
    const { state } = scene;
    state.watchPdp({}, await state.loadProduct(1));
    // The two promises fix an order that would otherwise be left to chance: the bootstrap is
    // asked, the websocket connects, and only then is the bootstrap answered. The retry must still
    // end as "refreshed", although the connection came in between.
    const [handshake, answer] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
    const connect = scene.connect.bind(scene);
    scene.connect = (request) => handshake.promise.then(() => connect(request));
    scene.shop.on('/app-api/bootstrap', async () => {
      await answer.promise;
      return { body: { capabilities: scene.capabilities, endpoints: scene.endpoints } };
    });
    const outcome = state.retryConnection();
    await scene.settle();
    handshake.resolve();
    await scene.settle();
    answer.resolve();
    expect([await outcome, state.offline]).toEqual(['refreshed', false]);
  });

  test('without a websocket the account is asked for its own events, in front only', async () => {
    scene.capabilities.websocket = false;
    scene.capabilities.account_events = true;
    scene.shop.on('/app-api/account/events', { body: { cursor: 1, events: [], has_more: false } });
    await scene.signIn();
    await scene.start();
    expect(scene.sockets).toEqual([]);
    await scene.settle(1000);
    expect(scene.takeAsked()).toContain('/account/events');
    // In the background a whole minute passes without a question; the paths of the time in front
    // are taken away first.
    scene.state.lifecycle(false);
    scene.takeAsked();
    await scene.settle(60_000);
    expect(scene.takeAsked()).not.toContain('/account/events');
  });
});

test('where no websocket gets through, open orders and messages are still read anew when the shopper comes back', async () => {
  scene.capabilities.account_events = true;
  // Only the first question, with cursor 0, is told to reset. Later ones carry cursor 5 and get
  // neither events nor a reset, so the account's reader itself reports no news.
  scene.shop.on('/app-api/account/events', ({ query }) => ({
    body: { cursor: 5, events: [], has_more: false, reset: query.cursor === '0' },
  }));
  // Every handshake fails, so the return can't be noticed through a new websocket.
  scene.connect = () => Promise.reject(new ConnectionError('Refused'));
  await scene.signIn();
  await scene.start();
  await scene.settle(60_000);
  const { state } = scene;
  state.lifecycle(false);
  await scene.settle(600_000);
  const renewed: string[] = [];
  for (const kind of ['orders', 'messages'] as const) {
    // Both begin to follow while the application is still in the background. What they know is
    // thus the state before the return, and a renewal can only come from what happens after it.
    followNews(state, new ViewPlace(), [kind], { renew: () => renewed.push(kind) });
  }
  state.lifecycle(true);
  await scene.settle(2000);
  expect(renewed).toEqual(['orders', 'messages']);
});

// The right is withdrawn whenever the profile can't be confirmed, and must come back without the
// shopper doing anything. Each test takes it away in another way and then only lets time pass.
describe('the right to administer', () => {
  const mayChangeTitles = () => scene.state.auth.allowsNativeAdmin('admin_product_title');
  const grant = {
    headers: { 'cache-control': 'no-store' },
    body: { profile: { id: 7 }, capabilities: { admin_product_title: true } },
  };
  // The grant is registered before the profile is read, and the last line makes sure that the
  // right is there; without it a test could pass although there was nothing to lose.
  beforeEach(async () => {
    await scene.signIn();
    scene.shop.on('/app-api/account/profile', grant);
    await scene.start();
    await scene.state.auth.refreshProfile();
    await say(greeting);
    await scene.settle(40_000);
    expect(mayChangeTitles()).toBe(true);
  });

  // The lengths differ so that the network returns at different points between two attempts to
  // connect. Whichever it is, 50 s have to be enough for the right to be back.
  test.each([2000, 2500, 8000, 120_000])('outlives %i ms without network', async (ms) => {
    scene.shop.online = false;
    scene.sockets.at(-1)?.break();
    await scene.settle(ms);
    expect(mayChangeTitles()).toBe(false);
    scene.shop.online = true;
    await scene.settle(50_000);
    expect(mayChangeTitles()).toBe(true);
  });

  test('outlives a reading that fails while the websocket stays', async () => {
    scene.shop.on('/app-api/account/profile', 503);
    // The event has the profile read, which now fails with 503. As the websocket stays, no
    // reconnection will repeat it, and the reading has to be tried again on its own.
    await say(event(2, 'profile.updated'));
    expect(mayChangeTitles()).toBe(false);
    scene.shop.on('/app-api/account/profile', grant);
    await scene.settle(8000);
    expect(mayChangeTitles()).toBe(true);
    scene.takeAsked();
    await scene.settle(100_000);
    // Once a reading has succeeded the repetition has to stop, so 100 s pass without another one.
    expect(scene.takeAsked()).not.toContain('/account/profile');
  });

  test('comes back once an answer that was lost with the line has timed out', async () => {
    // This answer never comes. Replacing it below helps only later requests; the one that hangs
    // has to be given up before another can bring the right back.
    scene.shop.on('/app-api/account/profile', () => new Promise(() => undefined));
    scene.sockets.at(-1)?.break();
    await scene.settle(2000);
    scene.shop.on('/app-api/account/profile', grant);
    await scene.settle(40_000);
    expect(mayChangeTitles()).toBe(true);
  });
});

// The three numbers are how far the revisions of account, messages and inbox rise, and the paths
// are what is read at once. "message.created" raises the first two and asks nothing, since pages
// that show messages read them themselves; "notification.read" raises only the inbox.
test.each<[AccountEventKind, [account: number, messages: number, inbox: number], string[]]>([
  ['profile.updated', [1, 0, 0], ['/account/profile']],
  ['order.updated', [1, 0, 0], []],
  ['notification.created', [1, 0, 0], ['/account/profile']],
  ['ticket.updated', [1, 1, 0], []],
  ['message.created', [1, 1, 0], []],
  ['notification.read', [0, 0, 1], []],
  ['cart.updated', [0, 0, 0], ['/cart']],
  ['favorites.updated', [0, 0, 0], ['/account/favorites']],
  ['history.updated', [0, 0, 0], ['/account/recently-viewed']],
  [
    'account.invalidated',
    [0, 0, 1],
    ['/account/profile', '/account/favorites', '/account/recently-viewed', '/cart'],
  ],
])('"%s" has the right things read again', async (kind, expected, asked) => {
  Object.assign(scene.capabilities, { cloud_cart: true, cloud_favorites: true, recently_viewed: true });
  for (const path of ['/cart', '/account/favorites', '/account/recently-viewed']) {
    // One answer serves all three paths, so it carries the fields of a cart as well as those of a
    // list.
    scene.shop.on(`/app-api${path}`, { body: { items: [], revision: 1, cart_token: 'token' } });
  }
  await scene.signIn();
  await scene.start();
  const { state } = scene;
  const counts = () => [state.accountEventRevision, state.messageRevision, state.inboxRevision];
  const before = counts();
  // Drops what the sign-in and the start have asked, so that only the readings caused by this kind
  // are compared.
  scene.takeAsked();
  scene.hub.news.apply(kind);
  await scene.settle();
  expect(counts().map((count, index) => count - (before[index] ?? 0))).toEqual(expected);
  expect(scene.takeAsked().sort()).toEqual([...asked].sort());
});

// A listener reads all the counters in the middle of the notice. Equality with one reading taken
// afterwards proves both that there was a single notice and that no counter rose after it.
test.each(['order.updated', 'message.created', 'notification.created'] as const)(
  'the hub’s listeners hear of "%s" once, when all that it changes is known',
  async (kind) => {
    await scene.signIn();
    const { state, hub } = scene;
    const read = () => [state.accountEventRevision, state.messageRevision, state.auth.accountRevision].join();
    const heard: string[] = [];
    const listen = () => void heard.push(read());
    state.addListener(listen);
    hub.intake.applyOnce(kind, 'wp-panel:1');
    state.removeListener(listen);
    expect(heard).toEqual([read()]);
  },
);

test('a thousand notices after an outage have inbox and profile read a few times', async () => {
  Object.assign(scene.capabilities, { account_notifications: true });
  await scene.signIn();
  await scene.start();
  const path = '/app-api/account/notifications';
  scene.shop.on(path, { body: { items: [], unread_count: 0 } });
  const { state, hub } = scene;
  const before = state.inboxRevision;
  for (let id = 1; id <= 1000; id++) {
    hub.intake.applyOnce('notification.read', `wp-panel:${id}`);
    hub.intake.applyOnce('notification.created', `wp-panel:${id}`);
    hub.orderHints.announce('notification.created', `wp-panel:${id}`);
    // The thousand notices are spread over twenty steps of 500 ms, ten seconds in all. With a
    // pause of two seconds the inbox can then rise about six times, which the limit of eight
    // allows.
    if (id % 50 === 0) await scene.clock.advance(500);
  }
  await scene.settle(5000);
  expect(state.inboxRevision - before).toBeLessThan(8);
  const asked = scene.shop.takePaths();
  expect(asked.filter((name) => name === path).length).toBeLessThan(40);
  expect(asked.filter((name) => name === '/app-api/account/profile').length).toBeLessThan(7);
});

// `OrderHints` gets a replaced look-up here, so that the tests decide through `inbox` which
// notifications an announced event finds. What it would show to the shopper is collected in
// `shown`.
describe('orders', () => {
  const eventId = 'wp-panel:41';
  const item = (more: JsonObject = {}): JsonObject => ({
    event_id: eventId,
    kind: 'order.updated',
    read: false,
    order_id: 1,
    created_at: instantText(scene.clock.now()),
    ...more,
  });
  // With undefined instead of a list the reading fails as it would without a network.
  let inbox: (path: string) => JsonObject[] | undefined;
  let hints: OrderHints;
  let shown: string[];
  // Waits a second for the look-up and then empties `shown`, so each call returns only the notices
  // that came since the call before.
  const announce = async (id = eventId) => {
    hints.announce('order.updated', id);
    await scene.settle(1000);
    return shown.splice(0);
  };

  beforeEach(async () => {
    await scene.signIn();
    await scene.start();
    inbox = () => [item()];
    // Hands over the joined event ids in place of a path; this is how the test of the hundred
    // events sees which ones are looked up together.
    hints = new OrderHints(scene.hub, scene.clock, async ({ eventIds, onItems, readInbox }) => {
      await readInbox([...eventIds].join());
      await onItems(Notice.listOf(inbox([...eventIds].join())));
    });
    scene.hub.news.readInbox = async (path) => {
      const items = inbox(path);
      if (!items) throw new Error('Offline');
      return { items };
    };
    shown = [];
    hints.notices.listen((notice) => shown.push(notice.eventId));
  });

  test('one notice for one event, whichever road brings it', async () => {
    expect(await announce()).toEqual([eventId]);
    expect(await announce()).toEqual([]);
  });

  // A notification is shown when it is unread and at most two minutes old: 120 000 ms still count,
  // 121 000 no longer do. The table is built before there is a scene, so it can't ask the scene's
  // clock and states the time itself; month 11 is December.
  test.each<[string, JsonObject, boolean]>([
    ['just now', {}, true],
    ['two minutes ago', { created_at: instantText(Date.UTC(2026, 11, 30, 8) - 120_000) }, true],
    ['earlier', { created_at: instantText(Date.UTC(2026, 11, 30, 8) - 121_000) }, false],
    ['read already', { read: true }, false],
    ['without a time', { created_at: null }, false],
  ])('a notification from %s', async (_, more, isShown) => {
    inbox = () => [item(more)];
    expect(await announce()).toEqual(isShown ? [eventId] : []);
  });

  test('the shopper has the order before her: she is told of another one alone', async () => {
    // Returns the function that ends it. While order 5 is in sight its notification is kept back,
    // but that of order 6, found by the same look-up, is shown.
    const hide = hints.inSight.show(5);
    inbox = () => [item({ order_id: 5 }), item({ event_id: 'wp-panel:43', order_id: 6 })];
    expect(await announce()).toEqual(['wp-panel:43']);
    hide();
    // A new event id, so that the one kept back above can't decide the outcome.
    inbox = () => [item({ event_id: 'wp-panel:44', order_id: 5 })];
    expect(await announce('wp-panel:44')).toEqual(['wp-panel:44']);
  });

  test('of the next shopper are looked up even while those of the one before still are', async () => {
    const late = Promise.withResolvers<JsonObject>();
    const { readInbox } = scene.hub.news;
    // The look-up of the first shopper hangs until `late` is settled, through the clearing and the
    // next sign-in.
    scene.hub.news.readInbox = () => late.promise;
    expect(await announce('wp-panel:7')).toEqual([]);
    scene.hub.news.readInbox = readInbox;
    hints.clear();
    await scene.signIn(8, 'session-two');
    expect(await announce()).toEqual([]);
    // Until now nothing was shown for the second shopper. The failure of the old look-up ends the
    // waiting, and her event appears without being announced again.
    late.reject(new Error('Signed out'));
    await scene.settle();
    expect(shown).toEqual([eventId]);
  });

  test('the oldest of more than a hundred is given up', async () => {
    let asked: readonly string[] = [];
    inbox = (path) => {
      asked = path.split(',');
      return [];
    };
    // All are announced without time passing, so they are looked up together. The 101st pushes out
    // the first, and numbers 2 to 101 remain, in their order.
    for (let id = 1; id <= 101; id++) hints.announce('order.updated', `wp-panel:${id}`);
    await scene.settle(1000);
    expect([asked.length, asked[0], asked.at(-1)]).toEqual([100, 'wp-panel:2', 'wp-panel:101']);
  });
});

describe('the answer about order notices', () => {
  // Ends with the id of the account, so another account has no answer stored under it.
  const key = 'push.optin.7';
  test('is kept for the account that gave it', async () => {
    scene.capabilities.push_notifications = true;
    await scene.signIn();
    await scene.start();
    expect([scene.state.hasOrderNotificationChoice, scene.state.pushConsented]).toEqual([false, false]);
    await scene.state.setPushConsent(true);
    expect([scene.state.hasOrderNotificationChoice, scene.state.pushConsented]).toEqual([true, true]);
    // The answer of the first account must not be taken for that of account 8, which has neither
    // chosen nor agreed.
    await scene.signIn(8, 'session-two');
    expect([scene.state.hasOrderNotificationChoice, scene.state.pushConsented]).toEqual([false, false]);
    expect(await scene.state.openOrderNotificationSettings()).toBe(false);
  });

  // Two answers are given: one before anybody has signed in, the other by an account while the
  // capability for push is not switched on. Neither may leave the key in the preferences.
  test('is not taken from a guest, or where the shop has no push', async () => {
    await scene.start();
    await scene.state.setPushConsent(true);
    await scene.signIn();
    await scene.state.setPushConsent(true);
    expect(scene.phone.platform.preferences.has(key)).toBe(false);
  });
});
