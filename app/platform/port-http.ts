/*
 * Hands HTTP requests to the host and brings the answers back. Each request gets a number and a
 * `Transfer`, and that number ties later reads, saves, progress reports and cancels to it. `send`
 * leaves the body for the caller to iterate, while `download` lets the host write it to a path. An
 * abort, a cancel or a failed host call closes the transfer, and whoever waits at that moment gets
 * the error.
 */
import { ConnectionError } from '../base/errors.ts';
import type { BodyPiece, HostCalls, PageCalls, TransferHead, TransferId } from './contract.ts';
import type { HttpClient, HttpHead, HttpRequest, HttpResponse } from './platform.ts';
import { ignoreLostHost } from './port-channels.ts';

type DownloadOptions = NonNullable<Parameters<HttpClient['download']>[2]>;

/**
 * Upper bound for the reads that `_pieces` keeps under way at one time.
 */
const mostPiecesAhead = 8;

export class PortHttp implements HttpClient {
  private readonly _host: HostCalls['http'];
  private readonly _progress = new Map<TransferId, (bytes: number) => void>();
  private _transfers = 0;

  constructor(host: HostCalls['http']) {
    this._host = host;
  }

  async send(request: HttpRequest): Promise<HttpResponse> {
    const transfer = new Transfer(this._host, ++this._transfers, request);
    const head = await transfer.start(request, true);
    // A caller that does not iterate the body has to call `cancel`, since otherwise only an abort
    // closes the transfer.
    return { ...readHead(head), body: transfer, cancel: () => transfer.cancel() };
  }

  async download(
    request: HttpRequest,
    path: string,
    options: DownloadOptions = {},
  ): Promise<HttpHead & { readonly written: number }> {
    const transfer = new Transfer(this._host, ++this._transfers, request);
    try {
      const head = readHead(await transfer.start(request, false));
      // May throw to turn the answer down before a byte is saved; the `finally` below then cancels
      // the transfer. It is asked about answers with an error status too.
      await options.accept?.(head);
      if (head.status < 200 || head.status > 299) return { ...head, written: 0 };
      if (options.progress) this._progress.set(transfer.id, options.progress);
      // A 206 answer holds only the rest of the body, any other the whole. With an offset of 500,
      // a 206 is written from 500 on, but a 200 starts again at 0.
      const offset = head.status === 206 ? (options.offset ?? 0) : 0;
      const written = await transfer.save(path, offset, options.limit ?? null);
      options.progress?.(written);
      return { ...head, written };
    } finally {
      this._progress.delete(transfer.id);
      // Does nothing after a complete save, which has already closed the transfer. On the other
      // ways out it ends what is still running.
      transfer.cancel();
    }
  }

  setProxy(proxy: string | null): Promise<void> {
    return this._host.setProxy(proxy);
  }

  readonly calls: PageCalls['http'] = {
    progress: async ({ transfer, written }) => this._progress.get(transfer)?.(written),
  };
}

function readHead({ status, reason, headerList }: TransferHead): HttpHead {
  const headers = new Map<string, string>();
  for (const [written, value] of headerList) {
    const name = written.toLowerCase();
    const before = headers.get(name);
    // Repeated headers are joined in the order they came: `Vary: a` and `vary: b` become `a, b`
    // under `vary`. `headerList` still has them one by one.
    headers.set(name, before === undefined ? value : `${before}, ${value}`);
  }
  return { status, reason, headers, headerList };
}

/** One HTTP transfer. Its body can be iterated once. */
class Transfer implements AsyncIterable<Uint8Array> {
  readonly id: TransferId;
  private readonly _host: HostCalls['http'];
  private readonly _url: string;
  private readonly _signal: AbortSignal | undefined;
  private _address: string | null = null;
  private _first: BodyPiece | null = null;
  private _open = true;
  /**
   * Rejects the wait that is going on now; `_whileOpen` puts a new one here for each wait.
   */
  private _interrupt: (error: ConnectionError) => void = () => undefined;

  constructor(host: HostCalls['http'], id: TransferId, request: HttpRequest) {
    this.id = id;
    this._host = host;
    this._url = request.url;
    this._signal = request.signal;
  }

  async start(request: HttpRequest, reads: boolean): Promise<TransferHead> {
    // A signal that is already aborted fires no event any more, so it has to be asked before
    // listening.
    if (this._signal?.aborted) throw this._aborted();
    this._signal?.addEventListener('abort', this.cancel);
    const head = await this._whileOpen(
      this._host.send({
        transfer: this.id,
        method: request.method ?? 'GET',
        url: request.url,
        headers: Object.entries(request.headers ?? {}),
        body: request.body ?? null,
        reads,
      }),
    );
    this._address = head.address;
    this._first = head.first;
    return head;
  }

  async save(path: string, offset: number, limit: number | null): Promise<number> {
    const saved = this._host.save({ transfer: this.id, path, offset, limit });
    try {
      const written = await this._whileOpen(saved);
      this._close();
      return written;
    } catch (error) {
      await saved.catch(() => undefined); // until then the host may still write what it had received
      throw error;
    }
  }

  [Symbol.asyncIterator](): AsyncIterator<Uint8Array> {
    return this._address === null ? this._pieces() : this._download(this._address);
  }

  /** A long body, fetched from the host like a file of its own. */
  private async *_download(address: string): AsyncGenerator<Uint8Array> {
    try {
      const { ok, body } = await this._whileOpen(fetch(address));
      if (!ok || !body) throw new ConnectionError('The body is gone', { url: this._url });
      const reader = body.getReader();
      for (;;) {
        const { value } = await this._whileOpen(reader.read());
        // The reader gives no value once the body has ended.
        if (!value) break;
        yield value;
      }
    } catch (error) {
      // An abort keeps its own error. Other failures are reported with the URL of the request, not
      // with the address that was fetched.
      if (error instanceof ConnectionError) throw error;
      throw new ConnectionError('The transfer broke', { url: this._url });
    } finally {
      // Reading to the end leaves the transfer open, so this is also what closes it after a
      // complete body.
      this.cancel();
    }
  }

  private async *_pieces(): AsyncGenerator<Uint8Array> {
    // Pieces that are on their way while the caller works on the last: few at first, so that a slow
    // caller slows the sender, more the longer the body proves to be.
    const coming = [this._first ? Promise.resolve(this._first) : this._read()];
    // With the first piece in hand this goes from 1 to 2 and two reads are sent. The next piece
    // raises it to 3; one read is still coming, so two more follow.
    let most = 1;
    try {
      for (let next = coming.shift(); next; next = coming.shift()) {
        const { bytes, done } = await this._whileOpen(next);
        // Closing here keeps the `cancel` below from reaching the host for a body that is
        // complete.
        if (done) this._close();
        else if (most < mostPiecesAhead) most++;
        while (!done && coming.length < most) coming.push(this._read());
        if (bytes.byteLength > 0) yield bytes;
        if (done) break;
      }
    } finally {
      // Also runs when the caller leaves its loop early, because that ends the generator.
      this.cancel();
    }
  }

  readonly cancel = (): void => {
    if (!this._open) return;
    // Closed before the wait is rejected, so a second cancel or a late abort event finds nothing
    // to do.
    this._close();
    this._interrupt(this._aborted());
    // When the first piece was already the whole body, the host is not told.
    if (!this._first?.done) ignoreLostHost(this._host.cancel(this.id));
  };

  private _read(): Promise<BodyPiece> {
    const piece = this._host.read(this.id);
    piece.catch(() => undefined); // the loop hears of it when it gets there, or has left
    return piece;
  }

  /** Waits for the host, but no longer than the transfer lasts. */
  private _whileOpen<T>(call: Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      // There is room for one `reject` only, so a transfer must not wait for two things at once.
      this._interrupt = reject;
      if (!this._open) reject(this._aborted());
      // Attached even if the transfer is already closed, so that a late failure of the call does
      // not go unhandled.
      call.then(resolve, (error) => {
        this._close();
        reject(error);
      });
    });
  }

  private _close(): void {
    this._open = false;
    this._signal?.removeEventListener('abort', this.cancel);
  }

  private _aborted(): ConnectionError {
    return new ConnectionError('Ended by the application', { url: this._url, aborted: true });
  }
}
