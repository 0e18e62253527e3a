import type { JsonObject } from '../../base/json.ts';

export type DownloadStatus = 'queued' | 'downloading' | 'paused' | 'completed' | 'failed' | 'cancelled';

/** One download, under way or done. The manager changes it and tells its listeners. */
export class DownloadTask {
  readonly id: string;
  readonly url: string;
  readonly filename: string;
  status: DownloadStatus = 'queued';
  /** Bytes on the disk. */
  received = 0;
  /** Size of the whole file, once the shop has told it. */
  total: number | undefined;
  /** The version of the file of which these bytes are. */
  etag: string | undefined;
  mimeType: string | undefined;
  /** Where the finished file lies. */
  localPath: string | undefined;
  /** Why the last attempt failed, for the shopper to read. */
  error: string | undefined;
  /** What lies on the disk can't be continued. */
  restartRequired = false;
  bytesPerSecond = 0;

  constructor(id: string, url: string, filename: string) {
    this.id = id;
    this.url = url;
    this.filename = filename;
  }

  /** From 0 to 1; nothing while the size is unknown. */
  get progress(): number | undefined {
    const { total = 0 } = this;
    return total > 0 ? Math.min(1, this.received / total) : undefined;
  }

  /** Whole seconds until the end; nothing while nobody can tell. */
  get eta(): number | undefined {
    if (this.total === undefined || !(this.bytesPerSecond > 0)) return undefined;
    const seconds = Math.ceil((this.total - this.received) / this.bytesPerSecond);
    return Math.min(2 ** 30, Math.max(0, seconds));
  }

  toJson(): JsonObject {
    return {
      id: this.id,
      url: this.url,
      filename: this.filename,
      status: this.status,
      received: this.received,
      total: this.total ?? null,
      etag: this.etag ?? null,
      mimeType: this.mimeType ?? null,
      localPath: this.localPath ?? null,
      restartRequired: this.restartRequired,
    };
  }
}
