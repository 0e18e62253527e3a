/*
 * Each method makes one read or write on a smaller shop route and turns the answer into a checked
 * value, or throws. Plain reads go through the `StoreReader`, which remembers answers by entity
 * tag and throws for a status that is no success. Stories, the first source of rates, viewer
 * presence and gallery reports go straight to `BoundedHttp`, which hands back the raw status, so
 * those methods judge it themselves before they return anything. The object keeps no state between
 * calls, and its methods can be called in any order.
 */
import { buildSettings } from '../../base/build-settings.ts';
import { FormatError } from '../../base/errors.ts';
import {
  isInteger,
  isJsonObject,
  type JsonObject,
  objectList,
  objectMap,
  textForm,
} from '../../base/json.ts';
import { Category } from '../../domain/category.ts';
import {
  currentProductPhotoActivities,
  type PhotoActivities,
} from '../../domain/product-photo-activities.ts';
import { StoreRates } from '../../domain/store-rates.ts';
import type { BoundedHttp } from '../bounded-http.ts';
import { GalleryReportException } from '../gallery-report-exception.ts';
import { jsonBody } from '../json-body.ts';
import { mediaDelivery, shopAddress } from '../shop-address.ts';
import { isPassing } from '../shop-failures.ts';
import type { StoreApiRoutes } from '../store-api-routes.ts';
import { StoreException } from '../store-exception.ts';
import { readPdpViewerCounts, type ViewerCounts } from '../viewer-counts.ts';
import { orStoreApi } from './or-store-api.ts';
import type { StoreReader } from './store-reader.ts';

/** The shop has noted who looks at a product. Times are in milliseconds. */
export interface ViewerPresenceReceipt {
  readonly counts: ViewerCounts;
  /** How often to report again. */
  readonly heartbeat: number;
  /** How long this report counts. */
  readonly ttl: number;
}

const json = { Accept: 'application/json' };
/**
 * For requests that go around the `StoreReader`: they carry no entity tag, and these headers ask
 * caches on the way not to answer in the shop's place.
 */
const fresh = { ...json, 'Cache-Control': 'no-cache, no-store' };

/** Client for the shop's smaller routes: one request each, with its own bounds and checks. */
export class ShopReader {
  private readonly _reader: StoreReader;
  private readonly _http: BoundedHttp;
  private readonly _routes: StoreApiRoutes;

  constructor(reader: StoreReader, http: BoundedHttp, apiRoutes: StoreApiRoutes) {
    this._reader = reader;
    this._http = http;
    this._routes = apiRoutes;
  }

  async categories(): Promise<readonly Category[]> {
    const body = await orStoreApi(
      () => this._reader.get(`${this._routes.prefix}/categories`),
      () =>
        this._reader.get('/wp-json/wc/store/v1/products/categories', [
          ['per_page', '100'],
          ['hide_empty', 'true'],
        ]),
    );
    // The two routes differ in shape: an object with the list under "items", or the bare list of
    // the store API. Both end up as the same list here.
    return objectList(isJsonObject(body) ? body.items : body).map((item) => new Category(item));
  }

  /** The document from which a `BoardPinout` is read. */
  async productPinout(productId: number): Promise<JsonObject> {
    return objectMap(await this._reader.get(`/wp-json/zelvora/v1/products/${productId}/pinout`));
  }

  /**
   * Undefined comes from `currentProductPhotoActivities` and is no failed read: a refused request
   * throws in the reader before "preparation" is looked at.
   */
  async productPhotoActivities(productId: number): Promise<PhotoActivities | undefined> {
    const path = `${this._routes.prefix}/products/${productId}/photo-preparation`;
    const { preparation } = objectMap(await this._reader.get(path));
    return currentProductPhotoActivities(preparation, productId);
  }

  /** The shop's description of itself with the stories of this moment. */
  async publishedStoryFeed(): Promise<JsonObject> {
    // The `StoreReader` adds the media parameter to the bootstrap route by itself; this request
    // goes around it, so the parameter has to be given here.
    const address = shopAddress(`${this._routes.prefix}/bootstrap`, [mediaDelivery]);
    const headers = { 'X-Zelvora-Client': buildSettings.clientKind, ...fresh };
    const { status, body } = await this._http.send('GET', address, headers, { totalTimeout: 10_000 });
    if (status !== 200) throw new StoreException(status);
    const feed = objectMap(jsonBody(body));
    // Checked before the feed is handed on, so a caller finds a list of carousels and an object of
    // capabilities. An empty list passes.
    if (!Array.isArray(feed.carousels) || !isJsonObject(feed.capabilities)) {
      throw new FormatError('Invalid story response');
    }
    return feed;
  }

  /** The exchange rates, from the shop's newest word on them. */
  async storeRates(): Promise<StoreRates | undefined> {
    const address = shopAddress('/wp-json/zelvora/v1/events/search-freshness', [['since', '0']]);
    const bounds = { maxBytes: 1_048_576, totalTimeout: 9000 };
    const { status, body } = await this._http.send('GET', address, fresh, bounds);
    // `isPassing` judges an error and not a number, so one is made for every answer, and thrown
    // only if the failure is a passing one.
    const refusal = new StoreException(status);
    if (isPassing(refusal)) throw refusal; // who asks again hears more
    // Any other refusal counts as having no rates, and the bootstrap route is not asked either.
    if (status !== 200) return undefined;
    const rates = StoreRates.parse(objectMap(jsonBody(body)).currency, { storefront: true });
    if (rates) return rates;
    // Reached when the answer was a 200 but gave no usable rates. This read goes through the
    // `StoreReader`, so it may be answered from memory after a 304, and a refused status throws
    // here instead of giving undefined.
    return StoreRates.parse(objectMap(await this._reader.get(`${this._routes.prefix}/bootstrap`)).currency);
  }

  /** Says that this device looks at a product, or no longer does. */
  async writeViewerPresence(
    productId: number,
    tabId: string,
    active: boolean,
  ): Promise<ViewerPresenceReceipt> {
    const address = shopAddress(`${this._routes.prefix}/products/${productId}/viewer-presence`);
    const { status, body } = await this._http.send(
      'POST',
      address,
      { ...json, 'Content-Type': 'application/json' },
      {
        body: JSON.stringify({ client: buildSettings.clientWord, tab_id: tabId, active }),
        maxBytes: 4096,
        totalTimeout: 5000,
      },
    );
    if (status !== 200) throw new StoreException(status);
    const receipt = objectMap(jsonBody(body));
    const counts = readPdpViewerCounts(receipt);
    const { ttl_seconds: ttl, heartbeat_seconds: heartbeat } = receipt;
    // The receipt must be about the product asked for, with whole seconds in range. A life of at
    // least two heartbeats leaves room for one lost report: 40 and 20 pass, 30 and 20 fail because
    // 30 is less than 40. The bounds together keep the heartbeat between 5 and 60. This must stay
    // a `const`, since the type checker narrows `counts`, `ttl` and `heartbeat` through it.
    const valid =
      counts?.productId === productId &&
      isInteger(ttl) &&
      isInteger(heartbeat) &&
      ttl >= 10 &&
      ttl <= 120 &&
      heartbeat >= 5 &&
      ttl >= 2 * heartbeat;
    if (!valid) throw new FormatError('Invalid PDP presence receipt');
    return { counts, heartbeat: heartbeat * 1000, ttl: ttl * 1000 };
  }

  /** Asks about photo reports, or sends one when there is a body. */
  async galleryReport(report?: JsonObject): Promise<JsonObject> {
    // Whether there is a report decides method, headers and body together. An empty object is
    // still a report and is posted; only a call without one is a GET.
    const { status, body } = await this._http.send(
      report ? 'POST' : 'GET',
      shopAddress('/wp-json/zelvora/v1/gallery-report'),
      report ? { ...json, 'Content-Type': 'application/json' } : json,
      { body: report && JSON.stringify(report), maxBytes: 8192, totalTimeout: 18_000 },
    );
    // Read before the status is judged, because a refusal carries its code in the body too.
    const answer = objectMap(jsonBody(body));
    if (status >= 200 && status <= 299) return answer;
    throw new GalleryReportException(textForm(answer.code));
  }
}
