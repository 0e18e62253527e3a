import {
  closeSync,
  mkdirSync,
  openSync,
  readdirSync,
  readSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';

/** One byte more than a catalog may have: by it the application sees that a file is too large. */
const mostBytes = 4 * 2 ** 20 + 1;

/**
 * What other devices have sent waits in a folder until the application takes it, the oldest file first and each of
 * them once. Whatever is put into that folder by hand counts as sent.
 */
export class ReceivedFiles {
  private readonly _folder: string;
  private _count = 0;

  constructor(folder: string) {
    this._folder = folder;
  }

  receive(path: string): void {
    const bytes = readBeginning(path);
    mkdirSync(this._folder, { recursive: true, mode: 0o700 });
    const name = `${Date.now()}-${String(++this._count).padStart(6, '0')}`;
    const unfinished = join(this._folder, `.${name}`);
    writeFileSync(unfinished, bytes, { mode: 0o600 });
    renameSync(unfinished, join(this._folder, name));
  }

  take(): Uint8Array | null {
    const [oldest] = this._waiting.sort((a, b) => a.at - b.at || (a.path < b.path ? -1 : 1));
    if (!oldest) return null;
    const bytes = readBeginning(oldest.path);
    rmSync(oldest.path);
    return bytes;
  }

  get hasMore(): boolean {
    return this._waiting.length > 0;
  }

  private get _waiting(): { readonly path: string; readonly at: number }[] {
    mkdirSync(this._folder, { recursive: true, mode: 0o700 });
    return readdirSync(this._folder, { withFileTypes: true })
      .filter((entry) => entry.isFile() && !entry.name.startsWith('.'))
      .map(({ name }) => join(this._folder, name))
      .map((path) => ({ path, at: statSync(path).mtimeMs }));
  }
}

function readBeginning(path: string): Uint8Array {
  const file = openSync(path, 'r');
  try {
    const bytes = new Uint8Array(mostBytes);
    let filled = 0;
    for (let read = -1; read !== 0 && filled < mostBytes; filled += read) {
      read = readSync(file, bytes, filled, mostBytes - filled, filled);
    }
    return bytes.slice(0, filled);
  } finally {
    closeSync(file);
  }
}
