import { DirectClient } from '../../../sample-shop/direct-client.ts';
import { openShop } from '../../../sample-shop/server.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { type JsonObject, parseObject } from '../../base/json.ts';
import { encodeUtf8 } from '../../base/utf8.ts';
import { BoundedHttp } from '../../data/bounded-http.ts';
import { shopOrigin } from '../../data/shop-address.ts';
import type { HttpResponse, Platform, SecureStore } from '../../platform/platform.ts';
import { AuthController } from '../sign-in/auth-controller.ts';
import { NativeManagement } from './native-management.ts';

/** The shopper among the sample accounts who administers all of the shop. */
const administrator = 103;

/** A shop whose time the test moves, and its administrators, each with a phone. */
export class BackOffice {
  readonly clock = new FakeClock();
  readonly shop = openShop({ products: 10, clock: this.clock });
  readonly product = this.shop.catalog.list[0]?.id ?? 0;

  get title(): string {
    return this.shop.catalog.product(this.product)?.name ?? '';
  }

  open(): Promise<AdminPhone> {
    return new AdminPhone(this).signIn();
  }
}

export class AdminPhone {
  /** What the secure store holds. */
  readonly texts = new Map<string, string>();
  storeIsFull = false;
  /** The names of all requests about administering, such as "GET /admin/currency". */
  readonly requests: string[] = [];
  /** Decides what happens to such a request; by default it simply reaches the shop. */
  onRequest: (name: string, ask: () => Promise<HttpResponse>) => Promise<HttpResponse> = (_, ask) => ask();
  auth!: AuthController;
  management!: NativeManagement;
  private readonly _office: BackOffice;

  constructor(office: BackOffice) {
    this._office = office;
    this.restart();
  }

  /** The next run of the application, which holds the session of the last one once it is restored. */
  restart(): void {
    const { clock } = this._office;
    const secureStore: SecureStore = {
      read: async (key) => this.texts.get(key),
      write: async (key, value) => {
        if (this.storeIsFull) throw new Error('The store is full');
        this.texts.set(key, value);
      },
      delete: async (key) => void this.texts.delete(key),
      readAll: async () => new Map(this.texts),
    };
    const platform = { secureStore } as Platform;
    const http = new BoundedHttp(this._http(), clock);
    this.auth = new AuthController(shopOrigin.toString(), http, { platform });
    this.management = new NativeManagement(this.auth, secureStore);
  }

  async signIn(): Promise<this> {
    await this.auth.acceptPhoneAuthentication(this._office.shop.accounts.signIn(administrator, 'phone'));
    this.auth.notifyListeners();
    await this.auth.refreshProfile();
    return this;
  }

  /** The kept edit of the rates. */
  get journal(): string | undefined {
    return [...this.texts].find(([key]) => key.startsWith('zelvora.admin-currency.'))?.[1];
  }

  /** From now on the shop seems to answer something else to requests whose name begins so. */
  rewrite(
    name: string,
    change: (body: JsonObject) => JsonObject,
    headers: Record<string, string> = {},
  ): void {
    this.onRequest = async (asked, ask) => {
      const answer = await ask();
      if (!asked.startsWith(name)) return answer;
      const chunks: Uint8Array[] = [];
      for await (const chunk of answer.body) chunks.push(chunk);
      const body = encodeUtf8(JSON.stringify(change(parseObject(Buffer.concat(chunks)))));
      return {
        ...answer,
        headers: new Map([...answer.headers, ...Object.entries(headers)]),
        body: (async function* () {
          yield body;
        })(),
      };
    };
  }

  private _http() {
    const direct = new DirectClient(this._office.shop);
    const send: DirectClient['send'] = (request) => {
      const [, path] = /\/app-api(\/admin\/.*)$/.exec(request.url) ?? [];
      if (path === undefined) return direct.send(request);
      const name = `${request.method} ${path}`;
      this.requests.push(name);
      return this.onRequest(name, () => direct.send(request));
    };
    return { send, download: () => direct.download(), setProxy: () => direct.setProxy() };
  }
}
