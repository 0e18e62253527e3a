/*
 * Answers a manifest request with blanks that go on until the connection is destroyed, and expects
 * `check` to give up and `status` to report `manifest_unavailable`.
 */
import { expect, test } from 'vitest';
import { DirectUpdateConfiguration } from '../app/features/updates/direct-update-configuration.ts';
import { serve } from './test-scene.testing.ts';

test('a release manifest without an end does not fill the phone', async () => {
  const { host } = await serve((_, response) => {
    const goOn = () => response.write(' '.repeat(65_536), () => response.destroyed || setImmediate(goOn));
    goOn();
  });
  host.updates.configure(DirectUpdateConfiguration.canonicalManifest);
  await host.updates.check();
  expect((await host.updates.status()).error_code).toBe('manifest_unavailable');
});
