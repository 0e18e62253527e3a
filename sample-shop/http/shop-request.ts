import type { IncomingHttpHeaders } from 'node:http';
import { decodeUtf8, isJsonObject, type JsonObject, parseJson } from '../../app/base/json.ts';
import { type Answer, refusal } from './answer.ts';

/** The host that was asked: the shop's pages and API, its pictures, its web application, the bank, or a maker's site. */
export type ShopHost = 'store' | 'media' | 'web-app' | 'payments' | 'reference';

/** Thrown by routes to refuse a request; it holds the answer. */
export class BadRequest extends Error {
  readonly answer: Answer;

  /** Without a sentence for the shopper, the status has a usual one. */
  constructor(status: number, code: string, sentence?: string) {
    super(code);
    this.answer = refusal(status, code, sentence);
  }
}

/** A request as it arrives, from the network or from within this process. */
export interface ShopMessage extends AsyncIterable<Uint8Array> {
  readonly method?: string | undefined;
  readonly headers: IncomingHttpHeaders;
  readonly socket: { readonly remoteAddress?: string | undefined };
}

/** One request, as routes read it. */
export class ShopRequest {
  readonly method: string;
  readonly host: ShopHost;
  readonly path: string;
  readonly query: URLSearchParams;
  readonly headers: IncomingHttpHeaders;
  readonly remoteAddress: string;
  /** The values of the route's named path parts. */
  params: Readonly<Record<string, string>> = {};
  private readonly _message: ShopMessage;

  constructor(message: ShopMessage, host: ShopHost, path: string, query: URLSearchParams) {
    this.method = message.method ?? 'GET';
    this.host = host;
    this.path = path;
    this.query = query;
    this.headers = message.headers;
    this.remoteAddress = message.socket.remoteAddress ?? '';
    this._message = message;
  }

  header(name: string): string {
    const value = this.headers[name];
    return typeof value === 'string' ? value : (value?.join(', ') ?? '');
  }

  /** It comes from a person or script on this machine, not from a client that knows the shop by its name. */
  get isLocal(): boolean {
    return /^(127\.0\.0\.1|localhost)(:[0-9]+)?$/.test(this.header('host'));
  }

  /** The bearer token, empty without one. */
  get bearer(): string {
    return bearerToken(this.header('authorization'));
  }

  /** A named path part that holds an id; anything else is a page that does not exist. */
  id(name = 'id'): number {
    const text = this.params[name] ?? '';
    if (!/^[1-9][0-9]{0,11}$/.test(text)) throw new BadRequest(404, 'not_found');
    return Number(text);
  }

  async bytes(limit = 1_048_576): Promise<Uint8Array> {
    const chunks: Uint8Array[] = [];
    let size = 0;
    for await (const chunk of this._message) {
      size += chunk.length;
      if (size > limit) throw new BadRequest(413, 'body_too_large');
      chunks.push(chunk);
    }
    return Buffer.concat(chunks);
  }

  async json(limit?: number): Promise<JsonObject> {
    const value = parseJson(decodeUtf8(await this.bytes(limit)) ?? '');
    if (!isJsonObject(value)) throw new BadRequest(400, 'invalid_json');
    return value;
  }

  async form(limit?: number): Promise<URLSearchParams> {
    return new URLSearchParams(decodeUtf8(await this.bytes(limit)) ?? '');
  }
}

/** The token in an "Authorization" header, empty without one. */
export function bearerToken(authorization: string): string {
  return /^Bearer ([\x21-\x7e]+)$/.exec(authorization)?.[1] ?? '';
}
