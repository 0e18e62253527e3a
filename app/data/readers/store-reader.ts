import { dropOldest } from '../../base/drop-oldest.ts';
import type { Generation } from '../../base/generation.ts';
import type { JsonValue } from '../../base/json.ts';
import { Uri } from '../../base/uri.ts';
import type { BoundedHttp, CompleteResponse, Headers } from '../bounded-http.ts';
import { CatalogQueryCancelled } from '../catalog-read-errors.ts';
import { jsonBody } from '../json-body.ts';
import type { CatalogQueryTransport } from '../query-transport/catalog-query-transport.ts';
import { mediaDelivery, shopAddress } from '../shop-address.ts';
import { StoreApiRoutes } from '../store-api-routes.ts';
import { StoreException } from '../store-exception.ts';

/** Routes whose answers hold photos, and are told how to deliver them. */
const catalogRoute =
  /^\/(?:(?:app-)?api\/(?:bootstrap|products(?:\/[1-9][0-9]{0,11}(?:\/models)?)?)|wp-json\/wc\/store\/v1\/products(?:\/[1-9][0-9]{0,11})?)$/;
const mostRemembered = 40;

interface Answer {
  readonly response: CompleteResponse;
  /** The shop was allowed to answer that nothing has changed. */
  readonly conditional: boolean;
}

/**
 * Reads JSON from the shop. Answers are remembered with their entity tags, so that an unchanged one
 * is not sent again; listings come over the catalog websocket when it is quick enough.
 */
export class StoreReader {
  private readonly _http: BoundedHttp;
  private readonly _transport: CatalogQueryTransport;
  private readonly _catalogGeneration: Generation;
  /** By address, oldest first. */
  private readonly _remembered = new Map<string, { readonly etag: string; readonly body: JsonValue }>();

  constructor(http: BoundedHttp, transport: CatalogQueryTransport, catalogGeneration: Generation) {
    this._http = http;
    this._transport = transport;
    this._catalogGeneration = catalogGeneration;
  }

  /** Fails with a `StoreException` for every status but success. Extra headers replace the usual ones. */
  async get(
    path: string,
    query?: Iterable<readonly [string, string]>,
    extraHeaders: Headers = {},
  ): Promise<JsonValue> {
    const run = this._catalogGeneration.join();
    const parameters = new Map(query);
    if (catalogRoute.test(path)) parameters.set(...mediaDelivery);
    const address = shopAddress(path, parameters);
    // Held from here on: whatever else is remembered meanwhile, "not modified" can be answered.
    const remembered = this._remembered.get(address);
    const headers = {
      Accept: 'application/json',
      ...(remembered && { 'If-None-Match': remembered.etag }),
      ...extraHeaders,
    };
    // The offline catalog has time, and must neither wait in the shopper's way nor be read twice for a late answer.
    const isQuick = StoreApiRoutes.matches(path) && !parameters.has('taxonomy_snapshot');
    const { response, conditional } = isQuick
      ? await this._readListing(address, parameters, headers)
      : await this._ask(address, headers);

    const { status } = response;
    if (status === 304 && conditional && remembered) return remembered.body;
    if (status < 200 || status > 299) throw new StoreException(status);
    const body = jsonBody(response.body);
    if (body === null) throw new TypeError('Answer holds nothing');
    const etag = response.headers.get('etag');
    // What belongs to one state of the catalog is not asked for again.
    if (etag !== undefined && !run.stale && !parameters.has('revision')) this._remember(address, etag, body);
    return body;
  }

  /** Forgets what was asked for with this parameter, so that it is read afresh. */
  forget(parameter: string): void {
    for (const address of this._remembered.keys()) {
      if (Uri.parse(address)?.queryValues?.has(parameter)) this._remembered.delete(address);
    }
  }

  private async _ask(address: string, headers: Headers, signal?: AbortSignal): Promise<Answer> {
    const response = await this._http.send('GET', address, headers, { signal });
    return { response, conditional: 'If-None-Match' in headers };
  }

  /** Over the websocket, else over HTTP as the same read; nothing of it reaches another shopper. */
  private async _readListing(
    address: string,
    parameters: ReadonlyMap<string, string>,
    headers: Headers,
  ): Promise<Answer> {
    const transport = this._transport;
    if (!transport.offered) return this._ask(address, headers);
    const intent = transport.newIntent();
    const lease = transport.active ? transport.bindContext(headers) : undefined;
    const checkLease = (status?: number) => {
      if (!lease || transport.leaseIsCurrent(lease)) return;
      // A refusal ends the lease by itself, and is told as what it is.
      throw status === 401 || status === 403 ? new StoreException(status) : new CatalogQueryCancelled();
    };

    const quick = await transport.products(parameters, headers, intent);
    checkLease(quick?.status);
    if (quick) return { response: quick, conditional: true };

    for (let repeated = false; ; repeated = true) {
      const context = transport.fallbackHeaders(intent, headers);
      const sent = { ...transport.conditionalHeaders(headers), ...context };
      const answer = await this._ask(address, sent, lease?.cancelled).catch((error: unknown) => {
        checkLease();
        throw error;
      });
      checkLease(answer.response.status);
      const refused =
        !repeated &&
        'X-Zelvora-Catalog-Context' in context &&
        transport.retireRejectedReadGrant(answer.response);
      if (!refused) return answer;
    }
  }

  private _remember(address: string, etag: string, body: JsonValue): void {
    this._remembered.set(address, { etag, body });
    dropOldest(this._remembered, mostRemembered);
  }
}
