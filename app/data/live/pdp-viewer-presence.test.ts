/*
 * Drives `PdpViewerPresence` on a fake clock, with a `write` that notes each call and answers as
 * the test wants. Both `write` and `onTarget` put their words into `said`, so one list shows the
 * order between them, while `notices` counts the listener calls. Writes run asynchronously, so the
 * tests settle or advance the clock before they look.
 */
import { beforeEach, expect, test } from 'vitest';
import { FakeClock, settle } from '../../base/fake-clock.testing.ts';
import type { ViewerPresenceReceipt } from '../readers/shop-reader.ts';
import type { ViewerCounts } from '../viewer-counts.ts';
import { PdpViewerPresence } from './pdp-viewer-presence.ts';

const countsOf = (productId: number, total: number, sampledAt: number): ViewerCounts => ({
  productId,
  total,
  webViewers: 0,
  appViewers: total,
  sampledAt,
});

let clock: FakeClock;
let said: string[];
let notices: number;
let answer: (productId: number) => Promise<ViewerPresenceReceipt>;
let presence: PdpViewerPresence;
/**
 * Screens are told apart by identity, so an empty object will do.
 */
const page = {};

beforeEach(() => {
  clock = new FakeClock();
  said = [];
  notices = 0;
  answer = async (productId) => ({
    counts: countsOf(productId, 2, clock.now()),
    heartbeat: 20_000,
    ttl: 60_000,
  });
  presence = new PdpViewerPresence({
    clock,
    write: (productId, tabId, active) => {
      expect(tabId).toMatch(/^[0-9a-f]{32}$/);
      said.push(`${active ? 'here' : 'gone'} ${productId}`);
      return answer(productId);
    },
    onTarget: (productId) => said.push(`watch ${productId}`),
  });
  presence.addListener(() => notices++);
  presence.updateEnvironment(true);
});

const takeSaid = () => said.splice(0);

test('a page is announced while it is open, and left once', async () => {
  presence.present(page, 7);
  await settle();
  expect(takeSaid()).toEqual(['watch 7', 'here 7']);
  expect(presence.counts?.total).toBe(2);
  await clock.advance(20_000);
  // The second answer carries the same numbers with a later sample time. That is no visible
  // change, so `notices` stays at 1.
  expect([takeSaid(), notices]).toEqual([['here 7'], 1]);
  presence.present(page, 9);
  expect(presence.counts).toBeUndefined();
  await settle();
  // The target changes at once, and the writes follow: the former product is left before the new
  // one is announced.
  expect(takeSaid()).toEqual(['watch 9', 'gone 7', 'here 9']);
  presence.updateEnvironment(false);
  // Far beyond the 20 s heartbeat, to show that none is left running once presence is switched
  // off.
  await clock.advance(100_000);
  expect(takeSaid()).toEqual(['watch undefined', 'gone 9']);
  presence.updateEnvironment(true);
  await settle();
  expect(takeSaid()).toEqual(['watch 9', 'here 9']);
});

test('a screen that was replaced has no say', async () => {
  const newer = {};
  presence.present(page, 7);
  presence.present(newer, 9);
  presence.suspend(page);
  expect(presence.target).toBe(9);
  // A product id of 0 counts as showing no product, and `newer` is the owner, so the target goes.
  presence.present(newer, 0);
  expect(presence.target).toBeUndefined();
});

test('counts fade when the shop falls silent', async () => {
  presence.present(page, 7);
  await settle();
  answer = () => Promise.reject(new Error('offline'));
  // Heartbeats fall at 20, 35 and 50 s; the next would come at 65 s, after the counts have expired
  // at 60 s.
  await clock.advance(59_999);
  expect(presence.counts?.total).toBe(2);
  // 20 s after the answer, then every 15 s.
  expect(takeSaid()).toEqual(['watch 7', 'here 7', 'here 7', 'here 7', 'here 7']);
  await clock.advance(1);
  expect([presence.counts, notices]).toEqual([undefined, 2]);
});

test('an answer for a product that was left meanwhile shows nothing', async () => {
  const held = Promise.withResolvers<ViewerPresenceReceipt>();
  answer = () => held.promise;
  presence.present(page, 7);
  await settle();
  presence.present(page, 9);
  // Set before the held answer is released, so the writes for 7 and 9 that follow fail and cannot
  // bring counts of their own.
  answer = () => Promise.reject(new Error('offline'));
  held.resolve({ counts: countsOf(7, 5, 1), heartbeat: 5000, ttl: 10_000 });
  await settle();
  expect([presence.counts, takeSaid()]).toEqual([
    undefined,
    ['watch 7', 'here 7', 'watch 9', 'gone 7', 'here 9'],
  ]);
});

test('counts that the shop sends by itself replace older ones', async () => {
  const later = clock.now() + 1;
  presence.observe(countsOf(7, 8, later));
  presence.present(page, 7);
  presence.observe(countsOf(7, 8, later));
  // Sent counts are taken only once an answer has put counts on show, so both earlier calls did
  // nothing.
  expect(presence.counts).toBeUndefined();
  await settle();
  presence.observe(countsOf(8, 8, later));
  // This sample is as old as the one on show, and only a newer one replaces it.
  presence.observe(countsOf(7, 8, later - 1));
  expect(presence.counts?.total).toBe(2);
  presence.observe(countsOf(7, 8, later));
  // Newer, but with equal numbers: taken without a notice, which leaves two, for 2 and for 8
  // viewers.
  presence.observe(countsOf(7, 8, later + 1));
  expect([presence.counts?.total, notices]).toEqual([8, 2]);
  takeSaid();
  presence.reconcile();
  await settle();
  expect(takeSaid()).toEqual(['here 7']);
});
