/*
 * Checks how a visitor's id goes from a link to one confirmation at the shop. Capturing a link
 * makes the id pending, and a frame that is really seen spends it on a connection. The peer is
 * replaced by one that writes each step into a list, and time moves only through the fake clock,
 * so the order of steps and the time limits can be compared exactly.
 */
import { beforeEach, expect, test } from 'vitest';
import { buildSettings } from '../../base/build-settings.ts';
import { FakeClock, settle } from '../../base/fake-clock.testing.ts';
import type { LandingShopPeer } from './landing-shop-peer.ts';
import { LandingShopPresence } from './landing-shop-presence.ts';

const shopPage = `https://${buildSettings.storeHost}/shop/`;
const first = '0a'.repeat(16);
const second = 'b1'.repeat(16);
const linkOf = (id: string) => `${shopPage}#zv-open=${id}`;

let clock: FakeClock;
let presence: LandingShopPresence;
/**
 * Read anew at each question, so a test can take the list out of sight while a connection is
 * opening.
 */
let sees: boolean;
/** What the application did with its connections, in order. */
let steps: string[];
/** What each step of a connection does; the shop answers as it should unless a test changes that. */
let shop: Pick<LandingShopPeer, 'connect' | 'exchange'>;
beforeEach(() => {
  clock = new FakeClock();
  sees = true;
  steps = [];
  shop = { connect: async () => undefined, exchange: async () => '{"event":"received"}' };
  const log = (step: string) => void steps.push(step);
  presence = new LandingShopPresence(
    () => ({
      // The step is written down before the call, so one that never ends is still in the list.
      // `shop` is looked up at that moment, which lets a test replace its functions after the
      // presence has been built.
      connect: () => {
        log('connect');
        return shop.connect();
      },
      exchange: (text) => {
        log(text);
        return shop.exchange(text);
      },
      close: () => log('close'),
      abort: () => log('abort'),
    }),
    clock,
  );
});

/**
 * The confirmation goes on after `afterVisibleFrame` has returned; settling lets its promises run
 * before anything is compared.
 */
async function draw(): Promise<void> {
  presence.afterVisibleFrame(() => sees);
  await settle();
}

const frameOf = (id: string) => `{"op":"opened","id":"${id}"}`;
/**
 * The `abort` after `close` belongs to success as well, because `confirmLandingShop` aborts the
 * peer in its `finally`.
 */
const confirmed = (id: string) => ['connect', frameOf(id), 'close', 'abort'];

// Three outcomes: a proper link opens the shop page without the id and leaves a visitor pending; a
// malformed one opens nothing; a link without such a mark passes unchanged. An id has 32
// lower-case hexadecimal digits, so 31, 33 or capitals are refused.
test.each([
  [linkOf(first), shopPage, true],
  [linkOf(first.toUpperCase()), undefined, false],
  [linkOf(first.slice(1)), undefined, false],
  [linkOf(`${first}0`), undefined, false],
  [`${linkOf(first)}\n`, undefined, false],
  [`${shopPage}?s=led#zv-open=${first}`, undefined, false],
  [`https://elsewhere.example/shop/#zv-open=${first}`, undefined, false],
  [linkOf(first).replace('https', 'http'), undefined, false],
  [linkOf(first).replace('.', '-'), undefined, false],
  ['zelvora://product/zv-open=', undefined, false],
  [shopPage, shopPage, false],
  ['anything', 'anything', false],
])('of %j the application opens %j', (link, opened, pending) => {
  // The link is captured before `pending` is read, as the array is filled from left to right.
  expect([presence.captureAndroidView(link), presence.pending]).toEqual([opened, pending]);
});

test('each visitor is confirmed once, however often the link comes', async () => {
  presence.captureAndroidView(linkOf(first));
  await draw();
  expect(steps).toEqual(confirmed(first));
  // The link still opens the page the second time, but the visitor doesn't become pending again.
  expect([presence.captureAndroidView(linkOf(first)), presence.pending]).toEqual([shopPage, false]);
  await draw();
  expect(steps).toEqual(confirmed(first));
});

test('the newest visitor counts; a confirmation that ends late leaves the next one alone', async () => {
  // This id is replaced before any frame is seen, so it must not turn up in the steps.
  presence.captureAndroidView(linkOf('c'.repeat(32)));
  presence.captureAndroidView(linkOf(first));
  // A connection that never opens, so only the time limit can end the attempt.
  shop.connect = () => new Promise(() => undefined);
  await draw();
  presence.captureAndroidView(linkOf(second));
  // Reaches the limit of the first attempt, whose end must not clear the visitor captured
  // meanwhile.
  await clock.advance(4000);
  expect([steps, presence.pending]).toEqual([['connect', 'abort'], true]);
  shop.connect = async () => undefined;
  await draw();
  // Skips the `connect` and `abort` of the first attempt.
  expect(steps.slice(2)).toEqual(confirmed(second));
});

test('nothing is sent for a list that is seen too late, or not at all', async () => {
  presence.captureAndroidView(linkOf(first));
  sees = false;
  await draw();
  // A frame that nobody saw does not use the visitor up.
  expect(presence.pending).toBe(true);
  sees = true;
  // By now the link is too old: the list is in sight again, yet nothing is sent.
  await clock.advance(75_000);
  await draw();
  presence.captureAndroidView(linkOf(second));
  presence.discard();
  await draw();
  presence.captureAndroidView(linkOf('d'.repeat(32)));
  presence.dispose();
  await draw();
  // After `dispose` even the plain shop page is answered with undefined, and no timer is left on
  // the clock.
  expect([steps, presence.captureAndroidView(shopPage), clock.pending]).toEqual([[], undefined, 0]);
});

test('what leaves the sight while the connection opens is not confirmed', async () => {
  presence.captureAndroidView(linkOf(first));
  shop.connect = async () => {
    // The sight is lost between connecting and sending. `confirmLandingShop` asks a second time at
    // that point, so no text follows the `connect`.
    sees = false;
  };
  await draw();
  expect(steps).toEqual(['connect', 'abort']);
});

// The answer is compared character by character and as text, so an equal meaning in other spacing
// or in bytes doesn't count.
test.each<[string, () => Promise<string | Uint8Array>]>([
  ['a space more', async () => '{"event": "received"}'],
  ['bytes', async () => new TextEncoder().encode('{"event":"received"}')],
  ['a broken connection', () => Promise.reject(new Error('gone'))],
  ['silence', () => new Promise(() => undefined)],
])('%s ends the attempt, which is not repeated', async (_, exchange) => {
  shop.exchange = exchange;
  presence.captureAndroidView(linkOf(first));
  await draw();
  // Only silence needs the full limit; the other attempts have ended by then. The drawing after it
  // would show a repeated attempt as further steps.
  await clock.advance(4000);
  await draw();
  expect([steps, presence.pending, clock.pending]).toEqual([['connect', frameOf(first), 'abort'], false, 0]);
});
