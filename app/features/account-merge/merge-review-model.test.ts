/*
 * Checks when a merge plan can be confirmed and when consent once given still holds. One plan that
 * meets the conditions of `ready` is changed in one respect per row, read by describeMergePlan and
 * put into the review phase. The resulting model is then judged at the fixed instant `now`.
 */
import { expect, test } from 'vitest';
import { keepsConsent } from './merge-consent.ts';
import { describeMergePlan, MergeReviewModel } from './merge-review-model.ts';

const now = Date.UTC(2026, 11, 30);
const later = '2026-12-30T01:00:00Z';
const counts = { cart_lines: 1, orders: 0, favorites: 2, requests: 0, tickets: 0, drafts: 0 };
const plan = {
  required_proofs: [],
  proof_until: { google: later, phone: later },
  plan_id: 'plan',
  revision: 'r1',
  expires_at: later,
  records: { source: counts, target: counts },
  choices: { cart: ['combine', 'x'], addresses: ['keep_target_fill_empty'] },
};
/**
 * The change replaces whole top-level members, so a row that alters one count or one choice has to
 * restate the rest.
 */
const model = (change = {}) =>
  new MergeReviewModel({ ...describeMergePlan({ ...plan, ...change }, now), phase: 'review' });

// An end equal to now is already over, since `expired` compares with <=. A count of -1 or 1.5 is
// read as undefined, which recordsComplete takes for -1 and refuses.
test.each([
  ['nothing', {}, true],
  ['a proof that is asked for, however long it still holds', { required_proofs: ['phone'] }, false],
  ['a proof that is over', { proof_until: { google: later, phone: '2026-12-29T23:59:59Z' } }, false],
  ['a plan that ends now', { expires_at: '2026-12-30T00:00:00Z' }, false],
  ['a plan without an end', { expires_at: null }, false],
  ['a plan without a name', { plan_id: '' }, false],
  ['a number below 0', { records: { source: { ...counts, orders: -1 }, target: counts } }, false],
  ['a fraction', { records: { source: counts, target: { ...counts, drafts: 1.5 } } }, false],
  ['a missing side', { records: { source: counts } }, false],
  ['another way with the carts', { choices: { ...plan.choices, cart: ['replace'] } }, false],
  ['something to be reviewed', { conflicts: [{ message: 5 }] }, false],
  ['something in the way', { blockers: ['x'] }, false],
])('the accounts can be merged with %s: %#', (_, change, isReady) => {
  expect(model(change).ready(now)).toBe(isReady);
});

test('what the shop can’t say in words is named all the same', () => {
  const { conflicts } = model({ conflicts: ['a', { message: 'b' }, { message: 5 }, 7] });
  const unnamed = 'بررسی اطلاعات حساب لازم است.';
  expect(conflicts).toEqual(['a', 'b', unnamed, unnamed]);
});

test.each([
  ['the same plan', {}, true],
  ['another plan', { plan_id: 'next' }, false],
  ['another revision', { revision: 'r2' }, false],
  ['a proof that has run out', { required_proofs: ['google'] }, false],
])('the shopper’s word holds for %s', (_, change, isKept) => {
  expect(keepsConsent(model(), model(change))).toBe(isKept);
});

// Plan and revision are the same on both sides, so consent can't rest on reviewKey alone.
test('it ends when the plan is no longer shown', () => {
  const { planId, revision } = model();
  expect(keepsConsent(model(), new MergeReviewModel({ planId, revision, phase: 'committing' }))).toBe(false);
});
