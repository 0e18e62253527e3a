/*
 * Tests `ShopperEvents` against a scripted socket, with preferences that outlive a run, as on a
 * phone that restarts the application. Most tests start, drop the first `connected`, let the shop
 * say frames and compare what was heard, in order. Each run reads its stored place when it is
 * built, so a test that wants another place must set `preferences` before it calls `newRun`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { settle } from '../../base/fake-clock.testing.ts';
import type { Preferences } from '../../platform/platform.ts';
import { LiveScene, testPreferences } from './live-scene.testing.ts';
import { ShopperEvents } from './shopper-events.ts';

const endpoint = 'wss://zelvora.example/wordpress-ws';
let scene: LiveScene;
let preferences: Preferences;
let events: ShopperEvents;

beforeEach(() => {
  // Removes the random part of up to 799 ms from each wait, so that retries fall exactly on 3000,
  // 6000 and so on.
  vi.spyOn(Math, 'random').mockReturnValue(0);
  scene = new LiveScene();
  preferences = testPreferences();
  events = newRun();
});

/** The application as it starts, with what earlier runs stored. */
function newRun(): ShopperEvents {
  const { auth, clock } = scene.auth;
  return new ShopperEvents({ auth, preferences, listener: scene.listener, clock });
}

async function start(): Promise<void> {
  events.start(endpoint);
  await settle();
  scene.takeHeard();
}

async function heardAfter(...frames: Parameters<typeof scene.socket.say>): Promise<string[]> {
  scene.socket.say(...frames);
  await settle();
  return scene.takeHeard();
}

const product = (id: unknown, productId = 1) => ({
  id: id as number,
  event: 'product.updated',
  event_id: `shop:${id}`,
  data: { product_id: productId },
});

test('each event counts once, and the place is kept over a restart', async () => {
  preferences = testPreferences({ 'shopper.cursor:guest': '3' });
  events = newRun();
  await start();
  expect(scene.socket.cursor).toBe('3');
  // From place 3, event 5 is taken; the second 5 and then 4 are not beyond the place and are
  // dropped. The id `'6'` is read as a number and taken.
  expect(await heardAfter(product(5, 1), product(5, 2), product(4, 3), product('6', 4))).toEqual([
    'products 1',
    'products 4',
  ]);
  const unread: Parameters<typeof scene.socket.say> = [
    'no json',
    '[]',
    'x'.repeat(65_537),
    new Uint8Array(2),
    { event: 'product.updated' },
    { id: 7, event: 'something.new' },
    { ...product(8), event_id: 8 },
    { id: 9, event: 'order.updated', event_id: 'shop:9' },
  ];
  // Nothing is heard, yet the place moves on to 9. Numbered events that are not passed on still
  // count as read, or the shop would tell them again after each restart.
  expect(await heardAfter(...unread)).toEqual([]);
  await scene.auth.clock.advance(1000); // the place is noted now and then, not for each event
  expect(preferences.getString('shopper.cursor:guest')).toBe('9');
  events.stop();
  events = newRun();
  await start();
  expect(scene.socket.cursor).toBe('9');
});

test('a new price list of a thousand products has the place noted once, and at the latest when nobody listens', async () => {
  await start();
  const written = vi.spyOn(preferences, 'setString');
  const ids = Array.from({ length: 1000 }, (_, place) => place + 1);
  scene.socket.say(...ids.map((id) => product(id, id)));
  const heard: string[] = [];
  // `push` returns the new length, so the poll goes on gathering until all 1000 have come, over as
  // many turns as that takes.
  await expect.poll(() => heard.push(...scene.takeHeard())).toBe(ids.length);
  expect(heard).toEqual(ids.map((id) => `products ${id}`));
  events.stop();
  // The first event is stored at once and the rest are held back by the throttle. The clock never
  // moves here, so it is `stop` that writes 1000.
  expect(written.mock.calls).toEqual([
    ['shopper.cursor:guest', '1'],
    ['shopper.cursor:guest', '1000'],
  ]);
});

test('missed events are made up for once on each connection', async () => {
  await scene.auth.signIn();
  await start();
  const greeting = (reset: boolean) => ({
    event: 'connected',
    data: { cursor: 40, cursor_reset_required: reset },
  });
  // A greeting without a reset leaves the place alone, although it names cursor 40.
  expect(await heardAfter(greeting(false))).toEqual([]);
  expect(preferences.getString('shopper.cursor:7')).toBeUndefined();
  // The place is still 0, but the first greeting has marked this shopper as having listened. So
  // the reset is told, where a first greeting with a reset would only have moved the place.
  expect(await heardAfter(greeting(true))).toEqual(['everything', 'account.invalidated']);
  expect(preferences.getString('shopper.cursor:7')).toBe('40');

  const reset = (id: number, cursor = id) => ({
    id,
    event: 'catalog.updated',
    data: { cursor, cursor_reset_required: true },
  });
  // Once the last reset and the place both stand at 50, a further `reset(50)` is dropped.
  expect(await heardAfter(reset(50, 51), reset(50), reset(50))).toEqual(['everything']);
  scene.socket.break();
  await scene.auth.clock.advance(3000);
  // A new connection forgets the last reset, so the same one is told again although the place is
  // 50 already.
  expect(await heardAfter(reset(50))).toEqual(['lost', 'connected', 'everything']);
});

test('an outage is told once; the waits grow until the shop greets again', async () => {
  await scene.auth.signIn();
  const { clock, shop } = scene.auth;
  for (const welcome of ['refuse', 'misunderstand'] as const) {
    scene.welcome = welcome;
    events.start(endpoint);
    // Waits double from 3 s and stay at 48 s. The second round begins at 3 s again, because a
    // start after `stop` resets them.
    for (const wait of [3000, 6000, 12_000, 24_000, 48_000, 48_000]) {
      await settle();
      const attempts = scene.sockets.length;
      // Must neither open a second connection nor shorten the wait while a retry is pending.
      events.start(endpoint); // the hub may say so at any time
      await clock.advance(wait - 1);
      expect(scene.sockets).toHaveLength(attempts);
      await clock.advance(1);
      expect(scene.sockets).toHaveLength(attempts + 1);
    }
    expect(scene.takeHeard()).toEqual(['lost']);
    expect(events.outageReported).toBe(true);
    // A session that the shop has ended is found out by the first failure.
    expect(shop.takePaths()).toEqual(['/app-api/account/profile']);
    // The listener knows of the loss already, so stopping during an outage tells it nothing.
    events.stop();
    expect(scene.takeHeard()).toEqual([]);
  }
  scene.welcome = 'accept';
  await start();
  scene.socket.say({ event: 'connected', data: { cursor: 1 } });
  await settle();
  scene.socket.break();
  await clock.advance(3000);
  expect(scene.takeHeard()).toEqual(['lost', 'connected']);
});

test('another shopper gets a connection and a place of their own; what the old one still says is not heard', async () => {
  preferences = testPreferences({ 'shopper.cursor:7': '20', 'shopper.cursor:guest': '10' });
  events = newRun();
  await start();
  const old = scene.socket;
  await scene.auth.signIn();
  // Event 11 lies beyond the guest's place 10 and would count if read. The start that follows
  // makes the old connection stale before its reader gets a turn.
  old.say(product(11));
  events.start(endpoint);
  old.say(product(30));
  await settle();
  expect(old.closed).toBe(true);
  // `lost` comes from stopping the guest's connection, not from a failure.
  expect(scene.takeHeard()).toEqual(['lost', 'connected']);
  expect(scene.socket.request.headers).toEqual({
    Authorization: 'Bearer token-one',
    'Last-Event-ID': '20',
  });
  expect(await heardAfter({ id: 21, event: 'cart.updated' })).toEqual(['cart.updated']);
  expect(preferences.getString('shopper.cursor:guest')).toBe('10');
});

test('a connection that comes up after the stop is closed at once', async () => {
  events.start(endpoint);
  // Stops while the channel is still being opened. The socket arrives for a stale connection, so
  // it is closed and the listener hears neither `connected` nor `lost`.
  events.stop();
  await settle();
  expect(scene.sockets.map(({ closed }) => closed)).toEqual([true]);
  expect([events.connected, scene.takeHeard()]).toEqual([false, []]);
});

test('viewers are counted for the open product, on every new connection too', async () => {
  const counts = (productId: number) => ({
    event: 'product.viewer_presence.changed',
    data: { product_id: productId, total: 3, wordpress: 1, flutter: 2, sampled_at_ms: 5 },
  });
  // Nothing is sent without a connection; the product is remembered and subscribed to when one
  // comes up.
  events.setPresenceProduct(4);
  await start();
  expect(await heardAfter(counts(5), counts(4))).toEqual(['3 viewers']);
  events.setPresenceProduct(undefined);
  expect(await heardAfter(counts(4))).toEqual([]);
  events.setPresenceProduct(6);
  const subscription = (number: number, productId: number) => ({
    id: `viewer-presence-${number}`,
    command: 'viewer.presence.subscribe',
    data: { product_id: productId },
  });
  // Closing the product sends id 0, which ends the subscription to 4.
  expect(scene.socket.sent).toEqual([subscription(1, 4), subscription(2, 0), subscription(3, 6)]);
  scene.socket.break();
  await scene.auth.clock.advance(3000);
  // The number goes on counting across connections, so the new socket's first command is number 4.
  expect(scene.socket.sent).toEqual([subscription(4, 6)]);
});
