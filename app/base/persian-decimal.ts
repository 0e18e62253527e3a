import { persianDigits } from './digits.ts';

// Made when first needed, since that takes longer than a whole tile, and kept for good.
let decimal: Intl.NumberFormat | undefined;

/** A number as a Persian reader writes it: «۱٬۲۵۰٬۰۰۰», «۱۲٫۵»; at most three decimals. */
export function persianDecimal(value: number | bigint): string {
  const digits = String(value);
  // Prices are whole numbers, and need no format.
  if (/^[0-9]+$/.test(digits)) return persianDigits(digits.replace(/\B(?=(?:[0-9]{3})+$)/g, '٬'));
  decimal ??= new Intl.NumberFormat('fa', { maximumFractionDigits: 3 });
  return decimal.format(value);
}
