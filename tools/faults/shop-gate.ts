import { type JsonObject, objectMap, parseJson, textForm } from '../../app/base/json.ts';
import { requestUuid } from '../../app/base/uuid.ts';
import type { HttpRequest } from '../../app/platform/platform.ts';
import { DirectClient } from '../../sample-shop/direct-client.ts';
import { openShop } from '../../sample-shop/server.ts';
import type { Shop } from '../../sample-shop/shop.ts';
import type { Cart } from '../../sample-shop/state/carts.ts';
import type { Ledger, Quantities } from './ledger.ts';
import type { World } from './world.ts';

export interface ShopAnswer {
  readonly status: number;
  readonly headers: readonly (readonly [string, string])[];
  readonly body: Uint8Array;
}

const nothing: Quantities = new Map();

/** The shop's door: whatever a phone asks comes through here, where the ledger sees what it changes. */
export class ShopGate {
  readonly shop: Shop;
  /** What the shoppers of these histories buy; of the last one there are only two. */
  readonly articles: readonly number[];
  /** What lies in every account's cart and is never touched: of a long cart a phone stores and hears only changes. */
  private readonly _others: readonly number[];
  private readonly _client: DirectClient;
  private _world: World | undefined;
  private _ledger: Ledger | undefined;
  private _shoppers = 0;
  /** Tokens of this history's guests, and of those whose carts have moved into the account. */
  private readonly _guests = new Set<string>();
  private readonly _claimed = new Set<string>();

  constructor() {
    const now = () => this._world?.now ?? Date.UTC(2027, 0, 1);
    const never = { cancel: () => undefined, active: false };
    // The shop outlives the histories, so no timer of its own may run in one of them.
    this.shop = openShop({
      products: 60,
      clock: { now, monotonic: now, after: () => never, every: () => never },
    });
    this._client = new DirectClient(this.shop);
    const { catalog } = this.shop;
    const ids = catalog.list
      .filter(({ models, price, stock }) => models.length === 0 && price && stock > 0)
      .map(({ id }) => id);
    this.articles = ids.slice(0, 4);
    this._others = ids.slice(4, 24);
    this._fillShelves();
  }

  /** A new history begins, with an account of its own. */
  enter(world: World, ledger: Ledger): number {
    this._world = world;
    this._ledger = ledger;
    this._guests.clear();
    this._claimed.clear();
    this._fillShelves();
    const { accounts, carts } = this.shop;
    const account = accounts.create(`shopper ${++this._shoppers}`, '');
    const lines = this._others.map((id) => ({ id, quantity: 1, baseQuantity: 0 }));
    carts.change(carts.ofAccount(account), requestUuid(), lines);
    return account;
  }

  ofAccount(account: number): Quantities {
    const { carts } = this.shop;
    return carts.quantities(carts.ofAccount(account));
  }

  /** A guest's cart that still holds lines although the shopper has signed in everywhere. */
  get stranded(): Quantities | undefined {
    const { carts } = this.shop;
    const left = [...this._guests].map((token) => this._quantities(carts.ofGuest(token)));
    return left.find(({ size }) => size > 0);
  }

  /** Asks the shop; the ledger compares the carts before and after. */
  async ask(request: HttpRequest): Promise<ShopAnswer> {
    const check = this._watch(request);
    const response = await this._client.send(request);
    const chunks: Uint8Array[] = [];
    for await (const chunk of response.body) chunks.push(chunk);
    const body = chunks[0] ?? new Uint8Array();
    check?.(response.status, body);
    return { status: response.status, headers: response.headerList, body };
  }

  /** What an earlier history has sold is there again. */
  private _fillShelves(): void {
    const { catalog } = this.shop;
    for (const [place, id] of this.articles.entries()) {
      const stock = place === 3 ? 2 : 900;
      if (this._stock(id) !== stock) catalog.change(id, { stock });
    }
  }

  private _watch(request: HttpRequest): ((status: number, answer: Uint8Array) => void) | undefined {
    const [, path = ''] = /\/app-api(\/cart.*)$/.exec(request.url) ?? [];
    if (!path) return undefined;
    const { shop, _ledger: ledger } = this;
    const headers = new Map(
      Object.entries(request.headers ?? {}).map(([name, value]) => [name.toLowerCase(), value]),
    );
    const bearer = headers.get('authorization')?.replace('Bearer ', '');
    const token = headers.get('x-zelvora-cart') ?? '';
    const account = bearer === undefined ? undefined : shop.accounts.findToken(bearer)?.accountId;
    if (bearer !== undefined && account === undefined) return undefined; // signed out meanwhile: the shop refuses
    const cart = account === undefined ? shop.carts.ofGuest(token) : shop.carts.ofAccount(account);
    const before = this._quantities(cart);
    const isClaim = path === '/cart/claim';
    const guest =
      isClaim && !this._claimed.has(token) ? this._quantities(shop.carts.ofGuest(token)) : nothing;
    if (isClaim) this._claimed.add(token);
    else if (account === undefined) this._guests.add(token);
    const sent = parseJson(String(request.body ?? '')) as JsonObject;
    return (status, answer) => {
      const after = this._quantities(cart ?? shop.carts.ofGuest(tokenOf(answer)));
      if (request.method === 'PATCH') ledger?.batch(sent, status, before, after);
      else ledger?.claim(guest, before, after, (id) => this._stock(id));
    };
  }

  private _quantities(cart: Cart | undefined): Quantities {
    return cart ? this.shop.carts.quantities(cart) : nothing;
  }

  private _stock(id: number): number {
    return this.shop.catalog.product(id)?.stock ?? 0;
  }
}

/** The token of a cart that this answer has begun. */
function tokenOf(answer: Uint8Array): string {
  const body = objectMap(parseJson(Buffer.from(answer).toString()));
  return textForm(body.cart_token ?? objectMap(body.cart).cart_token);
}
