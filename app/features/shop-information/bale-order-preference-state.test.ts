/*
 * Runs the order preference state against a pretended shop that keeps one record. GET answers with
 * that record, while PUT first stores the choice under a new token and then gives whatever answer
 * a test has put into the change function. This lets a test part what the shop has done from what
 * the shopper is told of it. The remaining cases cover sign-out, lost connections and records that
 * must be refused.
 */
import { beforeEach, expect, test } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { AuthScene } from '../sign-in/auth-scene.testing.ts';
import { BaleOrderPreferenceState } from './bale-order-preference-state.ts';
import { readOrderPreference } from './order-preference-record.ts';

const path = '/account/order-notifications';
const record = (more: JsonObject = {}): JsonObject => ({
  enabled: false,
  draft_id: 'a'.repeat(48),
  disclosure: 'پیام می‌فرستیم.',
  ...more,
});
const changed = 'این تنظیم تغییر کرده است. وضعیت تازه را ببینید و دوباره انتخاب کنید.';
const unknown = 'وضعیت دریافت پیام مشخص نشد. دوباره بررسی کنید.';

let scene: AuthScene;
let state: BaleOrderPreferenceState;
/** What the shop answers to a change. */
let change: () => { status?: number; body?: JsonObject };
/**
 * The record that the shop has at present. Tests replace it to alter the next GET.
 */
let kept: JsonObject;

beforeEach(async () => {
  scene = new AuthScene();
  kept = record();
  // Reads the variable when it is called, so a PUT is answered with the record it has just stored.
  change = () => ({ body: kept });
  scene.shop.on(`/app-api${path}`, ({ method, body }) => {
    if (method === 'GET') return { body: kept };
    // Stored before the answer is chosen: even a 500 or a lost connection leaves the choice in
    // place, and the reading afterwards finds it.
    kept = record({ enabled: JSON.parse(body).enabled, draft_id: 'b'.repeat(48) });
    return change();
  });
  // Must come before the state is made, since the constructor notes the session and a state
  // without one is never current.
  await scene.signIn();
  state = new BaleOrderPreferenceState(scene.auth);
});

// Length counts code points: one letter and 511 emoji make 512 and pass, though the string holds 1
// + 2 × 511 = 1023 UTF-16 units.
test.each<[string, JsonObject, boolean]>([
  ['a long text', record({ disclosure: 'م'.repeat(512) }), true],
  ['letters beyond the first plane', record({ disclosure: `م${'😀'.repeat(511)}` }), true],
  ['a text that is too long', record({ disclosure: 'م'.repeat(513) }), false],
  ['a foreign text', record({ disclosure: 'We write to you.' }), false],
  ['markup', record({ disclosure: 'پیام <b>' }), false],
  ['a text that turns its direction', record({ disclosure: 'پیام\u202e' }), false],
  ['another member', record({ more: 1 }), false],
  ['a choice in words', record({ enabled: 'true' }), false],
  ['a short token', record({ draft_id: 'a'.repeat(47) }), false],
])('of the answers with %s only sound ones count', (_, json, isSound) => {
  if (isSound) expect(readOrderPreference(json).disclosure).toBe(json.disclosure);
  else expect(() => readOrderPreference(json)).toThrow('Invalid order preference');
});

test('a change names the state that it started from, and ends on the word of the shop', async () => {
  // Does nothing, for no record has been read that a change could start from.
  await state.change(true);
  await state.read();
  // Equal to what the record says already, so no request goes out. Of the three changes just the
  // last one reaches the shop.
  await state.change(false);
  await state.change(true);
  expect(
    scene.shop.requests.filter(({ method }) => method === 'PUT').map(({ body }) => JSON.parse(body)),
  ).toEqual([{ enabled: true, draft_id: 'a'.repeat(48) }]);
  // The token of "b" shows that the record was taken from the shop after the change and not kept
  // from before it.
  expect([state.record?.enabled, state.record?.draftId, state.busy, state.notice]).toEqual([
    true,
    'b'.repeat(48),
    false,
    undefined,
  ]);
});

test.each<[string, () => { status?: number; body?: JsonObject }, string]>([
  ['409', () => ({ status: 409 }), changed],
  ['500', () => ({ status: 500 }), 'تغییر تأیید نشد. وضعیت فعلی دوباره بررسی شد.'],
  ['an unreadable answer', () => ({ body: {} }), 'نتیجهٔ تغییر مشخص نشد. وضعیت فعلی دوباره بررسی شد.'],
  [
    'no answer',
    () => {
      throw new ConnectionError('Connection lost');
    },
    'نتیجهٔ تغییر مشخص نشد. وضعیت فعلی دوباره بررسی شد.',
  ],
])('after %s the shopper reads why, beside what the shop has', async (_, answer, notice) => {
  // Without this reading the change would return early and no answer would be tried.
  await state.read();
  change = answer;
  await state.change(true);
  expect([state.notice, state.record?.enabled, state.busy]).toEqual([notice, true, false]);
});

test('without a sound answer there is no switch', async () => {
  await state.read();
  // A number is no boolean, so the whole answer is refused and the sound record from the first
  // reading goes as well.
  kept = record({ enabled: 1 });
  await state.read();
  expect([state.record, state.notice, state.busy]).toEqual([undefined, unknown, false]);
});

test('an answer for somebody who has left is dropped, and nothing more is asked', async () => {
  const late = scene.hold(`/app-api${path}`);
  const reading = state.read();
  // The sign-out has to fall between the question and its answer.
  await late.asked;
  await scene.auth.logout();
  late.give(record());
  await reading;
  expect([state.isCurrent, state.record, state.notice]).toEqual([false, undefined, undefined]);
});

test('a choice that was made without the shop waits for the next press', async () => {
  await state.read();
  scene.shop.online = false;
  await state.change(true);
  // The reading after the failed change fails too, and its error goes ahead of the notice about
  // the change.
  expect([state.record, state.notice, state.isCutOff]).toEqual([undefined, unknown, true]);
  scene.shop.online = true;
  await state.heal();
  expect([state.record?.enabled, state.isCutOff]).toEqual([false, false]);
  // The one PUT is the attempt made while offline. Had healing sent the choice again, the record
  // would now say true.
  expect(scene.shop.requests.filter(({ method }) => method === 'PUT')).toHaveLength(1);
});
