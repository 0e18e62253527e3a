import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { inspect } from 'node:util';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { shopNames } from '../../../host/shop-names.ts';
import { createTestPlatform, type TestPlatform } from '../../../host/test-platform.testing.ts';
import { type SampleShop, startSampleShop } from '../../../sample-shop/server.ts';
import { BoundedHttp } from '../../data/bounded-http.ts';
import { shopOrigin } from '../../data/shop-address.ts';
import { AuthController } from './auth-controller.ts';
import { PlatformNativeOtpWitness } from './native-otp-witness.ts';

const phone = '+989120000001';
let shop: SampleShop;
let devices: TestPlatform[];
let device: TestPlatform;
let auth: AuthController;

beforeEach(async () => {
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
  devices.push(made);
  return made;
}

/** The application as it starts on this phone. */
function start({ platform }: TestPlatform): AuthController {
  return new AuthController(shopOrigin.toString(), new BoundedHttp(platform.http), {
    platform,
    otpWitness: new PlatformNativeOtpWitness(platform.channels),
  });
}

function lastCode(to = phone): string {
  return shop.shop.textMessages.last.get(to)?.code ?? '';
}

async function signIn(who = auth, to = phone): Promise<void> {
  expect(await who.requestOtp(to, false)).toBe(true);
  expect(await who.verifyOtp(lastCode(to))).toBe(true);
}

test('a code opens the account, which stays open over a restart until the shopper leaves', async () => {
  expect(await auth.requestOtp('۰۹۱۲۰۰۰۰۰۰۱', false)).toBe(true);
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

  auth = start(device);
  await auth.restore();
  expect(auth.signedIn).toBe(false);
});

test('a device that another one signs out finds it out with its next question', async () => {
  const tablet = start(newDevice());
  await signIn();
  await signIn(tablet);
  expect(await auth.logout({ sessionId: tablet.sessionIdentity ?? '' })).toBe(true);
  await expect(tablet.sessions()).rejects.toMatchObject({ status: 401 });
  expect(tablet.signedIn).toBe(false);
  expect(await auth.sessions()).toHaveLength(1);
});

test('what happens to the account is heard at once', async () => {
  await signIn();
  const start = await auth.readAccountEventStream(0);
  expect(start).toMatchObject({ events: [], reset: true });
  const news = auth.readAccountEventStream(Number(start.cursor));
  shop.shop.events.publish('order.updated', {}, { account: 102 });
  shop.shop.events.publish('order.updated', {}, { account: 101, eventId: 'wp-panel:5' });
  expect(await news).toMatchObject({
    reset: false,
    events: [{ event: 'order.updated', event_id: 'wp-panel:5' }],
  });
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
  await expect(auth.refreshProfile()).rejects.toMatchObject({ body: { code: 'account_suspended' } });
  expect(auth.accountSuspension?.reason).toContain('پشتیبانی');
});

test('lost answers cost nothing but time', async () => {
  shop.shop.faults.plan('POST /app-api/auth/otp/request', { kind: 'drop-answer' });
  expect(await auth.requestOtp(phone, false)).toBe(false);
  const code = lastCode();
  expect(await auth.requestOtp(phone, false)).toBe(true);
  expect(lastCode()).toBe(code);
  shop.shop.faults.plan('POST /app-api/auth/otp/verify', { kind: 'drop-answer' });
  expect(await auth.verifyOtp(code)).toBe(false);
  expect(await auth.verifyOtp(code)).toBe(true);
});

test('nothing secret is written anywhere in clear', async () => {
  const written: unknown[] = [];
  for (const name of ['log', 'warn', 'error', 'info', 'debug'] as const) {
    vi.spyOn(console, name).mockImplementation((...texts) => void written.push(...texts));
  }
  await signIn();
  const secrets = [lastCode(), phone.slice(3), auth.accessToken ?? ''];
  const failures: unknown[] = [];
  shop.shop.faults.plan('/app-api/*', { kind: 'refuse', status: 500 }, 2);
  await auth.sessions().catch((error) => failures.push(error));
  await auth.logout({ sessionId: 'x' }).catch((error) => failures.push(error));
  device.host.network.online = false;
  await auth.sessions().catch((error) => failures.push(error));
  expect(failures).toHaveLength(3);
  vi.restoreAllMocks();
  const text = inspect([written, failures], { depth: 9 }) + readFolder(device.host.folder.path);
  expect(text).toContain('begin_verify');
  for (const secret of secrets) expect(text).not.toContain(secret);
});

function readFolder(folder: string): string {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => readFileSync(join(entry.parentPath, entry.name), 'latin1'))
    .join();
}
