import { DirectClient } from '../../../sample-shop/direct-client.ts';
import { openShop } from '../../../sample-shop/server.ts';
import type { Shop } from '../../../sample-shop/shop.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { type JsonObject, parseObject } from '../../base/json.ts';
import { BoundedHttp } from '../../data/bounded-http.ts';
import { shopOrigin } from '../../data/shop-address.ts';
import type { HttpClient, HttpResponse, Platform, SecureStore } from '../../platform/platform.ts';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import { AuthController } from '../sign-in/auth-controller.ts';

let shop: Shop | undefined;
let shoppers = 0;

/** An address that the shop takes. */
export const homeAddress = {
  label: 'خانه',
  country: 'IR',
  state: 'THR',
  city: 'تهران',
  address_1: 'خیابان گلستان',
  address_2: '',
  postcode: '1457893210',
};

interface SentRequest {
  /** Such as "GET /account/addresses". */
  readonly name: string;
  readonly body: JsonObject;
}

/** One phone on which a shopper is signed in. The phones of a test file share the shop; accounts keep them apart. */
export class AddressPhone {
  readonly clock = new FakeClock();
  readonly shop: Shop;
  readonly account: number;
  readonly requests: SentRequest[] = [];
  /** What the secure store holds. */
  readonly texts = new Map<string, string>();
  readonly secureStore: SecureStore = {
    read: async (key) => this.texts.get(key),
    write: async (key, value) => {
      if (this.storeIsFull) throw new Error('The store is full');
      this.texts.set(key, value);
    },
    delete: async (key) => {
      if (this.storeIsFull) throw new Error('The store is full');
      this.texts.delete(key);
    },
    readAll: async () => new Map(this.texts),
  };
  storeIsFull = false;
  readonly device = new TestDevice();
  /** Decides what happens to a request; by default it simply reaches the shop. */
  onRequest: (name: string, ask: () => Promise<HttpResponse>) => Promise<HttpResponse> = (_, ask) => ask();
  auth!: AuthController;

  /** A phone of a new shopper, or one more of a known one. */
  constructor(account?: number) {
    shop ??= openShop({ products: 10 });
    this.shop = shop;
    this.account = account ?? shop.accounts.create(`+98911${String(++shoppers).padStart(7, '0')}`, 'خریدار');
    this.restart();
  }

  /** The next run of the application, in which nobody is signed in yet. */
  restart(): void {
    const platform = { secureStore: this.secureStore } as Platform;
    this.auth = new AuthController(shopOrigin.toString(), new BoundedHttp(this._http(), this.clock), {
      platform,
    });
  }

  async signIn(account = this.account): Promise<this> {
    await this.auth.acceptPhoneAuthentication(this.shop.accounts.signIn(account, 'phone'));
    this.auth.notifyListeners();
    return this;
  }

  /** The names of the requests since the last call. */
  takeNames(): string[] {
    return this.requests.splice(0).map(({ name }) => name);
  }

  private _http(): HttpClient {
    const direct = new DirectClient(this.shop);
    return {
      send: (request) => {
        const name = `${request.method} ${request.url.split('/app-api')[1]}`;
        this.requests.push({ name, body: parseObject(request.body) });
        return this.onRequest(name, () => direct.send(request));
      },
      download: () => direct.download(),
      setProxy: () => direct.setProxy(),
    };
  }
}
