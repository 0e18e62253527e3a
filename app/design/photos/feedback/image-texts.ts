import { persianDecimal } from '../../../base/persian-decimal.ts';
import type { ImageLoadState } from '../../../data/images/image-load-state.ts';

const units = ['بایت', 'کیلوبایت', 'مگابایت', 'گیگابایت', 'ترابایت'];

const refusals: ReadonlyMap<number | undefined, string> = new Map([
  [401, 'برای دیدن تصویر دوباره وارد حساب شوید.'],
  [403, 'به این تصویر دسترسی ندارید.'],
  [404, 'این نسخهٔ تصویر پیدا نشد.'],
  [410, 'این نسخهٔ تصویر دیگر در دسترس نیست.'],
  [429, 'درخواست‌های تصویر بیش از حد مجاز است.'],
  [503, 'بارگیری تصویر موقتاً ممکن نیست.'],
  [504, 'مهلت بارگیری تصویر تمام شد.'],
  ...[undefined, 200, 206, 304].map((status) => [status, 'بارگیری تصویر کامل نشد.'] as const),
]);

/** All bytes are here; what is left is to make a picture of them. */
function isTransferComplete({ phase, received, total }: ImageLoadState): boolean {
  return phase === 'received' || phase === 'decoding' || (total !== undefined && received === total);
}

/** How much of a picture in transfer is here, from 0 to 1; nothing when that cannot be told. */
export function activeFraction(state: ImageLoadState): number | undefined {
  const { phase, received, total } = state;
  if (phase !== 'transferring' || total === undefined || isTransferComplete(state)) return undefined;
  return received / total;
}

/** Such as «۹۰۰ بایت از ۱٫۵ کیلوبایت»; empty while there is nothing to count. */
export function byteProgress(state: ImageLoadState): string {
  if (state.received <= 0 || isTransferComplete(state)) return '';
  const received = bytes(state.received);
  const total = state.total === undefined ? received : bytes(state.total);
  return total === received ? received : `${received} از ${total}`;
}

/** The same with the percentage before it. */
export function progressText(state: ImageLoadState): string {
  const progress = byteProgress(state);
  if (activeFraction(state) === undefined || state.total === undefined) return progress;
  const percent = Math.floor((state.received * 100) / state.total); // 0.29 * 100 is less than 29
  return [`${persianDecimal(percent)}٪`, progress].filter(Boolean).join(' · ');
}

function bytes(count: number): string {
  const power = Math.min(Math.floor(Math.log(Math.max(1, count)) / Math.log(1024)), units.length - 1);
  return `${persianDecimal(Math.round((count / 1024 ** power) * 10) / 10)} ${units[power]}`;
}

/** What the small caption below a photo says. */
export function plainCaption(state: ImageLoadState, view: { isRetried: boolean; isFull: boolean }): string {
  const { phase } = state;
  const isComplete = isTransferComplete(state);
  if (phase === 'failed') return 'تصویر دریافت نشد';
  if ((view.isRetried || state.rerequested) && phase !== 'loading' && !isComplete)
    return 'در حال درخواست مجدد';
  if (phase === 'preparing') {
    return state.mediaEvent === 'preview.generating' ? 'در حال تولید پیش‌نمایش' : 'تصویر در حال آماده‌شدن است';
  }
  if (isComplete) return 'پردازش تصویر برای نمایش';
  if (phase === 'waitingHeaders' || phase === 'loading') return 'در حال بارگیری تصویر';
  return view.isFull ? 'دریافت تصویر واضح‌تر' : 'دریافت تصویر';
}

/** What a gallery says about its photo. */
export function galleryCaption(state: ImageLoadState, { isRetried }: { isRetried: boolean }): string {
  if (state.phase === 'failed') {
    const known = state.failureStage ?? refusals.get(state.status);
    return known ?? 'بارگیری تصویر با خطای HTTP روبه‌رو شد.';
  }
  if (isTransferComplete(state)) return 'در حال پردازش تصویر برای نمایش';
  if (isRetried || state.rerequested) return 'در حال درخواست مجدد';
  return state.phase === 'preparing' ? 'در حال آماده‌سازی تصویر' : 'در حال بارگیری تصویر';
}

/** What is known of a failure beyond its status, for those who want to know. */
export function failureDetails({ reason, serverHop }: ImageLoadState): string {
  return [reason, serverHop && `نشان HTTP دریافت‌شده: ${serverHop}`].filter(Boolean).join('\n');
}
