/*
 * Brings one file to the disk through repeated HTTP requests and names it once it is whole. `run`
 * decides from the partial file where to begin and loops over `_fetch`, which follows redirects
 * with one `_request` per address. Within a request, `_begin` stores the version before the body
 * is counted, and `_count` checks and measures the arriving bytes. The task is the shared state:
 * an accepted answer rewrites its `etag` and `total`, from which the next step is decided. A stop
 * makes `run` return false between requests, but throws during one.
 */
import type { Clock } from '../../base/clock.ts';
import { ConnectionError } from '../../base/errors.ts';
import type { HttpClient } from '../../platform/platform.ts';
import type { DownloadTask } from './download-task.ts';
import { trustedFileAddress } from './file-address.ts';
import { type FileAnswer, readFileAnswer } from './file-answer.ts';
import type { NativeTransferStorage } from './native-transfer-storage.ts';
import { TransferFailure } from './transfer-failure.ts';

const redirects: ReadonlySet<number> = new Set([301, 302, 303, 307, 308]);
/**
 * Five redirects mean up to six requests, because the first address counts as hop 0.
 */
const mostRedirects = 5;
/**
 * Milliseconds until the head is there. Every hop has this time anew, since the timer belongs to
 * one `_request`.
 */
const headLimit = 30_000;
/** The longest time without a byte. */
const gapLimit = 45_000;
const speedPeriod = 400;
const savePeriod = 1500;
/** Fewer bytes came than were announced. */
const unfinished = 'دریافت فایل ناتمام ماند. برای ادامه دوباره تلاش کنید.';
export const cutOff = 'دریافت فایل قطع شد. می‌توانید دوباره ادامه دهید.';

export interface DownloadSurroundings {
  readonly http: HttpClient;
  readonly clock: Clock;
  readonly storage: NativeTransferStorage;
  /** Stores the list of downloads as it is now. */
  readonly save: () => Promise<void>;
  /** The task has changed. */
  readonly notify: () => void;
}

/** Resumable download of one file, in as many requests as the shop needs. What has arrived stays for the next attempt. */
export class FileDownload {
  private readonly _task: DownloadTask;
  private readonly _around: DownloadSurroundings;
  private readonly _stop: AbortSignal;
  private _measured = { at: 0, received: 0 };
  private _savedAt: number;

  constructor(task: DownloadTask, surroundings: DownloadSurroundings, stop: AbortSignal) {
    this._task = task;
    this._around = surroundings;
    this._stop = stop;
    this._savedAt = surroundings.clock.monotonic();
  }

  /** True when the whole file is here, false when it was stopped. */
  async run(): Promise<boolean> {
    const task = this._task;
    const { storage } = this._around;
    let offset = await storage.partialLength(task.id);
    // Bytes without a strong tag can't be matched to a version, so they go, and the offset returns
    // to 0.
    if (task.restartRequired || (offset > 0 && !task.etag)) {
      await storage.removePartial(task.id);
      task.etag = undefined;
      task.total = undefined;
      task.restartRequired = false;
      offset = 0;
    }
    task.received = offset;
    while (!this._stop.aborted) {
      const { answer, written } = await this._fetch(offset);
      if (answer.length !== undefined && written !== answer.length) throw new TransferFailure(unfinished);
      // `answer.offset` counts, not the offset asked for: a server that ignores the range answers
      // from 0. In the normal case 1,000 + 50,000 written gives 51,000.
      offset = answer.offset + written;
      // An unknown total counts as 0, so whatever came is then taken as the whole file. Demanding
      // `written > 0` keeps empty answers from looping forever.
      if (offset < (task.total ?? 0)) {
        if (task.etag && written > 0) continue;
        throw new TransferFailure('سرور ادامه امن فایل را پشتیبانی نمی‌کند.', { restart: true });
      }
      if ((await storage.partialLength(task.id)) !== offset) {
        throw new TransferFailure('ذخیره کامل فایل روی دستگاه انجام نشد.', { restart: true });
      }
      task.localPath = await storage.commit(task.id, task.filename);
      task.total = offset;
      task.received = offset;
      return true;
    }
    return false;
  }

  /** Asks for the file from `offset` on, wherever in the shop it lies. */
  private async _fetch(offset: number): Promise<{ answer: FileAnswer; written: number }> {
    let { url } = this._task;
    for (let hops = 0; hops <= mostRedirects; hops++) {
      const { answer, location, written } = await this._request(trustedFileAddress(url), offset);
      if (answer) return { answer, written };
      if (location === undefined) throw new TransferFailure('نشانی فایل معتبر نیست.');
      url = new URL(location, url).href;
    }
    throw new TransferFailure('تعداد تغییر مسیرهای فایل بیش از حد است.');
  }

  private async _request(url: string, offset: number) {
    this._stop.throwIfAborted();
    const { http, clock, storage } = this._around;
    const { id, etag } = this._task;
    // One signal joins the stop from outside, both time limits and the failures found while
    // counting. The reason given to `abort` is what the caller finally gets.
    const ending = new AbortController();
    const end = () => ending.abort();
    const tooLate = new TransferFailure('پاسخ سرور طول کشید. دوباره تلاش کنید.');
    let silence = clock.after(headLimit, () => ending.abort(tooLate));
    const hear = () => {
      silence.cancel();
      silence = clock.after(gapLimit, () => ending.abort(new TransferFailure(cutOff)));
    };
    let answer: FileAnswer | undefined;
    this._stop.addEventListener('abort', end);
    try {
      const { headers, written } = await http.download(
        {
          url,
          headers: {
            'Accept-Encoding': 'identity',
            ...(offset > 0 && { Range: `bytes=${offset}-` }),
            ...(offset > 0 && etag && { 'If-Range': etag }),
          },
          signal: ending.signal,
        },
        storage.partialPath(id),
        {
          offset,
          accept: async (head) => {
            // No limit runs while `_begin` works on the disk, so slow storage isn't taken for a
            // silent server. A redirect leaves `answer` undefined, which sends `_fetch` on to the
            // location.
            silence.cancel();
            if (redirects.has(head.status)) return;
            answer = readFileAnswer(head, this._task, offset);
            await this._begin(answer);
            hear();
          },
          progress: (bytes) => {
            hear();
            if (answer) this._count(answer, bytes, ending);
          },
        },
      );
      // The download may have returned normally although `ending` was aborted meanwhile, for
      // instance by a failed `_secure`. That must not pass as success.
      ending.signal.throwIfAborted();
      return { answer, written, location: headers.get('location') };
    } catch (error) {
      ending.signal.throwIfAborted(); // why it was ended says more than that it ended
      const isCutShort = error instanceof ConnectionError && answer?.length !== undefined;
      throw isCutShort ? new TransferFailure(unfinished) : error;
    } finally {
      silence.cancel();
      this._stop.removeEventListener('abort', end);
    }
  }

  /** Notes which version is coming, before its first byte is written. */
  private async _begin({ offset, total, etag, mimeType }: FileAnswer): Promise<void> {
    const task = this._task;
    const { clock, storage, save } = this._around;
    // Bytes of an older version must never lie under the new one's tag, not even when the phone dies now.
    if (task.received > offset) await storage.removePartial(task.id);
    task.received = offset;
    task.total = total;
    task.etag = etag;
    task.mimeType = mimeType ?? task.mimeType;
    this._measured = { at: clock.monotonic(), received: offset };
    await save();
  }

  private _count({ offset, length, total }: FileAnswer, bytes: number, ending: AbortController): void {
    const task = this._task;
    const { clock, notify } = this._around;
    // `bytes` counts from the start of this answer, not of the file. With neither length nor total
    // known there is no upper limit.
    if (bytes > (length ?? (total ?? Number.POSITIVE_INFINITY) - offset)) {
      const message = 'اندازه داده دریافتی از مقدار اعلام‌شده بیشتر است.';
      ending.abort(new TransferFailure(message, { restart: true }));
      return;
    }
    const now = clock.monotonic();
    const { at, received } = this._measured;
    task.received = offset + bytes;
    // 1,000 bytes in 400 ms give 1,000 * 1000 / 400 = 2,500 bytes per second. The minimum period
    // also keeps the divisor above zero.
    if (now - at >= speedPeriod) {
      this._measured = { at: now, received: task.received };
      task.bytesPerSecond = ((task.received - received) * 1000) / (now - at);
      notify();
    }
    if (now - this._savedAt >= savePeriod) {
      // Set before the work begins, so that the next progress call doesn't start another one at
      // once. Nobody awaits `_secure`, therefore its failure has to end the request through
      // `ending`.
      this._savedAt = now;
      this._secure().catch((error) => ending.abort(error));
    }
  }

  /** What has arrived until now survives an empty battery. */
  private async _secure(): Promise<void> {
    await this._around.storage.flushPartial(this._task.id);
    await this._around.save();
  }
}
