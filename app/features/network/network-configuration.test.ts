/*
 * Tests what becomes of a proxy choice: what is stored, what is handed to the HTTP client and what
 * is refused. Most tests record the calls of `setProxy` in a list, while the last one sends real
 * requests to a local sample shop. Each `start` builds a new configuration over the same phone's
 * settings, which is how a restart is played.
 */
import { afterEach, expect, test } from 'vitest';
import { shopNames } from '../../../host/shop-names.ts';
import { createTestPlatform } from '../../../host/test-platform.testing.ts';
import { startSampleShop } from '../../../sample-shop/server.ts';
import { FormatError } from '../../base/errors.ts';
import { StoreRepository } from '../../data/store-repository.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import type { Platform } from '../../platform/platform.ts';
import { NetworkConfiguration } from './network-configuration.ts';

/**
 * Replaced after each test, so that no stored choice reaches the next one.
 */
let phone = createTestPlatform();
afterEach(async () => {
  await phone.dispose();
  phone = createTestPlatform();
});

/** The phone's settings, and the proxies that were put in force. */
function start(preferences: Partial<Platform['preferences']> = {}) {
  const inForce: (string | null)[] = [];
  const http = { setProxy: async (proxy: string | null) => void inForce.push(proxy) };
  // The phone's preferences are the prototype: a method given by the test covers the original, and
  // the others still reach the stored settings.
  const stored = Object.assign(Object.create(phone.platform.preferences), preferences);
  return { network: new NetworkConfiguration({ preferences: stored, http }), inForce };
}

test('the choice holds at once and after a restart, and is remembered while it is off', async () => {
  const { network, inForce } = start();
  await network.initialize();
  await network.save(true, '10.0.2.2', 65_535);
  // A separate configuration switches the proxy off but passes host and port on unchanged, so that
  // the restart below can find them.
  await start().network.save(false, network.proxyHost, network.proxyPort);
  const next = start();
  await next.network.initialize();
  expect(next.network).toMatchObject({ proxyEnabled: false, proxyHost: '10.0.2.2', proxyPort: 65_535 });
  await next.network.save(true, next.network.proxyHost, next.network.proxyPort);
  // Both lists begin with null for different reasons: in the first nothing was stored yet, in the
  // second the stored choice was off.
  expect([inForce, next.inForce]).toEqual([
    [null, '10.0.2.2:65535'],
    [null, '10.0.2.2:65535'],
  ]);
  // The host itself takes what was chosen.
  await new NetworkConfiguration(phone.platform).initialize();
});

// The limits are tried from just outside: 254 letters where 253 are allowed, and ports 0 and 65536
// around the range 1 to 65535.
test.each([
  ['', 8080],
  ['a b', 8080],
  ['a:80', 8080],
  ['a'.repeat(254), 8080],
  ['proxy', 0],
  ['proxy', 65_536],
])('«%s» with port %i is no proxy', async (host, port) => {
  const { network, inForce } = start();
  await expect(network.save(true, host, port)).rejects.toThrow(new FormatError('Invalid HTTP proxy'));
  expect([network.proxyHost, inForce]).toEqual(['', []]);
  // The same pair passes when the proxy is off, since host and port are checked only for one that
  // is to be used.
  await network.save(false, host, port);
  expect(inForce).toEqual([null]);
});

test('a choice that cannot be stored is told, and holds until the application ends', async () => {
  const { preferences } = phone.platform;
  // Stores the value but reports the opposite, so `save` sees a failure while the new host is
  // already there to be put in force.
  const setString = async (key: string, value: string) => !(await preferences.setString(key, value));
  const { network, inForce } = start({ setString });
  await expect(network.save(true, 'proxy', 3128)).rejects.toThrow('could not be stored');
  expect(inForce).toEqual(['proxy:3128']);
});

test('a proxy that nobody answers keeps the shop out of reach, open sockets included', async () => {
  const shop = await startSampleShop({ products: 30 });
  const { platform, dispose } = createTestPlatform({ names: shopNames(shop.port) });
  const repository = new StoreRepository(platform);
  const network = new NetworkConfiguration(platform);
  const isFresh = async () => {
    // Without this the next call might be answered from what was already loaded, and would say
    // nothing about the connection.
    repository.catalogQueryTransport.invalidateContext();
    return !(await repository.products(CatalogQuery.all, 1)).cached;
  };
  await repository.bootstrap();
  expect(await isFresh()).toBe(true);
  // Nothing is expected to listen on port 1 of this machine, so requests sent through it fail and
  // the products come from the cache.
  await network.save(true, '127.0.0.1', 1);
  expect(await isFresh()).toBe(false);
  await network.save(false, '127.0.0.1', 1);
  expect(await isFresh()).toBe(true);
  repository.dispose();
  await dispose();
  await shop.close();
});
