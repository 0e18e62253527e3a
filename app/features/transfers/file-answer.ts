import { parseInteger } from '../../base/json.ts';
import type { HttpHead } from '../../platform/platform.ts';
import type { DownloadTask } from './download-task.ts';
import { TransferFailure } from './transfer-failure.ts';

/** What an answer promises to bring. */
export interface FileAnswer {
  /** Where in the file its bytes belong. */
  readonly offset: number;
  /** How many there are, when it says so. */
  readonly length: number | undefined;
  /** Size of the whole file, when it says so. */
  readonly total: number | undefined;
  readonly etag: string | undefined;
  readonly mimeType: string | undefined;
}

/** An entity tag that stands for exactly these bytes. */
export function strongTag(tag: unknown): string | undefined {
  return typeof tag === 'string' && /^"[^\r\n]*"$/.test(tag) ? tag : undefined;
}

/**
 * Judges the answer to a request for the file from `offset` on. Only bytes of the very version that lies on
 * the disk may be added to it.
 */
export function readFileAnswer(
  { status, headers }: HttpHead,
  task: DownloadTask,
  offset: number,
): FileAnswer {
  if ((headers.get('content-encoding') ?? 'identity').toLowerCase() !== 'identity') {
    throw new TransferFailure('پاسخ فشرده سرور برای ادامه امن فایل مناسب نیست.', { restart: true });
  }
  const etag = strongTag(headers.get('etag'));
  const range = headers.get('content-range') ?? '';
  const length = parseInteger(headers.get('content-length') ?? '');
  const sameVersion = etag !== undefined && etag === task.etag;

  if (status === 416) {
    const size = Number(/^bytes \*\/([0-9]+)$/.exec(range)?.[1]);
    if (size === offset && size === task.total && sameVersion) {
      return { offset, length: 0, total: size, etag, mimeType: undefined };
    }
    throw new TransferFailure('نسخه فایل تغییر کرده است؛ دریافت را دوباره آغاز کنید.', { restart: true });
  }
  if (status !== 200 && status !== 206) {
    throw new TransferFailure(`سرور فایل پاسخ ${status} داد. دوباره تلاش کنید.`);
  }
  let answer = { offset: 0, length, total: length };
  if (status === 206) {
    const [, start, end, size] = /^bytes ([0-9]+)-([0-9]+)\/([0-9]+)$/.exec(range)?.map(Number) ?? [];
    if (start === undefined || end === undefined || size === undefined) {
      throw new TransferFailure('محدوده فایل از سرور معتبر نیست.', { restart: true });
    }
    const continues = offset === 0 || (sameVersion && (task.total ?? size) === size);
    if (start !== offset || end < start || end >= size || !continues) {
      throw new TransferFailure('نسخه یا محدوده فایل تغییر کرده است؛ دریافت را دوباره آغاز کنید.', {
        restart: true,
      });
    }
    answer = { offset, length: end - start + 1, total: size };
    if (length !== undefined && length !== answer.length) {
      throw new TransferFailure('اندازه پاسخ با محدوده فایل هماهنگ نیست.', { restart: true });
    }
  }
  const mimeType = headers.get('content-type')?.split(';')[0]?.trim();
  if (mimeType === 'text/html' && !/\.html?$/i.test(task.filename)) {
    throw new TransferFailure('سرور به‌جای فایل، صفحه وب برگرداند. ابتدا دسترسی فایل را بررسی کنید.');
  }
  return { ...answer, etag, mimeType };
}
