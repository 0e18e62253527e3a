/*
 * Drives sign-ins through a messenger's bot from the offer to their final phase, against a shop
 * with prepared answers and a clock that the tests move. Telegram is set up for the confirmation
 * that is polled for, Bale for the code that is typed. Each test starts from a new scene in which
 * both ways succeed, then replaces one answer or changes one circumstance. `enter` does the common
 * first part, and the tests go on from there with `check` or `submitPrivateCode`.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { encodeBase64Url } from '../../base/base64.ts';
import { settle } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { AuthScene, phone } from './auth-scene.testing.ts';
import type { NativeMessagingLogin } from './native-messaging-login.ts';
import { NativeMessenger } from './native-messenger.ts';

const { telegram, bale } = NativeMessenger;
const messaging = '/app-api/auth/messaging';
const federated = '/wp-json/zelvora/v1/federated-login';
/**
 * The login accepts only ids of 43 base64url characters, the length that 32 bytes take without
 * padding.
 */
const id = 'A'.repeat(43);
/**
 * 64 hex digits, that is 32 bytes of 0xab. `prepared` builds its link from the same bytes, so the
 * two must change together.
 */
const nonce = 'ab'.repeat(32);
const seen = () => true;
let scene: AuthScene;

beforeEach(() => {
  scene = new AuthScene();
  // The first list confirms in the bot, the second hands out codes. Swapping them would turn
  // `botCode` around in the tests below.
  scene.auth.configureNativeMessaging(offer([telegram], [bale]));
  scene.shop
    .on(`${messaging}/begin`, () => ({ body: begun() }))
    .on(`${messaging}/status`, { body: { state: 'pending' } })
    .on(`${messaging}/exchange`, () => ({ body: session() }))
    .on(`${federated}/prepare`, () => site(prepared()))
    .on(`${federated}/complete`, () => site(session()))
    .on('/app-api/auth/logout', {});
});

function offer(login: readonly NativeMessenger[], botCode: readonly NativeMessenger[]): JsonObject {
  const entry = (messengers: readonly NativeMessenger[]) => ({
    enabled: true,
    providers: Object.fromEntries(messengers.map((one) => [one.name, { bot_url: one.botLink() }])),
  });
  return { capabilities: { messaging_login: entry(login), messaging_login_browser_code: entry(botCode) } };
}

/**
 * Passes the login's checks as it is: 180 and 2 are compared exactly, and the start parameter must
 * contain the id. `more` is spread last, so a test can spoil a single member.
 */
function begun(more: JsonObject = {}): JsonObject {
  return {
    challenge_id: id,
    provider: 'telegram',
    start_parameter: `zvnative_${id}`,
    comparison_code: '123456',
    expires_in: 180,
    poll_after: 2,
    ...more,
  };
}

function prepared(more: JsonObject = {}): JsonObject {
  // The login turns the nonce's hex pairs into bytes, encodes them the same way and compares the
  // whole link, so this must give the identical text.
  const start = encodeBase64Url(new Uint8Array(32).fill(0xab));
  return { nonce, expires_in: 300, bot_url: bale.botLink(`zvlogin_${start}`), ...more };
}

/** An answer of the site itself. */
function site(body: JsonObject, cache = 'private, no-store') {
  // `no-store` matters: the tests below expect an answer without it to be refused.
  return { body, headers: { 'content-type': 'application/json; charset=utf-8', 'cache-control': cache } };
}

function session(more: JsonObject = {}): JsonObject {
  // The login takes a session only with the type `Bearer`. A test overrides it to get a session
  // that is turned down.
  return scene.session({ token_type: 'Bearer', ...more });
}

/** The shopper has chosen a messenger and is in the bot. */
async function enter(messenger: NativeMessenger): Promise<NativeMessagingLogin> {
  const login = scene.auth.startMessagingLogin(messenger);
  if (!login) throw new Error('No sign-in has begun');
  await login.begin();
  // Works only in the phase `waiting`, which `begin` has to reach first. After a failed `begin` it
  // returns false, which is ignored here so that the caller can look at the phase.
  await login.openBot(async () => true);
  return login;
}

describe('messengers are offered', () => {
  test('as the shop says, but only with our own bots', () => {
    // Comparing arrays also fixes the order, which is not the order in which the offer was made.
    expect([...scene.auth.nativeMessengers]).toEqual([bale, telegram]);
    const foreign = offer([telegram], []);
    // Replacing by a plain string changes the first match only, which is enough with a single
    // messenger on offer.
    foreign.capabilities = JSON.parse(
      JSON.stringify(foreign.capabilities).replace('zelvora_bot', 'other_bot'),
    );
    scene.auth.configureNativeMessaging(foreign);
    expect(scene.auth.nativeMessengers.size).toBe(0);
  });

  test.each<[string, () => unknown]>([
    ['a code waits to be typed', () => scene.auth.requestOtp(phone, false)],
    ['somebody is signed in', () => scene.signIn()],
  ])('not while %s', async (_, change) => {
    scene.shop.on('/app-api/auth/otp/request', { body: { challenge_id: 'c1' } });
    await change();
    expect(scene.auth.nativeMessengers.size).toBe(0);
    expect(scene.auth.startMessagingLogin(telegram)).toBeUndefined();
  });
});

describe('a confirmation in the bot', () => {
  test('signs in', async () => {
    const login = scene.auth.startMessagingLogin(telegram);
    // The login holds the sign-in from its creation, before `begin` has asked the shop anything,
    // so a second one is refused.
    expect([scene.auth.busy, scene.auth.startMessagingLogin(telegram)]).toEqual([true, undefined]);
    await login?.begin();
    expect(login).toMatchObject({ phase: 'waiting', comparisonCode: '123456', botCode: false });
    // The two seconds between questions are over after this, so only the unopened bot can hold the
    // next check back.
    await scene.clock.advance(2000);
    await login?.check(seen);
    expect(scene.sent('/auth/messaging/status')).toEqual([]); // nobody has been to the bot

    const opened = vi.fn(async () => true);
    expect(await login?.openBot(opened)).toBe(true);
    expect(opened).toHaveBeenCalledWith(`${telegram.botLink()}?start=zvnative_${id}`);
    // This one asks and restarts the two seconds, also while the answer is still `pending`.
    await login?.check(seen);
    await login?.check(seen); // too soon
    scene.shop.on(`${messaging}/status`, { body: { state: 'approved' } });
    await scene.clock.advance(2000);
    // The pace would allow a question now, but the page is out of sight. The approval is not
    // noticed until the next check.
    await login?.check(() => false);
    expect(scene.sent('/auth/messaging/status')).toHaveLength(1);
    await login?.check(seen);
    expect(login).toMatchObject({ phase: 'signedIn', finished: true });
    expect(scene.auth).toMatchObject({ signedIn: true, busy: false });
    expect(await scene.record()).toMatchObject({ messenger_session: true });
    const [begin] = scene.sent('/auth/messaging/begin');
    const [exchange] = scene.sent('/auth/messaging/exchange');
    // The first request carries only the hash of the verifier. The verifier itself goes out later,
    // as proof that the same app is asking.
    expect(begin).toEqual({ provider: 'telegram', code_challenge: expect.stringMatching(/^[\w-]{43}$/) });
    expect(exchange).toEqual({
      challenge_id: id,
      code_verifier: expect.stringMatching(/^[\w-]{43}$/),
      device_name: 'Android',
    });
  });

  test.each<[string, JsonObject]>([
    ['another life', { expires_in: 179 }],
    ['another pace', { poll_after: 3 }],
    ['another start', { start_parameter: `zvnative_${'B'.repeat(43)}` }],
    ['another messenger', { provider: 'bale' }],
    ['five digits', { comparison_code: '12345' }],
  ])('is not asked for with %s', async (_, more) => {
    scene.shop.on(`${messaging}/begin`, { body: begun(more) });
    // `begin` ends the login by itself when the answer does not fit, so it is over before the bot
    // could be opened.
    expect((await enter(telegram)).phase).toBe('failed');
    expect(scene.auth.busy).toBe(false);
  });

  test.each<[string, JsonObject | number, string]>([
    ['denied', { state: 'denied' }, 'denied'],
    ['expired', { state: 'expired' }, 'expired'],
    ['consumed', { state: 'consumed' }, 'consumed'],
    ['something new', { state: 'lost' }, 'failed'],
    ['a refusal', { code: 'messaging_login_conflict' }, 'consumed'],
    ['an unknown refusal', { code: 'other' }, 'failed'],
  ])('that the shop calls %s ends', async (_, body, phase) => {
    const login = await enter(telegram);
    // A body with `code` is a refusal and needs an error status to arrive as one. A known code has
    // its own phase, while an unknown one gives `failed`, since no session has been asked for yet.
    const status = typeof body === 'object' && 'code' in body ? 409 : 200;
    scene.shop.on(`${messaging}/status`, { status, body });
    await scene.clock.advance(2000);
    await login.check(seen);
    expect(login.phase).toBe(phase);
  });

  test('is found although the line loses a question about it', async () => {
    const login = await enter(telegram);
    // Keeps the question unanswered until `fail` breaks it off. That is no answer from the shop,
    // so the login stays in `waiting`.
    const lost = scene.hold(`${messaging}/status`);
    await scene.clock.advance(2000);
    const check = login.check(seen);
    lost.fail();
    await check;
    expect([login.phase, scene.auth.busy]).toEqual(['waiting', true]);
    scene.shop.on(`${messaging}/status`, { body: { state: 'approved' } });
    // The lost question has used up its turn, so another full two seconds must pass.
    await scene.clock.advance(2000);
    await login.check(seen);
    expect(login.phase).toBe('signedIn');
  });

  test('is found although the clock was set back meanwhile', async () => {
    const login = await enter(telegram);
    scene.shop.on(`${messaging}/status`, { body: { state: 'approved' } });
    // One hour back. Pace and deadline are measured on the monotonic clock, so neither is moved by
    // this.
    scene.clock.setWallClock(scene.clock.now() - 3_600_000);
    await scene.clock.advance(2000);
    await login.check(seen);
    expect(login.phase).toBe('signedIn');
  });

  test('waits for its three minutes', async () => {
    const login = await enter(telegram);
    // Exactly the deadline, which already counts as expired. No timer runs on this way: the phase
    // changes when `check` looks.
    await scene.clock.advance(180_000);
    await login.check(seen);
    expect(login.phase).toBe('expired');
    // An end frees the sign-in, so both messengers are on offer again.
    expect(scene.auth.nativeMessengers.size).toBe(2);
  });
});

describe('a code from the bot', () => {
  test('signs in, however it is written, and is tried once', async () => {
    const login = await enter(bale);
    expect(login).toMatchObject({ botCode: true, comparisonCode: undefined, phase: 'waiting' });
    // Eleven digits here, and a page out of sight next. Both return before the nonce is used up,
    // so the right code still has its one try.
    await login.submitPrivateCode('ABCDEF12345', seen);
    await login.submitPrivateCode('ABCDEF123456', () => false);
    expect(login.phase).toBe('waiting');
    await login.submitPrivateCode('ABCDEF123456', seen);
    expect([login.phase, scene.auth.signedIn]).toEqual(['signedIn', true]);
    const sent = scene.shop.requests.filter(({ path }) => path === `${federated}/complete`);
    // A single request, so the two calls before sent nothing. The capitals go out as small
    // letters, and `mode` is added on the way, as the login does not pass it.
    expect(sent.map(({ body }) => JSON.parse(body))).toEqual([
      {
        mode: 'native_messenger',
        provider: 'bale',
        nonce,
        credential: 'abcdef123456',
        code_verifier: expect.stringMatching(/^[\w-]{43}$/),
        device_name: 'Android',
      },
    ]);
    expect(sent[0]?.headers).toMatchObject({ 'X-Zelvora-Client': 'flutter-android' });
  });

  // The first three answers do not fit and give `failed`. The last two are refusals whose phase
  // comes with the error, because the login's own table knows no `federation_` codes.
  test.each([
    ['a fourth member', () => site(prepared({ more: 1 })), 'failed'],
    ['another bot', () => site(prepared({ bot_url: telegram.botLink('zvlogin_a') })), 'failed'],
    ['a cache in between', () => site(prepared(), 'public'), 'failed'],
    ['a refusal', () => ({ status: 503, body: { code: 'federation_unavailable' } }), 'unavailable'],
    ['too many tries', () => ({ status: 429, body: { code: 'federation_rate_limit' } }), 'rateLimited'],
  ])('cannot be had with %s', async (_, answer, phase) => {
    scene.shop.on(`${federated}/prepare`, answer);
    expect((await enter(bale)).phase).toBe(phase);
  });

  // The last value tells whether a session came along. A wrong code or a broken shop brings none,
  // but the other two do, and a session that is not taken has to be ended with a logout.
  test.each<[string, () => object, string, boolean]>([
    ['is wrong', () => ({ status: 401, body: { code: 'federation_denied' } }), 'denied', false],
    ['meets a broken shop', () => ({ status: 500 }), 'uncertain', false],
    ['brings half a session', () => site(session({ token_type: 'Basic' })), 'uncertain', true],
    ['brings a session that a cache may have kept', () => site(session(), 'private'), 'uncertain', true],
  ])('that %s signs nobody in', async (_, answer, phase, isEnded) => {
    scene.shop.on(`${federated}/complete`, answer);
    const login = await enter(bale);
    await login.submitPrivateCode('abcdef123456', seen);
    expect([login.phase, scene.auth.signedIn, scene.auth.busy]).toEqual([phase, false, false]);
    expect(scene.sent('/auth/logout')).toHaveLength(isEnded ? 1 : 0);
  });

  test('is good for five minutes, also while it is being typed', async () => {
    const login = await enter(bale);
    await scene.clock.advance(299_999);
    expect(login.phase).toBe('waiting');
    // 299,999 and 1 make the full 300 seconds. Nobody calls the login here, so it is its own timer
    // that ends it.
    await scene.clock.advance(1);
    expect(login.phase).toBe('expired');
  });
});

describe('the end comes at once', () => {
  test.each<[string, () => unknown, string]>([
    ['the shop takes the bot away', () => scene.auth.configureNativeMessaging(offer([], [])), 'unavailable'],
    ['somebody signs in', () => scene.signIn(), 'cancelled'],
    ['somebody signs out', () => scene.auth.logout(), 'cancelled'],
  ])('when %s, and a session that comes later is ended at the shop', async (_, change, phase) => {
    const login = await enter(telegram);
    scene.shop.on(`${messaging}/status`, { body: { state: 'approved' } });
    // Holds back the session itself, so that the change falls between the request and its answer.
    const { asked, give } = scene.hold(`${messaging}/exchange`);
    await scene.clock.advance(2000);
    const signingIn = login.check(seen);
    // Without this wait the change could come before the request, and there would be no late
    // session to end.
    await asked;
    await change();
    give(session({ access_token: 'late', session_id: 'late' }));
    await signingIn;
    // The first end stands: the late answer tries to finish the login as `uncertain`, which is
    // ignored.
    expect(login.phase).toBe(phase);
    expect(scene.auth.busy).toBe(false);
    // Compared with `late` and not with nothing, because in one row somebody else is signed in by
    // now.
    expect(scene.auth.sessionIdentity).not.toBe('late');
    // Looks for this one logout among any others that the change itself may have sent.
    expect(scene.sent('/auth/logout')).toContainEqual({ session_id: 'late' });
  });

  test('when the shopper leaves; the page is not redrawn while it closes', async () => {
    const login = await enter(telegram);
    const heard = vi.fn();
    scene.auth.addListener(heard);
    login.dispose();
    // Only the news is put off to a later task. The login has already let go, as `busy` shows
    // next.
    expect(heard).not.toHaveBeenCalled();
    expect(scene.auth.busy).toBe(false);
    await settle();
    expect(heard).toHaveBeenCalledOnce();
  });
});

test('a messenger that is missing can be looked for again', async () => {
  const login = scene.auth.startMessagingLogin(telegram);
  await login?.begin();
  expect(await login?.openBot(async () => false)).toBe(false);
  // A launcher that throws counts like one that returns false. Both leave the phase at `waiting`
  // and free the login for another try, which then succeeds.
  expect(await login?.openBot(() => Promise.reject(new Error('No messenger')))).toBe(false);
  expect(login).toMatchObject({ phase: 'waiting', botOpened: false });
  expect(await login?.openBot(async () => true)).toBe(true);
});
