/*
 * Checks which addresses lead to the local server with path, query and fragment kept; a longer
 * host that merely begins with the shop's stays unchanged.
 */
import { expect, test } from 'vitest';
import { browserAddress } from './shop-names.ts';

test.each([
  ['https://zelvora.example/product/5/?a=b#c', 'http://127.0.0.1:80/product/5/?a=b#c'],
  ['https://telegram.example/zelvora_bot?start=x', 'http://127.0.0.1:80/_bot/telegram?start=x'],
  ['https://zelvora.example.org/a', 'https://zelvora.example.org/a'],
  ['tel:+982100000000', 'tel:+982100000000'],
])('a browser on this machine finds %s at %s', (address, found) => {
  expect(browserAddress(80, address)).toBe(found);
});
