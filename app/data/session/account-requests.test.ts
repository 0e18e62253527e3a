import { beforeEach, describe, expect, test, vi } from 'vitest';
import { ConnectionError, TimeoutError } from '../../base/errors.ts';
import { instantText } from '../../base/instant.ts';
import { AuthScene } from '../../features/sign-in/auth-scene.testing.ts';
import type { AccountMerge } from './account-merges.ts';

let scene: AuthScene;
beforeEach(async () => {
  scene = new AuthScene();
  await scene.signIn();
});

test.each(['account/orders', '//evil.example/x', '/a/../b', '/a#b', ''])(
  'the path "%s" never leaves the phone',
  async (path) => {
    await expect(scene.auth.request('GET', path)).rejects.toMatchObject({ status: 400 });
    expect(scene.shop.requests).toEqual([]);
  },
);

test('the customer of a hosted mini-app is told that accounts are not open there', async () => {
  const { auth, shop } = new AuthScene({ kind: 'mini-app' });
  await expect(auth.orders(1)).rejects.toMatchObject({
    status: 403,
    body: { code: 'miniapp_readback_required' },
  });
  expect(shop.requests).toEqual([]);
});

describe('headers', () => {
  const sent = () => scene.shop.requests.at(-1)?.headers;

  test('carry the token of the session, whatever the caller adds', async () => {
    scene.shop.on('/app-api/x', {});
    const extraHeaders = { authorization: 'Bearer other', 'content-type': 'text/plain' };
    await scene.auth.request('PUT', '/x', { extraHeaders, body: { a: 1 } });
    expect(sent()).toEqual({
      Accept: 'application/json',
      'content-type': 'text/plain',
      Authorization: 'Bearer token-one',
    });
    await scene.auth.request('GET', '/x', { extraHeaders, authenticated: false });
    expect(sent()).toMatchObject({ authorization: 'Bearer other' });
  });

  test('keep every cache away from the profile', async () => {
    await scene.auth.request('GET', '/account/profile');
    expect(sent()).toMatchObject({ 'Cache-Control': 'no-cache, no-store' });
  });
});

test('bytes are sent as they are, in the place of a body', async () => {
  scene.shop.on('/app-api/x', {});
  await scene.auth.request('PUT', '/x', { body: { a: 1 }, bodyBytes: new Uint8Array([50, 51]) });
  expect(scene.shop.requests.at(-1)?.body).toBe('50,51');
});

test('while a merge is not settled, an account can be read and signed out but not changed', async () => {
  const merge = { blocksMutations: true, sourceUserId: 7, status: 'uncertain', discardAuthority: vi.fn() };
  scene.auth.duties.session.merges.pendingMerge = merge as unknown as AccountMerge;
  scene.shop.on('/app-api/x', { body: { ok: 1 } }).on('/app-api/auth/logout', {});
  await expect(scene.auth.request('POST', '/x')).rejects.toMatchObject({
    status: 409,
    body: { code: 'account_merge_pending' },
  });
  expect(await scene.auth.request('GET', '/x')).toEqual({ ok: 1 });
  expect(await scene.auth.request('POST', '/auth/logout', { body: {} })).toEqual({});
});

test.each([
  ['a refusal in its own words', 422, { message: 'نام خالی است', code: 'x' }, 422, 'نام خالی است'],
  ['a refusal without words', 500, {}, 500, 'درخواست انجام نشد. دوباره تلاش کنید.'],
  ['faults in the place of words', 422, { message: ['x', 1] }, 422, 'درخواست انجام نشد. دوباره تلاش کنید.'],
  ['a redirect, which is never followed', 302, {}, 302, 'درخواست انجام نشد. دوباره تلاش کنید.'],
  ['an answer that is no JSON', 200, '<html>', 502, 'پاسخ سرویس معتبر نیست.'],
  ['an empty answer', 204, '', 502, 'پاسخ سرویس معتبر نیست.'],
])('%s becomes a failure', async (_, status, body, expected, message) => {
  scene.shop.on('/app-api/x', { status, body });
  const refused = { status: expected, message, body: typeof body === 'string' ? {} : body };
  await expect(scene.auth.request('GET', '/x')).rejects.toMatchObject(refused);
});

test('an answer that never begins is given up after 22 seconds', async () => {
  scene.hold('/app-api/x');
  const failed = expect(scene.auth.request('GET', '/x')).rejects.toBeInstanceOf(TimeoutError);
  await scene.clock.advance(22_000);
  await failed;
});

test.each([
  ['a read that the line has lost is asked for once more', 'GET', {}, 1, 2],
  ['one that is lost twice has failed', 'GET', {}, 2, 2],
  ['a write is not repeated by itself', 'POST', {}, 1, 1],
])('%s', async (_, method, options, losses, asked) => {
  scene.shop.on('/app-api/x', { body: { ok: 1 } }).lose('/app-api/x', losses);
  const answer = await scene.auth.request(method, '/x', options).catch((error: unknown) => error);
  expect(scene.shop.takePaths()).toHaveLength(asked);
  if (asked > losses) expect(answer).toEqual({ ok: 1 });
  else expect(answer).toBeInstanceOf(ConnectionError);
});

test('a shop that is out of reach is not asked twice each time, until it has answered', async () => {
  scene.shop.on('/app-api/x', {}).lose('/app-api/x', 4);
  const ask = async () => {
    await scene.auth.request('GET', '/x').catch(() => undefined);
    return scene.shop.takePaths().length;
  };
  expect([await ask(), await ask(), await ask(), await ask()]).toEqual([2, 1, 1, 1]);
  scene.shop.lose('/app-api/x', 1);
  expect(await ask()).toBe(2);
});

describe('an answer that comes too late', () => {
  test.each([
    ['the shopper has signed out', () => scene.auth.logout()],
    ['the session has expired', () => scene.clock.advance(10_000)],
    ['another account has signed in', () => scene.signIn({ access_token: 'two', profile: { id: 8 } })],
    ['the same account has signed in again', () => scene.signIn({ access_token: 'two' })],
  ])('is refused when %s', async (_, change) => {
    await scene.signIn({ expires_at: instantText(scene.clock.now() + 10_000) });
    scene.shop.on('/app-api/auth/logout', {});
    const { asked, give } = scene.hold('/app-api/x');
    const answer = scene.auth.request('GET', '/x');
    await asked;
    await change();
    give({ secret: 1 });
    await expect(answer).rejects.toMatchObject({ status: 401, message: 'درخواست به نشست قبلی تعلق دارد.' });
  });

  test('never ends the session that has followed', async () => {
    const { asked, give } = scene.hold('/app-api/account/profile');
    const answer = scene.auth.request('GET', '/account/profile');
    await asked;
    await scene.signIn({ access_token: 'two', session_id: 'two' });
    give({ message: 'gone' }, 401);
    await expect(answer).rejects.toMatchObject({ message: 'درخواست به نشست قبلی تعلق دارد.' });
    expect(scene.auth.sessionIdentity).toBe('two');
  });

  test('gives way to a newer reading of the profile', async () => {
    const first = scene.hold('/app-api/account/profile');
    const older = scene.auth.request('GET', '/account/profile');
    await first.asked;
    scene.shop.on('/app-api/account/profile', { body: { profile: scene.profile() } });
    await scene.auth.request('GET', '/account/profile');
    first.give({ profile: scene.profile() });
    await expect(older).rejects.toMatchObject({ status: 409 });
  });
});

describe('after a 401', () => {
  const answers = (...statuses: number[]) => {
    scene.shop.on('/app-api/x', () => ({
      status: statuses.shift(),
      body: { message: 'no', left: statuses.length },
    }));
  };

  test('a read is repeated once when the account is still signed in', async () => {
    answers(401, 200);
    expect(await scene.auth.request('GET', '/x', { extraHeaders: { 'X-Mine': '1' } })).toMatchObject({
      left: 0,
    });
    expect(scene.shop.requests.at(-1)?.headers).toMatchObject({ 'X-Mine': '1' });
    expect(scene.shop.takePaths()).toEqual(['/app-api/x', '/app-api/account/profile', '/app-api/x']);
    answers(401, 401, 200);
    await expect(scene.auth.request('GET', '/x')).rejects.toMatchObject({ status: 401, message: 'no' });
    expect(scene.shop.takePaths()).toHaveLength(3);
  });

  test('reads that are refused together are all repeated', async () => {
    answers(401, 401, 200, 200);
    const reads = [scene.auth.request('GET', '/x'), scene.auth.request('GET', '/x')];
    expect(await Promise.all(reads)).toMatchObject([{ left: 1 }, { left: 0 }]);
  });

  test('a read does not wait for what the session before it has asked', async () => {
    const profile = scene.hold('/app-api/account/profile');
    answers(401, 401, 200);
    const older = scene.auth.request('GET', '/x').catch(() => undefined);
    await profile.asked;
    await scene.signIn({ access_token: 'two', session_id: 'two', profile: scene.profile(8) });
    scene.shop.on('/app-api/account/profile', { body: { profile: scene.profile(8) } });
    expect(await scene.auth.request('GET', '/x')).toMatchObject({ left: 0 });
    profile.give({ profile: scene.profile() });
    await older;
  });

  test.each([
    ['a write', 'POST', { profile: { id: 7 } }],
    ['a read for an account that has changed', 'GET', { profile: { id: 8 } }],
  ])('%s is never repeated', async (_, method, profile) => {
    scene.shop.on('/app-api/account/profile', { body: profile });
    answers(401, 200);
    await expect(scene.auth.request(method, '/x')).rejects.toMatchObject({ status: 401 });
    expect(scene.shop.takePaths()).toEqual(['/app-api/x', '/app-api/account/profile']);
    expect(scene.auth.signedIn).toBe(true);
  });

  test('for the profile itself, the shopper is signed out', async () => {
    scene.shop.on('/app-api/account/profile', { status: 401, body: { message: 'دوباره وارد شوید' } });
    answers(401, 200);
    await expect(scene.auth.request('GET', '/x')).rejects.toMatchObject({ status: 401, message: 'no' });
    expect(scene.auth.signedIn).toBe(false);
    expect(await scene.record()).toBeUndefined();
    await scene.signIn();
    await expect(scene.auth.refreshProfile()).rejects.toMatchObject({ message: 'دوباره وارد شوید' });
    expect(scene.auth.signedIn).toBe(false);
  });
});

test.each([
  ['in the body', { incident_id: 'a'.repeat(17) }, 'b'.repeat(16), 'a'.repeat(17)],
  [
    'in the header, when the body has none that is right',
    { incident_id: 'short' },
    'b'.repeat(16),
    'b'.repeat(16),
  ],
  ['nowhere', '<html>', 'short', undefined],
])('a refused registration names its incident: %s', async (_, body, header, id) => {
  scene.shop.on('/app-api/auth/register', {
    status: 403,
    body,
    headers: { 'x-zelvora-auth-incident': header },
  });
  const message = `ثبت‌نام کامل نشد. دوباره نتیجه ثبت‌نام را بررسی کنید.${id ? ` شناسه پیگیری: ${id}` : ''}`;
  const registering = scene.auth.requestPhoneAuthentication('/auth/register', {});
  await expect(registering).rejects.toMatchObject({
    status: 403,
    message,
    body: id ? { incident_id: id } : {},
  });
});

describe('the event stream', () => {
  const frame = (text: string, type = 'text/event-stream; charset=utf-8') =>
    scene.shop.on('/app-api/account/events', { body: text, headers: { 'content-type': type } });
  const event = 'event: account.events\nid: 7\ndata: {"cursor":7,"events":[]}\n\n';

  test('gives the one event of its answer', async () => {
    frame(event);
    expect(await scene.auth.readAccountEventStream(5)).toEqual({ cursor: 7, events: [] });
    expect(scene.shop.requests[0]?.query).toEqual({ cursor: '5', wait: '10' });
  });

  test('refuses half an event and any other type', async () => {
    frame(event.trimEnd());
    await expect(scene.auth.readAccountEventStream(5)).rejects.toMatchObject({ status: 502 });
    frame(event, 'application/json');
    await expect(scene.auth.readAccountEventStream(5)).rejects.toMatchObject({ status: 502 });
  });
});
