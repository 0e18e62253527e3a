/*
 * Takes one host and one shop through both ways of asking for a Google proof. Choices given by
 * command beforehand serve one request each, which is why 'refuse' is given twice. The last part
 * prepares none, so the request has to ask the window and can be cancelled while it waits.
 */
import { expect, test } from 'vitest';
import { FakeClock } from '../../app/base/fake-clock.testing.ts';
import { GoogleAccounts } from '../../sample-shop/state/google-accounts.ts';
import { ShopDatabase } from '../../sample-shop/state/shop-database.ts';
import { answerCommand } from '../commands.ts';
import { start } from '../test-scene.testing.ts';

const nonce = 'n'.repeat(32);

test('the shop believes the proof of a test person, who is chosen in a window or before', async () => {
  const { host, platform } = start();
  const shop = new GoogleAccounts(new ShopDatabase(), new FakeClock());
  host.phone.googleAccounts = shop;
  const ask = (method: string) => platform.channels.invoke('zelvora/google_accounts', method);
  const prove = () =>
    platform.channels.invoke('zelvora/platform', 'reauthenticateGoogle', {
      serverClientId: shop.clientId,
      nonce,
    });
  await platform.channels.invoke('zelvora/google_accounts', 'initialize', { serverClientId: shop.clientId });

  await answerCommand(host, ['google', 'mina@mail.example']);
  const { idToken } = (await prove()) as { idToken: string };
  expect(shop.read(idToken, nonce)).toBe('mina@mail.example');
  // A proof is bound to the nonce it was asked with: the same token fails with any other.
  expect(() => shop.read(idToken, 'another')).toThrow('google_refused');
  await answerCommand(host, ['google', 'refuse']);
  await expect(ask('authenticate')).rejects.toMatchObject({ code: 'canceled' });
  await answerCommand(host, ['google', 'refuse']);
  await expect(prove()).rejects.toMatchObject({ code: 'cancelled' });

  const asked = Promise.withResolvers<void>();
  const chosen = Promise.withResolvers<string | null>();
  // Plays the page's window: the choice stays open until `close` resolves it with null, which the
  // host takes for a refusal.
  platform.channels.handle('zelvora/host_window', (method) => {
    if (method === 'close') chosen.resolve(null);
    else asked.resolve();
    return method === 'close' ? null : chosen.promise;
  });
  const proving = prove();
  // Makes sure that the cancellation meets an open choice, not a request that has yet to ask.
  await asked.promise;
  await platform.channels.invoke('zelvora/platform', 'cancelGoogleReauthentication');
  await expect(proving).rejects.toMatchObject({ code: 'cancelled' });
});
