const labels: ReadonlyMap<string, string> = new Map([
  ['pending', 'در انتظار پرداخت'],
  ['processing', 'در حال آماده‌سازی'],
  ['on-hold', 'در انتظار بررسی'],
  ['completed', 'تکمیل‌شده'],
  ['cancelled', 'لغوشده'],
  ['refunded', 'بازپرداخت‌شده'],
  ['failed', 'ناموفق'],
]);

/** How an order stands, in Persian. A word of the shop's own stays as it is. */
export function orderStatus(status: string): string {
  return labels.get(status) ?? status;
}
