/*
 * Checks that the personal part of the widgets' data goes when its time is already over, and when
 * the application that sent it ends, while the offers stay.
 */
import { expect, test } from 'vitest';
import type { HostValue } from '../../app/platform/platform.ts';
import { createTestPlatform } from '../test-platform.testing.ts';

test("a person's widgets end with her session and with the application", async () => {
  const { host, platform, dispose } = createTestPlatform();
  const replace = (data: HostValue) => platform.channels.invoke('zelvora/home_widgets', 'replace', data);
  const offers = { products: [{ id: 1, name: 'Board' }] };
  await replace({ ...offers, expiresAt: Date.now() - 1, cart: ['Board × ۱'] });
  expect(host.widgets.data).toEqual(offers);
  await replace({ ...offers, expiresAt: Date.now() + 3_600_000, cart: ['Board × ۱'] });
  expect(host.widgets.data).toHaveProperty('cart');
  await dispose();
  // The data is dropped some time after the page has closed, so one look could come too early.
  await expect.poll(() => host.widgets.data).toEqual(offers);
});
