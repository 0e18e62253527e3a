import { DirectClient } from '../../../sample-shop/direct-client.ts';
import { openShop } from '../../../sample-shop/server.ts';
import type { Shop } from '../../../sample-shop/shop.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { isJsonObject, type JsonObject, objectMap, parseObject } from '../../base/json.ts';
import { BoundedHttp } from '../../data/bounded-http.ts';
import { shopOrigin } from '../../data/shop-address.ts';
import { StoreApiRoutes } from '../../data/store-api-routes.ts';
import type { HttpRequest, HttpResponse, Preferences } from '../../platform/platform.ts';
import { ContentDemandApi } from './content-demand-api.ts';
import { ContentDemandController } from './content-demand-controller.ts';
import { ContentQuality } from './content-quality.ts';
import { PreferencesContentIntentStore } from './preferences-content-intent-store.ts';

export const journalKey = 'zelvora.content-demand.intents.v1';

interface Sent {
  /** The kind of signal, or the last part of the path for what is only read. */
  readonly name: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: JsonObject;
}

/** One phone with its journal and its way to the real sample shop, on a clock that stands still. */
export class ContentDemandScene {
  readonly clock: FakeClock;
  readonly shop: Shop;
  readonly stored = new Map<string, string>();
  readonly sent: Sent[] = [];
  /** Refuses the next writes of the journal. */
  failingWrites = 0;
  /** Decides what becomes of a request; by default it simply reaches the shop. */
  onRequest: (name: string, ask: () => Promise<HttpResponse>) => Promise<HttpResponse> = (_, ask) => ask();
  controller!: ContentDemandController;
  private _run = 0;

  constructor(clock = new FakeClock()) {
    this.clock = clock;
    this.shop = openShop({ products: 350, clock });
    this.restart();
  }

  /** The next run of the application; whatever the old one still waits for never comes. */
  restart(): ContentDemandController {
    const run = ++this._run;
    const whileAlive = <T>(value: T): Promise<T> | T =>
      run === this._run ? value : new Promise<never>(() => undefined);
    const client = new DirectClient(this.shop);
    const send = async (request: HttpRequest): Promise<HttpResponse> => {
      await whileAlive(undefined);
      const body = parseObject(request.body);
      const name = typeof body.kind === 'string' ? body.kind : request.url.replace(/^.*\//, '');
      this.sent.push({ name, headers: request.headers ?? {}, body });
      return whileAlive(await this.onRequest(name, () => client.send(request)));
    };
    const http = new BoundedHttp(Object.assign(Object.create(client) as DirectClient, { send }), this.clock);
    const preferences = {
      getString: (key: string) => this.stored.get(key),
      setString: async (key: string, text: string) => {
        await whileAlive(undefined);
        if (this.failingWrites > 0) {
          this.failingWrites--;
          return false;
        }
        this.stored.set(key, text);
        return true;
      },
    } as unknown as Preferences;
    const api = new ContentDemandApi(new StoreApiRoutes(), shopOrigin.toString(), http, this.clock);
    this.controller = new ContentDemandController(api, new PreferencesContentIntentStore(preferences), {
      clock: this.clock,
    });
    return this.controller;
  }

  /** The shop's judgement as the product's page has it. */
  async quality(productId: number): Promise<ContentQuality> {
    const response = await new DirectClient(this.shop).send({
      url: `https://shop.example/app-api/products/${productId}`,
    });
    const chunks: Uint8Array[] = [];
    for await (const chunk of response.body) chunks.push(chunk);
    const document = parseObject(Buffer.concat(chunks));
    const { content_quality: quality } = objectMap(document.item ?? document);
    return ContentQuality.fromJson(isJsonObject(quality) ? quality : {}, productId);
  }

  /** A page shows the product; the judgement can be another than the shop's present one. */
  async present(
    productId: number,
    { page = this as object, quality }: { page?: object; quality?: ContentQuality } = {},
  ) {
    const shown = quality ?? (await this.quality(productId));
    this.controller.presentAfterFrame({ visible: true, foreground: true, page, productId, quality: shown });
    return shown;
  }

  /** What was sent since the last call, of one name. */
  take(name = 'request'): Sent[] {
    return this.sent.splice(0).filter((sent) => sent.name === name);
  }

  /** Later by so much, for shop and phone alike, without anything that would have happened in between. */
  later(ms: number): void {
    this.clock.setWallClock(this.clock.now() + ms);
  }

  get journal(): JsonObject {
    return parseObject(this.stored.get(journalKey));
  }
}
