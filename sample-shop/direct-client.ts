/*
 * Lets client code talk to the shop by a function call: a request becomes a ShopRequest, exchange
 * answers it, and the answer is wrapped as an HttpResponse. Broken connections surface as
 * ConnectionError, as callers of a network client would see them.
 */
import { ConnectionError } from '../app/base/errors.ts';
import { Uri } from '../app/base/uri.ts';
import type { HttpClient, HttpRequest, HttpResponse } from '../app/platform/platform.ts';
import { ShopRequest } from './http/shop-request.ts';
import { exchange } from './server.ts';
import type { Shop } from './shop.ts';

/** HTTP client for a shop in the same process, without a network or a port. Time passes only with the shop's clock. */
export class DirectClient implements HttpClient {
  private readonly _shop: Shop;

  constructor(shop: Shop) {
    this._shop = shop;
  }

  async send({ method = 'GET', url, headers = {}, body }: HttpRequest): Promise<HttpResponse> {
    const { path = '', query = '' } = Uri.parse(url) ?? {};
    // Header names become lower case because ShopRequest looks them up exactly as its callers
    // spell them, such as "if-match".
    const message = {
      method,
      headers: Object.fromEntries(
        Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]),
      ),
      socket: {},
      // Yields the body as one chunk, or nothing without a body, which reads as zero bytes.
      async *[Symbol.asyncIterator]() {
        if (body !== undefined) yield Buffer.from(body);
      },
    };
    const request = new ShopRequest(message, 'store', path, new URLSearchParams(query));
    const outcome = await exchange(this._shop, request);
    // An answer meant to break off fails as a whole here; none of its first bytes reach the
    // caller.
    if (!outcome || outcome.cutAfter !== undefined)
      throw new ConnectionError('The connection broke', { url });
    const { answer } = outcome;
    const headerList = Object.entries(answer.headers);
    return {
      status: answer.status,
      reason: answer.reason ?? '',
      headers: new Map(headerList),
      headerList,
      body: (async function* () {
        yield answer.body;
      })(),
      cancel: () => undefined,
    };
  }

  download(): Promise<never> {
    return Promise.reject(new ConnectionError('Nothing to download'));
  }

  async setProxy(): Promise<void> {}
}
