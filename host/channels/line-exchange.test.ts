/*
 * Runs the application's line exchange against the host's encryption. Each phone has a host of its
 * own, so no pairing is shared. The receiver creates a pairing, the sender seals for it and the
 * receiver opens; the tests disturb one of these steps at a time.
 */
import { expect, test } from 'vitest';
import { LineExchange } from '../../app/features/line-exchange/line-exchange.ts';
import { start } from '../test-scene.testing.ts';

const batch = {
  kind: 'order',
  lines: Array.from({ length: 20 }, (_, at) => ({
    productId: 2_147_483_600 + at,
    sku: 'A'.repeat(28),
    quantity: 9,
  })),
} as const;

function startPhone() {
  return new LineExchange(start().platform.channels);
}

test('the longest list passes to the phone that asked for it, and to no other', async () => {
  const [receiver, sender, listener] = [startPhone(), startPhone(), startPhone()];
  const pairing = await receiver.createPairing();
  // The host cuts the time to whole seconds and adds 150, so roughly 149 to 150 seconds are left
  // here.
  const left = LineExchange.expiresAt(pairing) - Date.now();
  expect(left).toBeGreaterThan(120_000);
  expect(left).toBeLessThanOrEqual(180_000);
  const envelope = await sender.seal(pairing, batch);
  // Without a pairing of its own the listener would be refused merely for having none, and the
  // comparison of ids would go untested.
  await listener.createPairing();
  await expect(listener.open(envelope)).rejects.toThrow('invalid_payload');
  await expect(sender.open(envelope)).rejects.toThrow('invalid_payload');
  expect(await receiver.open(envelope)).toEqual(batch);
  // Whoever has recorded both codes plays them again.
  await expect(receiver.open(envelope)).rejects.toThrow('invalid_payload');
  await receiver.createPairing();
  await expect(receiver.open(envelope)).rejects.toThrow('invalid_payload');
});

test('a guess ends the exchange, and so does closing it', async () => {
  const [receiver, sender] = [startPhone(), startPhone()];
  for (const disturb of [
    (id: string) => receiver.open(`zvdata:${id}:${'A'.repeat(120)}`).catch(() => undefined),
    () => receiver.close(),
  ]) {
    const pairing = await receiver.createPairing();
    const envelope = await sender.seal(pairing, batch);
    // The id is the 32 hex digits after the 7 characters of `zvpair:`, hence 7 to 39. A guess
    // needs the right id to get past the comparison.
    await disturb(pairing.slice(7, 39));
    await expect(receiver.open(envelope)).rejects.toThrow('invalid_payload');
  }
});

test('an envelope that was changed on its way does not open', async () => {
  const [receiver, sender] = [startPhone(), startPhone()];
  // The sealed bytes start at character 40. The key's 32 bytes take about 43 characters and the
  // nonce's 12 take 16, so 50 hits the key, 90 the nonce and 400 lies behind both.
  for (const place of [50, 90, 400]) {
    const envelope = await sender.seal(await receiver.createPairing(), batch);
    const changed = envelope[place] === 'A' ? 'B' : 'A';
    const forged = envelope.slice(0, place) + changed + envelope.slice(place + 1);
    await expect(receiver.open(forged)).rejects.toThrow('invalid_payload');
  }
});
