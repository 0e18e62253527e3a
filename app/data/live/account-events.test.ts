/*
 * Checks AccountEvents against the scripted shop of an AuthScene, on a fake clock. A test starts
 * the reader for a signed-in shopper, gives it replies and looks at what onEvent was told and
 * which questions went out when. Looking takes the questions away, so a lone call of takeQuestions
 * clears the list before the next look.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settle } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { AuthScene } from '../../features/sign-in/auth-scene.testing.ts';
import { AccountEvents } from './account-events.ts';

const path = '/app-api/account/events';
let scene: AuthScene;
let heard: unknown[];
let events: AccountEvents;
let streamAllowed: boolean;

beforeEach(async () => {
  // Any random part of a wait becomes fixed, so the tests can check waits to the millisecond.
  vi.spyOn(Math, 'random').mockReturnValue(0);
  scene = new AuthScene();
  heard = [];
  streamAllowed = false;
  const { clock } = scene;
  const auth = await scene.signIn();
  scene.shop.takePaths();
  events = new AccountEvents({
    auth,
    clock,
    streamAllowed: () => streamAllowed,
    onEvent: ({ name, eventId: id }) => heard.push(id === undefined ? name : `${name} ${id}`),
  });
});
afterEach(() => events.stop());

/** The questions since the last look, each with its cursor. */
const takeQuestions = () =>
  scene.shop.requests
    .splice(0)
    .filter((request) => request.path === path)
    .map(({ query, headers }) => `${query.cursor}/${query.wait} ${headers.Accept}`);
const json = 'application/json';
const stream = 'text/event-stream';

async function start(reply: JsonObject): Promise<void> {
  // Has to be in place before the start. The reply also answers later questions until another
  // takes its place.
  scene.shop.on(path, { body: reply });
  events.start('session-one');
  await settle();
}

test('events are handed on in order, and the next question goes on behind them', async () => {
  await start({
    cursor: 9,
    reset: true,
    has_more: true,
    events: [
      { event: 'order.updated', event_id: 'wp-panel:5' },
      { name: 'cart.updated', event_id: 5 },
      { event: 'shop.painted', event_id: 'x' },
      'nothing',
    ],
  });
  scene.shop.on(path, { body: { cursor: 9, events: [], has_more: false } });
  // The reset is told first, as account.invalidated. A name counts under "event" or "name", the
  // number 5 is left out as an id, and shop.painted and the bare string are dropped.
  expect(heard).toEqual(['account.invalidated', 'order.updated wp-panel:5', 'cart.updated']);
  await scene.clock.advance(0);
  expect(takeQuestions()).toEqual([`0/20 ${json}`, `9/20 ${json}`]);
  expect(events.live).toBe(true);
});

test('of a flood the first hundred events are told, and the next question goes on behind it', async () => {
  const flood = Array.from({ length: 150 }, (_, at) => ({ event: 'cart.updated', event_id: `shop:${at}` }));
  await start({ cursor: 150, events: ['nothing', ...flood] });
  // The leading string uses up none of the hundred places. shop:100 to shop:149 are passed over
  // for good, as the next cursor is 150.
  expect([heard.length, heard.at(-1)]).toEqual([100, 'cart.updated shop:99']);
  takeQuestions();
  await scene.clock.advance(700);
  expect(takeQuestions()).toEqual([`150/20 ${json}`]);
});

// A named wait is held between 700 and 30,000 ms. With events in the reply it is 700, even where
// the shop names 5000.
test.each<[string, JsonObject, number]>([
  ['the shop names a wait', { retry_after_ms: 5000 }, 5000],
  ['the named wait is too short', { retry_after_ms: 100 }, 700],
  ['the named wait is too long', { retry_after_ms: 60_000 }, 30_000],
  ['the shop names none', {}, 700],
  ['something has happened', { events: [{ event: 'cart.updated' }], retry_after_ms: 5000 }, 700],
])('how long it waits when %s', async (_, reply, wait) => {
  await start({ cursor: 1, events: [], has_more: false, ...reply });
  takeQuestions();
  await scene.clock.advance(wait - 1);
  expect(takeQuestions()).toEqual([]);
  await scene.clock.advance(1);
  expect(takeQuestions()).toHaveLength(1);
});

test('a question that was held is followed by the next at once', async () => {
  const held = scene.hold(path);
  events.start('session-one');
  await scene.clock.advance(20_000);
  held.give({ cursor: 1, events: [], has_more: false });
  await settle();
  takeQuestions();
  // An empty reply that comes at once is followed after 700 ms; this one was held for 20 seconds,
  // so no wait is added.
  await scene.clock.advance(0);
  expect(takeQuestions()).toEqual([`1/20 ${json}`]);
});

test('a failed stream is replaced by plain questions for a minute', async () => {
  streamAllowed = true;
  // JSON in place of a stream counts as a failed stream, and a plain question follows at once from
  // the same cursor. The named 30 seconds put the next questions at half a minute, still plain,
  // and at a full minute, when the stream is tried again.
  await start({ cursor: 4, events: [], has_more: false, retry_after_ms: 30_000 });
  expect(takeQuestions()).toEqual([`0/10 ${stream}`, `0/20 ${json}`]);
  await scene.clock.advance(30_000);
  expect(takeQuestions()).toEqual([`4/20 ${json}`]);
  const body = 'event: account.events\nid: 6\ndata: {"cursor":6,"events":[],"has_more":false}\n\n';
  scene.shop.on(path, { body, headers: { 'content-type': stream } });
  await scene.clock.advance(30_000);
  expect(takeQuestions()).toEqual([`4/10 ${stream}`]);
});

test('a cursor that goes back without a reset is a failure; failures make the waits longer', async () => {
  await start({ cursor: 5, events: [], has_more: false, retry_after_ms: 700 });
  scene.shop.on(path, { body: { cursor: 4, events: [{ event: 'cart.updated' }] } });
  await scene.clock.advance(700);
  // The reply is refused as a whole: its event is not told, and the cursor stays at 5.
  expect([events.live, heard]).toEqual([false, []]);
  takeQuestions();
  // The wait doubles with each failure; after 32,000 it would be 64,000 but stops at 45,000.
  for (const wait of [2000, 4000, 8000, 16_000, 32_000, 45_000, 45_000]) {
    await scene.clock.advance(wait - 1);
    expect(takeQuestions()).toEqual([]);
    await scene.clock.advance(1);
    expect(takeQuestions()).toEqual([`5/20 ${json}`]);
  }
  scene.shop.on(path, { body: { cursor: 4, events: [], reset: true } });
  await scene.clock.advance(45_000);
  expect(heard).toEqual(['account.invalidated']);
  takeQuestions();
  await scene.clock.advance(700);
  expect(takeQuestions()).toEqual([`4/20 ${json}`]);
});

test('a stop ends the open question, and the next start begins anew', async () => {
  await start({ cursor: 5, events: [], has_more: false });
  events.start('session-one');
  const held = scene.hold(path);
  await scene.clock.advance(700);
  await held.asked;
  events.stop();
  takeQuestions();
  held.give({ cursor: 6, events: [{ event: 'cart.updated' }] });
  // Longer than the longest wait of 45 seconds, so a question still planned would show up here.
  await scene.clock.advance(100_000);
  expect([heard, takeQuestions(), events.live]).toEqual([[], [], false]);
  await start({ cursor: 6, events: [] });
  expect(takeQuestions()).toEqual([`0/20 ${json}`]);
});

test('nothing is told once the shopper has signed out', async () => {
  const held = scene.hold(path);
  events.start('session-one');
  await held.asked;
  await scene.auth.logout();
  // The test does not stop the reader; the sign-out alone must keep this late reply from being
  // told.
  held.give({ cursor: 6, events: [{ event: 'cart.updated' }] });
  await scene.clock.advance(100_000);
  expect(heard).toEqual([]);
});
