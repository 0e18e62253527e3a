import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import { Generation } from '../../base/generation.ts';
import { PassLoop } from '../../base/pass-loop.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import type { Product } from '../../domain/product.ts';
import type { Account } from '../session/account.ts';
import type { SecureRecentlyViewedVault } from './secure-recently-viewed-vault.ts';
import { readViews, ViewHistory, type Views, writeViews } from './view-history.ts';

const path = '/account/recently-viewed';
const guest = 'guest';
/** Coming back to the same product this soon is no new view. */
const repeatMs = 15_000;
const gatheringMs = 450;
const retryMs = 20_000;

/**
 * Synchronises the history of viewed products: an account's follows it to every device, with views that wait until the shop
 * has them; a guest's stays on this one.
 */
export class RecentlyViewedSync {
  /** Set by the hub; in the background nothing new is begun. */
  foreground = true;
  private readonly _auth: Account;
  private readonly _enabled: () => boolean;
  private readonly _knownProducts: Pick<ReadonlyMap<number, Product>, 'get'>;
  private readonly _notify: () => void;
  private readonly _vault: Pick<SecureRecentlyViewedVault, 'read' | 'write'>;
  private readonly _clock: Clock;
  private readonly _histories = new Map<string, ViewHistory>();
  /** Each tells whether the stored history has been read; a reading that failed is not kept. */
  private readonly _restores = new Map<string, Promise<boolean>>();
  private readonly _writes = new SerialChain();
  private readonly _passes = new PassLoop(() => this._synchronize());
  private readonly _accounts = new Generation();
  private _owner = guest;
  private _session: string | undefined;
  private _timer: Timer | undefined;

  constructor(options: {
    auth: Account;
    /** The shop keeps the history of accounts. */
    enabled: () => boolean;
    /** The newest copies of products. */
    knownProducts: Pick<ReadonlyMap<number, Product>, 'get'>;
    notify: () => void;
    vault: Pick<SecureRecentlyViewedVault, 'read' | 'write'>;
    clock?: Clock;
  }) {
    this._auth = options.auth;
    this._enabled = options.enabled;
    this._knownProducts = options.knownProducts;
    this._notify = options.notify;
    this._vault = options.vault;
    this._clock = options.clock ?? systemClock;
  }

  async initialize(): Promise<void> {
    this.accountChanged();
    await this._restore(this._owner);
  }

  /** The newest first. */
  get products(): Product[] {
    const { visible, summaries } = this._history(this._owner);
    const products = [...visible.keys()].map((id) => this._knownProducts.get(id) ?? summaries.get(id));
    return products
      .filter((product) => product !== undefined)
      .filter((product) => product.isPublicCatalogItem);
  }

  /** Products of the list of which nothing is known yet; the newest first. */
  get unknown(): readonly number[] {
    const { summaries } = this._history(this._owner);
    return this.ids.filter((id) => !summaries.has(id) && !this._knownProducts.get(id));
  }

  /** Of all products in the list; the newest first. */
  get ids(): readonly number[] {
    return [...this._history(this._owner).visible.keys()];
  }

  /** Keeps what is known of the products in the list for a time without the network. */
  summarize(): void {
    const history = this._history(this._owner);
    for (const id of history.visible.keys()) {
      const known = this._knownProducts.get(id);
      if (known) history.summarize(known);
    }
    this._persist(this._owner);
  }

  /** The shopper looks at a product, or did at some time. */
  viewed(product: Product, { at = this._clock.now() }: { at?: number } = {}): void {
    if (this._auth.mergeNeedsRecovery || !product.isPublicCatalogItem || product.type === 'variation') return;
    const owner = this._owner;
    const history = this._history(owner);
    const { visible } = history;
    const before = visible.get(product.id);
    if (before !== undefined) {
      const [newest] = visible.keys();
      if (at <= before || (newest === product.id && at - before < repeatMs)) return;
    }
    const view = [product.id, at] as const;
    if (owner === guest) history.serverViews = new Map([...history.serverViews, view]);
    else history.pendingViews = new Map([...history.pendingViews, view]);
    history.summarize(product);
    history.trim();
    this._notify();
    this._persist(owner);
    if (owner !== guest) this._syncAfter(gatheringMs);
  }

  /** Brings device and account together; never fails. */
  async sync(): Promise<void> {
    if (this._maySync) await this._passes.request();
  }

  /** Takes up the history of whoever is signed in now. */
  accountChanged(): void {
    const owner = this._accountOwner;
    const session = this._auth.sessionIdentity;
    if (owner === this._owner && session === this._session) return;
    this._owner = owner;
    this._session = session;
    this._accounts.end();
    this._timer?.cancel();
    this._notify();
    void this._restore(owner).then(() => this.sync());
  }

  /** Sends what is left before accounts are merged; true when the account has everything. */
  async flushForMerge(): Promise<boolean> {
    if (!this._enabled()) return true;
    const account = this._accounts.join();
    await this.sync();
    await this._writes.idle();
    return !account.stale && this._history(this._owner).pendingViews.size === 0;
  }

  private get _accountOwner(): string {
    return this._auth.hasAccount ? String(this._auth.accountId) : guest;
  }

  /** Requests are sent in the name of whoever is signed in now: that must be the owner. */
  private get _maySync(): boolean {
    const isSignedIn = this._owner !== guest && this._owner === this._accountOwner;
    return this.foreground && isSignedIn && this._enabled();
  }

  private _history(owner: string): ViewHistory {
    const known = this._histories.get(owner);
    if (known) return known;
    const history = new ViewHistory();
    this._histories.set(owner, history);
    return history;
  }

  private async _synchronize(): Promise<void> {
    const account = this._accounts.join();
    const owner = this._owner;
    const history = this._history(owner);
    await this._restore(owner);
    if (!this._maySync || account.stale) return;
    const sent = history.pendingViews;
    try {
      const views = await this._exchange(sent);
      if (account.stale) return;
      history.serverViews = views;
      history.forgetPending(sent);
      history.trim();
      this._notify();
      this.summarize();
      if (history.pendingViews.size > 0) void this._passes.request();
    } catch {
      // Nothing is lost: the views wait for the next time.
      if (this._maySync && !account.stale && sent.size > 0) this._syncAfter(retryMs);
    }
  }

  /** Gives the account the new views, if any, and gets its list. */
  private async _exchange(views: Views): Promise<Views> {
    const answer =
      views.size === 0
        ? await this._auth.request('GET', path)
        : await this._auth.request('POST', path, { body: { views: writeViews(views) } });
    if (!Array.isArray(answer.items)) throw new FormatError('Missing recently viewed snapshot');
    return readViews(answer.items);
  }

  /** Takes up what is stored, once; whether it has been read. What was read but says nothing counts as empty. */
  private _restore(owner: string): Promise<boolean> {
    const known = this._restores.get(owner);
    if (known) return known;
    const restoring = this._vault.read(owner).then(
      (text) => {
        this._history(owner).restore(text);
        if (owner === this._owner) this._notify();
        return true;
      },
      () => {
        this._restores.delete(owner);
        return false;
      },
    );
    this._restores.set(owner, restoring);
    return restoring;
  }

  /** Stores a history. One that could not be read yet is read first, and never written over unread. */
  private _persist(owner: string): void {
    const write = this._writes.run(async () => {
      if (await this._restore(owner)) await this._vault.write(owner, this._history(owner).toText());
    });
    write.catch(() => undefined); // the next change writes everything again
  }

  private _syncAfter(wait: number): void {
    this._timer?.cancel();
    this._timer = this._clock.after(wait, () => void this.sync());
  }
}
