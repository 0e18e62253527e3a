import { type Clock, systemClock } from '../base/clock.ts';
import type { JsonObject, JsonValue } from '../base/json.ts';
import { nextTask } from '../base/next-task.ts';
import type { PackJson } from '../base/packed-json.ts';
import { SingleFlight } from '../base/single-flight.ts';
import type { Product } from '../domain/product.ts';
import type { SecureStore } from '../platform/platform.ts';
import { CartExchange } from './cart/cart-exchange.ts';
import type { CartEdit } from './cart/cart-record.ts';
import { CartRecords, guest, notStoredMessage } from './cart/cart-records.ts';
import { CartRemovals } from './cart/cart-removals.ts';
import { CartSnapshots } from './cart/cart-snapshots.ts';
import { CartSync } from './cart/cart-sync.ts';
import { CurrentCart } from './cart/current-cart.ts';
import type { ProductIndex } from './cart/product-index.ts';
import { StoredCarts } from './cart/stored-carts.ts';
import type { CartLine, CartWish } from './cart-line.ts';
import { ProductCopies } from './collections/product-copies.ts';
import type { Account } from './session/account.ts';
import { AuthFailure } from './session/auth-failure.ts';

export interface CloudCartOptions {
  readonly auth: Account;
  readonly secureStore: SecureStore;
  /** Whether the shop offers carts that follow the account. */
  readonly syncAllowed: () => boolean;
  readonly notify: () => void;
  readonly productIndex: ProductIndex;
  /** What was in the cart before it belonged to accounts. */
  readonly formerLines?: readonly CartLine[];
  readonly clock?: Clock;
  /** Lets the screen answer a touch before the carts are written. */
  readonly pause?: () => Promise<void>;
  /** Shortens a text with many products. */
  readonly pack?: PackJson;
}

const afterEdit = 450;

/**
 * The shopper's cart, offline first: an edit shows at once (optimistic update), is stored, then sent, and counts at the
 * shop exactly once. A guest's cart moves into the account that signs in. A facade; the classes behind it lie in `cart/`.
 */
export class CloudCart {
  private readonly _auth: Account;
  private readonly _syncAllowed: () => boolean;
  private readonly _records: CartRecords;
  private readonly _cart: CurrentCart;
  private readonly _snapshots = new CartSnapshots();
  private readonly _exchange: CartExchange;
  private readonly _sync: CartSync;
  private readonly _removals: CartRemovals;
  private readonly _start = new SingleFlight<void>();
  private _startFailed = false;
  private _initialized = false;
  /** What the shopper has done before the stored carts were read. */
  private _queuedEdits: CartEdit[] = [];

  constructor(options: CloudCartOptions) {
    const { auth, secureStore, productIndex, notify, formerLines = [] } = options;
    const { clock = systemClock, pause = nextTask } = options;
    this._auth = auth;
    this._syncAllowed = options.syncAllowed;
    const copies = new ProductCopies(secureStore, 'zelvora.cart-products', options.pack);
    this._records = new CartRecords(new StoredCarts(secureStore), copies, pause);
    this._cart = new CurrentCart(this._records, { formerLines, productIndex, notify });
    this._exchange = new CartExchange(auth, this._records, this._snapshots, productIndex);
    this._sync = new CartSync({
      cart: this._cart,
      records: this._records,
      exchange: this._exchange,
      clock,
      isAllowed: () => this._initialized && this._syncAllowed(),
      publish: () => this._publish(),
    });
    this._removals = new CartRemovals({ cart: this._cart, auth, change: (edits) => this._change(edits) });
  }

  /** The stored carts have been read. */
  get initialized(): boolean {
    return this._initialized;
  }

  /** The carts have been written to the device in this run. */
  get stored(): boolean {
    return this._records.stored;
  }

  /** The account's id as text, or "guest". */
  get owner(): string {
    return this._cart.owner;
  }

  /** The lines in the order in which they are shown. Replaced, never changed in place. */
  get lines(): ReadonlyMap<number, CartLine> {
    return this._cart.lines;
  }

  /** A failure or a state that the shopper reads, in Persian. */
  get message(): string | undefined {
    return this._cart.message;
  }

  get syncing(): boolean {
    return this._sync.syncing;
  }

  /** Some edit has not been confirmed by the shop. */
  get pending(): boolean {
    return this._queuedEdits.length > 0 || this._cart.record.isWaiting;
  }

  pendingItem(productId: number): boolean {
    return (
      this._cart.record.edits.has(productId) ||
      this._queuedEdits.some(({ product }) => product.id === productId)
    );
  }

  /** Lines on which this device and the account differ, as the shop sent them. */
  get conflicts(): readonly JsonObject[] {
    return this._cart.conflicts;
  }

  /** The account's cart may hold more than is shown: the shop has yet to tell. */
  get awaited(): boolean {
    return this._initialized && this._cart.isIncomplete && this._syncAllowed();
  }

  /** The signed-in account itself has something in its cart. */
  get hasPersonalLines(): boolean {
    return this._initialized && this._belongsToAccount && this._cart.lines.size > 0;
  }

  /** The shop has confirmed the cart as it is shown. */
  get checkoutReady(): boolean {
    return (
      this._initialized &&
      this.stored &&
      this._syncAllowed() &&
      !this.pending &&
      this.conflicts.length === 0 &&
      !this._auth.isMiniApp &&
      this._cart.record.token !== undefined
    );
  }

  /** Reads the carts of earlier runs; never fails. After a failure the next edit or synchronisation tries again. */
  initialize(): Promise<void> {
    return this._start.run(() => this._initialize());
  }

  /** Shows the cart of whoever is signed in now, and synchronises it. */
  accountChanged(): void {
    const owner = this._accountOwner;
    if (!this._initialized || owner === this._cart.owner) return;
    this._cart.owner = owner;
    this._cart.message = undefined;
    this._removals.reset();
    this._sync.forgetFailures();
    this._publish();
    void this._sync.sync();
  }

  /** The shopper has changed a line: it shows at once. Quantity 0 removes it. */
  changed(product: Product, quantity: number): void {
    this.changedTogether([{ product, quantity }]);
  }

  /** The same for many lines at once. */
  changedTogether(wishes: readonly CartWish[]): void {
    const edits = wishes.map((wish) => ({
      ...wish,
      baseQuantity: this.lines.get(wish.product.id)?.quantity ?? 0,
    }));
    this._cart.setLines(wishes);
    this._change(edits);
  }

  /** Runs a synchronisation, or joins the one under way; never fails. */
  async sync(): Promise<void> {
    if (this._startFailed) await this.initialize();
    await this._sync.sync();
  }

  /** The same until no edit waits any more, or one has failed. */
  async syncAll(): Promise<void> {
    do await this.sync();
    while (this._sync.hasMore);
  }

  /** The cart or its products have changed elsewhere: they are read again. */
  invalidate(): void {
    if (this._startFailed) void this.initialize();
    else this._sync.invalidate();
  }

  /** Invalidates the copies of these products, or of all. Gives the number of invalidations before this one. */
  catalogInvalidated(ids?: ReadonlySet<number>): number {
    return this._snapshots.invalidate(ids);
  }

  /** Replaces these products in every cart that holds them. */
  projectCatalogProducts(products: Iterable<Product>): void {
    const news = [...products];
    this._cart.updateProducts(news);
    this._snapshots.project(news, this._cart.lines, this._records.all);
  }

  /** Stores what is only in memory: the phone may end an application in the background. */
  flush(): void {
    if (this.stored) this._records.save().catch(() => undefined); // the next write has it all
  }

  /** Ends the conflicts for this device's quantities, or for those of the account. */
  async resolveConflict(keepLocal: boolean): Promise<void> {
    if (this._auth.isMiniApp) throw new AuthFailure(403, 'تعارضی برای این حساب در دسترس نیست.');
    const { disputed } = this._cart;
    // A second tap must not undo what has set out since the first.
    if (disputed.conflicts.length === 0) return;
    disputed.settle(keepLocal);
    this._cart.message = undefined;
    this._publish();
    await this._records.save();
    void this._sync.sync();
  }

  /**
   * Removes lines together. Gives the undo, which tells whether they are back, or nothing when they can't be removed now.
   * `canRestore` is asked for each line when it is to return.
   */
  removeWithUndo(
    productIds: ReadonlySet<number>,
    canRestore: (productId: number) => boolean,
  ): (() => boolean) | undefined {
    return this._removals.removeWithUndo(productIds, canRestore);
  }

  /** Sends a request of the checkout, which needs a confirmed cart; only the outcome of an order can always be read. */
  async checkoutRequest(method: string, path: string, body?: JsonValue): Promise<JsonObject> {
    if (!this._auth.hasAccount) throw new AuthFailure(401, 'برای ادامه خرید وارد حساب شوید.');
    const isOutcome = method === 'GET' && path.startsWith('/checkout/operations/');
    const owner = isOutcome ? this._accountOwner : this._cart.owner;
    if (!isOutcome && (!this.checkoutReady || owner === guest)) {
      throw new AuthFailure(409, 'ابتدا تغییرات سبد را هماهنگ کنید.');
    }
    return (await this._exchange.call(owner, method, path, body)).body;
  }

  private get _accountOwner(): string {
    return this._auth.hasAccount ? String(this._auth.accountId) : guest;
  }

  private get _belongsToAccount(): boolean {
    return this._cart.owner !== guest && this._cart.owner === this._accountOwner;
  }

  private async _initialize(): Promise<void> {
    if (this._initialized) return;
    try {
      const isFirstStart = !(await this._records.load());
      if (isFirstStart) {
        // Lines of the time before carts followed the account, with everything done to them since.
        const record = this._records.of(guest);
        for (const { product, quantity } of this.lines.values())
          record.change({ product, quantity, baseQuantity: 0 });
      }
      this._cart.owner = this._accountOwner;
      if (!isFirstStart) for (const edit of this._queuedEdits) this._cart.record.changeUnseen(edit);
      this._queuedEdits = [];
      this._initialized = true;
      this._startFailed = false;
      this._cart.message = undefined;
      this._publish();
      await this._records.save();
      this._cart.notify();
      void this._sync.sync();
    } catch {
      this._startFailed = !this._initialized;
      this._cart.message = 'آماده‌سازی سبد انجام نشد. دوباره تلاش کنید.';
      this._cart.notify();
    }
  }

  private _change(edits: readonly CartEdit[]): void {
    for (const { product } of edits) this._removals.forget(product.id);
    if (!this._initialized) {
      this._queuedEdits.push(...edits);
      if (this._startFailed) void this.initialize();
      return;
    }
    this._cart.record.change(...edits);
    this._cart.message = undefined;
    this._records.save().then(
      () => this._sync.schedule(afterEdit),
      () => {
        this._cart.message = notStoredMessage;
        this._cart.notify();
      },
    );
  }

  private _publish(): void {
    this._cart.showLines();
    this._removals.linesChanged();
    this._cart.notify();
  }
}
