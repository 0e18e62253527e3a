/*
 * Turns the state of a market check into one Persian sentence for the shopper. The order of the
 * tests is the precedence: a disabled check hides everything else, a running one hides an old
 * failure, and a failure hides the last result.
 */
import type { InstallerMarket } from '../distribution-policy.ts';
import type { MarketUpdateController } from '../market-update-controller.ts';

/**
 * The record type demands a name for each market, so a new one does not compile without it.
 */
export const marketNames: Readonly<Record<InstallerMarket, string>> = { myket: 'مایکت', bazaar: 'بازار' };

/** How the search for a newer version in a market stands. */
export function marketUpdateText(
  { market, busy, installing, failure, result }: MarketUpdateController,
  enabled: boolean,
): string {
  const name = marketNames[market];
  if (!enabled) return 'بررسی به‌روزرسانی در حال حاضر در دسترس نیست.';
  if (busy)
    return installing ? `در حال سپردن درخواست نصب به ${name}…` : `در حال بررسی به‌روزرسانی در ${name}…`;
  // Kept apart from other failures because after a time-out the outcome is unknown.
  if (failure === 'timedOut') return 'پاسخی دریافت نشد؛ نتیجه بررسی مشخص نیست. می‌توانید دوباره بررسی کنید.';
  if (failure) return 'بررسی انجام نشد. کمی بعد دوباره تلاش کنید.';
  // There is no default: a new state without a case is a compile error.
  switch (result?.state) {
    case 'current':
      return 'طبق آخرین بررسی بازار، نسخه جدیدتری در دسترس نیست.';
    case 'available':
      return 'نسخه جدید در بازار در دسترس است. برای دریافت، مراحل بازار را دنبال کنید.';
    case 'downloaded':
      return 'به‌روزرسانی توسط بازار دریافت شده است. نصب فقط با انتخاب شما آغاز می‌شود.';
    case 'handoff':
      return `درخواست به ${name} سپرده شد. نتیجه به‌روزرسانی را در همان برنامه پیگیری کنید.`;
    case 'storeMissing':
      return `برنامه ${name} روی این دستگاه در دسترس نیست.`;
    case 'storeUpdateRequired':
      return `برای ادامه، ابتدا خود برنامه ${name} را به‌روز کنید.`;
    case 'unavailable':
      return `بررسی از طریق ${name} اکنون در دسترس نیست.`;
    // Nothing has been answered yet.
    case undefined:
      return `به‌روزرسانی این نسخه از طریق ${name} انجام می‌شود.`;
  }
}
