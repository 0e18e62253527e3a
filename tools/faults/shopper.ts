import { ProductMemory } from '../../app/app-state/catalog/product-memory.ts';
import { delay } from '../../app/base/clock.ts';
import { BoundedHttp } from '../../app/data/bounded-http.ts';
import { CloudCart } from '../../app/data/cloud-cart.ts';
import { shopOrigin } from '../../app/data/shop-address.ts';
import { Product } from '../../app/domain/product.ts';
import { AuthController } from '../../app/features/sign-in/auth-controller.ts';
import { type Channels, NoHandlerError, type Sockets } from '../../app/platform/platform.ts';
import type { Ledger, Quantities } from './ledger.ts';
import type { Phone } from './phone.ts';
import type { ShopGate } from './shop-gate.ts';

const noSockets: Sockets = { connect: () => Promise.reject(new Error('Nobody here listens')) };
const noChannels: Channels = {
  invoke: (...[channel, method]) => Promise.reject(new NoHandlerError(channel, method)),
  handle: () => () => undefined,
  listen: () => () => undefined,
};

const packingMs = 50;

/** One run of the application with the shopper's hand on it: does what screens and hub would do. */
export class Shopper {
  readonly auth: AuthController;
  readonly cart: CloudCart;
  /** It is known who is signed in. */
  readonly restored: Promise<void>;
  private readonly _phone: Phone;
  private readonly _gate: ShopGate;
  private readonly _ledger: Ledger;
  private readonly _products = new ProductMemory({ invalidateProducts: () => undefined });
  private _removed: readonly number[] = [];
  private _undo: ReturnType<CloudCart['removeWithUndo']>;

  constructor(phone: Phone, gate: ShopGate, ledger: Ledger) {
    this._phone = phone;
    this._gate = gate;
    this._ledger = ledger;
    const { secureStore, http, life } = phone;
    const { clock } = life;
    const platform = { secureStore, sockets: noSockets, channels: noChannels };
    this.auth = new AuthController(shopOrigin.toString(), new BoundedHttp(http, clock), { platform });
    this.cart = new CloudCart({
      auth: this.auth,
      secureStore,
      clock,
      pause: () => delay(clock, 0),
      // The browser's own takes its time outside of this history's.
      pack: async (values) => {
        await delay(clock, packingMs);
        return [...values].map((value) => JSON.stringify(value)).join('\n');
      },
      syncAllowed: () => true,
      notify: () => undefined,
      productIndex: this._products,
    });
    this.auth.addListener(() => this.cart.accountChanged());
    this._products.onUpdate((updated) => this.cart.projectCatalogProducts(updated.values()));
    this.restored = this.auth.restore();
    void this.cart.initialize().then(() => this._lookAtLines());
  }

  get quantities(): Quantities {
    return new Map([...this.cart.lines].map(([id, { quantity }]) => [id, quantity]));
  }

  get isQuiet(): boolean {
    const { initialized, pending, syncing, conflicts } = this.cart;
    return this.auth.hasAccount && initialized && !pending && !syncing && conflicts.length === 0;
  }

  async signIn(account: number): Promise<void> {
    const answer = this._gate.shop.accounts.signIn(account, this._phone.name);
    // A full store keeps the shopper signed out; the next try comes soon.
    await this.auth.acceptPhoneAuthentication(answer).catch(() => false);
    this.auth.notifyListeners();
  }

  set(id: number, quantity: number): void {
    const before = this.quantities;
    if (quantity === (before.get(id) ?? 0)) return;
    const product = this._mark(id);
    this.cart.changed(product, quantity);
    this._note([product], before);
  }

  remove(ids: readonly number[]): void {
    const before = this.quantities;
    const removed = ids.filter((id) => before.has(id)).map((id) => this._mark(id));
    this._undo = this.cart.removeWithUndo(new Set(removed.map(({ id }) => id)), () => true);
    if (!this._undo) return;
    this._note(removed, before);
    this._removed = removed.map(({ id }) => id);
  }

  undo(): void {
    const before = this.quantities;
    // A line that is back already keeps the number of the edit that brought it.
    const restored = this._removed.filter((id) => !before.has(id)).map((id) => this._mark(id));
    if (this._undo?.()) this._note(restored, before);
    this._undo = undefined;
  }

  resolve(keepLocal: boolean): void {
    if (this.cart.conflicts.length === 0) return;
    if (!keepLocal) this._ledger.givenUp(this._phone.name);
    // A full store is no reason to ask again: the decision holds in this run.
    this.cart.resolveConflict(keepLocal).catch(() => undefined);
  }

  /** Whatever cut off the run before, and without asking the shop: a line tells what it is. */
  private _lookAtLines(): void {
    for (const [id, { product }] of this.cart.lines) {
      if (!product.json.prices) this._ledger.report('lost', `the cart does not know what ${id} is`);
    }
  }

  /** The product as the shopper sees it, with a number for the edit that is about to come. */
  private _mark(id: number): Product {
    const prices = { price: '1000', currency_code: 'IRT' };
    const name = String(this._ledger.nextEdit());
    const product = new Product({ id, type: 'simple', is_in_stock: true, prices, name });
    this._products.remember([product]);
    return product;
  }

  private _note(edited: readonly Product[], before: Quantities): void {
    const { quantities } = this;
    for (const { id: product, json } of edited) {
      this._ledger.edited({
        id: Number(json.name),
        phone: this._phone.name,
        product,
        before: before.get(product) ?? 0,
        quantity: quantities.get(product) ?? 0,
      });
    }
  }
}
