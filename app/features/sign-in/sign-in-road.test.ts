/*
 * Drives the sign-in code against a running sample shop and a test device, from the first code to
 * the restored session. Each test gets a fresh shop, device and controller; a restart replaces the
 * controller but keeps the device, and with it what was stored. The tests take codes and session
 * counts straight from the shop's own state and plan its faults there, then compare this with what
 * the controller shows. Afterwards the controller ends first, then the devices, then the shop they
 * talk to.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { inspect } from 'node:util';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { shopNames } from '../../../host/shop-names.ts';
import { createTestPlatform, type TestPlatform } from '../../../host/test-platform.testing.ts';
import { type SampleShop, startSampleShop } from '../../../sample-shop/server.ts';
import { systemClock } from '../../base/clock.ts';
import { BoundedHttp } from '../../data/bounded-http.ts';
import { shopOrigin } from '../../data/shop-address.ts';
import { AuthController } from './auth-controller.ts';
import { NativeMessenger } from './native-messenger.ts';
import { PlatformNativeOtpWitness } from './native-otp-witness.ts';
import { PhoneLinkController } from './phone-link-controller.ts';
import { RegistrationIdentity } from './registration-identity.ts';

const phone = '+989120000001';
const hour = 3_600_000;
/**
 * Offsets in milliseconds: half an hour is 1,800,000, and three years back are -94,608,000,000,
 * with leap days left out.
 */
const clocks: readonly (readonly [string, number])[] = [
  ['on a phone whose clock is right', 0],
  ['on one that is half an hour ahead', hour / 2],
  ['on one that is three years behind', -3 * 365 * 24 * hour],
];
let shop: SampleShop;
let devices: TestPlatform[];
let device: TestPlatform;
let auth: AuthController;
let clockAhead: number;

beforeEach(async () => {
  clockAhead = 0;
  // The shop must run before a device is made, because the device needs its port and its Google
  // accounts.
  shop = await startSampleShop({ products: 1 });
  devices = [];
  device = newDevice();
  auth = start(device);
});
afterEach(async () => {
  auth.dispose();
  await Promise.all(devices.map((known) => known.dispose()));
  await shop.close();
});

function newDevice(): TestPlatform {
  const made = createTestPlatform({ names: shopNames(shop.port) });
  made.host.phone.googleAccounts = shop.shop.google;
  // Remembered here so that a second device, such as the tablet below, is disposed of at the end
  // too.
  devices.push(made);
  return made;
}

/** The application as it starts on this phone, whose clock may be wrong. */
function start({ platform }: TestPlatform): AuthController {
  // The offset is added at each reading, so a test can still set it after `beforeEach` has started
  // a controller. Only `now` is shifted; the other members of the system clock stay as they are.
  const clock = { ...systemClock, now: () => Date.now() + clockAhead };
  const http = new BoundedHttp(platform.http, clock, platform.preferences);
  const made = new AuthController(shopOrigin.toString(), http, {
    platform,
    otpWitness: new PlatformNativeOtpWitness(platform.channels),
  });
  made.googleServerClientId = shop.shop.google.clientId;
  made.configureNativeMessaging(shop.shop.bootstrap);
  return made;
}

/** Ends this run of the application; the next one goes on with what it finds. */
async function restart(): Promise<void> {
  // The old controller ends before the new one starts on the same device. Objects made from the
  // old one, such as a phone link, do not move over to the new one.
  auth.dispose();
  auth = start(device);
  await auth.restore();
}

/** How many devices the shop believes to be signed in. */
function openSessions(): number {
  // Counts the sessions of all accounts together, so one left behind by any step shows up.
  return Number(shop.shop.database.one('SELECT count(*) AS count FROM account_sessions')?.count);
}

function lastCode(to = phone): string {
  return shop.shop.textMessages.last.get(to)?.code ?? '';
}

async function signIn(who = auth, to = phone): Promise<void> {
  expect(await who.requestOtp(to, false)).toBe(true);
  expect(await who.verifyOtp(lastCode(to))).toBe(true);
}

test('a code opens the account, which stays open over a restart until the shopper leaves', async () => {
  // Persian digits with a leading zero reach the same phone as the `+98` form under which
  // `lastCode` looks.
  expect(await auth.requestOtp('۰۹۱۲۰۰۰۰۰۰۱', false)).toBe(true);
  // Differs from the real code even if that happens to be 000000.
  const wrong = lastCode() === '000000' ? '111111' : '000000';
  expect(await auth.verifyOtp(wrong)).toBe(false);
  expect(auth.error).toBe('کد درست نیست. پیامک را دوباره ببینید.');
  expect(await auth.verifyOtp(lastCode())).toBe(true);
  const { sessionIdentity } = auth;
  auth.dispose();

  auth = start(device);
  await auth.restore();
  expect(auth).toMatchObject({ signedIn: true, sessionIdentity, phoneVerified: true });
  await auth.saveProfile({ display_name: 'سارا' });
  expect(await auth.sessions()).toEqual([
    { id: sessionIdentity, device_name: 'Zelvora Android', current: true },
  ]);
  expect(await auth.logout()).toBe(true);
  auth.dispose();

  // A new controller on the same device shows that signing out also emptied what is stored, not
  // just the memory of the old one.
  auth = start(device);
  await auth.restore();
  expect(auth.signedIn).toBe(false);
});

test('a device that another one signs out finds it out with its next question', async () => {
  const tablet = start(newDevice());
  await signIn();
  await signIn(tablet);
  expect(await auth.logout({ sessionId: tablet.sessionIdentity ?? '' })).toBe(true);
  // The tablet learns of its end from the 401 of this question, and then drops its own session.
  await expect(tablet.sessions()).rejects.toMatchObject({ status: 401 });
  expect(tablet.signedIn).toBe(false);
  expect(await auth.sessions()).toHaveLength(1);
});

test('what happens to the account is heard at once', async () => {
  await signIn();
  const start = await auth.readAccountEventStream(0);
  expect(start).toMatchObject({ events: [], reset: true });
  // Not awaited yet: the question is under way while the events are published. The event for
  // account 102 comes first and must not appear in the answer.
  const news = auth.readAccountEventStream(Number(start.cursor));
  shop.shop.events.publish('order.updated', {}, { account: 102 });
  shop.shop.events.publish('order.updated', {}, { account: 101, eventId: 'wp-panel:5' });
  expect(await news).toMatchObject({
    reset: false,
    events: [{ event: 'order.updated', event_id: 'wp-panel:5' }],
  });
  // Asking again from the new cursor must not tell the same event twice.
  const quiet = await auth.request('GET', `/account/events?cursor=${(await news).cursor}&wait=0`);
  expect(quiet).toMatchObject({ events: [], has_more: false });
});

test('the shop says who administers it and who is suspended', async () => {
  await signIn(auth, '+989120000003');
  await auth.refreshProfile();
  expect(auth.allowsNativeAdmin('admin_product_title')).toBe(true);
  await auth.logout();
  await signIn(auth, '+989120000002');
  expect(auth.allowsNativeAdmin('admin_product_title')).toBe(false);
  // The suspended shopper could sign in with a code, yet the profile is refused, and the
  // controller keeps the reason for the screens.
  await expect(auth.refreshProfile()).rejects.toMatchObject({ body: { code: 'account_suspended' } });
  expect(auth.accountSuspension?.reason).toContain('پشتیبانی');
});

test('lost answers cost one more press, and leave no session behind', async () => {
  // The answer is lost after the code was sent, so the second press has to lead to the same code.
  shop.shop.faults.plan('POST /app-api/auth/otp/request', { kind: 'drop-answer' });
  expect(await auth.requestOtp(phone, false)).toBe(false);
  const code = lastCode();
  expect(await auth.requestOtp(phone, false)).toBe(true);
  expect(lastCode()).toBe(code);
  shop.shop.faults.plan('POST /app-api/auth/otp/verify', { kind: 'drop-answer' });
  expect(await auth.verifyOtp(code)).toBe(false);
  expect(await auth.verifyOtp(code)).toBe(true);
  // The verification was sent twice, yet one session remains.
  expect(openSessions()).toBe(1);
});

test.each(clocks)(
  'a Google account finds its way to a new account, with a restart between any two steps, %s',
  async (_, ahead) => {
    clockAhead = ahead;
    await restart();
    const newcomer = '+989125550000';
    // One choice for each of the next three presses, in this order. Refusing leaves no message, a
    // broken answer does, and the third goes on with an account.
    device.host.phone.googleChoices.push('refuse', 'broken', 'kian@mail.example');
    expect([await auth.signInWithGoogle(), auth.error]).toEqual([false, undefined]);
    expect([await auth.signInWithGoogle(), auth.error]).toEqual([
      false,
      'حساب Google تأیید نشد. دوباره تلاش کنید.',
    ]);
    await auth.signInWithGoogle();
    await restart();
    expect(auth.googleContinuation?.existingAccountDetected).toBe(false);
    expect(await auth.requestOtp(newcomer, false)).toBe(true);
    await restart();
    // False although the code is right: this phone has no account yet, so registration has to
    // follow.
    expect(await auth.verifyOtp(lastCode(newcomer), { linkConsent: true })).toBe(false);
    await restart();
    const kian = new RegistrationIdentity('kian', 'کیان', true);
    shop.shop.faults.plan('POST /app-api/auth/register', { kind: 'drop-answer' });
    expect(await auth.register(kian, true, true)).toBe(false);
    await restart();
    // Sent from what the new controller restored and not from `kian`, which proves that the names,
    // the consent to link and the accepted terms survive the restart.
    expect(
      await auth.register(auth.registrationIdentity, auth.linkConsent, auth.registrationTermsAccepted),
    ).toBe(true);
    expect(auth.profile).toMatchObject({ display_name: 'کیان', identity: { google_linked: true } });
    expect(openSessions()).toBe(1);

    await auth.logout();
    shop.shop.switches.set('fresh_google_required', 1);
    device.host.phone.googleChoices.push('kian@mail.example', 'kian@mail.example');
    expect(await auth.signInWithGoogle()).toBe(true);
    expect(openSessions()).toBe(1);
  },
);

test('an account without a phone gets one, or changes to the account that has it', async () => {
  device.host.phone.googleChoices.push('nima@mail.example');
  expect(await auth.signInWithGoogle()).toBe(true);
  const link = new PhoneLinkController(auth);
  await link.refreshEligibility();
  expect(await link.request(phone, false)).toBe(true);
  // The code is right, but the phone belongs to another account, so the link asks for a decision
  // instead of being made.
  expect(await link.verify(lastCode())).toBe(false);
  expect(link).toMatchObject({ reviewRequired: true, resolutionPhone: phone });

  // The pending sign-in has a controller of its own. The Google account stays signed in beside it,
  // which is why the shop counts two sessions before the commit.
  const pending = auth.createPendingPhoneSignIn(phone);
  await signIn(pending.auth);
  expect(openSessions()).toBe(2);
  expect(await pending.commit(() => true)).toBe(true);
  // Cancelling after the commit must not undo it: the phone's account stays, also over a restart.
  pending.cancel();
  expect(auth.profile.display_name).toBe('سارا احمدی');
  await restart();
  expect(auth.profile.display_name).toBe('سارا احمدی');
});

test('a proof of who this is lasts a while; then Google is asked again', async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => undefined);
  // Used in order: the first signs in, the second is an account that is not linked and so proves
  // nothing, the third matches.
  device.host.phone.googleChoices.push('leila@mail.example', 'nima@mail.example', 'leila@mail.example');
  await auth.signInWithGoogle();
  const link = new PhoneLinkController(auth);
  await link.refreshEligibility();
  expect(link).toMatchObject({ reviewRequired: true, reauthRequired: false });
  expect([await auth.reauthenticateGoogle(), auth.error]).toEqual([
    false,
    'این Google به حساب شما متصل نیست.',
  ]);
  expect(await auth.reauthenticateGoogle()).toBe(true);
  link.changePhone();
  await link.refreshEligibility();
  await link.request('+989125550001', false);
  expect(await link.verify(lastCode('+989125550001'))).toBe(true);
  expect(auth.phoneVerified).toBe(true);
});

test('the bots sign in, by a confirmation or by a code', async () => {
  const { bots } = shop.shop;
  const enter = async (messenger: NativeMessenger) => {
    const login = auth.startMessagingLogin(messenger);
    let start = '';
    await login?.begin();
    // Catches the link in place of opening it and keeps its `start` value, by which the shop's
    // bots know this login.
    await login?.openBot(async (link) => {
      start = new URL(link).searchParams.get('start') ?? '';
      return true;
    });
    return { login, start };
  };
  const seen = () => true;
  const telegram = await enter(NativeMessenger.telegram);
  expect(bots.visited(telegram.start)?.comparisonCode).toBe(telegram.login?.comparisonCode);
  bots.answer(telegram.start, 101);
  // Checks again until the bot's confirmation has arrived; a check that finds nothing yet just
  // leads to another try.
  await expect.poll(() => telegram.login?.check(seen).then(() => auth.signedIn)).toBe(true);
  await auth.logout();

  const bale = await enter(NativeMessenger.bale);
  // Here the bot's answer is a code that the shopper brings back, so no polling is needed.
  await bale.login?.submitPrivateCode(bots.answer(bale.start, 101) ?? '', seen);
  expect(auth.profile.display_name).toBe('سارا احمدی');
  expect(openSessions()).toBe(1);
});

test('nothing secret is written anywhere in clear', async () => {
  const written: unknown[] = [];
  for (const name of ['log', 'warn', 'error', 'info', 'debug'] as const) {
    // Keeps what would have been printed in an array of its own, so it outlasts the restoring of
    // the mocks below.
    vi.spyOn(console, name).mockImplementation((...texts) => void written.push(...texts));
  }
  await signIn();
  // `slice(3)` leaves 9120000001, which is found in the `+98` form as well as in the one with a
  // leading zero.
  const secrets = [lastCode(), phone.slice(3), auth.accessToken ?? ''];
  const failures: unknown[] = [];
  // Refuses two requests, the list of sessions and the sign-out; the third failure comes from the
  // network being off.
  shop.shop.faults.plan('/app-api/*', { kind: 'refuse', status: 500 }, 2);
  await auth.sessions().catch((error) => failures.push(error));
  await auth.logout({ sessionId: 'x' }).catch((error) => failures.push(error));
  device.host.network.online = false;
  await auth.sessions().catch((error) => failures.push(error));
  expect(failures).toHaveLength(3);
  vi.restoreAllMocks();
  const text = inspect([written, failures], { depth: 9 }) + readFolder(device.host.folder.path);
  // Shows that something was captured at all; with an empty log the checks for secrets would prove
  // little.
  expect(text).toContain('begin_verify');
  for (const secret of secrets) expect(text).not.toContain(secret);
});

function readFolder(folder: string): string {
  // Goes through subfolders too. `latin1` turns each byte into one character, so binary files can
  // be searched for the plain digits and letters of a secret.
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => readFileSync(join(entry.parentPath, entry.name), 'latin1'))
    .join();
}
