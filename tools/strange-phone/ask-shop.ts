import { request as sendRequest } from 'node:http';
import type { Readable } from 'node:stream';
import { createGunzip } from 'node:zlib';

export interface Question {
  readonly method: string;
  readonly url: string;
  readonly headers: readonly (readonly [string, string])[];
  readonly body: string | Uint8Array | null;
}

export interface Answer {
  readonly status: number;
  readonly reason: string;
  readonly headers: readonly (readonly [string, string])[];
  readonly body: Readable;
}

/**
 * Asks the shop as the usual libraries of phones do. They unpack only what they have asked for themselves, and then say
 * nothing of it; whoever names an encoding gets what the server has sent. `port` is where all names lead.
 */
export function askShop(port: number, { method, url, headers, body }: Question, signal: AbortSignal) {
  const { host, pathname, search } = new URL(url);
  const isPlain = !headers.some(([name]) => /^(accept-encoding|range)$/i.test(name));
  return new Promise<Answer>((resolve, reject) => {
    const request = sendRequest({ port, method, path: pathname + search, setHost: false, signal });
    request.setHeader('Host', host);
    if (isPlain) request.setHeader('Accept-Encoding', 'gzip');
    for (const [name, value] of headers) request.setHeader(name, value);
    request.on('error', reject);
    request.on('response', (answer) => {
      const isPacked = isPlain && answer.headers['content-encoding'] === 'gzip';
      const told = Object.entries(answer.headers).filter(
        ([name]) => !isPacked || !/^content-(encoding|length)$/.test(name),
      );
      resolve({
        status: answer.statusCode ?? 0,
        reason: answer.statusMessage ?? '',
        headers: told.map(([name, value]) => [name, String(value)]),
        body: isPacked ? answer.pipe(createGunzip()) : answer,
      });
    });
    request.end(body ?? undefined);
  });
}
