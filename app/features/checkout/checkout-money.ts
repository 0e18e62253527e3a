import { intValue, type JsonObject, objectMap, textForm } from '../../base/json.ts';
import { persianDecimal } from '../../base/persian-decimal.ts';

const units: ReadonlyMap<string, string> = new Map([
  ['IRT', 'تومان'],
  ['IRR', 'ریال'],
]);

/** The code of the currency in which an order is priced; the empty text when the shop names none. */
export function checkoutCurrency(snapshot: JsonObject): string {
  return textForm(objectMap(snapshot.currency).code);
}

/** An amount as the shopper reads it. The shop counts in the currency's smallest unit. */
export function checkoutMoney(snapshot: JsonObject, value: unknown): string {
  const written = textForm(value).trim();
  if (!/^[+-]?[0-9]+$/.test(written)) return '—';
  const { code, symbol, minor_unit: minor } = objectMap(snapshot.currency);
  const digits = Math.min(6, Math.max(0, intValue(minor)));
  const amount = BigInt(written);
  const unit = units.get(textForm(code)) ?? textForm(symbol, textForm(code));
  return `${persianDecimal(digits === 0 ? amount : Number(amount) / 10 ** digits)} ${unit}`;
}
