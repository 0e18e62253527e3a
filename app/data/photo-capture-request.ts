import { ChangeNotifier } from '../base/change-notifier.ts';
import { isJsonObject, type JsonObject } from '../base/json.ts';
import { encodeQuery, type Uri } from '../base/uri.ts';
import type { Preferences } from '../platform/platform.ts';
import type { BoundedHttp } from './bounded-http.ts';
import { jsonBody } from './json-body.ts';

/** The shop did not take a request for a photo. */
export class PhotoCaptureException extends Error {
  override readonly name = 'PhotoCaptureException';
  /** The shop's own word for the reason, or one of ours. */
  readonly code: string;

  constructor(code: string) {
    super(`Photo request refused (${code})`);
    this.code = code;
  }
}

const requestId = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/;
const bounds = { maxBytes: 8192, headTimeout: 9000, bodyTimeout: 9000 };

/**
 * Asks the shop, without saying who asks, to photograph a product. This device asks once for each product;
 * listeners hear of every request that the shop has taken.
 */
export class PhotoCaptureRequest extends ChangeNotifier {
  private readonly _http: Pick<BoundedHttp, 'send'>;
  private readonly _preferences: Preferences;
  private readonly _base: Uri;
  private readonly _pending = new Map<number, Promise<void>>();

  constructor(http: Pick<BoundedHttp, 'send'>, preferences: Preferences, base: Uri) {
    super();
    this._http = http;
    this._preferences = preferences;
    this._base = base;
  }

  alreadyRequested(productId: number): boolean {
    return requestId.test(this._preferences.getString(this._key(productId)) ?? '');
  }

  /** Ends when the shop has taken the request, now or earlier. */
  request(productId: number): Promise<void> {
    const { scheme, host, userInfo } = this._base;
    if (!(productId > 0) || scheme !== 'https' || host === '' || userInfo) {
      return Promise.reject(new PhotoCaptureException('photo_owner_unavailable'));
    }
    if (this.alreadyRequested(productId)) return Promise.resolve();
    const running = this._pending.get(productId);
    if (running) return running;
    const request = this._submit(productId).finally(() => this._pending.delete(productId));
    this._pending.set(productId, request);
    return request;
  }

  private async _submit(productId: number): Promise<void> {
    const { photoRequestNonce: nonce } = await this._ask('GET', [['action', 'zelvora_media_session']]);
    if (typeof nonce !== 'string' || !/^[A-Za-z0-9_-]{6,48}$/.test(nonce)) {
      throw new PhotoCaptureException('photo_request_forbidden');
    }
    const receipt = await this._ask('POST', [
      ['action', 'zelvora_request_product_photo'],
      ['product_id', String(productId)],
      ['nonce', nonce],
    ]);
    const { request_id: id, product_id: takenFor } = receipt;
    if (typeof id !== 'string' || !requestId.test(id) || takenFor !== productId) throw unavailable();
    await this._preferences.setString(this._key(productId), id);
    this.notifyListeners();
  }

  /** One call of the site's ajax endpoint: fields in the query of a GET, in the form of a POST. */
  private async _ask(method: 'GET' | 'POST', fields: [string, string][]): Promise<JsonObject> {
    const form = encodeQuery(fields);
    const address = this._base.replace({
      path: '/wp-admin/admin-ajax.php',
      query: method === 'GET' ? form : null,
      fragment: null,
    });
    const headers: Record<string, string> = { Accept: 'application/json', 'Cache-Control': 'no-store' };
    if (method === 'POST') {
      headers['Content-Type'] = 'application/x-www-form-urlencoded; charset=utf-8';
      headers.Origin = this._base.replace({ path: '', query: null, fragment: null }).toString();
    }
    const { status, body } = await this._http.send(method, address.toString(), headers, {
      ...bounds,
      body: method === 'POST' ? form : undefined,
    });
    const answer = jsonBody(body);
    if (!isJsonObject(answer)) throw unavailable();
    const { success, data } = answer;
    if (status === 200 && success === true && isJsonObject(data)) return data;
    const code = isJsonObject(data) ? data.code : undefined;
    throw typeof code === 'string' ? new PhotoCaptureException(code) : unavailable();
  }

  private _key(productId: number): string {
    return `photo.capture.${this._base.host}.${productId}`;
  }
}

function unavailable(): PhotoCaptureException {
  return new PhotoCaptureException('photo_request_unavailable');
}
