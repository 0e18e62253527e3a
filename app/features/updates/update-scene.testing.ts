/*
 * Starts a sample shop with release 2 published and a test phone that finds the shop under the
 * store's host name, then hands both to the test. It must be called inside a running test, because
 * the teardown is registered there: the phone goes first, then the shop.
 */
import { onTestFinished } from 'vitest';
import { createTestPlatform, type TestPlatformOptions } from '../../../host/test-platform.testing.ts';
import { startSampleShop } from '../../../sample-shop/server.ts';
import { buildSettings } from '../../base/build-settings.ts';
import { DirectUpdateConfiguration } from './direct-update-configuration.ts';

export const { canonicalManifest } = DirectUpdateConfiguration;

/** A phone with version 1, and the shop that has published version 2 in a small package. */
export async function openUpdateScene(options: TestPlatformOptions & { bytes?: number } = {}) {
  const shop = await startSampleShop({ products: 1 });
  const { releases } = shop.shop;
  releases.publish(2, options.bytes ?? 700_000);
  // The options come last, so names given by a caller replace this mapping.
  const phone = createTestPlatform({ names: { [buildSettings.storeHost]: shop.port }, ...options });
  const { updates } = phone.host;
  updates.conditions.bytesPerSecond = 1e9;
  updates.conditions.installerMs = 0;
  updates.packageOf = (version) => releases.installed(version);
  onTestFinished(async () => {
    await phone.dispose();
    await shop.close();
  });
  return { ...phone, shop: shop.shop, releases, updates };
}
