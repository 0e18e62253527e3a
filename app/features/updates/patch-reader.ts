import { FormatError } from '../../base/errors.ts';
import type { DeltaFiles } from './delta-job.ts';

/** Goes into the decoder at once: what comes out of it can be a thousand times as much. */
const chunkBytes = 4096;
const readBytes = 2 ** 18;

/** Decompresses a patch, never more of it than the limit. */
export class PatchReader {
  private readonly _source: ReadableStreamDefaultReader<Uint8Array>;
  private readonly _limit: number;
  private _chunk = new Uint8Array();
  private _at = 0;
  private _total = 0;

  constructor(files: DeltaFiles, path: string, limit: number, stopped: AbortSignal) {
    const chunks = compressedChunks(files, path, stopped);
    const compressed = new ReadableStream<Uint8Array<ArrayBuffer>>({
      async pull(controller) {
        const { done, value } = await chunks.next();
        if (done) controller.close();
        else controller.enqueue(value);
      },
    });
    this._source = compressed.pipeThrough(new DecompressionStream('gzip')).getReader();
    this._limit = limit;
  }

  /** Exactly so many bytes. */
  async read(count: number): Promise<Uint8Array> {
    const bytes = new Uint8Array(count);
    for (let filled = 0; filled < count; ) {
      if (!(await this._advance())) throw new FormatError('Truncated patch');
      const part = this._chunk.subarray(this._at, this._at + count - filled);
      bytes.set(part, filled);
      filled += part.length;
      this._at += part.length;
    }
    return bytes;
  }

  async u32(): Promise<number> {
    return view(await this.read(4)).getUint32(0, true);
  }

  /** With its sign. */
  async u64(): Promise<bigint> {
    return view(await this.read(8)).getBigInt64(0, true);
  }

  async isDone(): Promise<boolean> {
    return !(await this._advance());
  }

  async close(): Promise<void> {
    await this._source.cancel().catch(() => undefined); // it has failed, which whoever read it knows
  }

  /** Makes sure that a byte can be read; false at the end. */
  private async _advance(): Promise<boolean> {
    while (this._at === this._chunk.length) {
      const { done, value } = await this._source.read();
      if (done) return false;
      this._total += value.length;
      if (this._total > this._limit) throw new FormatError('Oversized decompressed patch');
      this._chunk = new Uint8Array(value);
      this._at = 0;
    }
    return true;
  }
}

function view(bytes: Uint8Array): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset);
}

async function* compressedChunks(
  files: DeltaFiles,
  path: string,
  stopped: AbortSignal,
): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  for (let offset = 0; ; ) {
    stopped.throwIfAborted();
    const bytes = new Uint8Array(await files.read(path, offset, readBytes));
    const [first, second, method, flags = 0xff] = bytes;
    const isGzip = first === 0x1f && second === 0x8b && method === 8 && (flags & 0xe0) === 0;
    if (offset === 0 && !isGzip) throw new FormatError('Expected gzip patch');
    if (bytes.length === 0) return;
    offset += bytes.length;
    for (let at = 0; at < bytes.length; at += chunkBytes) yield bytes.subarray(at, at + chunkBytes);
  }
}
