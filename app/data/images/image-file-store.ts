import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { decodeUtf8, isInteger, isJsonObject, parseJson } from '../../base/json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { encodeUtf8 } from '../../base/utf8.ts';
import type { Files } from '../../platform/platform.ts';
import { spareMoment } from '../../toolkit/spare-moment.ts';

/** Which folder of the cache, and how much of the disk. */
const productPhotos = { folder: 'images', maxFiles: 200, maxBytes: Number.POSITIVE_INFINITY };
const unusedLimitMs = 30 * 24 * 3_600_000;
const usageDelayMs = 10_000;
const usageFile = 'usage.json';

export interface StoredImage {
  readonly bytes: Uint8Array;
  /** Until then the shop need not be asked whether it has changed. */
  readonly validUntil: number;
  /** What the shop wants to see again when it is asked. */
  readonly etag?: string | undefined;
  readonly lastModified?: string | undefined;
}

/**
 * Cache of pictures on the phone's disk: those used last, none unused for 30 days. Trouble with the disk reads as an
 * empty one. When each was used is not read before the first pictures are: the shopper waits for those.
 */
export class ImageFileStore {
  private readonly _files: Files;
  private readonly _clock: Clock;
  private readonly _folder: string;
  private readonly _limits: Omit<typeof productPhotos, 'folder'>;
  /** Bytes of each stored picture, by file name. */
  private readonly _sizes = new Map<string, number>();
  /** Those that the disk does not have yet, by address. */
  private readonly _unwritten = new Map<string, StoredImage>();
  private _isWriting = false;
  /** A picture that is removed while it is being written must not come back. */
  private readonly _changes = new SerialChain();
  private _reading: Promise<Map<string, number>> | undefined;
  /** When each stored picture was last used, by file name; nothing until that has been read. */
  private _usage: Map<string, number> | undefined;
  /** Uses that are not in there yet. */
  private readonly _usedNow = new Map<string, number>();
  private _usageTimer: Timer | undefined;

  constructor(files: Files, clock: Clock = systemClock, { folder, ...limits } = productPhotos) {
    this._files = files;
    this._clock = clock;
    this._folder = `${files.directories.cache}/${folder}`;
    this._limits = limits;
  }

  async read(url: string): Promise<StoredImage | undefined> {
    const unwritten = this._unwritten.get(url);
    if (unwritten) return unwritten;
    const name = nameOf(url);
    if (this._usage?.has(name) === false) return undefined;
    const file = await this._files.read(this._path(name)).catch(() => undefined);
    const stored = file && unpack(url, file);
    if (!stored) {
      // As if it had never been stored.
      if (file || this._usage) await this.remove(url);
      return undefined;
    }
    // What was stored long ago may not have been used since.
    const isRecent = Math.abs(this._clock.now() - stored.storedAt) < unusedLimitMs;
    if (!isRecent && !(await this._loadUsage()).has(name)) return undefined;
    this._markUsed(name);
    return stored.image;
  }

  /** `read` gives it at once; the disk has it soon. */
  write(url: string, image: StoredImage): void {
    this._unwritten.set(url, image);
    if (!this._isWriting) void this._writeAll();
  }

  remove(url: string): Promise<void> {
    this._unwritten.delete(url);
    return this._changes.run(async () => {
      const name = nameOf(url);
      (await this._loadUsage()).delete(name);
      await this._delete(name);
    });
  }

  /** A list that is flung brings many pictures, and has no time to store them. */
  private async _writeAll(): Promise<void> {
    this._isWriting = true;
    while (this._unwritten.size > 0) {
      await spareMoment();
      await this._changes.run(() => this._writeNext());
    }
    this._isWriting = false;
  }

  private async _writeNext(): Promise<void> {
    const [next] = this._unwritten;
    if (!next) return; // removed meanwhile
    const [url, image] = next;
    const name = nameOf(url);
    const usage = await this._loadUsage();
    try {
      const file = pack(url, image, this._clock.now());
      await this._files.write(this._path(name), file);
      this._sizes.set(name, file.length);
      usage.set(name, this._clock.now());
      this._markUsed(name);
    } catch {
      // A full disk: the picture comes from the network next time, and no older one after a restart.
      usage.delete(name);
      await this._delete(name);
    }
    if (this._unwritten.get(url) === image) this._unwritten.delete(url);
    if (this._unwritten.size === 0) await this._prune(usage);
  }

  private _path(name: string): string {
    return `${this._folder}/${name}`;
  }

  private _loadUsage(): Promise<Map<string, number>> {
    this._reading ??= this._readUsage();
    return this._reading;
  }

  private async _readUsage(): Promise<Map<string, number>> {
    const usage = new Map<string, number>();
    try {
      const entries = (await this._files.list(this._folder)).filter((entry) =>
        /^[0-9a-f]+$/.test(entry.name),
      );
      const text = await this._files.read(this._path(usageFile)).catch(() => new Uint8Array());
      const noted = parseJson(decodeUtf8(text) ?? '');
      for (const { name, modifiedAt, bytes } of entries) {
        this._sizes.set(name, bytes);
        const usedAt = isJsonObject(noted) ? noted[name] : undefined;
        usage.set(name, isInteger(usedAt) ? Math.max(usedAt, modifiedAt) : modifiedAt);
      }
      await this._prune(usage);
    } catch {
      // An unreadable folder holds nothing for us.
    }
    this._usage = usage;
    return usage;
  }

  private _markUsed(name: string): void {
    this._usedNow.set(name, this._clock.now());
    this._usageTimer ??= this._clock.after(usageDelayMs, () => {
      this._usageTimer = undefined;
      void this._noteUsage();
    });
  }

  private async _noteUsage(): Promise<void> {
    const usage = await this._loadUsage();
    this._takeUses(usage);
    const text = JSON.stringify(Object.fromEntries(usage));
    // Only the order of clearing out hangs on it.
    await this._files.write(this._path(usageFile), encodeUtf8(text)).catch(() => undefined);
  }

  private _takeUses(usage: Map<string, number>): void {
    for (const [name, usedAt] of this._usedNow) if (usage.has(name)) usage.set(name, usedAt);
    this._usedNow.clear();
  }

  private async _prune(usage: Map<string, number>): Promise<void> {
    this._takeUses(usage);
    const oldest = this._clock.now() - unusedLimitMs;
    const byUse = [...usage].sort((a, b) => b[1] - a[1]);
    const { maxFiles, maxBytes } = this._limits;
    let bytes = 0;
    const surplus = byUse.filter(([name, usedAt], position) => {
      bytes += this._sizes.get(name) ?? 0;
      return position >= maxFiles || usedAt < oldest || bytes > maxBytes;
    });
    for (const [name] of surplus) {
      usage.delete(name);
      await this._delete(name);
    }
  }

  private async _delete(name: string): Promise<void> {
    try {
      await this._files.delete(this._path(name));
    } catch {
      // The next start finds it again.
    }
  }
}

/** Two addresses may share a name: the file tells whose picture it holds. */
function nameOf(url: string): string {
  let [high, low] = [0xdeadbeef, 0x41c6ce57];
  for (let at = 0; at < url.length; at++) {
    const letter = url.charCodeAt(at);
    high = Math.imul(high ^ letter, 2654435761);
    low = Math.imul(low ^ letter, 1597334677);
  }
  high = Math.imul(high ^ (high >>> 16), 2246822507) ^ Math.imul(low ^ (low >>> 13), 3266489909);
  low = Math.imul(low ^ (low >>> 16), 2246822507) ^ Math.imul(high ^ (high >>> 13), 3266489909);
  return [high, low].map((half) => (half >>> 0).toString(16).padStart(8, '0')).join('');
}

/** One file: the length of the head in four bytes, the head as JSON, the picture. */
function pack(url: string, { bytes, ...rest }: StoredImage, storedAt: number): Uint8Array {
  const head = encodeUtf8(JSON.stringify({ url, storedAt, ...rest }));
  const file = new Uint8Array(4 + head.length + bytes.length);
  new DataView(file.buffer).setUint32(0, head.length);
  file.set(head, 4);
  file.set(bytes, 4 + head.length);
  return file;
}

function unpack(
  url: string,
  file: Uint8Array,
): { readonly image: StoredImage; readonly storedAt: number } | undefined {
  if (file.length < 4) return undefined;
  const start = 4 + new DataView(file.buffer, file.byteOffset).getUint32(0);
  const head = parseJson(decodeUtf8(file.subarray(4, start)) ?? '');
  if (!isJsonObject(head) || head.url !== url || !isInteger(head.validUntil)) return undefined;
  const { validUntil, etag, lastModified, storedAt } = head;
  const image = {
    bytes: file.subarray(start),
    validUntil,
    etag: typeof etag === 'string' ? etag : undefined,
    lastModified: typeof lastModified === 'string' ? lastModified : undefined,
  };
  return { image, storedAt: isInteger(storedAt) ? storedAt : 0 };
}
