/*
 * Checks that a draft token has exactly 48 characters of its alphabet, without even a trailing
 * line break.
 */
import { expect, test } from 'vitest';
import { validOrderDraft } from './valid-order-draft.ts';

test.each([
  ['a'.repeat(48), true],
  ['a'.repeat(47), false],
  ['a'.repeat(49), false],
  [`${'a'.repeat(47)}+`, false],
  [`${'a'.repeat(48)}\n`, false],
])('%j', (token, valid) => {
  expect(validOrderDraft(token)).toBe(valid);
});
