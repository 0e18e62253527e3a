import { buildSettings } from '../../base/build-settings.ts';
import { FormatError } from '../../base/errors.ts';
import type { Generation } from '../../base/generation.ts';
import { isJsonObject, type JsonObject } from '../../base/json.ts';
import type { Preferences } from '../../platform/platform.ts';
import type { BoundedHttp } from '../bounded-http.ts';
import { textBody } from '../json-body.ts';
import type { CatalogQueryTransport } from '../query-transport/catalog-query-transport.ts';
import { shopAddress, shopOrigin } from '../shop-address.ts';
import { isMissing } from '../shop-failures.ts';
import { StoreApiRoutes } from '../store-api-routes.ts';
import { bootstrapKey, readStoredBootstrap } from '../stored-bootstrap.ts';
import type { StoreReader } from './store-reader.ts';

/** The shop's word on whether this installation may still be used. */
export interface ClientSupportResponse {
  readonly statusCode: number;
  readonly body: string;
  readonly age: string | undefined;
  readonly cacheControl: string | undefined;
}

/** Reads how the shop describes itself, and follows it: the prefix of its routes, the catalog websocket. */
export class BootstrapReader {
  private readonly _reader: StoreReader;
  private readonly _http: BoundedHttp;
  private readonly _routes: StoreApiRoutes;
  private readonly _transport: CatalogQueryTransport;
  private readonly _preferences: Preferences;
  private readonly _catalogGeneration: Generation;

  constructor(parts: {
    reader: StoreReader;
    http: BoundedHttp;
    apiRoutes: StoreApiRoutes;
    transport: CatalogQueryTransport;
    preferences: Preferences;
    catalogGeneration: Generation;
  }) {
    this._reader = parts.reader;
    this._http = parts.http;
    this._routes = parts.apiRoutes;
    this._transport = parts.transport;
    this._preferences = parts.preferences;
    this._catalogGeneration = parts.catalogGeneration;
  }

  async bootstrap(): Promise<JsonObject> {
    const run = this._catalogGeneration.join();
    const discovery = this._routes.beginDiscovery();
    // What the shop announced last time holds until it speaks again.
    const prefix =
      discovery === 1
        ? StoreApiRoutes.discoveryPrefix(shopOrigin, this.cachedBootstrap())
        : this._routes.prefix;
    const document = await this._read(prefix).catch((error: unknown) => {
      if (isMissing(error) && prefix === '/api') return this._read('/app-api');
      throw error;
    });
    // Taken for an empty description, it would close the cart and all else that the shop has opened.
    if (!isJsonObject(document)) throw new FormatError('The shop does not describe itself');
    this._routes.discover(discovery, shopOrigin, document);
    this._transport.configure(document.catalog_transport);
    if (!run.stale) await this._preferences.setString(bootstrapKey, JSON.stringify(document));
    return document;
  }

  /** The document that was kept last, or an empty one. */
  cachedBootstrap(): JsonObject {
    return readStoredBootstrap(this._preferences);
  }

  /** Asks anew each time and gives whatever the shop answers. */
  async clientSupport(distribution: string, versionCode: number | string): Promise<ClientSupportResponse> {
    const address = shopAddress(`${this._routes.prefix}/bootstrap`, [
      ['client_support', '1'],
      ['distribution', distribution],
      ['version_code', String(versionCode)],
    ]);
    const headers = { Accept: 'application/json', 'Cache-Control': 'no-cache, no-store' };
    const bounds = { maxBytes: 4096, totalTimeout: 8000 };
    const response = await this._http.send('GET', address, headers, bounds);
    return {
      statusCode: response.status,
      body: textBody(response.body),
      age: response.headers.get('age'),
      cacheControl: response.headers.get('cache-control'),
    };
  }

  private _read(prefix: string) {
    return this._reader.get(`${prefix}/bootstrap`, undefined, {
      'X-Zelvora-Client': buildSettings.clientKind,
    });
  }
}
