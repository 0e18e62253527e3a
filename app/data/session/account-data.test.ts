import { beforeEach, describe, expect, test, vi } from 'vitest';
import { settle } from '../../base/fake-clock.testing.ts';
import { AuthController } from '../../features/sign-in/auth-controller.ts';
import { AuthScene } from '../../features/sign-in/auth-scene.testing.ts';
import type { AccountEventKind } from '../live/event-kinds.ts';

let scene: AuthScene;
beforeEach(async () => {
  scene = new AuthScene();
  await scene.signIn();
});

test.each([
  ['۰۹۱۲ ۱۲۳ ۴۵۶۷', '+989121234567'],
  ['٠٩١٢١٢٣٤٥٦٧', '+989121234567'],
  ['0098-912-123-4567', '+989121234567'],
  ['989121234567', '+989121234567'],
  ['\u2066+98 (912) 1234567\u2069', '+989121234567'],
  ['\u202a0912 123 4567\u202c', '+989121234567'],
  ['9121234567', undefined],
  ['+98912123456', undefined],
  ['02112345678', undefined],
])('the phone %s', (text, phone) => {
  expect(AuthController.normalizePhone(text)).toBe(phone);
});

describe('the profile', () => {
  test('of another account is refused', async () => {
    scene.shop.on('/app-api/account/profile', { body: { profile: { id: 8 } } });
    await expect(scene.auth.refreshProfile()).rejects.toMatchObject({ status: 502 });
    expect(scene.auth.accountId).toBe(7);
  });

  test.each([
    ['holds none', {}],
    ['does not say whose it is', { profile: { display_name: 'سه' } }],
  ])('is saved, and read again when the answer %s', async (_, odd) => {
    const answers = [
      { profile: { id: 7, display_name: 'یک' } },
      odd,
      { profile: { id: 7, display_name: 'دو' } },
    ];
    scene.shop.on('/app-api/account/profile', () => ({ body: answers.shift() }));
    await scene.auth.saveProfile({ display_name: 'یک' });
    expect(scene.auth.profile.display_name).toBe('یک');
    await scene.auth.saveProfile({ display_name: 'دو' });
    expect(scene.auth.profile.display_name).toBe('دو');
    expect(scene.shop.requests.map(({ method }) => method)).toEqual(['PUT', 'PUT', 'GET']);
    expect(await scene.record()).toMatchObject({ profile: { display_name: 'دو' } });
  });

  test('that was asked for before it was saved does not bring the old one back', async () => {
    const { asked, give } = scene.hold('/app-api/account/profile');
    const reading = scene.auth.refreshProfile();
    await asked;
    scene.shop.on('/app-api/account/profile', { body: { profile: { id: 7, display_name: 'نو' } } });
    await scene.auth.saveProfile({ display_name: 'نو' });
    give({ profile: { id: 7, display_name: 'کهنه' } });
    await reading;
    expect(scene.auth.profile.display_name).toBe('نو');
  });

  test('that the shop has taken counts as saved on a phone without room', async () => {
    vi.spyOn(scene.storage, 'write').mockRejectedValue(new Error('disk full'));
    scene.shop.on('/app-api/account/profile', { body: { profile: { id: 7, display_name: 'نو' } } });
    await scene.auth.saveProfile({ display_name: 'نو' });
    expect(scene.auth.profile.display_name).toBe('نو');
  });

  test('from a linked phone is taken only by the session that linked it', async () => {
    await scene.auth.acceptLinkedProfile({ id: 7, display_name: 'نو' }, 'session-one');
    expect(scene.auth.profile.display_name).toBe('نو');
    await expect(scene.auth.acceptLinkedProfile({ id: 7 }, 'other')).rejects.toMatchObject({ status: 401 });
    await expect(scene.auth.acceptLinkedProfile({ id: 8 }, 'session-one')).rejects.toMatchObject({
      status: 401,
    });
  });
});

test.each<[AccountEventKind, number, string[]]>([
  ['profile.updated', 0, ['/app-api/account/profile']],
  ['order.updated', 1, []],
  ['account.invalidated', 1, ['/app-api/account/profile']],
])('the event "%s" raises the revision by %d and asks for %j', async (kind, revision, asked) => {
  const heard = vi.fn();
  scene.auth.addListener(heard);
  scene.auth.accountInvalidated(kind);
  expect(scene.auth.accountRevision).toBe(revision);
  expect(heard).toHaveBeenCalled();
  expect(scene.shop.takePaths()).toEqual(asked);
});

test('however much happens to the account, its profile is read once, and once more after that', async () => {
  const profile = '/app-api/account/profile';
  const held = scene.hold(profile);
  for (let event = 0; event < 1000; event++) scene.auth.accountInvalidated('notification.created');
  await held.asked;
  held.give({ profile: { ...scene.profile(7), name: 'پیش از آن' } });
  scene.shop.on(profile, { body: { profile: { ...scene.profile(7), name: 'اکنون' } } });
  await settle();
  expect(scene.auth.profile.name).toBe('پیش از آن');
  await scene.clock.advance(100_000);
  expect(scene.auth.profile.name).toBe('اکنون');
  expect(scene.shop.takePaths().filter((path) => path === profile)).toHaveLength(2);
});

describe('orders', () => {
  const page = { items: [{ id: 12 }], pagination: {} };

  test('can be seen offline, the newest also after a restart, but never after a 401', async () => {
    scene.shop.on('/app-api/account/orders', { body: page });
    for (const number of [2, 9]) expect(await scene.auth.orders(number)).toEqual(page);
    scene.shop.online = false;
    expect(await scene.auth.orders(9)).toEqual({ ...page, cached: true, passing: true });
    await scene.restart().restore();
    expect(await scene.auth.orders(2)).toEqual({ ...page, cached: true, passing: true });
    await expect(scene.auth.orders(9)).rejects.toThrow('Offline');
    scene.shop.online = true;
    scene.shop.on('/app-api/account/orders', 401);
    await expect(scene.auth.orders(2)).rejects.toMatchObject({ status: 401 });
  });

  test.each([
    ['12', [{ id: 12 }], undefined],
    ['12', [{ id: '12' }], undefined],
    ['9007199254740993', [{ id: '9007199254740993' }], undefined],
    ['12', [{ id: 12 }, { id: 12 }], 404],
    ['12', [{ id: 13 }], 404],
    ['12', [], 404],
    ['0012', [], 403],
    ['12&page=1', [], 403],
  ])('the order %s in the answer %j', async (id, items, status) => {
    scene.shop.on('/app-api/account/orders', { body: { items } });
    const order = scene.auth.orderById(id);
    if (status) await expect(order).rejects.toMatchObject({ status });
    else expect(await order).toEqual(items[0]);
    expect(scene.shop.requests).toHaveLength(status === 403 ? 0 : 1);
  });
});

test('a piece of a file says where it belongs, and never leaves its bounds', async () => {
  scene.shop.on('/app-api/uploads/a_1-B', {});
  await scene.auth.uploadChunk('/uploads/a_1-B', new Uint8Array(100), 0, 100);
  expect(scene.shop.requests[0]?.headers).toMatchObject({
    'Content-Type': 'application/octet-stream',
    'Upload-Offset': '0',
    'Content-Range': 'bytes 0-99/100',
  });
  const refused: [string, number, number, number][] = [
    ['/uploads/a-1', 0, 0, 100],
    ['/uploads/a-1', 1_048_577, 0, 2_000_000],
    ['/uploads/a-1', 10, 91, 100],
    ['/uploads/a-1', 10, -1, 100],
    ['/uploads/a-1', 10, 0, 20_971_521],
    ['/uploads/../x', 10, 0, 100],
  ];
  for (const [path, length, offset, total] of refused) {
    const sent = scene.auth.uploadChunk(path, new Uint8Array(length), offset, total);
    await expect(sent).rejects.toMatchObject({ status: 400 });
  }
  expect(scene.shop.requests).toHaveLength(1);
});

describe('signing out', () => {
  test('works without the shop', async () => {
    scene.shop.online = false;
    expect(await scene.auth.logout()).toBe(false);
    expect(scene.auth.signedIn).toBe(false);
    expect(await scene.record()).toBeUndefined();
    await scene.clock.advance(3_600_000);
    expect(scene.sent('/auth/logout')).toEqual([{}]);
  });

  test('holds although the phone dies while the shop is asked', async () => {
    const { asked } = scene.hold('/app-api/auth/logout');
    void scene.auth.logout();
    await asked;
    await scene.auth.duties.session.save();
    expect(await scene.record()).toBeUndefined();
    await scene.restart().restore();
    expect(scene.auth.signedIn).toBe(false);
  });

  test('fails on a phone that can’t forget the session only while the shop still knows it', async () => {
    vi.spyOn(scene.storage, 'clear').mockRejectedValue(new Error('disk full'));
    scene.shop.on('/app-api/auth/logout', {});
    expect(await scene.auth.logout()).toBe(true);
    await scene.signIn();
    scene.shop.online = false;
    await expect(scene.auth.logout()).rejects.toThrow('disk full');
    expect(scene.auth.signedIn).toBe(false);
  });

  test('another device leaves this one signed in, also when the shop refuses', async () => {
    scene.shop.on('/app-api/auth/logout', {});
    expect(await scene.auth.logout({ sessionId: 'tablet' })).toBe(true);
    expect(scene.shop.requests[0]?.body).toBe('{"session_id":"tablet"}');
    scene.shop.on('/app-api/auth/logout', 404);
    await expect(scene.auth.logout({ sessionId: 'tablet' })).rejects.toMatchObject({ status: 404 });
    expect(scene.auth.signedIn).toBe(true);
  });

  test('gives way to somebody who signs in while the shop is asked', async () => {
    const { asked, give } = scene.hold('/app-api/auth/logout');
    const leaving = scene.auth.logout();
    await asked;
    await scene.signIn({ access_token: 'two', session_id: 'two' });
    give({});
    await leaving;
    expect(scene.auth.sessionIdentity).toBe('two');
    expect(await scene.record()).toMatchObject({ session_id: 'two' });
  });

  test('in the middle of a merge leaves its mark for the next start', async () => {
    const discardAuthority = vi.fn().mockRejectedValue(new Error('disk full'));
    const merge = { operationId: 'm-1', status: 'uncertain', discardAuthority };
    scene.auth.duties.session.merges.pendingMerge = merge as never;
    scene.shop.on('/app-api/auth/logout', {});
    expect(await scene.auth.logout()).toBe(true);
    expect(discardAuthority).toHaveBeenCalled();
    expect(await scene.record()).toEqual({ signed_out_merge_operation: 'm-1' });
  });
});

test('push messages are ordered by the held session, and cancelled by a former one until its end', async () => {
  const target = 'device-1234567890';
  const id = 'AAAAAAAA-aaaa-4aaa-8aaa-aaaaaaaaaaaa';
  scene.shop.on('/app-api/push/installations', { body: { status: 'active' } }).on('/app-api/auth/logout', {});
  const lease = scene.auth.createPushSessionLease();
  expect(await lease?.register(target, id)).toEqual({ status: 'active' });
  await expect(lease?.register('too-short.', id)).rejects.toMatchObject({ status: 400 });
  await expect(lease?.register(target, id.replace('-4', '-1'))).rejects.toMatchObject({ status: 400 });

  await scene.auth.logout();
  expect(scene.auth.createPushSessionLease()).toBeUndefined();
  await expect(lease?.register(target, id)).rejects.toMatchObject({ status: 409 });
  scene.shop.takePaths();
  await lease?.revoke(id); // the shop no longer knows it: 404
  scene.shop.on(`/app-api/push/installations/${id}`, 500);
  await expect(lease?.revoke(id)).rejects.toMatchObject({ status: 500 });
  expect(scene.shop.requests[0]).toMatchObject({
    method: 'DELETE',
    headers: { Authorization: 'Bearer token-one' },
  });
  scene.shop.takePaths();
  await scene.clock.advance(3_600_000);
  await lease?.revoke(id);
  expect(scene.shop.requests).toEqual([]);
});
