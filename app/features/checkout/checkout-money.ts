import { intValue, type JsonObject, objectMap, textForm } from '../../base/json.ts';
import { moneyText } from '../../domain/currency.ts';

/** The code of the currency in which an order is priced; the empty text when the shop names none. */
export function checkoutCurrency(snapshot: JsonObject): string {
  return textForm(objectMap(snapshot.currency).code);
}

/** An amount as the shopper reads it. The shop counts in the currency's smallest unit. */
export function checkoutMoney(snapshot: JsonObject, value: unknown): string {
  const written = textForm(value).trim();
  if (!/^[+-]?[0-9]+$/.test(written)) return '—';
  const { symbol, minor_unit: minor } = objectMap(snapshot.currency);
  const digits = Math.min(6, Math.max(0, intValue(minor)));
  const amount = BigInt(written);
  const code = checkoutCurrency(snapshot);
  return moneyText(digits === 0 ? amount : Number(amount) / 10 ** digits, code, textForm(symbol, code));
}
