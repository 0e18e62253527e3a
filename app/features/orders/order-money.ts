import { parseDecimal, textForm } from '../../base/json.ts';
import { persianDecimal } from '../../base/persian-decimal.ts';

const units: ReadonlyMap<string, string> = new Map([
  ['IRT', 'تومان'],
  ['IRR', 'ریال'],
]);

/** An amount of an order with its currency, as the shopper reads it. */
export function orderMoney(amount: unknown, currency: string): string {
  const value = parseDecimal(textForm(amount));
  return `${value === undefined ? '—' : persianDecimal(value)} ${units.get(currency) ?? currency}`;
}
