/*
 * Pins the token check to exactly 48 allowed characters, so that even a trailing line break is
 * refused.
 */
import { expect, test } from 'vitest';
import { MiniAppCustomerRoutes } from './mini-app-customer-routes.ts';

test.each([
  ['a'.repeat(48), true],
  ['a'.repeat(47), false],
  ['a'.repeat(49), false],
  [`${'a'.repeat(47)}+`, false],
  [`${'a'.repeat(48)}\n`, false],
])('%j', (token, valid) => {
  expect(MiniAppCustomerRoutes.validOrderDraft(token)).toBe(valid);
});
