import { expect, test } from 'vitest';
import { persianDecimal } from './persian-decimal.ts';

test('numbers are written as the language has it, also those that need no format', () => {
  const format = new Intl.NumberFormat('fa', { maximumFractionDigits: 3 });
  for (const value of [0, 7, 999, 1000, 1_250_000, 12.5, -1200, 0.1234, 1e21, 10n ** 24n, Number.NaN]) {
    expect(persianDecimal(value)).toBe(format.format(value));
  }
});
