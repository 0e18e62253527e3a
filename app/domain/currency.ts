import { persianDecimal } from '../base/persian-decimal.ts';

const names: ReadonlyMap<string, string> = new Map([
  ['IRT', 'تومان'],
  ['IRR', 'ریال'],
]);

/** What stands behind an amount: one that has no Persian name goes by its symbol, if there is one, or its code. */
export function currencyName(code: string, symbol = code): string {
  return names.get(code) ?? symbol;
}

/** An amount as the shopper reads it: «۱۲٬۵۰۰ تومان». */
export function moneyText(amount: number | bigint, ...currency: Parameters<typeof currencyName>): string {
  return `${persianDecimal(amount)} ${currencyName(...currency)}`;
}
