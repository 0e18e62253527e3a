/*
 * Covers which payments yield a transfer and how the account fields are cleaned, ordered and left
 * out.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { bankTransferOf } from './bank-transfer.ts';

test('a transfer is described by what the shop says of it, and only while it is awaited', () => {
  const payment: JsonObject = {
    status: 'awaiting_bank_transfer',
    instructions: '<p> </p>',
    bank_accounts: [{ iban: 'IR1', bank_name: ' بانک ', note: 'x' }, { iban: 5 }, 'x'],
  };
  // Markup without text becomes empty. Fields follow the fixed order, not the shop's, and `note`,
  // the number 5 and the bare 'x' yield nothing.
  expect(bankTransferOf(payment)).toMatchObject({
    instructions: '',
    accounts: [
      [
        { key: 'bank_name', value: 'بانک', isCode: false },
        { key: 'iban', value: 'IR1', isCode: true },
      ],
    ],
  });
  // Neither instructions nor a readable field remain.
  expect(bankTransferOf({ ...payment, bank_accounts: [{ iban: 5 }] })).toBeUndefined();
  expect(bankTransferOf({ ...payment, status: 'paid' })).toBeUndefined();
});
