/*
 * Turns the raw numbers and states of a download into the Persian texts a view shows. Units are
 * binary: 1024 bytes make a kilobyte.
 */
import { persianDigits } from '../../base/digits.ts';
import { persianDecimal } from '../../base/persian-decimal.ts';
import type { DownloadStatus, DownloadTask } from './download-task.ts';

/**
 * Typed as a full record, so a new status without a label does not compile.
 */
export const statusLabels: Readonly<Record<DownloadStatus, string>> = {
  queued: 'آماده دریافت',
  downloading: 'در حال دریافت',
  paused: 'متوقف شده',
  completed: 'آماده استفاده',
  failed: 'نیاز به تلاش دوباره',
  cancelled: 'لغو شده',
};

/** How much of a file is here, and while it comes how fast and for how long still. */
export function sizeLine({ status, received, total, bytesPerSecond, eta }: DownloadTask): string {
  const parts = [total === undefined ? bytesText(received) : `${bytesText(received)} از ${bytesText(total)}`];
  if (status === 'downloading') {
    if (bytesPerSecond > 0) parts.push(`${bytesText(Math.round(bytesPerSecond))} در ثانیه`);
    // A speed of zero is left out, while an eta of zero is still told, since only undefined means
    // unknown.
    if (eta !== undefined) parts.push(`${durationText(eta)} مانده`);
  }
  return parts.join(' · ');
}

export function percentText(progress: number): string {
  return `${persianDecimal(Math.round(progress * 100))} درصد`;
}

/**
 * The unit is chosen before rounding, and megabytes are the largest, however big the count.
 */
export function bytesText(count: number): string {
  if (count < 1024) return `${persianDecimal(Math.round(count))} بایت`;
  return count < 1024 ** 2
    ? `${oneDecimal(count / 1024)} کیلوبایت`
    : `${oneDecimal(count / 1024 ** 2)} مگابایت`;
}

/**
 * Rounds down: 59.9 seconds read as 59 seconds, and 119 as 1 minute.
 */
export function durationText(seconds: number): string {
  const minutes = Math.floor(seconds / 60);
  return minutes < 1 ? `${persianDecimal(Math.floor(seconds))} ثانیه` : `${persianDecimal(minutes)} دقیقه`;
}

/** «۱٫۰»: always with one decimal. */
export function oneDecimal(value: number): string {
  return persianDigits(value.toFixed(1).replace('.', '٫'));
}
