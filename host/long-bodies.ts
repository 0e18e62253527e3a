import { randomUUID } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline, type Readable } from 'node:stream';

const path = '/host-body/';

/** Browsers keep six connections to one server; the page's own files need some of them. */
const mostAtOnce = 3;

/** Long bodies that a page downloads from its host, each under a one-time address that nobody can guess. */
export class LongBodies {
  /** Those on their way stay listed, without their stream. */
  private readonly _offered = new Map<string, Readable | undefined>();

  /** The address where the stream can be fetched, or nothing when too many are on their way. */
  offer(stream: Readable): string | undefined {
    if (this._offered.size >= mostAtOnce) return undefined;
    const address = path + randomUUID();
    this._offered.set(address, stream);
    stream.once('close', () => this._offered.delete(address));
    return address;
  }

  /** Answers a request that is for one of the bodies; false for any other. */
  answer({ url = '' }: IncomingMessage, response: ServerResponse): boolean {
    if (!url.startsWith(path)) return false;
    const stream = this._offered.get(url);
    if (stream) {
      this._offered.set(url, undefined);
      response.setHeader('Cache-Control', 'no-store');
      pipeline(stream, response, () => undefined);
    } else {
      response.writeHead(404).end();
    }
    return true;
  }
}
