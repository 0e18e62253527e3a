/*
 * Pins the exact Persian wording and numbers that image-texts derives from a load state. The table
 * runs each state through both captions and the progress text, with no retry or sharper picture
 * set by the view. The second test covers those view flags, the bare fraction and the details of a
 * failure.
 */
import { expect, test } from 'vitest';
import {
  type ImageLoadDetails,
  type ImageLoadPhase,
  ImageLoadState,
} from '../../../data/images/image-load-state.ts';
import { activeFraction, failureDetails, galleryCaption, plainCaption, progressText } from './image-texts.ts';

const megabyte = 1_048_576;

// The columns are phase, details, small caption, gallery caption and progress. 900 of 1536 bytes
// is 58.6 percent, rounded down to 58, and 1536 / 1024 gives 1.5 kilobytes. With 9 of 9 bytes the
// transfer counts as complete although the phase still says transferring, so both captions speak
// of processing and the progress is empty.
test.each<[ImageLoadPhase, Partial<ImageLoadDetails>, string, string, string]>([
  ['loading', {}, 'در حال بارگیری تصویر', 'در حال بارگیری تصویر', ''],
  ['waitingHeaders', { rerequested: true }, 'در حال درخواست مجدد', 'در حال درخواست مجدد', ''],
  ['preparing', {}, 'تصویر در حال آماده‌شدن است', 'در حال آماده‌سازی تصویر', ''],
  ['preparing', { mediaEvent: 'preview.generating' }, 'در حال تولید پیش‌نمایش', 'در حال آماده‌سازی تصویر', ''],
  [
    'transferring',
    { received: 900, total: 1536 },
    'دریافت تصویر',
    'در حال بارگیری تصویر',
    '۵۸٪ · ۹۰۰ بایت از ۱٫۵ کیلوبایت',
  ],
  [
    'transferring',
    { received: 2 * megabyte, total: 4 * megabyte },
    'دریافت تصویر',
    'در حال بارگیری تصویر',
    '۵۰٪ · ۲ مگابایت از ۴ مگابایت',
  ],
  [
    'transferring',
    { received: 29, total: 100 },
    'دریافت تصویر',
    'در حال بارگیری تصویر',
    '۲۹٪ · ۲۹ بایت از ۱۰۰ بایت',
  ],
  ['transferring', { received: 1536 }, 'دریافت تصویر', 'در حال بارگیری تصویر', '۱٫۵ کیلوبایت'],
  ['transferring', { total: 1536 }, 'دریافت تصویر', 'در حال بارگیری تصویر', '۰٪'],
  [
    'transferring',
    { received: 9, total: 9 },
    'پردازش تصویر برای نمایش',
    'در حال پردازش تصویر برای نمایش',
    '',
  ],
  ['received', { received: 9 }, 'پردازش تصویر برای نمایش', 'در حال پردازش تصویر برای نمایش', ''],
  ['failed', { status: 404 }, 'تصویر دریافت نشد', 'این نسخهٔ تصویر پیدا نشد.', ''],
  ['failed', { status: 200, received: 9 }, 'تصویر دریافت نشد', 'بارگیری تصویر کامل نشد.', '۹ بایت'],
  ['failed', {}, 'تصویر دریافت نشد', 'بارگیری تصویر کامل نشد.', ''],
  ['failed', { status: 500 }, 'تصویر دریافت نشد', 'بارگیری تصویر با خطای HTTP روبه‌رو شد.', ''],
  ['failed', { status: 504, failureStage: 'واسط' }, 'تصویر دریافت نشد', 'واسط', ''],
])('%s %o', (phase, details, plain, gallery, progress) => {
  const state = new ImageLoadState(phase, details);
  expect(plainCaption(state, { isRetried: false, isFull: false })).toBe(plain);
  // For a failure the stage named in the state goes before the text for its status, so the 504 row
  // expects the stage. A status without a text of its own, such as 500, gets the general HTTP
  // sentence.
  expect(galleryCaption(state, { isRetried: false })).toBe(gallery);
  expect(progressText(state)).toBe(progress);
});

test('a sharper picture, another attempt and the words of a server', () => {
  const state = new ImageLoadState('transferring', { received: 1, total: 4 });
  expect(plainCaption(state, { isRetried: false, isFull: true })).toBe('دریافت تصویر واضح‌تر');
  // A retry is checked before the sharper picture, so it wins when both are set.
  expect(plainCaption(state, { isRetried: true, isFull: true })).toBe('در حال درخواست مجدد');
  expect(galleryCaption(state, { isRetried: true })).toBe('در حال درخواست مجدد');
  // 1 of 4 bytes, as a fraction and not a percentage.
  expect(activeFraction(state)).toBe(0.25);
  expect(failureDetails(new ImageLoadState('failed', { reason: 'Busy', serverHop: 'nginx' }))).toBe(
    'Busy\nنشان HTTP دریافت‌شده: nginx',
  );
});
