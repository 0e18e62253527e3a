/*
 * Checks how the server's answer to a download that is partly done is read: which bytes it brings,
 * or why it can't be used. The tables hand status and headers to `read`, which asks on behalf of a
 * task that already knows its version and size. A refusal also says whether the download has to
 * start over.
 */
import { expect, test } from 'vitest';
import { DownloadTask } from './download-task.ts';
import { readFileAnswer } from './file-answer.ts';
import { TransferFailure } from './transfer-failure.ts';

/** A file of 5000 bytes of which 1000 are here. */
function read(status: number, headers: Record<string, string>, filename = 'a.pdf') {
  const task = new DownloadTask('a', 'https://zelvora.example/a', filename);
  task.etag = '"one"';
  task.total = 5000;
  return readFileAnswer(
    { status, reason: '', headers: new Map(Object.entries(headers)), headerList: [] },
    task,
    1000,
  );
}

/**
 * Both ends of a range count, so 1000-4999 is 4000 bytes, just what is lacking of 5000. The rows
 * below spoil one header of this good answer at a time.
 */
const rest = { etag: '"one"', 'content-range': 'bytes 1000-4999/5000' };

// Only the fields named in a row are compared. A 200 brings the file from its start, so the offset
// is 0 despite the 1000 bytes here, and version and size come from the answer, not from the task.
test.each([
  ['the rest', 206, rest, { offset: 1000, length: 4000, total: 5000 }],
  ['a part of the rest', 206, { ...rest, 'content-range': 'bytes 1000-1999/5000' }, { length: 1000 }],
  [
    'the whole file',
    200,
    { etag: '"two"', 'content-length': '7' },
    { offset: 0, length: 7, total: 7, etag: '"two"' },
  ],
  ['a file of unknown size', 200, {}, { offset: 0, length: undefined, total: undefined, etag: undefined }],
  ['its kind', 200, { 'content-type': 'text/plain; charset=utf-8' }, { mimeType: 'text/plain' }],
])('an answer brings %s', (_, status, headers, expected) => {
  expect(read(status, headers)).toMatchObject(expected);
});

const changed = 'نسخه یا محدوده فایل تغییر کرده است؛ دریافت را دوباره آغاز کنید.';
// `restart` is true where the answer doesn't fit the bytes on the disk, and false for a 404 or a
// web page, which say nothing about them. The edges are close: 5000 is one past the last position,
// 4999, and a length of 3999 is one short of the range. A weak tag, with W/, doesn't promise equal
// bytes, so it counts as another version. The size 900 is less than what is already here.
test.each<[string, number, Record<string, string>, restart: boolean, message: string]>([
  ['of another version', 206, { ...rest, etag: '"two"' }, true, changed],
  ['of an unnamed version', 206, { 'content-range': rest['content-range'] }, true, changed],
  ['of about the same version', 206, { ...rest, etag: 'W/"one"' }, true, changed],
  ['of another size', 206, { ...rest, 'content-range': 'bytes 1000-4999/5001' }, true, changed],
  ['from elsewhere', 206, { ...rest, 'content-range': 'bytes 0-4999/5000' }, true, changed],
  ['beyond the end', 206, { ...rest, 'content-range': 'bytes 1000-5000/5000' }, true, changed],
  ['without a range', 206, { etag: '"one"' }, true, 'محدوده فایل از سرور معتبر نیست.'],
  [
    'of two lengths',
    206,
    { ...rest, 'content-length': '3999' },
    true,
    'اندازه پاسخ با محدوده فایل هماهنگ نیست.',
  ],
  [
    'compressed',
    206,
    { ...rest, 'content-encoding': 'GZIP' },
    true,
    'پاسخ فشرده سرور برای ادامه امن فایل مناسب نیست.',
  ],
  [
    'beyond a file that has become shorter',
    416,
    { etag: '"one"', 'content-range': 'bytes */900' },
    true,
    'نسخه فایل تغییر کرده است؛ دریافت را دوباره آغاز کنید.',
  ],
  ['refused', 404, {}, false, 'سرور فایل پاسخ 404 داد. دوباره تلاش کنید.'],
  [
    'a page instead',
    200,
    { 'content-type': 'text/html;charset=utf-8' },
    false,
    'سرور به‌جای فایل، صفحه وب برگرداند. ابتدا دسترسی فایل را بررسی کنید.',
  ],
])('an answer is refused: %s', (_, status, headers, restart, message) => {
  expect(() => read(status, headers)).toThrow(new TransferFailure(message, { restart }));
});

test('a page is welcome when the file is one', () => {
  // The same type is refused for 'a.pdf' above; here the file's own ending allows it, also in its
  // short form and in capitals.
  expect(read(200, { 'content-type': 'text/html' }, 'guide.HTM').mimeType).toBe('text/html');
});
