// Kept for good: making a format costs twenty times as much as using one.
const decimal = new Intl.NumberFormat('fa', { maximumFractionDigits: 3 });

/** A number as a Persian reader writes it: «۱٬۲۵۰٬۰۰۰», «۱۲٫۵»; at most three decimals. */
export function persianDecimal(value: number | bigint): string {
  return decimal.format(value);
}
