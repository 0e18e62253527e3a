/*
 * Plays order notices and tapped notifications through the whole root screen, and looks at the
 * toast and the opened pages that follow. The scene's clock is moved by hand after each event,
 * since the work is done a little later and not within the call.
 */
import { expect, test } from 'vitest';
import { OrderNotice } from '../../features/notices/order-notice.ts';
import { AccountNotices } from './account-notices.ts';
import { RootScene } from './root-scene.testing.ts';

/**
 * Without a status there are no order details, and the toast falls back to its general text. Order
 * 7 and session "me" are what the cases below rely on.
 */
const notice = (eventId: string, status?: string, session = 'me') => ({
  eventId,
  orderId: 7,
  order: status === undefined ? undefined : new OrderNotice(eventId, status, 'ارسال شده'),
  session,
});

test('a change of an order is told while the shopper is there, and leads to the inbox', async () => {
  const scene = await new RootScene().open();
  const { hub, toasts, clock } = scene;
  hub.orderNotices.add(notice('a'));
  await clock.advance(0);
  expect(toasts.card).toMatchObject({ text: 'وضعیت سفارش شما تغییر کرد.', kind: 'info' });
  // The newer notice takes the place of the first, so the card's action leads to event "b".
  hub.orderNotices.add(notice('b', 'completed'));
  await clock.advance(0);
  expect(toasts.card).toMatchObject({ text: 'وضعیت سفارش شما · ارسال شده', kind: 'success' });
  if (toasts.card) toasts.act(toasts.card);
  expect(scene.pages).toEqual([{ kind: 'notifications', eventId: 'b' }]);
});

// "constructor" is also the name of a property that plain objects inherit; as a status it must
// find nothing and fall back to info.
test.each([
  ['shipped', 'success'],
  ['on-hold', 'warning'],
  ['processing', 'info'],
  ['constructor', 'info'],
])('an order that is "%s" is told as %s', async (status, kind) => {
  const scene = await new RootScene().open();
  scene.hub.orderNotices.add(notice('a', status));
  await scene.clock.advance(0);
  expect(scene.toasts.card?.kind).toBe(kind);
});

// Each change breaks one of the conditions for telling: session, foreground, lock, merge, or order
// 7 being in sight already.
test.each<[string, (scene: RootScene) => void]>([
  ['signs out', ({ hub }) => (hub.auth.sessionIdentity = undefined)],
  ['leaves', ({ device }) => (device.state = 'inactive')],
  ['is held up', ({ hub }) => hub.clientSupport.set({ isHeld: true })],
  ['must settle a merge', ({ hub }) => (hub.auth.mergeNeedsRecovery = true)],
  ['has the order before her', ({ hub }) => void hub.ordersInSight.show(7)],
])('the message goes when the shopper %s, and none comes then', async (_, change) => {
  const scene = await new RootScene().open();
  const { hub, clock } = scene;
  hub.orderNotices.add(notice('a'));
  await clock.advance(0);
  change(scene);
  // The first toast is taken back when the hub reports a change, and the second notice must not
  // show one at all. An empty toast at the end proves both.
  hub.notifyListeners();
  hub.orderNotices.add(notice('b', 'failed'));
  await clock.advance(0);
  expect(scene.toast).toBeUndefined();
});

test('a tapped notification opens the inbox once, when nothing is in the way, and only for its own session', async () => {
  const scene = await new RootScene().open();
  const { hub, clock } = scene;
  // While the shopper is held up the tapped notification is not taken from the hub, so it is still
  // there when the hold ends and opens without a new request.
  hub.clientSupport.set({ isHeld: true });
  hub.openedPush = { eventId: 'a', session: 'me' };
  hub.inboxOpenRequests.add();
  await clock.advance(0);
  expect(scene.pages).toEqual([]);
  hub.clientSupport.set({ isHeld: false });
  await clock.advance(0);
  expect(scene.pages).toEqual([{ kind: 'notifications', eventId: 'a' }]);

  hub.openedPush = { eventId: 'b', session: 'somebody else' };
  hub.inboxOpenRequests.add();
  await clock.advance(0);
  // Still one page, but the notification is used up: one for another session is taken and dropped,
  // so it cannot open later.
  expect([scene.pages.length, hub.openedPush]).toEqual([1, undefined]);
});

test('a notification that starts the application opens its page before the shop confirms it, and only once', async () => {
  const scene = new RootScene();
  const { hub, clock } = scene;
  // Uses the scene's own services, and fails at once if there are none.
  const notices = new AccountNotices(scene.root.services.value ?? expect.fail());
  await scene.open();
  await notices.openFirst('a');
  expect(scene.pages).toEqual([{ kind: 'notifications', eventId: 'a' }]);
  // Empties the list of pages, so that a second opening of the same event would show.
  scene.root.navigator.popToFirst();
  hub.openedPush = { eventId: 'a', session: 'me' };
  // The confirmed event is the one already opened, so it is taken without opening a page again.
  notices.openInbox();
  await clock.advance(0);
  expect(scene.pages).toEqual([]);
  // With nobody signed in there is no session that the notification could belong to, and no page
  // opens.
  hub.auth.sessionIdentity = undefined;
  await notices.openFirst('b');
  expect(scene.pages).toEqual([]);
});
