import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isStranger } from '../../../../sample-shop/http/stranger.ts';
import { type MergeScene, nima, openMergeScene, sara } from '../merge-scene.testing.ts';

let scene: MergeScene;
beforeEach(async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => undefined);
  scene = await openMergeScene();
});
afterEach(() => scene.close());

test('two accounts become one, with everything that was in both', async () => {
  const { shop, secureStore } = scene;
  const draft = { owner: nima, pending: null, working: { city: 'رشت' }, server: {} };
  await secureStore.write(`zelvora.address-draft.${nima}.billing`, JSON.stringify(draft));
  const merge = scene.open();
  await merge.initialize();
  expect(merge.model).toMatchObject({ phase: 'proofRequired', googleProven: true, phoneProven: false });

  await scene.provePhone();
  await merge.refresh();
  expect(merge.model).toMatchObject({
    phase: 'review',
    emailMasked: 'n***@mail.example',
    stagedDrafts: 1,
    message: undefined,
  });
  expect(merge.model.ready(Date.now())).toBe(true);

  await merge.confirm();
  expect(merge.model).toMatchObject({ phase: 'completed', busy: false, message: undefined });
  expect(scene.completions).toBe(1);
  expect(scene.auth).toMatchObject({ accountId: sara, signedIn: true, mergeNeedsRecovery: false });
  expect(shop.accounts.byGoogle('nima@mail.example')).toBe(sara);
  const moved = await secureStore.read(`zelvora.address-draft.${sara}.billing`);
  expect(JSON.parse(moved ?? '')).toEqual({ ...draft, owner: sara });

  await scene.restart();
  expect(scene.auth).toMatchObject({ accountId: sara, signedIn: true, mergeNeedsRecovery: false });
  await scene.auth.saveProfile({ first_name: 'سارا' });
});

test.each([0, 0.5, -5])(
  'an answer that is lost is found again after a restart; the phone is %d hours ahead',
  async (hours) => {
    scene.clockAhead = hours * 3_600_000;
    await scene.restart();
    const merge = await scene.review();
    scene.shop.faults.plan('POST /app-api/account/merge', { kind: 'drop-answer' });
    await merge.confirm();
    expect(merge.model).toMatchObject({ phase: 'uncertain', canRetry: true, needsSignIn: false });
    await scene.restart();
    expect(scene.auth.mergeNeedsRecovery).toBe(true);
    const next = scene.open();
    await next.initialize();
    expect(next.model).toMatchObject({ phase: 'completed', message: undefined });
    expect(scene.auth).toMatchObject({ accountId: sara, mergeNeedsRecovery: false });
  },
);

test('a merge whose answer was lost is asked for by itself until the shop tells', async () => {
  const merge = await scene.review();
  scene.shop.faults.plan('POST /app-api/account/merge', { kind: 'drop-answer' });
  scene.shop.faults.plan('GET /app-api/account/merge/*', { kind: 'break' }, 4);
  await merge.confirm();
  expect([merge.phase, merge.isCutOff]).toEqual(['uncertain', true]);
  for (let tries = 0; merge.isCutOff && tries < 5; tries++) await merge.heal();
  expect([merge.phase, merge.isCutOff, merge.message]).toEqual(['completed', false, undefined]);
});

test('a request that never arrived leaves no trace, and the shopper begins anew', async () => {
  const merge = await scene.review();
  scene.shop.faults.plan('POST /app-api/account/merge', { kind: 'break' });
  await merge.confirm();
  await merge.recover();
  // From now on the shop refuses what it has not known, or it still takes it.
  const isRefused = !isStranger;
  expect(merge.model).toMatchObject({ phase: 'uncertain', canRevise: isRefused, canRetry: !isRefused });
  expect(scene.auth).toMatchObject({ accountId: nima, mergeNeedsRecovery: !isRefused });
  if (isRefused) {
    await merge.reviseRejected();
    expect(merge.model.phase).toBe('review');
    await merge.confirm();
  } else await merge.retryOperation();
  expect(merge.phase).toBe('completed');
});

test('where the shop gives no session, signing in by phone ends the merge', async () => {
  scene.shop.switches.set('merge_needs_login', 1);
  const merge = await scene.review();
  await merge.confirm();
  expect(merge.model).toMatchObject({
    phase: 'uncertain',
    needsSignIn: true,
    message: 'حساب‌ها یکپارچه شده‌اند. برای ادامه وارد حساب شماره همراه شوید.',
  });
  await scene.signInByPhone();
  await merge.recover();
  expect(merge.model.phase).toBe('completed');
});

test('a purchase that was begun stands in the way until the shopper puts it away', async () => {
  await scene.secureStore.write(`zelvora.checkout.${nima}`, '{"billing":{"city":"رشت"}}');
  const merge = await scene.review();
  expect(merge.model).toMatchObject({ phase: 'blocked', canDiscardCheckout: true });
  expect(merge.message).toContain('پیش‌نویس تکمیل خرید دارید.');
  await merge.discardCheckout();
  expect(merge.model).toMatchObject({ phase: 'review', canDiscardCheckout: false, message: undefined });
  expect(await scene.secureStore.read(`zelvora.checkout.${nima}`)).toBe('{}');
});

test('a plan that has changed since is refused, not carried out', async () => {
  const merge = await scene.review();
  const { carts } = scene.shop;
  const [{ id = 0 } = {}] = scene.shop.catalog.list;
  carts.change(carts.ofAccount(sara), 'x', [{ id, quantity: 1, baseQuantity: 0 }]);
  scene.shop.accounts.setState(sara, { status: 'suspended' });
  await merge.confirm();
  expect(merge.model).toMatchObject({ phase: 'uncertain', canRevise: true });
  await merge.reviseRejected();
  expect(merge.model).toMatchObject({
    phase: 'blocked',
    blockers: [expect.stringContaining('فعلاً بسته است')],
  });
});

test('whoever administers the shop goes on doing so with the merged account', async () => {
  const mina = '+989120000003';
  await scene.provePhone(mina);
  const merge = scene.open();
  await merge.initialize();
  expect(merge.model.privilegedAccess).toBe(true);
  await merge.confirm();
  await scene.restart();
  await scene.auth.refreshProfile();
  expect(scene.auth.allowsNativeAdmin('admin_currency')).toBe(true);
});
