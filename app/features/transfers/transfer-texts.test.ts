/*
 * Pins the Persian wording of sizes, durations and the combined size line at the points where unit
 * or rounding changes.
 */
import { expect, test } from 'vitest';
import { DownloadTask } from './download-task.ts';
import { bytesText, durationText, sizeLine } from './transfer-texts.ts';

// 1,048,575 bytes divided by 1024 is 1023.999, which rounds to 1024.0 while still one byte short
// of megabytes.
test.each([
  [0, '۰ بایت'],
  [1023, '۱٬۰۲۳ بایت'],
  [1024, '۱٫۰ کیلوبایت'],
  [1_048_575, '۱۰۲۴٫۰ کیلوبایت'],
  [1_048_576, '۱٫۰ مگابایت'],
  [20_971_520, '۲۰٫۰ مگابایت'],
])('%d bytes are %s', (count, text) => {
  expect(bytesText(count)).toBe(text);
});

// Hours are not used, so 90,000 seconds stay 1,500 minutes.
test.each([
  [0, '۰ ثانیه'],
  [59, '۵۹ ثانیه'],
  [61, '۱ دقیقه'],
  [90_000, '۱٬۵۰۰ دقیقه'],
])('%d seconds are %s', (seconds, text) => {
  expect(durationText(seconds)).toBe(text);
});

// Each step changes the same task, so earlier values carry over into the later lines.
test('speed and time left are told only while the file comes, and only as far as they are known', () => {
  const task = new DownloadTask('a', 'https://zelvora.example/a.pdf', 'a.pdf');
  const line = (change: Partial<DownloadTask>) => sizeLine(Object.assign(task, change));
  expect(line({ received: 2048 })).toBe('۲٫۰ کیلوبایت');
  expect(line({ status: 'downloading', bytesPerSecond: 1024.4 })).toBe(
    '۲٫۰ کیلوبایت · ۱٫۰ کیلوبایت در ثانیه',
  );
  expect(line({ total: 4096 })).toBe('۲٫۰ کیلوبایت از ۴٫۰ کیلوبایت · ۱٫۰ کیلوبایت در ثانیه · ۲ ثانیه مانده');
  expect(line({ status: 'paused' })).toBe('۲٫۰ کیلوبایت از ۴٫۰ کیلوبایت');
});
