import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { Clock } from '../../base/clock.ts';
import { isInteger, type JsonObject } from '../../base/json.ts';
import { secureBytes } from '../../base/random.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { askPhone } from '../../platform/ask-phone.ts';
import type { Channels, Platform } from '../../platform/platform.ts';
import { type DownloadStatus, DownloadTask } from './download-task.ts';
import { trustedFileAddress } from './file-address.ts';
import { strongTag } from './file-answer.ts';
import { cutOff, type DownloadSurroundings, FileDownload } from './file-download.ts';
import { NativeTransferStorage } from './native-transfer-storage.ts';
import { safeFilename } from './safe-filename.ts';
import { TransferFailure } from './transfer-failure.ts';

/** What is happening to a task; `ended` never fails. */
interface Run {
  readonly stop: AbortController;
  readonly ended: Promise<void>;
}

/**
 * Resumable downloads of product files. One that was paused, cut off or overtaken by the end of the application goes on
 * where it stopped, when the shopper resumes it.
 */
export class TransferManager extends ChangeNotifier {
  static readonly safeFilename = safeFilename;

  private readonly _channels: Channels;
  private readonly _clock: Clock;
  private readonly _storage: NativeTransferStorage;
  private readonly _surroundings: DownloadSurroundings;
  private readonly _tasks = new Map<string, DownloadTask>();
  private readonly _runs = new Map<string, Run>();
  private readonly _writes = new SerialChain();
  private _initialized: Promise<void> | undefined;

  constructor({ channels, files, http }: Platform, clock: Clock) {
    super();
    this._channels = channels;
    this._clock = clock;
    this._storage = new NativeTransferStorage(files);
    this._surroundings = {
      http,
      clock,
      storage: this._storage,
      save: () => this._save(),
      notify: () => this.notifyListeners(),
    };
  }

  /** Every download, the newest first. */
  get tasks(): readonly DownloadTask[] {
    return [...this._tasks.values()].reverse();
  }

  /** Reads the stored list, once. */
  initialize(): Promise<void> {
    this._initialized ??= this._restore();
    return this._initialized;
  }

  /** Begins to download a file of the shop; fails with an `ArgumentError` for any other address. */
  async enqueue(filename: string, url: string): Promise<DownloadTask> {
    const address = trustedFileAddress(url);
    const name = safeFilename(filename);
    await this.initialize();
    const task = new DownloadTask(newId(this._clock.now()), address, name);
    this._tasks.set(task.id, task);
    await this._save().catch(() => undefined); // the download will meet the same fault, and tell it
    this.notifyListeners();
    void this.resume(task.id);
    return task;
  }

  /** Goes on with a download, or joins the one under way; ends when it does. The task tells how. */
  async resume(id: string): Promise<void> {
    await this.initialize();
    const task = this._tasks.get(id);
    if (!task || task.status === 'completed') return;
    await (this._runs.get(id)?.ended ?? this._begin(id, (stop) => this._download(task, stop)));
  }

  /** Ends when nothing more is written. */
  async pause(id: string): Promise<void> {
    const run = this._runs.get(id);
    run?.stop.abort();
    await run?.ended;
  }

  /** Stops a download and throws away what has arrived. */
  async cancel(id: string): Promise<void> {
    while (this._runs.has(id)) await this.pause(id);
    const task = this._tasks.get(id);
    if (!task || task.status === 'completed') return;
    await this._begin(id, async () => {
      await this._storage.removePartial(id);
      task.status = 'cancelled';
      task.received = 0;
      task.total = undefined;
      task.etag = undefined;
      task.error = undefined;
      await this._save();
    });
  }

  /** Shows a finished file in another application; false when none can. */
  async open(id: string): Promise<boolean> {
    const task = this._tasks.get(id);
    if (task?.status !== 'completed' || task.localPath === undefined) return false;
    if (!(await this._storage.completedExists(id, task.filename))) return false;
    const file = { path: task.localPath, mimeType: task.mimeType ?? null };
    return (await askPhone(this._channels, 'ir.zelvora.app/files', 'openDownload', file)) === true;
  }

  /** One thing at a time happens to a task. */
  private _begin(id: string, work: (stop: AbortSignal) => Promise<void>): Promise<void> {
    const stop = new AbortController();
    // The work begins a moment later, so that whoever hears of it can already stop it.
    const done = Promise.resolve()
      .then(() => work(stop.signal))
      .finally(() => {
        this._runs.delete(id);
        this.notifyListeners();
      });
    this._runs.set(id, { stop, ended: done.catch(() => undefined) });
    return done;
  }

  private async _download(task: DownloadTask, stop: AbortSignal): Promise<void> {
    task.status = 'downloading';
    task.error = undefined;
    task.bytesPerSecond = 0;
    this.notifyListeners();
    let status: DownloadStatus = 'paused';
    try {
      if (await new FileDownload(task, this._surroundings, stop).run()) status = 'completed';
    } catch (error) {
      if (!stop.aborted) {
        const known = error instanceof TransferFailure;
        status = 'failed';
        task.error = known ? error.message : cutOff;
        task.restartRequired = known && error.restartRequired;
      }
    }
    task.status = status;
    task.bytesPerSecond = 0;
    try {
      if (status !== 'completed') task.received = await this._storage.partialLength(task.id);
      await this._save();
    } catch {
      task.error = 'ثبت وضعیت فایل روی دستگاه انجام نشد. فضای خالی را بررسی کنید.';
      if (status !== 'completed') task.status = 'failed';
    }
  }

  private _save(): Promise<void> {
    const list = [...this._tasks.values()].map((task) => task.toJson());
    return this._writes.run(() => this._storage.writeManifest(list));
  }

  private async _restore(): Promise<void> {
    const stored = await this._storage.readManifest();
    const tasks = await Promise.all(stored.map((entry) => this._restoreTask(entry).catch(() => undefined)));
    // An entry that can't be read is left out; the others stay.
    for (const task of tasks) if (task) this._tasks.set(task.id, task);
    this.notifyListeners();
  }

  private async _restoreTask(entry: JsonObject): Promise<DownloadTask | undefined> {
    const { id, url, filename, etag = null, mimeType = null, total, received } = entry;
    if (typeof id !== 'string' || typeof url !== 'string' || typeof filename !== 'string') return undefined;
    if (etag !== null && typeof etag !== 'string') return undefined;
    if (mimeType !== null && typeof mimeType !== 'string') return undefined;
    const task = new DownloadTask(id, trustedFileAddress(url), safeFilename(filename));
    task.etag = strongTag(etag);
    task.mimeType = mimeType ?? undefined;
    task.total = isInteger(total) ? total : undefined;
    task.restartRequired = entry.restartRequired === true;
    const status = entry.status as DownloadStatus;
    if (status === 'completed' && (await this._storage.completedExists(id, task.filename))) {
      task.status = 'completed';
      task.localPath = this._storage.completedPath(id, task.filename);
      task.received = isInteger(received) ? received : 0;
    } else {
      task.status = status === 'cancelled' ? 'cancelled' : 'paused';
      task.received = await this._storage.partialLength(id);
    }
    return task;
  }
}

function newId(now: number): string {
  const chance = new DataView(secureBytes(4).buffer).getUint32(0) % 0x7fff_ffff;
  return `dl-${(now * 1000).toString(36)}-${chance.toString(36)}`;
}
