import { buildSettings } from '../base/build-settings.ts';
import { type JsonObject, parseObject } from '../base/json.ts';
import type { HttpClient, HttpHead, HttpRequest, HttpResponse } from '../platform/platform.ts';
import { collect } from './response-body.ts';
import { mediaDelivery, shopAddress } from './shop-address.ts';

const mostBytes = 4_194_304;

/** Word for word as the repository puts it later. */
const question = {
  url: shopAddress('/app-api/bootstrap', [mediaDelivery]),
  headers: {
    Accept: 'application/json',
    'X-Zelvora-Client': buildSettings.clientKind,
  },
};

/**
 * Prefetches the shop's bootstrap for a phone that has nothing to show yet, while the application is still being
 * loaded. The request that the application makes for it later gets this answer.
 */
export class BootstrapPrefetch implements HttpClient {
  /** The description, as soon as it is there; nothing when none came. */
  readonly document: Promise<JsonObject | undefined>;
  private readonly _client: HttpClient;
  private _answer: Promise<{ readonly head: HttpHead; readonly body: Uint8Array }> | undefined;

  constructor(client: HttpClient) {
    this._client = client;
    const answer = this._ask();
    this._answer = answer;
    this.document = answer.then(
      ({ head, body }) => {
        const document = parseObject(body);
        return head.status === 200 && Object.keys(document).length > 0 ? document : undefined;
      },
      () => undefined, // whoever asks next is told
    );
  }

  async send(request: HttpRequest): Promise<HttpResponse> {
    const answer = this._answer;
    const isSame =
      request.url === question.url && JSON.stringify(request.headers) === JSON.stringify(question.headers);
    if (!answer || !isSame) return this._client.send(request);
    this._answer = undefined;
    const { head, body } = await answer;
    return { ...head, body: inOnePiece(body), cancel: () => undefined };
  }

  download(...download: Parameters<HttpClient['download']>): ReturnType<HttpClient['download']> {
    return this._client.download(...download);
  }

  setProxy(proxy: string | null): Promise<void> {
    return this._client.setProxy(proxy);
  }

  private async _ask() {
    const head = await this._client.send(question);
    return { head, body: await collect(head.body, mostBytes) };
  }
}

async function* inOnePiece(body: Uint8Array): AsyncGenerator<Uint8Array> {
  yield body;
}
