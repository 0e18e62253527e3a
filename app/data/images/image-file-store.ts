import { sha256 } from '@noble/hashes/sha2.js';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { decodeUtf8, isInteger, isJsonObject, parseJson } from '../../base/json.ts';
import { hex } from '../../base/random.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { encodeUtf8 } from '../../base/utf8.ts';
import type { Files } from '../../platform/platform.ts';

const maxFiles = 200;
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

/** Pictures on the phone's disk: the 200 used last, none unused for 30 days. Trouble with the disk reads as an empty one. */
export class ImageFileStore {
  private readonly _files: Files;
  private readonly _clock: Clock;
  private readonly _folder: string;
  /** A picture that is removed while it is being written must not come back. */
  private readonly _changes = new SerialChain();
  private _usage: Promise<Map<string, number>> | undefined;
  private _usageTimer: Timer | undefined;

  constructor(files: Files, clock: Clock = systemClock) {
    this._files = files;
    this._clock = clock;
    this._folder = `${files.directories.cache}/images`;
  }

  async read(url: string): Promise<StoredImage | undefined> {
    const name = nameOf(url);
    const usage = await this._loadUsage();
    if (!usage.has(name)) return undefined;
    try {
      const image = unpack(url, await this._files.read(this._path(name)));
      if (image) {
        this._markUsed(usage, name);
        return image;
      }
    } catch {
      // As if it had never been stored.
    }
    await this.remove(url);
    return undefined;
  }

  write(url: string, image: StoredImage): Promise<void> {
    return this._changes.run(async () => {
      const name = nameOf(url);
      const usage = await this._loadUsage();
      try {
        await this._files.write(this._path(name), pack(url, image));
        this._markUsed(usage, name);
      } catch {
        usage.delete(name); // a full disk: the picture comes from the network next time
      }
      await this._prune(usage);
    });
  }

  remove(url: string): Promise<void> {
    return this._changes.run(async () => {
      const name = nameOf(url);
      (await this._loadUsage()).delete(name);
      await this._delete(name);
    });
  }

  private _path(name: string): string {
    return `${this._folder}/${name}`;
  }

  /** When each stored picture was last used, by file name. */
  private _loadUsage(): Promise<Map<string, number>> {
    this._usage ??= this._readUsage();
    return this._usage;
  }

  private async _readUsage(): Promise<Map<string, number>> {
    const usage = new Map<string, number>();
    try {
      const entries = (await this._files.list(this._folder)).filter((entry) =>
        /^[0-9a-f]{64}$/.test(entry.name),
      );
      const text = await this._files.read(this._path(usageFile)).catch(() => new Uint8Array());
      const noted = parseJson(decodeUtf8(text) ?? '');
      for (const { name, modifiedAt } of entries) {
        const usedAt = isJsonObject(noted) ? noted[name] : undefined;
        usage.set(name, isInteger(usedAt) ? Math.max(usedAt, modifiedAt) : modifiedAt);
      }
      await this._prune(usage);
    } catch {
      // An unreadable folder holds nothing for us.
    }
    return usage;
  }

  private _markUsed(usage: Map<string, number>, name: string): void {
    usage.set(name, this._clock.now());
    this._usageTimer ??= this._clock.after(usageDelayMs, () => {
      this._usageTimer = undefined;
      const text = JSON.stringify(Object.fromEntries(usage));
      // Only the order of clearing out hangs on it.
      this._files.write(this._path(usageFile), encodeUtf8(text)).catch(() => undefined);
    });
  }

  private async _prune(usage: Map<string, number>): Promise<void> {
    const oldest = this._clock.now() - unusedLimitMs;
    const byUse = [...usage].sort((a, b) => b[1] - a[1]);
    const surplus = byUse.filter(([, usedAt], position) => position >= maxFiles || usedAt < oldest);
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

function nameOf(url: string): string {
  return hex(sha256(encodeUtf8(url)));
}

/** One file: the length of the head in four bytes, the head as JSON, the picture. */
function pack(url: string, { bytes, ...rest }: StoredImage): Uint8Array {
  const head = encodeUtf8(JSON.stringify({ url, ...rest }));
  const file = new Uint8Array(4 + head.length + bytes.length);
  new DataView(file.buffer).setUint32(0, head.length);
  file.set(head, 4);
  file.set(bytes, 4 + head.length);
  return file;
}

function unpack(url: string, file: Uint8Array): StoredImage | undefined {
  if (file.length < 4) return undefined;
  const start = 4 + new DataView(file.buffer, file.byteOffset).getUint32(0);
  const head = parseJson(decodeUtf8(file.subarray(4, start)) ?? '');
  if (!isJsonObject(head) || head.url !== url || !isInteger(head.validUntil)) return undefined;
  const { validUntil, etag, lastModified } = head;
  return {
    bytes: file.subarray(start),
    validUntil,
    etag: typeof etag === 'string' ? etag : undefined,
    lastModified: typeof lastModified === 'string' ? lastModified : undefined,
  };
}
