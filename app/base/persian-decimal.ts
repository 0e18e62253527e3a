// Made when the first number is written, since that takes long, and kept for good.
let decimal: Intl.NumberFormat | undefined;

/** A number as a Persian reader writes it: «۱٬۲۵۰٬۰۰۰», «۱۲٫۵»; at most three decimals. */
export function persianDecimal(value: number | bigint): string {
  decimal ??= new Intl.NumberFormat('fa', { maximumFractionDigits: 3 });
  return decimal.format(value);
}
