/*
 * Tests the pairing state without any drawing, with a `PeerApplication` as the other side. `scene`
 * builds an attached state over the test host, and `paired` takes it through the whole handshake.
 * From there the tests let the peer ask, give or withhold the shopper's answer, and compare what
 * the peer is told with what was stored. The rest covers refused input, the ways a session ends
 * and the choice of products to send.
 */
import { expect, test } from 'vitest';
import { PeerApplication } from '../../../../host/peer-application.ts';
import { atEnd, start } from '../../../../host/test-scene.testing.ts';
import type { AppState } from '../../../app-state/app-state.ts';
import { ShopperPreferences } from '../../../app-state/application/shopper-preferences.ts';
import type { Page } from '../../../app-state/page.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { Product } from '../../../domain/product.ts';
import { PairingState, sendableProducts } from './pairing-state.ts';

function scene() {
  const { platform, host } = start();
  const clientSupport = Object.assign(new ChangeNotifier(), { blocksStore: false });
  // The settings write to the same preferences that the state reads back before it reports a
  // change as accepted.
  const hub = {
    platform,
    clientSupport,
    settings: new ShopperPreferences({ preferences: platform.preferences, notify: () => undefined }),
  } as unknown as AppState;
  // A plain object, so that a test can cover the page by setting `isCurrent` to false.
  const context = { mounted: true, isCurrent: true, toasts: undefined, device: platform.device };
  const opened: Page[] = [];
  const pages = { open: (page: Page) => void opened.push(page) };
  const state = new PairingState(hub, context, pages as never, new FakeClock());
  // Without this the state counts as not shown: it would keep no status or message and decline
  // every offer.
  const leave = state.attach();
  const peer = new PeerApplication();
  atEnd(() => peer.close());
  // The flag alone only holds back new actions; the notification is what makes the state stop a
  // running session.
  const block = (blocks: boolean) => {
    clientSupport.blocksStore = blocks;
    clientSupport.notifyListeners();
  };
  return { state, leave, peer, host, opened, context, block, preferences: platform.preferences };
}

async function paired({ allowSettings = true } = {}) {
  const all = scene();
  const { state, peer } = all;
  // The spaces stand for a carelessly copied key; `start` trims them before it checks the length.
  state.key = ` ${peer.key} `;
  state.allowSettings = allowSettings;
  // The order is fixed: the port is known only once hosting has started, and offers have to wait
  // until the peer is ready.
  await state.start();
  await peer.join(state.sessionPort ?? 0);
  await peer.ready;
  return all;
}

const badInput = 'کلید ۳۲ رقمی هگز و شمارهٔ درگاه را بررسی کنید.';

// The ports lie one step outside the range of 1024 to 65535. The rows that host leave the port
// empty, since it is checked only when joining.
test.each([
  ['a short key', true, 'a'.repeat(31), ''],
  ['capital letters', true, 'A'.repeat(32), ''],
  ['a low port', false, 'a'.repeat(32), '1023'],
  ['a high port', false, 'a'.repeat(32), '65536'],
  ['no port', false, 'a'.repeat(32), ''],
])('%s starts nothing and stays in its field', async (_, hosting, key, port) => {
  const { state } = scene();
  Object.assign(state, { hosting, key, port });
  await state.start();
  // The key is cleared only after the check, so a typing error can be corrected in place.
  expect(state).toMatchObject({ key, message: badInput, status: 'off', active: false });
});

test('a session that cannot be made says so, and asks for a new key', async () => {
  const { state, peer } = scene();
  // Listening and closing again yields a valid port number at which the peer no longer answers.
  const port = await peer.listen();
  peer.close();
  Object.assign(state, { hosting: false, key: peer.key, port: String(port), allowSettings: true });
  await state.start();
  // The key is gone although nothing connected, because it is cleared before the attempt. The
  // message is set after the change to `closed`, which wipes any earlier one.
  expect(state).toMatchObject({
    key: '',
    message: 'اتصال برقرار نشد. درگاه و برنامهٔ مقابل را بررسی کنید.',
    status: 'closed',
    allowSettings: false,
  });
});

test('a proposed setting changes only with the shopper’s yes', async () => {
  const { state, peer, preferences } = await paired();
  const propose = async (accept: boolean) => {
    // Not awaited yet: the answer comes only after `reply`, so waiting here would never end.
    const answer = peer.ask({ op: 'set', key: 'reduced_motion', value: true });
    await expect.poll(() => state.pendingOffer).toMatchObject({ key: 'reduced_motion', value: true });
    state.reply(accept);
    expect(state.pendingOffer).toBeUndefined();
    return [await answer, preferences.getBool('accessibility.reduced_motion')];
  };
  // The refusal goes first, while the preference is still unset; after the acceptance a wrongly
  // stored value would not show.
  expect(await propose(false)).toEqual(['declined', undefined]);
  expect(await propose(true)).toEqual(['accepted', true]);
});

test('what comes while the page is covered is declined at once', async () => {
  const { state, peer, context } = await paired();
  // The test for an open page comes before the kind is looked at, so settings and products are
  // declined alike and nothing is kept.
  context.isCurrent = false;
  expect(await peer.ask({ op: 'set', key: 'audio', value: true })).toBe('declined');
  expect(await peer.ask({ op: 'product', product_id: '42' })).toBe('declined');
  expect([state.pendingOffer, state.offeredProduct]).toEqual([undefined, undefined]);
});

test('an answer given when the page is covered again changes nothing', async () => {
  const { state, peer, context, preferences } = await paired();
  const answer = peer.ask({ op: 'set', key: 'audio', value: true });
  await expect.poll(() => state.pendingOffer).toBeDefined();
  // The proposal arrived in view, but the state looks again after the answer and so turns the yes
  // into a refusal.
  context.isCurrent = false;
  state.reply(true);
  expect([await answer, preferences.getBool('feedback.audio')]).toEqual(['declined', undefined]);
});

test('the last offered product is opened, and the session ends before its page comes', async () => {
  // Products need no permission for settings, and each is accepted without asking; only opening
  // one is left to the shopper.
  const { state, peer, opened } = await paired({ allowSettings: false });
  for (const id of ['42', '43']) expect(await peer.ask({ op: 'product', product_id: id })).toBe('accepted');
  expect(state.offeredProduct).toBe('43');
  const [sent] = [new Product({ id: 7, name: 'Board' })];
  state.send(sent);
  expect(state.message).toBe('پیوند برای ارسال به برنامهٔ مقابل ثبت شد.');
  state.open('43');
  expect(opened).toMatchObject([{ kind: 'storeLink', link: { kind: 'productId', productId: 43 } }]);
  // Closing wiped both the offer and the message about the sent product.
  expect(state).toMatchObject({ status: 'closed', offeredProduct: undefined, message: undefined });
  // The session is no longer ready, so a second press opens nothing.
  state.open('43');
  expect(opened).toHaveLength(1);
});

test.each<[string, (all: Awaited<ReturnType<typeof paired>>) => unknown]>([
  ['the store is blocked', ({ block }) => block(true)],
  ['the application leaves the foreground', ({ host }) => host.device.change({ state: 'inactive' })],
  ['the shopper ends it', ({ state }) => state.stop()],
  ['the other application does', ({ peer }) => peer.close()],
])('a session and its proposal end when %s', async (_, end) => {
  const all = await paired();
  const { state, peer, preferences } = all;
  const answer = peer.ask({ op: 'set', key: 'audio', value: true });
  await expect.poll(() => state.pendingOffer).toBeDefined();
  state.key = 'abc';
  await end(all);
  expect(await answer).toBe('closed');
  // Polled, because the end may reach the state a little later when the peer is the one that
  // closes.
  await expect.poll(() => state.status).toBe('closed');
  // Closing has already settled the proposal with a no and removed it, so this late yes finds
  // nothing to answer.
  state.reply(true);
  expect(state).toMatchObject({ pendingOffer: undefined, allowSettings: false });
  expect(preferences.has('feedback.audio')).toBe(false);
});

test('leaving the page ends the session, and the application in the background forgets the key', async () => {
  const { leave, peer } = await paired();
  leave();
  // Once left, the state takes no more status changes, so the end is observed from the peer's
  // side.
  expect(await peer.ask({ op: 'ping' })).toBe('closed');
  const { state, host } = scene();
  state.key = 'abc';
  // No session was started here; the key that was merely typed has to go as well.
  await host.device.change({ state: 'paused' });
  expect(state.key).toBe('');
});

test('nothing begins while the store is blocked', async () => {
  const { state, peer, block } = scene();
  block(true);
  state.key = peer.key;
  await state.start();
  // The block is tested before the input, so the key stays and no message appears.
  expect(state).toMatchObject({ status: 'off', message: undefined, key: peer.key });
});

test('forty public products at most can be sent', () => {
  const product = (id: number, name = 'Board') => [id, new Product({ id, name })] as const;
  const known = [
    product(3),
    product(1, ''),
    product(2),
    product(1e15),
    ...Array.from({ length: 60 }, (_, at) => product(100 + at)),
  ];
  const found = sendableProducts({ knownProducts: new Map(known), productRemoved: (id) => id === 2 });
  // The nameless 1, the removed 2 and the huge 1e15 drop out without using up a place. Product 3
  // and the 39 from 100 to 138 make forty, in the order of the map and not sorted by id.
  expect(found.map(({ id }) => id)).toEqual([3, ...Array.from({ length: 39 }, (_, at) => 100 + at)]);
});
