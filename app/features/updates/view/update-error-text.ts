/**
 * Turns error codes of the update service into sentences that tell the shopper what happened and
 * what to do. updateErrorText() looks for the exact code in this table first, then tries the
 * patterns in subjects, and ends with a general sentence, so no code is left without a text. Each
 * code stands in this table once, so its order does not matter; in subjects the first match wins.
 */
const failures: readonly (readonly [codes: readonly string[], text: string])[] = [
  [
    ['cancel_incomplete'],
    'لغو دریافت کامل نشد. دریافت متوقف می‌ماند؛ برای حذف فایل ناقص دوباره لغو را بزنید.',
  ],
  [['update_ready', 'update_already_ready'], 'دریافت فایل کامل شده است. وضعیت بررسی و نصب آن را دنبال کنید.'],
  [['update_incompatible'], 'آخرین نسخه به Android جدیدتری نیاز دارد.'],
  [['candidate_changed'], 'نسخهٔ تازه‌تری منتشر شده است. پیش از دریافت، حجم و اتصال را دوباره تأیید کنید.'],
  [
    ['file_missing', 'apk_missing', 'ready_missing'],
    'فایل نصب دیگر روی دستگاه نیست. نسخهٔ تازه را دوباره دریافت کنید.',
  ],
  [
    ['update_rejected', 'apk_invalid', 'ready_invalid'],
    'اعتبار فایل نصب تأیید نشد؛ فایل را دوباره دریافت کنید.',
  ],
  [['installer_unavailable'], 'نصب‌کنندهٔ Android در دسترس نیست. تنظیمات دستگاه را بررسی کنید.'],
  [
    ['permission_unavailable', 'settings_unavailable'],
    'تنظیمات Android باز نشد. اجازهٔ نصب و اعلان‌های برنامه را در تنظیمات دستگاه بررسی کنید.',
  ],
  [
    ['scheduling_unavailable'],
    'Android دریافت پس‌زمینه را آغاز نکرد. محدودیت باتری برنامه را بررسی کنید و دوباره تلاش کنید.',
  ],
  [['download_unavailable'], 'دریافت فایل قطع شد. بخش دریافت‌شده حفظ می‌شود؛ دوباره تلاش کنید.'],
  [
    ['state_unreadable', 'invalid_update_status'],
    'وضعیت فایل خوانده نشد. برنامه را دوباره باز کنید یا بررسی دوباره را بزنید.',
  ],
];

/** In the phone's own codes for a server of updates that could not be reached. */
export const lostLine = /http|manifest|network/;

/** For codes that nobody has listed: what they are about. */
const subjects: readonly (readonly [about: RegExp, text: string])[] = [
  [/space|storage/, 'فضای کافی برای آماده‌کردن فایل نصب وجود ندارد. کمی فضا آزاد کنید.'],
  [/hash|digest/, 'فایل دریافت‌شده سالم نیست؛ آن را دوباره دریافت کنید.'],
  [/sign|package|identity/, 'اعتبار فایل نصب تأیید نشد؛ نصب انجام نمی‌شود. فایل را دوباره دریافت کنید.'],
  [lostLine, 'ارتباط با سرور به‌روزرسانی برقرار نشد. دوباره تلاش کنید.'],
];

/** What an error of the update service means to the shopper. */
export function updateErrorText(code: string): string {
  // The patterns match anywhere in a code: network_hash would fit both the hash and the network
  // entry and gets the hash text, which stands earlier. A new code that contains such a word by
  // chance needs its own entry in failures, which is asked first.
  return (
    failures.find(([codes]) => codes.includes(code))?.[1] ??
    subjects.find(([about]) => about.test(code))?.[1] ??
    'به‌روزرسانی کامل نشد. وضعیت اتصال و فایل را دوباره بررسی کنید.'
  );
}
