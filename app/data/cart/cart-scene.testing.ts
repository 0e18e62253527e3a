import { DirectClient } from '../../../sample-shop/direct-client.ts';
import { openShop } from '../../../sample-shop/server.ts';
import type { Shop } from '../../../sample-shop/shop.ts';
import { ProductMemory } from '../../app-state/catalog/product-memory.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { type JsonObject, parseObject } from '../../base/json.ts';
import { writeOrderedJson } from '../../base/ordered-json.ts';
import { Product } from '../../domain/product.ts';
import { AuthController, type AuthOptions } from '../../features/sign-in/auth-controller.ts';
import type {
  HttpClient,
  HttpRequest,
  HttpResponse,
  Platform,
  SecureStore,
} from '../../platform/platform.ts';
import { BoundedHttp } from '../bounded-http.ts';
import type { CartLine } from '../cart-line.ts';
import { CloudCart } from '../cloud-cart.ts';
import { shopOrigin } from '../shop-address.ts';
import { StoredCarts } from './stored-carts.ts';

const clock = new FakeClock();
let shop: Shop | undefined;
let shoppers = 0;

interface SentRequest {
  readonly name: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: JsonObject;
}

/** One phone with its secure store and its way to the shop; the phones of a test share clock, shop and account. */
export class CartScene {
  readonly clock = clock;
  readonly shop: Shop;
  /** Everything that was asked about carts, such as "PATCH /cart". */
  readonly requests: SentRequest[] = [];
  readonly texts = new Map<string, string>();
  /** Decides what happens to a request; by default it simply reaches the shop. */
  onRequest: (name: string, ask: () => Promise<HttpResponse>) => Promise<HttpResponse> = (_, ask) => ask();
  /** Hears of every text that has been written. */
  onWrite: (key: string, text: string) => void = () => undefined;
  /** Fails the next writes or reads of the secure store. */
  failingWrites = 0;
  failingReads = 0;
  syncAllowed = true;
  notices = 0;
  readonly account: number;
  auth!: AuthController;
  cart!: CloudCart;
  /** What the application knows of products; the cart hears of it, as it does from the hub. */
  products!: ProductMemory;

  /** A phone of the same shopper as another one, or of a new one. */
  constructor({ account, options }: { account?: number; options?: Partial<AuthOptions> } = {}) {
    shop ??= openShop({ products: 100, clock });
    this.shop = shop;
    this.account = account ?? this.newAccount();
    this.restart(options);
  }

  newAccount(): number {
    return this.shop.accounts.create(`+98910${String(++shoppers).padStart(7, '0')}`, 'خریدار');
  }

  /** The next run of the application; whatever the old one still does is the past. */
  restart(options: Partial<AuthOptions> = {}, formerLines: readonly CartLine[] = []): void {
    const secureStore = this._secureStore();
    const platform = { secureStore } as Platform;
    this.products = new ProductMemory({ invalidateProducts: () => undefined });
    this.auth = new AuthController(shopOrigin.toString(), new BoundedHttp(this._http(), clock), {
      platform,
      ...options,
    });
    this.cart = new CloudCart({
      auth: this.auth,
      secureStore,
      syncAllowed: () => this.syncAllowed,
      notify: () => this.notices++,
      productIndex: this.products,
      formerLines,
      clock,
    });
    const { cart } = this;
    this.auth.addListener(() => cart.accountChanged());
    this.products.onUpdate((updated) => cart.projectCatalogProducts(updated.values()));
  }

  /** Signs in and waits until the cart is that of the account. */
  async signIn(account = this.account): Promise<void> {
    await this.auth.acceptPhoneAuthentication(this.shop.accounts.signIn(account, 'phone'));
    this.auth.notifyListeners();
    await this.clock.advance(0);
  }

  /** A phone on which the shopper is signed in and the cart is ready. */
  async open(): Promise<this> {
    await this.cart.initialize();
    await this.signIn();
    await this.cart.sync();
    this.requests.length = 0;
    return this;
  }

  /** What the shopper's tap does. */
  set(id: number, quantity: number, product = this.product(id)): void {
    this.products.remember([product]);
    this.cart.changed(product, quantity);
  }

  product(id: number, more: JsonObject = {}): Product {
    const prices = { price: '1000', currency_code: 'IRT' };
    return new Product({ id, name: `Board ${id}`, type: 'simple', is_in_stock: true, prices, ...more });
  }

  /** Ids of products that can be bought in any quantity. */
  get onSale(): readonly number[] {
    const plenty = this.shop.catalog.list.filter(({ models, price }) => models.length === 0 && price);
    for (const { id, stock } of plenty) if (stock < 100) this.shop.catalog.change(id, { stock: 500 });
    return plenty.map(({ id }) => id);
  }

  get lines(): ReadonlyMap<number, CartLine> {
    return this.cart.lines;
  }

  get quantities(): Record<string, number> {
    return Object.fromEntries([...this.lines].map(([id, { quantity }]) => [id, quantity]));
  }

  /** What the account's cart holds at the shop. */
  get atShop(): Record<string, number> {
    const { carts } = this.shop;
    return Object.fromEntries(carts.quantities(carts.ofAccount(this.account)));
  }

  /** The names of the requests since the last call. */
  takeNames(): string[] {
    return this.requests.splice(0).map(({ name }) => name);
  }

  /** What the next run would find of this cart. */
  async stored(owner: string | number): Promise<JsonObject> {
    const record = (await new StoredCarts(this._secureStore()).read()).get(String(owner));
    return parseObject(record && writeOrderedJson(record.toJson((row) => row)));
  }

  private _http(): HttpClient {
    const direct = new DirectClient(this.shop);
    return {
      send: (request: HttpRequest) => {
        const name = `${request.method} ${request.url.split('/app-api')[1]}`;
        if (name.includes('/cart') || name.includes('/checkout')) {
          const body = JSON.parse(String(request.body ?? '{}')) as JsonObject;
          this.requests.push({ name, headers: request.headers ?? {}, body });
        }
        return this.onRequest(name, () => direct.send(request));
      },
      download: () => direct.download(),
      setProxy: () => direct.setProxy(),
    };
  }

  private _secureStore(): SecureStore {
    return {
      read: async (key) => {
        if (this.failingReads > 0 && this.failingReads--) throw new Error('The store is locked');
        return this.texts.get(key);
      },
      write: async (key, value) => {
        if (this.failingWrites > 0 && this.failingWrites--) throw new Error('The store is full');
        this.texts.set(key, value);
        this.onWrite(key, value);
      },
      delete: async (key) => void this.texts.delete(key),
      readAll: async () => new Map(this.texts),
    };
  }
}
