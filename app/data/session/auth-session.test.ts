import { beforeEach, describe, expect, test, vi } from 'vitest';
import { settle } from '../../base/fake-clock.testing.ts';
import { instantText } from '../../base/instant.ts';
import { AuthScene } from '../../features/sign-in/auth-scene.testing.ts';
import type { AccountMerge } from './account-merges.ts';

let scene: AuthScene;
beforeEach(() => {
  scene = new AuthScene();
});

describe('the next start', () => {
  test('takes up the session, and reads the profile anew', async () => {
    await scene.signIn();
    scene.shop.on('/app-api/account/profile', { body: { profile: { id: 7, display_name: 'نو' } } });
    const next = scene.restart();
    expect(next.signedIn).toBe(false);
    await next.restore();
    expect(next).toMatchObject({ signedIn: true, sessionIdentity: 'session-one', accountId: 7 });
    expect(next.profile).toEqual({ id: 7, display_name: 'نو' });
  });

  test('keeps the session when the shop is out of reach', async () => {
    await scene.signIn();
    scene.shop.online = false;
    await scene.restart().restore();
    expect(scene.auth.signedIn).toBe(true);
  });

  const alive = {
    access_token: 't',
    expires_at: '2030-01-01T00:00:00Z',
    session_id: 's',
    profile: { id: 7 },
  };
  test.each([
    ['an expired session', { ...alive, expires_at: '2020-01-01T00:00:00Z' }, 'deleted'],
    ['a session without an end', { ...alive, expires_at: null }, 'deleted'],
    ['a sign-out in the middle of a merge', { signed_out_merge_operation: 'm' }, 'deleted'],
    [
      'a sign-out that a former version had under way',
      { left: { access_token: 't', session_id: 's' } },
      'deleted',
    ],
    ['a token that is no text', { ...alive, access_token: 5 }, 'kept'],
    ['a broken record', 'nonsense', 'kept'],
    ['an account without a number', { ...alive, profile: { id: 'x' } }, 'kept'],
    ['account 0', { ...alive, profile: { id: '0' } }, 'kept'],
  ])('finds nobody signed in after %s', async (_, record, fate) => {
    const text = typeof record === 'string' ? record : JSON.stringify(record);
    await scene.storage.write(text);
    await scene.auth.restore();
    expect(scene.auth.signedIn).toBe(false);
    expect(await scene.storage.read()).toBe(fate === 'kept' ? text : undefined);
  });

  test('names a session that the shop gave no name', async () => {
    await scene.storage.write(JSON.stringify({ ...alive, session_id: ' ' }));
    await scene.auth.restore();
    expect(scene.auth.sessionIdentity).toMatch(/^local-[0-9a-f]{8}-[0-9a-f]{4}-4/);
  });

  test('gives way to somebody who signs in meanwhile', async () => {
    await scene.signIn({ access_token: 'old', session_id: 'old' });
    const next = scene.restart();
    const restored = next.restore();
    await scene.signIn({ access_token: 'new', session_id: 'new' });
    await restored;
    expect(next.sessionIdentity).toBe('new');
    expect(await scene.record()).toMatchObject({ access_token: 'new' });
  });

  test('knows a session that was stored just before the application ended', async () => {
    const write = scene.storage.write.bind(scene.storage);
    vi.spyOn(scene.storage, 'write').mockImplementationOnce(async (text) => {
      await write(text);
      await new Promise(() => undefined);
    });
    void scene.signIn();
    await settle();
    expect(scene.auth.signedIn).toBe(false);
    await scene.restart().restore();
    expect(scene.auth.signedIn).toBe(true);
  });

  test('lets no account change while the journal of a merge lies there', async () => {
    await scene.signIn();
    await scene.mergeStorage.write('{"version":1}');
    await scene.restart().restore();
    expect(scene.auth).toMatchObject({ signedIn: true, mergeNeedsRecovery: true });
    await expect(scene.auth.saveProfile({})).rejects.toMatchObject({ status: 409 });
  });
});

test('where only public browsing is allowed, nothing is restored and nothing is asked', async () => {
  await scene.signIn();
  const closed = new AuthScene({ privateContextAllowed: false, storage: scene.storage });
  await closed.auth.restore();
  expect(closed.auth.signedIn).toBe(false);
  expect(await closed.auth.requestOtp('09121234567', false)).toBe(false);
  expect(closed.auth.error).toContain('فعلاً فروشگاه را مرور کنید');
  await expect(closed.auth.request('GET', '/x')).rejects.toMatchObject({
    status: 403,
    body: { code: 'public_browsing_only' },
  });
  expect(closed.shop.requests).toEqual([]);
});

describe('a session ends', () => {
  test('at its time, in memory and in the store, however far away that is', async () => {
    const days = 90 * 86_400_000;
    await scene.signIn({ expires_at: instantText(scene.clock.now() + days) });
    await scene.clock.advance(days - 1);
    expect(scene.auth.signedIn).toBe(true);
    const heard = vi.fn();
    scene.auth.addListener(heard);
    await scene.clock.advance(1);
    expect(heard).toHaveBeenCalled();
    expect(scene.auth).toMatchObject({ signedIn: false, sessionIdentity: undefined, profile: {} });
    expect(await scene.record()).toBeUndefined();
  });

  test('also when the phone slept through its end', async () => {
    await scene.signIn();
    scene.auth.setNativeAccountForeground(false);
    scene.clock.setWallClock(scene.clock.now() + 4_000_000);
    scene.auth.setNativeAccountForeground(true);
    await scene.clock.advance(0);
    expect(await scene.record()).toBeUndefined();
  });

  test('and nothing that was saved before comes back after it', async () => {
    await scene.signIn();
    scene.shop.on('/app-api/account/orders', { body: { items: [] } }).on('/app-api/auth/logout', {});
    const orders = scene.auth.orders(1);
    await settle();
    await Promise.all([orders, scene.auth.logout()]);
    expect(await scene.record()).toBeUndefined();
  });
});

test('what the former account still saves never replaces the new one', async () => {
  await scene.signIn();
  const { session } = scene.auth.duties;
  const write = scene.storage.write.bind(scene.storage);
  vi.spyOn(scene.storage, 'write').mockImplementationOnce(async (text) => {
    void session.save(); // while the new session is on its way into the store
    await write(text);
  });
  await scene.signIn({ access_token: 'two', session_id: 'two' });
  await settle();
  expect(await scene.record()).toMatchObject({ access_token: 'two' });
});

test('one failed write keeps no later one from the store', async () => {
  const write = vi.spyOn(scene.storage, 'write').mockRejectedValueOnce(new Error('disk full'));
  await expect(scene.signIn()).rejects.toThrow('disk full');
  expect(scene.auth.signedIn).toBe(false);
  await scene.signIn();
  expect(write).toHaveBeenCalledTimes(2);
  expect(await scene.record()).toMatchObject({ session_id: 'session-one' });
});

test('after its end the controller tells nobody anything', async () => {
  await scene.signIn();
  const heard = vi.fn();
  scene.auth.addListener(heard);
  const { asked, give } = scene.hold('/app-api/account/profile');
  const refreshing = scene.auth.refreshProfile();
  await asked;
  scene.auth.dispose();
  give({ profile: { id: 7, display_name: 'late' } });
  await expect(refreshing).rejects.toMatchObject({ status: 401 });
  expect(scene.auth.profile).toEqual(scene.profile());
  expect(heard).not.toHaveBeenCalled();
  expect(scene.clock.pending).toBe(0);
});

test.each([
  ['the account that was merged', 7, undefined, true],
  ['the account that remains, with its receipt', 9, {}, true],
  ['the account that remains, without a receipt', 9, undefined, false],
  ['any other account', 5, {}, false],
])('a merge under way holds the session of %s: %#', async (_, accountId, receipt, isHeld) => {
  await scene.signIn({ profile: { id: accountId } });
  const merge = { sourceUserId: 7, targetUserId: 9, sourceMerged: true, receipt, blocksMutations: true };
  const { duties } = scene.restart();
  const { merges } = duties.session;
  duties.restoreMerge = async () => {
    merges.pendingMerge = { ...merge, status: 'uncertain', abandoned: false } as AccountMerge;
  };
  await scene.auth.restore();
  expect(scene.auth.signedIn).toBe(!isHeld);
  expect(scene.auth.mergeNeedsRecovery).toBe(accountId !== 5);
  expect(scene.shop.requests).toEqual([]);
});
