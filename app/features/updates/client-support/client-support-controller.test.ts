import { afterEach, expect, test } from 'vitest';
import { shopNames } from '../../../../host/shop-names.ts';
import { createTestPlatform, type TestPlatform } from '../../../../host/test-platform.testing.ts';
import { setSupportedVersions } from '../../../../sample-shop/routes/client-support.ts';
import { startSampleShop } from '../../../../sample-shop/server.ts';
import { buildSettings } from '../../../base/build-settings.ts';
import { deferred } from '../../../base/deferred.ts';
import { FakeClock, settle } from '../../../base/fake-clock.testing.ts';
import type { ClientSupportResponse } from '../../../data/readers/bootstrap-reader.ts';
import { StoreRepository } from '../../../data/store-repository.ts';
import { ClientSupportController } from './client-support-controller.ts';

const day = 86_400_000;
const endings: (() => unknown)[] = [];
afterEach(async () => {
  for (const end of endings.splice(0).reverse()) await end();
});

/** The shop's answer to version 120. */
function answer(status: string, latest: number | null, minimum: number | null): ClientSupportResponse {
  const support = {
    schema: 1,
    distribution: 'direct',
    installed_version_code: 120,
    latest_version_code: latest,
    minimum_supported_version_code: minimum,
    status,
    update_source: latest === null ? null : 'direct',
  };
  return {
    statusCode: 200,
    body: JSON.stringify({ client_support: support }),
    age: undefined,
    cacheControl: 'no-store',
  };
}
const supported = answer('supported', 120, null);
const unsupported = answer('unsupported_version', 131, 130);

class Phone {
  readonly clock = new FakeClock((buildSettings.releaseTime + 5 * 86_400) * 1000);
  readonly test: TestPlatform;
  version = 120;
  /** What the shop says next; nothing: it is out of reach. */
  shop: () => Promise<ClientSupportResponse> | ClientSupportResponse = () => supported;
  asked = 0;

  constructor() {
    this.test = createTestPlatform();
    endings.push(this.test.dispose);
    this.test.host.channels.answer('zelvora/platform', {
      appVersion: () => ({
        package_name: buildSettings.applicationId,
        version_code: this.version,
        version_name: '1.2',
        install_epoch_seconds: buildSettings.releaseTime + 86_400,
      }),
    });
  }

  /** The application starts, on what the last one has left. */
  start(enabled = true): ClientSupportController {
    return new ClientSupportController({
      enabled,
      preferences: this.test.platform.preferences,
      channels: this.test.platform.channels,
      request: async () => {
        this.asked++;
        return this.shop();
      },
      clock: this.clock,
    });
  }
}

const unreachable = () => Promise.reject(new Error('no network'));

test('a version that the shop no longer serves stays locked until a newer one is installed', async () => {
  const phone = new Phone();
  phone.shop = () => unsupported;
  const first = phone.start();
  expect(first).toMatchObject({ blocksStore: false, showPendingVisit: true });
  await first.refresh();
  expect(first).toMatchObject({ requiresUpdate: true, blocksStore: true, hasVerifiedLock: true });

  // Offline, over a restart, and when the shop can't tell.
  phone.shop = unreachable;
  const second = phone.start();
  expect(second.blocksStore).toBe(true);
  await second.refresh();
  expect(second).toMatchObject({ requiresUpdate: true, failure: 'connection' });
  phone.shop = () => answer('unknown', null, null);
  await second.refresh();
  expect(second).toMatchObject({ requiresUpdate: true, failure: undefined });

  phone.version = 130;
  phone.shop = unreachable;
  const updated = phone.start();
  await updated.refresh();
  expect(updated).toMatchObject({ requiresUpdate: false, blocksStore: false });
  expect(phone.start().requiresUpdate).toBe(false);
});

test('the shop ends a lock by serving the version again', async () => {
  const phone = new Phone();
  await phone.test.platform.preferences.setInt('client_support.direct.required_minimum', 130);
  const support = phone.start();
  await support.refresh();
  expect(support).toMatchObject({ requiresUpdate: false, projection: { status: 'supported' } });
});

test.each([0, 2_100_000_001, '130'])('a stored minimum of %j locks nothing', async (minimum) => {
  const phone = new Phone();
  const { preferences } = phone.test.platform;
  const key = 'client_support.direct.required_minimum';
  await (typeof minimum === 'string'
    ? preferences.setString(key, minimum)
    : preferences.setInt(key, minimum));
  expect(phone.start().requiresUpdate).toBe(false);
});

const failures: [string, string | undefined, Partial<ClientSupportResponse> | 'no network' | 'silence'][] = [
  ['a cached answer', 'invalidResponse', { age: '5' }],
  ['an unreadable age', 'invalidResponse', { age: 'new' }],
  ['an answer that caches may keep', 'invalidResponse', { cacheControl: 'no-cache' }],
  ['an answer without a word on caches', 'invalidResponse', { cacheControl: undefined }],
  ['several words on caches', undefined, { cacheControl: 'private, No-Store', age: '0' }],
  ['no JSON', 'invalidResponse', { body: '<html>' }],
  ['a refused sign-in', 'authentication', { statusCode: 403 }],
  ['a broken shop', 'service', { statusCode: 500 }],
  ['no network', 'connection', 'no network'],
  ['no answer in 10 seconds', 'connection', 'silence'],
];
test.each(failures)('%s: %s', async (_, failure, change) => {
  const phone = new Phone();
  phone.shop = () => {
    if (change === 'no network') return unreachable();
    if (change === 'silence') return new Promise(() => undefined);
    return { ...supported, ...change };
  };
  const support = phone.start();
  const done = support.refresh();
  await settle();
  expect(support).toMatchObject({ loading: change === 'silence', blocksStore: change === 'silence' });
  await phone.clock.advance(10_000);
  await done;
  expect(support).toMatchObject({ failure, loading: false, blocksStore: false });
  expect(support.projection === undefined).toBe(failure !== undefined);
});

test('a phone that does not know its version is told apart from a lost connection', async () => {
  const phone = new Phone();
  phone.test.host.channels.silence('zelvora/platform', 'appVersion');
  const support = phone.start();
  await support.refresh();
  expect(support.failure).toBe('invalidResponse');
  phone.version = 0;
  await support.refresh();
  expect(support).toMatchObject({ failure: 'invalidResponse', installed: undefined });
  expect(phone.asked).toBe(0);
});

test('the store waits for the first check, but not for somebody who was here this week', async () => {
  const phone = new Phone();
  const held = async (support: ClientSupportController) => {
    let blocked = false;
    const note = () => {
      blocked ||= support.blocksStore;
    };
    support.addListener(note);
    await support.refresh();
    support.removeListener(note);
    return blocked;
  };
  const first = phone.start();
  expect(await held(first)).toBe(true);
  // A guest is held once; whoever has an account at every return.
  const comeBack = async () => {
    first.setForeground(false);
    first.setForeground(true);
    const blocked = first.blocksStore;
    await first.refresh();
    return blocked;
  };
  expect(await comeBack()).toBe(false);
  first.noteSignIn();
  await phone.clock.advance(8 * day);
  expect(await comeBack()).toBe(true);
  expect(await comeBack()).toBe(false);

  expect(await held(phone.start())).toBe(false);
  await phone.clock.advance(30 * day);
  expect(await held(phone.start())).toBe(true);
  phone.clock.setWallClock(phone.clock.now() - day);
  expect(await held(phone.start())).toBe(true);
});

test('a check that the shopper leaves counts for nothing, and a new one follows her return', async () => {
  const phone = new Phone();
  const answers: ((response: ClientSupportResponse) => void)[] = [];
  phone.shop = () => new Promise((resolve) => answers.push(resolve));
  const support = phone.start();
  void support.refresh();
  await settle();
  support.setForeground(false);
  expect(support.loading).toBe(false);
  support.setForeground(true);
  answers[0]?.(unsupported);
  await settle();
  expect(support).toMatchObject({ requiresUpdate: false, loading: true });
  answers[1]?.(supported);
  await settle();
  expect(support).toMatchObject({ loading: false, projection: { status: 'supported' } });
  expect(phone.asked).toBe(2);
});

test('an installation whose origin is not confirmed is never checked', async () => {
  const phone = new Phone();
  await phone.test.platform.preferences.setInt('client_support.direct.required_minimum', 130);
  const support = phone.start(false);
  support.setAccountSuspended(true);
  await support.refresh();
  expect(support).toMatchObject({ blocksStore: false, requiresUpdate: false, accountSuspended: false });
  expect(phone.asked).toBe(0);
});

test('the shop itself is asked and understood', async () => {
  const sample = await startSampleShop({ products: 20 });
  endings.push(() => sample.close());
  const { platform, dispose } = createTestPlatform({ names: shopNames(sample.port) });
  endings.push(dispose);
  const repository = new StoreRepository(platform);
  endings.push(() => repository.dispose());
  const clock = new FakeClock();
  const support = new ClientSupportController({
    enabled: true,
    preferences: platform.preferences,
    channels: platform.channels,
    request: (distribution, versionCode) => repository.clientSupport(distribution, versionCode),
    clock,
  });
  for (const [versions, status, locked] of [
    [undefined, 'unknown', false],
    [{ latest: 5, minimum: 3 }, 'unsupportedVersion', true],
    [{ latest: 5 }, 'updateAvailable', false],
    [{ latest: 1 }, 'supported', false],
  ] as const) {
    setSupportedVersions(sample.shop, versions);
    await support.refresh();
    expect(support).toMatchObject({ failure: undefined, requiresUpdate: locked, projection: { status } });
  }
});

test.each<[string, Phone['shop']]>([
  ['out of reach', unreachable],
  ['busy', () => ({ ...supported, statusCode: 503 })],
])('a shop that was %s is asked again in silence, until there is an answer', async (_, shop) => {
  const phone = new Phone();
  phone.shop = shop;
  const support = phone.start();
  await support.refresh();
  const { failure } = support;
  const told: unknown[] = [];
  support.addListener(() => told.push(support.failure));
  await support.heal();
  expect([support.isCutOff, support.loading]).toEqual([true, false]);
  phone.shop = () => supported;
  await support.heal();
  expect(support).toMatchObject({ isCutOff: false, failure: undefined, projection: { status: 'supported' } });
  expect(new Set(told)).toEqual(new Set([failure, undefined]));
  expect(told.indexOf(undefined)).toBe(told.lastIndexOf(failure) + 1);
});

test('whoever leaves while a failed check is made up for gets a fresh one on her return', async () => {
  const phone = new Phone();
  phone.shop = unreachable;
  const support = phone.start();
  await support.refresh();
  const answer = deferred<ClientSupportResponse>();
  phone.shop = () => answer.promise;
  void support.heal();
  await settle();
  support.setForeground(false);
  support.setForeground(true);
  phone.shop = () => supported;
  answer.resolve({ ...supported, statusCode: 503 });
  await settle();
  expect(support).toMatchObject({ failure: undefined, projection: { status: 'supported' } });
});
