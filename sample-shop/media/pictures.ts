import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

const memoryLimit = 96 * 1_048_576;

/** LRU cache of rendered pictures and other files that take time to make. With a folder it outlives a restart. */
export class Pictures {
  private readonly _folder: string | undefined;
  private readonly _kept = new Map<string, Buffer>();
  private readonly _making = new Map<string, Promise<Buffer>>();
  private _size = 0;

  constructor(folder?: string) {
    this._folder = folder;
  }

  /** `name` stands for the picture's whole content and must be a plain file name. */
  get(name: string, make: () => Promise<Buffer>): Promise<Buffer> {
    const kept = this._kept.get(name);
    if (kept) {
      this._kept.delete(name); // the newest use stands last
      this._kept.set(name, kept);
      return Promise.resolve(kept);
    }
    let making = this._making.get(name);
    if (!making) {
      making = this._load(name, make).finally(() => this._making.delete(name));
      this._making.set(name, making);
    }
    return making;
  }

  private async _load(name: string, make: () => Promise<Buffer>): Promise<Buffer> {
    const file = this._folder && join(this._folder, name);
    const stored = file ? await readFile(file).catch(() => undefined) : undefined;
    const picture = stored ?? (await make());
    if (file && !stored) await this._store(file, picture);
    this._kept.set(name, picture);
    this._size += picture.length;
    for (const [oldest, dropped] of this._kept) {
      if (this._size <= memoryLimit) break;
      this._kept.delete(oldest);
      this._size -= dropped.length;
    }
    return picture;
  }

  private async _store(file: string, picture: Buffer): Promise<void> {
    try {
      await mkdir(this._folder ?? '', { recursive: true });
      await writeFile(`${file}.part`, picture);
      await rename(`${file}.part`, file);
    } catch {
      // A folder that cannot be written only costs the time to draw the picture again.
    }
  }
}
