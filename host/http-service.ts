import { mkdir, open } from 'node:fs/promises';
import { type IncomingMessage, request as sendRequest } from 'node:http';
import { dirname } from 'node:path';
import { pipeline, type Readable } from 'node:stream';
import { createBrotliDecompress, createGunzip, createInflate, createZstdDecompress } from 'node:zlib';
import { ConnectionError } from '../app/base/errors.ts';
import type {
  HostCalls,
  PageCalls,
  TransferHead,
  TransferId,
  TransferRequest,
} from '../app/platform/contract.ts';
import { HostError } from '../app/platform/platform.ts';
import type { DataFolder } from './data-folder.ts';
import { attempt } from './files-service.ts';
import { type Network, readTarget } from './network.ts';

interface Transfer {
  readonly url: string;
  readonly abort: () => void;
  body?: Readable;
}

const decoders = {
  gzip: createGunzip,
  'x-gzip': createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
  zstd: createZstdDecompress,
} as const;

const progressStepMs = 50;

/** The page's HTTP requests; all of them end with the page. */
export class HttpService {
  private readonly _network: Network;
  private readonly _folder: DataFolder;
  private readonly _page: PageCalls['http'];
  private readonly _transfers = new Map<TransferId, Transfer>();

  constructor(network: Network, folder: DataFolder, page: PageCalls['http']) {
    this._network = network;
    this._folder = folder;
    this._page = page;
  }

  readonly calls: HostCalls['http'] = {
    send: (request) => this._send(request),
    read: async (id) => {
      const { body, url } = this._transfer(id);
      const bytes = await nextPiece(body, url);
      const done = body.readableEnded;
      if (done) this._transfers.delete(id);
      return { bytes, done };
    },
    save: async ({ transfer: id, path, offset, limit }) => {
      const { body, url } = this._transfer(id);
      try {
        return await this._save(
          id,
          body,
          url,
          this._folder.open(path),
          offset,
          limit ?? Number.POSITIVE_INFINITY,
        );
      } finally {
        this._end(id);
      }
    },
    cancel: async (id) => this._end(id),
    setProxy: async (proxy) => this._network.setProxy(proxy),
  };

  close(): void {
    for (const id of this._transfers.keys()) this._end(id);
  }

  private _send({ transfer, method, url, headers, body }: TransferRequest): Promise<TransferHead> {
    const { authority, host, port, path } = readTarget(url, 'https');
    return new Promise((resolve, reject) => {
      const { agent } = this._network;
      const request = sendRequest({
        agent,
        host,
        port,
        method,
        path,
        setHost: false,
        maxHeaderSize: 1 << 18,
      });
      const state: Transfer = { url, abort: () => request.destroy() };
      this._transfers.set(transfer, state);
      request.on('response', (answer) => {
        if (this._network.losesAnswer(url)) {
          request.destroy(new Error('The answer was lost'));
          return;
        }
        state.body = decoded(answer, method, headers);
        // Heard by whoever reads; a body that nobody reads any more may break in silence.
        state.body.on('error', () => undefined);
        resolve({
          status: answer.statusCode ?? 0,
          reason: answer.statusMessage ?? '',
          headerList: pairs(answer.rawHeaders),
        });
      });
      request.on('error', (error) => {
        if (!state.body) this._transfers.delete(transfer);
        reject(new ConnectionError(error.message, { url }));
      });
      // Exactly the given headers, and those without which there is no HTTP message.
      request.removeHeader('connection');
      if (!headers.some(([name]) => name.toLowerCase() === 'host')) request.setHeader('Host', authority);
      for (const [name, value] of headers) request.setHeader(name, value);
      request.end(body ?? undefined);
    });
  }

  private async _save(
    id: TransferId,
    body: Readable,
    url: string,
    path: string,
    offset: number,
    limit: number,
  ): Promise<number> {
    await attempt(() => mkdir(dirname(path), { recursive: true }));
    const file = await attempt(() => open(path, offset > 0 ? 'r+' : 'w', 0o600));
    let written = 0;
    let reported = 0;
    try {
      await attempt(() => file.truncate(offset));
      while (!body.readableEnded) {
        const bytes = await nextPiece(body, url);
        if (written + bytes.byteLength > limit) {
          throw new HostError('too_long', `The body is longer than ${limit} bytes`);
        }
        await attempt(() => file.write(bytes, 0, bytes.byteLength, offset + written));
        written += bytes.byteLength;
        if (performance.now() - reported < progressStepMs) continue;
        reported = performance.now();
        // Waiting for the page keeps it from drowning in news.
        await this._page.progress({ transfer: id, written });
      }
      return written;
    } finally {
      await file.close();
    }
  }

  private _transfer(id: TransferId): { body: Readable; url: string } {
    const { body, url } = this._transfers.get(id) ?? {};
    if (!body) throw new ConnectionError('This transfer has ended', { aborted: true });
    return { body, url: url ?? '' };
  }

  private _end(id: TransferId): void {
    this._transfers.get(id)?.abort();
    this._transfers.delete(id);
  }
}

/** The body as the caller wants it: decompressed, unless she asked for `identity`. */
function decoded(answer: IncomingMessage, method: string, headers: TransferRequest['headers']): Readable {
  const accepted = headers
    .find(([name]) => name.toLowerCase() === 'accept-encoding')?.[1]
    .trim()
    .toLowerCase();
  const encoding = answer.headers['content-encoding']?.trim().toLowerCase() ?? '';
  const empty = method === 'HEAD' || answer.statusCode === 204 || answer.statusCode === 304;
  if (accepted === 'identity' || empty || !Object.hasOwn(decoders, encoding)) return answer;
  const decoder = decoders[encoding as keyof typeof decoders]();
  return pipeline(answer, decoder, () => undefined);
}

/** Waits for the next bytes; none at the end of the body. */
function nextPiece(body: Readable, url: string): Promise<Uint8Array> {
  return new Promise((resolve, reject) => {
    const look = () => {
      const bytes: Uint8Array | null = body.read();
      if (bytes) settle(() => resolve(bytes));
      else if (body.errored || (body.destroyed && !body.readableEnded)) fail();
      else if (body.readableEnded) settle(() => resolve(new Uint8Array()));
    };
    const fail = () =>
      settle(() => reject(new ConnectionError(body.errored?.message ?? 'Broken off', { url })));
    const settle = (end: () => void) => {
      body.off('readable', look).off('end', look).off('close', look);
      end();
    };
    body.on('readable', look).on('end', look).on('close', look);
    look();
  });
}

function pairs(raw: readonly string[]): [string, string][] {
  const list: [string, string][] = [];
  for (let at = 0; at + 1 < raw.length; at += 2) list.push([raw[at] ?? '', raw[at + 1] ?? '']);
  return list;
}
