/*
 * Runs `LineExchange` over a channel that gives one fixed reply and records its calls. The tests
 * thus see both what is thrown and what has reached the phone: input refused beforehand leaves the
 * record empty, while a bad reply is refused only after the call. The messages tell which check
 * has failed.
 */
import { expect, test } from 'vitest';
import { FormatError } from '../../base/errors.ts';
import type { HostValue } from '../../platform/platform.ts';
import type { ExchangeBatch, ExchangeLine } from './exchange-batch.ts';
import { LineExchange } from './line-exchange.ts';

/**
 * Eight hex digits for the end in seconds, then 12 × 2 more to make up the 32 of an exchange
 * number.
 */
const id = `6d1b2c00${'0a'.repeat(12)}`;
const pairing = `zvpair:${id}:${'0f'.repeat(32)}`;
/**
 * 10 × 4 = 40 letters, the shortest sealed part that is allowed.
 */
const envelope = `zvdata:${id}:${'aZ-_'.repeat(10)}`;

function exchangeWith(reply: HostValue) {
  const calls: unknown[][] = [];
  const exchange = new LineExchange({
    invoke: async (...call) => {
      calls.push(call);
      return reply;
    },
  });
  return { exchange, calls };
}

const row = (productId: number, sku = '', quantity = 1): ExchangeLine => ({ productId, sku, quantity });
/** A payload of exactly so many letters in 20 rows. */
function payloadOfLength(length: number): string {
  // The fullest rows have 10 + 1 + 32 + 1 + 4 = 48 letters. With the kind and a line break before
  // each row that makes 8 + 20 × 49 = 988, more than any length asked for here.
  const rows = Array.from({ length: 20 }, (_, at) => `${1_000_000_000 + at}:${'A'.repeat(32)}:9999`);
  let payload = ['products', ...rows].join('\n');
  // Each pass takes one A from the first row that still has one. The rows stay valid, since an
  // item code may be empty: for 930 letters the first row loses all 32 and the second 26.
  while (payload.length > length) payload = payload.replace(/A(?=:9999)/, '');
  return payload;
}

test.each<[string, ExchangeBatch]>([
  ['products\n5::1', { kind: 'products', lines: [row(5)] }],
  [
    'order\n2147483647:a.B_c-9:9999\n1:x:10',
    { kind: 'order', lines: [row(2_147_483_647, 'a.B_c-9', 9999), row(1, 'x', 10)] },
  ],
])('%j is a list', async (payload, batch) => {
  const { exchange, calls } = exchangeWith(payload);
  expect(await exchange.open(envelope)).toEqual(batch);
  expect(calls).toEqual([['zelvora/line-exchange', 'open', envelope]]);
});

test('the longest payload has 930 letters', async () => {
  expect((await exchangeWith(payloadOfLength(930)).exchange.open(envelope)).lines).toHaveLength(20);
});

// The checks run from the outside inwards: a text at all, its length, the kind and the number of
// rows, the form of a row, then its product. So 931 line breaks fail by size before any row is
// read. A trailing line break makes an empty last row, which has no valid form, and a carriage
// return after the kind makes the kind unknown.
test.each([
  [null, 'invalid_payload'],
  [payloadOfLength(931), 'packet_size'],
  ['\n'.repeat(931), 'packet_size'],
  ['', 'invalid_lines'],
  ['products', 'invalid_lines'],
  ['Products\n5::1', 'invalid_lines'],
  [`products${'\n5::1'.repeat(21)}`, 'invalid_lines'],
  ['products\n', 'invalid_line'],
  ['products\n5::1\n', 'invalid_line'],
  ['products\r\n5::1', 'invalid_lines'],
  ['products\n5::1\r\n6::1', 'invalid_line'],
  ['products\n0::1', 'invalid_line'],
  ['products\n05::1', 'invalid_line'],
  ['products\n5::0', 'invalid_line'],
  ['products\n5::10000', 'invalid_line'],
  [`products\n5:${'A'.repeat(33)}:1`, 'invalid_line'],
  ['products\n5:ب:1', 'invalid_line'],
  ['products\n2147483648::1', 'invalid_product'],
  ['products\n5:a:1\n5:b:2', 'invalid_product'],
])('%j is no list', async (payload, message) => {
  await expect(exchangeWith(payload).exchange.open(envelope)).rejects.toThrow(new FormatError(message));
});

test('what is no code never reaches the phone', async () => {
  const { exchange, calls } = exchangeWith(envelope);
  const batch: ExchangeBatch = { kind: 'products', lines: [row(5)] };
  const withLines = (lines: readonly ExchangeLine[]) => exchange.seal(pairing, { kind: 'products', lines });
  await expect(exchange.seal(pairing.toUpperCase(), batch)).rejects.toThrow('invalid_transfer');
  await expect(exchange.seal(`${pairing}0`, batch)).rejects.toThrow('invalid_transfer');
  await expect(withLines([])).rejects.toThrow('invalid_transfer');
  await expect(withLines(Array.from({ length: 21 }, (_, at) => row(at + 1)))).rejects.toThrow(
    'invalid_transfer',
  );
  // Unchecked, this item code would add a second row to the payload, so codes are tested before
  // the text is built.
  await expect(withLines([row(5, 'a\n6::1')])).rejects.toThrow('invalid_transfer');
  // This and the next two pass the first check and are refused only when `seal` decodes its own
  // payload.
  await expect(withLines([row(5), row(5)])).rejects.toThrow('invalid_product');
  await expect(withLines([row(1.5)])).rejects.toThrow('invalid_line');
  await expect(
    withLines(Array.from({ length: 20 }, (_, at) => row(2_000_000_000 + at, 'A'.repeat(32), 1000))),
  ).rejects.toThrow('packet_size');
  // One letter too few and one too many for the range of 40 to 1400.
  for (const sealed of [39, 1401]) {
    await expect(exchange.open(`zvdata:${id}:${'a'.repeat(sealed)}`)).rejects.toThrow('invalid_reply');
  }
  // None of the refusals above has invoked the channel, so the valid batch below makes the first
  // and only call.
  expect(calls).toEqual([]);
  expect(await exchange.seal(pairing, batch)).toBe(envelope);
  expect(calls).toEqual([['zelvora/line-exchange', 'seal', { pairing, payload: 'products\n5::1' }]]);
});

test('what the phone answers is checked', async () => {
  const batch: ExchangeBatch = { kind: 'products', lines: [row(5)] };
  // The last reply is a well-formed envelope, but one digit of its number differs from the pairing
  // code's.
  for (const reply of [null, 'zvdata', envelope.replace('0a', '0b')]) {
    await expect(exchangeWith(reply).exchange.seal(pairing, batch)).rejects.toThrow('invalid_reply');
  }
  for (const reply of [null, envelope, pairing.toUpperCase()]) {
    await expect(exchangeWith(reply).exchange.createPairing()).rejects.toThrow('invalid_pairing');
  }
  // A reply that is neither null nor a text is a `TypeError`, not a `FormatError`, for each of the
  // three calls.
  const { exchange } = exchangeWith(7);
  for (const call of [
    () => exchange.createPairing(),
    () => exchange.seal(pairing, batch),
    () => exchange.open(envelope),
  ]) {
    await expect(call()).rejects.toThrow(TypeError);
  }
});

test('a code says itself when it ends', () => {
  expect(LineExchange.expiresAt(pairing)).toBe(0x6d1b2c00 * 1000);
  expect(LineExchange.expiresAt(envelope)).toBe(0x6d1b2c00 * 1000);
  // Eight leading zeros are a valid end at the very start of 1970, not an error.
  expect(LineExchange.expiresAt(`zvpair:${'0'.repeat(32)}:${'0'.repeat(64)}`)).toBe(0);
  // The bare number lacks the prefix and the last part, so it is neither kind of code.
  expect(() => LineExchange.expiresAt(id)).toThrow('invalid_packet');
});
