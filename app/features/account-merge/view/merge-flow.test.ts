/*
 * Drives a MergeController against a scripted shop and a clock that the test moves by hand, and
 * checks the phase, message and plan it holds. Before each test, beforeEach makes a new AuthScene,
 * an empty text store and a fresh prepare mock, then signs in; open() builds the controller on
 * these three. A test therefore scripts the shop and prepare before it calls initialize(), which
 * asks for the plan. Each test disposes its controller at the end.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { JsonObject } from '../../../base/json.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import { AuthScene } from '../../sign-in/auth-scene.testing.ts';
import { MergeController } from './merge-controller.ts';

const path = '/app-api/account/merge/plan';
const counts = { cart_lines: 1, orders: 0, favorites: 2, requests: 0, tickets: 0, drafts: 0 };

let scene: AuthScene;
let texts: Map<string, string>;
let prepare: ReturnType<typeof vi.fn<() => Promise<void>>>;
beforeEach(async () => {
  scene = new AuthScene();
  texts = new Map();
  prepare = vi.fn(async () => undefined);
  await scene.signIn();
});

/**
 * The vault is a plain Map in memory, so nothing outlasts a test. The void in write turns the Map
 * that set() returns into undefined.
 */
function open(): MergeController {
  const vault = {
    read: async (key: string) => texts.get(key),
    readAll: async () => texts,
    write: async (key: string, text: string) => void texts.set(key, text),
  };
  return new MergeController(scene.auth, prepare, async () => undefined, { vault });
}

/**
 * Built by a function because its times count from the scene's clock at the moment of the call.
 * The three deadlines are staggered: the plan ends after 100 seconds, the phone proof after 200
 * and the Google proof after 300, so a test can pass them one by one. Whatever is in more is
 * spread last and replaces the default fields.
 */
const plan = (more: JsonObject = {}): JsonObject => ({
  status: 'review_required',
  required_proofs: [],
  proof_until: { google: scene.inSeconds(300), phone: scene.inSeconds(200) },
  plan_id: 'plan',
  revision: 'r1',
  expires_at: scene.inSeconds(100),
  phone: '۰۹۱۲۱۲۳۴۵۶۷',
  source_user_id: 7,
  target_user_id: 9,
  records: { source: counts, target: counts },
  choices: { cart: ['combine'], addresses: ['keep_target_fill_empty'] },
  ...more,
});

test('the page notices when the plan runs out, and when a proof does', async () => {
  scene.shop.on(path, () => ({ body: plan() }));
  const merge = open();
  await merge.initialize();
  // The shop sends Persian digits with a leading zero; the controller holds the international
  // form, with +98 in place of that zero.
  expect(merge.planPhone).toBe('+989121234567');
  expect(merge.model.ready(scene.clock.now())).toBe(true);
  // This is the controller's own number, not the plan's 'r1'. It has to be read before the clock
  // moves, to show that time alone raises it.
  const { revision } = merge;
  // 100,000 ms is exactly the plan's 100 seconds. The phase stays at review, but the model is no
  // longer ready, so the confirm() below must change nothing.
  await scene.clock.advance(100_000);
  expect(merge.revision).toBeGreaterThan(revision);
  expect(merge.phase).toBe('review');
  expect(merge.model.ready(scene.clock.now())).toBe(false);
  await merge.confirm();
  expect(merge.phase).toBe('review');
  // Now 200 seconds have passed and the phone proof ends, while the Google proof has 100 seconds
  // left. Only the phone is reported as unproven.
  await scene.clock.advance(100_000);
  expect(merge.model).toMatchObject({
    phase: 'proofRequired',
    phoneProven: false,
    message: 'مهلت یکی از تأییدها تمام شد. پیش از ادامه، همان مرحله را دوباره تأیید کنید.',
  });
  merge.dispose();
});

test('a second look takes the place of the first, whose answer is dropped', async () => {
  const first = scene.hold(path);
  const merge = open();
  const looking = merge.initialize();
  // Waits until the first request has reached the shop; otherwise refresh() might not overlap with
  // it.
  await first.asked;
  scene.shop.on(path, () => ({ body: plan({ plan_id: 'second' }) }));
  await merge.refresh();
  // The first answer arrives after the second plan is in place. It must neither replace that plan
  // nor leave the controller busy.
  first.give(plan({ plan_id: 'first' }));
  await looking;
  expect(merge.model).toMatchObject({ phase: 'review', planId: 'second', busy: false });
  merge.dispose();
});

test.each([
  [
    'what waits on the device',
    new AuthFailure(409, 'ابتدا سبد را هماهنگ کنید.'),
    {},
    'ابتدا سبد را هماهنگ کنید.',
  ],
  ['a plan of somebody else', undefined, { source_user_id: 8 }, undefined],
  ['a plan that names unknown proofs', undefined, { required_proofs: ['email'] }, undefined],
  ['a plan without proofs', undefined, { required_proofs: null }, undefined],
])('nothing can be confirmed with %s', async (_, failure, change, message) => {
  // Only the first row makes prepare fail, and its own message must reach the page. The other rows
  // break the plan instead and expect the general message: source 8, for example, is refused where
  // the usual 7 is accepted.
  if (failure) prepare.mockRejectedValue(failure);
  scene.shop.on(path, () => ({ body: plan(change) }));
  const merge = open();
  await merge.initialize();
  expect(merge.model).toMatchObject({
    phase: 'blocked',
    message: message ?? 'بررسی و نگهداری امن اطلاعات انجام نشد. دوباره تلاش کنید.',
  });
  merge.dispose();
});

test('whoever signs in later does not see the plan, and can’t confirm it', async () => {
  scene.shop.on(path, () => ({ body: plan() }));
  const merge = open();
  await merge.initialize();
  // The new session must wipe the plan from the model, not just block it.
  await scene.signIn({ access_token: 'other', session_id: 'other' });
  expect(merge.model).toMatchObject({
    phase: 'uncertain',
    needsSignIn: true,
    planId: undefined,
    sourceCounts: undefined,
    message: 'برای بررسی حساب و نتیجه ادغام، دوباره وارد حساب شماره همراه شوید.',
  });
  await merge.confirm();
  await merge.refresh();
  expect(scene.auth.pendingMerge).toBeUndefined();
  merge.dispose();
});

test('a plan that could not be read is asked for by itself, and nothing moves until it is there', async () => {
  scene.shop.online = false;
  const merge = open();
  await merge.initialize();
  const { message } = merge;
  expect([merge.phase, merge.isCutOff, message]).toEqual(['blocked', true, expect.any(String)]);
  // Not awaited yet, so the next line sees the state while the request is under way: phase and
  // message must not flicker. The shop is still offline, and heal() must resolve all the same.
  const healing = merge.heal();
  expect([merge.phase, merge.message]).toEqual(['blocked', message]);
  await healing;
  scene.shop.online = true;
  scene.shop.on(path, () => ({ body: plan() }));
  await merge.heal();
  expect([merge.phase, merge.isCutOff, merge.message]).toEqual(['review', false, undefined]);
  merge.dispose();
});
