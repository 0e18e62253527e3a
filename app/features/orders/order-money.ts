import { parseDecimal, textForm } from '../../base/json.ts';
import { currencyName, moneyText } from '../../domain/currency.ts';

/** Formats an amount of an order with its currency. */
export function orderMoney(amount: unknown, currency: string): string {
  const value = parseDecimal(textForm(amount));
  return value === undefined ? `— ${currencyName(currency)}` : moneyText(value, currency);
}
