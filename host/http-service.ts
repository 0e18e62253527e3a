/*
 * Sends HTTP requests on behalf of a page and lends it the bodies of the answers. A request
 * resolves as soon as the head is there; the body is then pulled piece by piece, saved into a
 * file, or left at an address of its own when it is long. The calls about one request are tied
 * together by the page's transfer id, under which a shared map keeps the means to abort and to
 * read. Reading or saving therefore has to wait for the head, and fails once the transfer has
 * ended.
 */
import { mkdir, open } from 'node:fs/promises';
import {
  type IncomingMessage,
  request as sendRequest,
  validateHeaderName,
  validateHeaderValue,
} from 'node:http';
import { dirname } from 'node:path';
import { pipeline, type Readable } from 'node:stream';
import { createBrotliDecompress, createGunzip } from 'node:zlib';
import { ConnectionError } from '../app/base/errors.ts';
import type {
  BodyPiece,
  HostCalls,
  PageCalls,
  TransferHead,
  TransferId,
  TransferRequest,
  TransferSave,
} from '../app/platform/contract.ts';
import { HostError } from '../app/platform/platform.ts';
import { Body } from './body.ts';
import type { DataFolder } from './data-folder.ts';
import { attempt } from './files-service.ts';
import type { LongBodies } from './long-bodies.ts';
import { type Network, readTarget } from './network.ts';

/**
 * One request under way. `body` is absent until the answer's head has come; `abort` works from the
 * start.
 */
interface Transfer {
  readonly abort: () => void;
  body?: () => Body;
}

/**
 * The keys serve twice: they are matched against Content-Encoding and joined into the
 * Accept-Encoding that is sent, so a new decoder is offered to servers as soon as it is added.
 */
const decoders = { gzip: createGunzip, br: createBrotliDecompress } as const;

/** What they ask for may be asked twice. */
const safeMethods: readonly string[] = ['GET', 'HEAD'];

const longBodyBytes = 2 ** 20;
const progressStepMs = 50;

/** The page's HTTP requests; all of them end with the page. */
export class HttpService {
  private readonly _network: Network;
  private readonly _folder: DataFolder;
  private readonly _page: PageCalls['http'];
  private readonly _longBodies: LongBodies | undefined;
  private readonly _transfers = new Map<TransferId, Transfer>();

  constructor(network: Network, folder: DataFolder, page: PageCalls['http'], longBodies?: LongBodies) {
    this._network = network;
    this._folder = folder;
    this._page = page;
    this._longBodies = longBodies;
  }

  readonly calls: HostCalls['http'] = {
    send: async (request) => {
      const head = await this._send(request);
      // A short body's first piece may travel with the head and spare the page a question. A body
      // with an address is left untouched, as its bytes are to be fetched there.
      if (!request.reads || head.address !== null) return head;
      return { ...head, first: await this._take(request.transfer, (body) => body.takeEarly()) };
    },
    read: async (id) => this._take(id, (body) => body.take()),
    save: async (request) => {
      const body = this._body(request.transfer);
      try {
        return await this._save(body, { ...request, path: this._folder.open(request.path) });
      } finally {
        // A save uses up its transfer, whether it succeeds, fails or has its path refused.
        this._end(request.transfer);
      }
    },
    cancel: async (id) => this._end(id),
    setProxy: async (proxy) => this._network.setProxy(proxy),
  };

  close(): void {
    for (const id of this._transfers.keys()) this._end(id);
  }

  private _send(asked: TransferRequest): Promise<TransferHead> {
    const { transfer, method, url, headers, body } = asked;
    const { authority, host, port, path } = readTarget(url, 'https');
    // A part of a file is a part of what the server keeps, packed or not.
    const unpacks = !headers.some(([name]) => /^(accept-encoding|range)$/i.test(name));
    // Found later, a broken header would leave an open connection behind.
    for (const [name, value] of headers) {
      validateHeaderName(name);
      validateHeaderValue(name, value);
    }
    return new Promise((resolve, reject) => {
      const { agent } = this._network;
      // `setHost` is off because the Host header is set below, from the URL's authority or by the
      // page itself. Heads may be up to 262,144 bytes long, more than Node's default allows.
      const request = sendRequest({
        agent,
        host,
        port,
        method,
        path,
        setHost: false,
        maxHeaderSize: 1 << 18,
      });
      const state: Transfer = { abort: () => request.destroy() };
      // Entered before any answer, so that a cancel or the end of the page also reaches a request
      // that is still connecting.
      this._transfers.set(transfer, state);
      let isAnswered = false;
      request.on('response', (answer) => {
        isAnswered = true;
        // `isAnswered` is already true here, so this error is not taken for a closed idle
        // connection and the request is not repeated.
        if (this._network.losesAnswer(url)) {
          request.destroy(new Error('The answer was lost'));
          return;
        }
        const stream = unpacks ? unpacked(answer, method) : answer;
        // Without a Content-Length this compares NaN and gives false, so a body of unknown length
        // counts as short. For a packed body the packed size decides.
        const long = Number(answer.headers['content-length']) >= longBodyBytes;
        const address = (long && this._longBodies?.offer(stream)) || null;
        // A short body is taken in at once, so that its connection is free for the next request.
        let body = address === null ? new Body(stream, url) : undefined;
        // Every read must get the same `Body`, since the stream can be consumed only once. For an
        // offered stream it is made only if the page reads through this service after all.
        state.body = () => (body ??= new Body(stream, url));
        resolve({
          address,
          status: answer.statusCode ?? 0,
          reason: answer.statusMessage ?? '',
          headerList: pairs(answer.rawHeaders),
          first: null,
        });
      });
      request.on('error', (error) => {
        // Cancelling removes the entry and a repeated request replaces it, so comparing the state
        // itself keeps an old request from being sent again.
        const isWanted = this._transfers.get(transfer) === state;
        // The server may close a kept connection just when the next question is on its way there.
        if (request.reusedSocket && !isAnswered && isWanted && safeMethods.includes(method)) {
          // The repetition enters itself under the same id, so the page notices nothing. It ends
          // at the latest with a failure on a fresh connection, where `reusedSocket` is false.
          resolve(this._send(asked));
          return;
        }
        // Once there is a body the entry stays, so that later reads still reach it; the promise
        // has resolved by then and the rejection below changes nothing.
        if (!state.body) this._transfers.delete(transfer);
        reject(new ConnectionError(error.message, { url }));
      });
      // The given headers, those without which there is no HTTP message, and what this end can unpack.
      request.removeHeader('connection');
      if (!headers.some(([name]) => name.toLowerCase() === 'host')) request.setHeader('Host', authority);
      if (unpacks) request.setHeader('Accept-Encoding', Object.keys(decoders).join(', '));
      // `setHeader` replaces, so the page's own values win over those set above, and of two
      // headers with one name the last counts.
      for (const [name, value] of headers) request.setHeader(name, value);
      // Node gives the length of a body only for some methods; without it a deletion would lose its own.
      if (body !== null) request.useChunkedEncodingByDefault = true;
      request.end(body ?? undefined);
    });
  }

  private async _save(body: Body, { transfer, path, offset, limit }: TransferSave): Promise<number> {
    await attempt(() => mkdir(dirname(path), { recursive: true }));
    // 'w' creates or empties the file; 'r+' keeps what is there but needs the file to exist, so
    // continuing at an offset fails without the earlier part.
    const file = await attempt(() => open(path, offset > 0 ? 'r+' : 'w', 0o600));
    let written = 0;
    let reported = 0;
    try {
      // Drops whatever follows the offset: of 150 bytes with offset 100, the first 100 stay and
      // the new ones begin at 100.
      await attempt(() => file.truncate(offset));
      for (let done = false; !done; ) {
        const piece = await body.take();
        done = piece.done;
        const { bytes } = piece;
        // The limit counts this transfer's bytes without the offset. With limit 10 and 8 written,
        // a piece of 3 is refused before it is written, and the 8 stay in the file.
        if (limit !== null && written + bytes.byteLength > limit) {
          throw new HostError('too_long', `The body is longer than ${limit} bytes`);
        }
        await attempt(() => file.write(bytes, 0, bytes.byteLength, offset + written));
        written += bytes.byteLength;
        // After news at 1000 ms, a piece at 1020 ms is passed over and one at 1055 ms is told. The
        // last piece may go untold; the returned total covers it.
        if (performance.now() - reported < progressStepMs) continue;
        reported = performance.now();
        // Waiting for the page keeps it from drowning in news.
        await this._page.progress({ transfer, written });
      }
      return written;
    } finally {
      await file.close();
    }
  }

  private async _take<T extends BodyPiece | null>(
    id: TransferId,
    take: (body: Body) => Promise<T>,
  ): Promise<T> {
    const piece = await take(this._body(id));
    // The entry is dropped without an abort, as nothing is left to stop. A null piece says nothing
    // about the end and leaves the transfer open.
    if (piece?.done) this._transfers.delete(id);
    return piece;
  }

  private _body(id: TransferId): Body {
    // An unknown id, an ended transfer and one whose answer has not come all look alike here and
    // give the same error.
    const body = this._transfers.get(id)?.body?.();
    if (!body) throw new ConnectionError('This transfer has ended', { aborted: true });
    return body;
  }

  private _end(id: TransferId): void {
    // An id that is not there is passed over, so cancelling twice does no harm.
    this._transfers.get(id)?.abort();
    this._transfers.delete(id);
  }
}

/** The plain body of an answer. */
export function unpacked(answer: IncomingMessage, method = 'GET'): Readable {
  const encoding = answer.headers['content-encoding']?.trim().toLowerCase() ?? '';
  // These answers have no body, though their headers may name an encoding, so there is nothing to
  // decode.
  const empty = method === 'HEAD' || answer.statusCode === 204 || answer.statusCode === 304;
  // Only own names count; otherwise an encoding called "constructor" would find an inherited
  // function. Unknown or combined encodings such as "gzip, br" pass through still packed.
  if (empty || !Object.hasOwn(decoders, encoding)) return answer;
  const decoder = decoders[encoding as keyof typeof decoders]();
  // `pipeline` returns the decoder and destroys it when the answer breaks off, so the reader
  // learns of the failure from the stream itself; the callback has nothing to add.
  return pipeline(answer, decoder, () => undefined);
}

function pairs(raw: readonly string[]): [string, string][] {
  const list: [string, string][] = [];
  // Node lists names and values in turn. Pairing them keeps repeated headers apart: A, 1, A, 2
  // becomes [A, 1] and [A, 2], which matters for Set-Cookie.
  for (let at = 0; at + 1 < raw.length; at += 2) list.push([raw[at] ?? '', raw[at + 1] ?? '']);
  return list;
}
