import type { Readable } from 'node:stream';
import { setTimeout as delay, setImmediate as nextTurn } from 'node:timers/promises';
import { ConnectionError } from '../app/base/errors.ts';
import { SerialChain } from '../app/base/serial-chain.ts';
import type { BodyPiece } from '../app/platform/contract.ts';

/** As much as is read ahead of a slow reader. */
const aheadLimit = 2 ** 20;

/** Small pieces are handed over together until they have this length: each costs the page a call. */
const pieceLength = 2 ** 17;

/** What has come so soon after the head goes to the page together with it. */
const earlyMs = 3;

/** The body of an answer in pieces, with back-pressure: only so much is read ahead of the page. */
export class Body {
  private readonly _stream: Readable;
  private readonly _url: string;
  private readonly _takers = new SerialChain();
  private readonly _pieces: Buffer[] = [];
  private _bytes = 0;
  private _ended = false;
  private _failure: Error | undefined;
  private _wake: () => void = () => undefined;

  constructor(stream: Readable, url: string) {
    this._stream = stream;
    this._url = url;
    stream.on('data', (piece: Buffer) => {
      this._pieces.push(piece);
      this._bytes += piece.length;
      if (this._bytes >= aheadLimit) stream.pause();
      this._wake();
    });
    stream.on('end', () => {
      this._ended = true;
      this._wake();
    });
    stream.on('error', (error) => this._fail(error));
    stream.on('close', () => {
      if (!this._ended) this._fail(new Error('Broken off'));
    });
    // A long body waits for its reader, and by now its connection may be gone.
    if (stream.destroyed) this._fail(new Error('Broken off'));
  }

  /** Waits for more and gives what has come; `done` comes with the last bytes, or none. Takers wait in line. */
  take(): Promise<BodyPiece> {
    return this._takers.run(async () => {
      while (this._pieces.length === 0 && !this._ended) {
        if (this._failure) throw new ConnectionError(this._failure.message, { url: this._url });
        await this._news();
      }
      // The end is told a moment after the last bytes: taken together they spare the page a call.
      if (!this._ended) await nextTurn();
      return this._hand();
    });
  }

  /** The whole of a short body, or the beginning of another, unless that lets its head wait. */
  takeEarly(): Promise<BodyPiece | null> {
    return this._takers.run(async () => {
      const isLate = delay(earlyMs, true);
      while (!this._ended && !this._failure && this._bytes < pieceLength) {
        if (await Promise.race([isLate, this._news()])) break;
      }
      return this._ended || this._pieces.length > 0 ? this._hand() : null;
    });
  }

  private _news(): Promise<void> {
    const { promise, resolve } = Promise.withResolvers<void>();
    this._wake = resolve;
    return promise;
  }

  private _hand(): BodyPiece {
    const bytes = this._next();
    this._bytes -= bytes.length;
    if (this._bytes < aheadLimit) this._stream.resume();
    return { bytes, done: this._ended && this._pieces.length === 0 };
  }

  private _next(): Uint8Array {
    let length = 0;
    const more = this._pieces.findIndex((piece) => (length += piece.length) >= pieceLength);
    const [first = new Uint8Array(), ...others] = this._pieces.splice(
      0,
      more < 0 ? this._pieces.length : more + 1,
    );
    return others.length === 0 ? first : Buffer.concat([first, ...others]);
  }

  private _fail(error: Error): void {
    this._failure ??= error;
    this._wake();
  }
}
