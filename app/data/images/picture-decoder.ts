import { FormatError } from '../../base/errors.ts';
import { afterFrame } from '../../toolkit/frames.ts';
import type { PictureSource } from './decoded-picture.ts';
import { openPicture } from './open-picture.ts';
import { shrinkPicture } from './shrink-picture.ts';

export interface PictureDecoder {
  /** The picture, no wider than `width` and never enlarged; a `FormatError` for bytes that are none. */
  decode(bytes: Uint8Array, width?: number): Promise<PictureSource>;
}

export interface DecodeRequest {
  readonly id: number;
  readonly bytes: Uint8Array;
  readonly width: number;
}

export interface DecodeAnswer {
  readonly id: number;
  readonly picture: ImageBitmap | undefined;
}

interface Job {
  resolve(picture: PictureSource): void;
  reject(error: Error): void;
}

/** So many pictures are on the first screen, at most. */
const firstPictures = 12;

/**
 * Decodes pictures, and shrinks those that are too large: in a worker, since on the page one of them costs several
 * frames. Only the first ones are shrunk on the page, because a worker takes longer to start.
 */
export class WorkerPictureDecoder implements PictureDecoder {
  /** What the page says in words is to be seen first, and no later for its pictures. */
  private readonly _firstFrame = new Promise<void>(afterFrame);
  private _turn = Promise.resolve();
  private _shrunkHere = 0;
  private _worker: Worker | undefined;
  private readonly _jobs = new Map<number, Job>();
  private _lastId = 0;

  async decode(bytes: Uint8Array, width?: number): Promise<PictureSource> {
    await this._firstFrame;
    const whole = await openPicture(bytes);
    if (width === undefined || whole.width <= width) return whole;
    whole.close();
    return this._shrink(bytes, width);
  }

  private _nextTurn(): Promise<void> {
    this._turn = this._turn.then(() => new Promise<void>(afterFrame));
    return this._turn;
  }

  private async _shrink(bytes: Uint8Array, width: number): Promise<PictureSource> {
    if (this._shrunkHere < firstPictures) {
      this._shrunkHere++;
      await this._nextTurn(); // those that need no work are on the screen by then
      return shrinkPicture(bytes, width).catch(() => {
        throw new FormatError('Not a picture');
      });
    }
    return new Promise((resolve, reject) => {
      const id = ++this._lastId;
      this._jobs.set(id, { resolve, reject });
      const request: DecodeRequest = { id, bytes, width };
      this._start().postMessage(request);
    });
  }

  private _start(): Worker {
    if (this._worker) return this._worker;
    const worker = new Worker(new URL('./picture-worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<DecodeAnswer>) => {
      const job = this._jobs.get(data.id);
      this._jobs.delete(data.id);
      if (data.picture) job?.resolve(data.picture);
      else job?.reject(new FormatError('Not a picture'));
    };
    // A worker that died (out of memory) takes its jobs along; the next picture starts a new one.
    worker.onerror = () => {
      worker.terminate();
      this._worker = undefined;
      for (const job of this._jobs.values()) job.reject(new FormatError('The picture could not be decoded'));
      this._jobs.clear();
    };
    this._worker = worker;
    return worker;
  }
}
