import { BackOff } from '../../base/back-off.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { Generation } from '../../base/generation.ts';
import { PassLoop } from '../../base/pass-loop.ts';
import { sameItems } from '../../base/same-items.ts';
import type { Preferences } from '../../platform/platform.ts';
import type { Account } from '../session/account.ts';
import { changeAccountFavorites } from './account-favorites.ts';
import type { CollectionSaveState } from './collection-save-state.ts';
import { noFavorites } from './favorites-record.ts';
import { FavoritesRecords } from './favorites-records.ts';

/** By product; true makes a favourite. */
type FavoriteChanges = ReadonlyMap<number, boolean>;

const gatheringMs = 700;

/**
 * Optimistic updates of the signed-in account's favourites: a change shows at once, and is kept and sent again, after a growing
 * back-off, until the account has confirmed it. The account has the last word.
 */
export class FavoritesSync {
  /** Set by the hub; in the background nothing new is begun. */
  foreground = true;
  private readonly _auth: Account;
  private readonly _enabled: () => boolean;
  private readonly _confirmed: (favoriteIds: ReadonlySet<number>) => Promise<void>;
  private readonly _notify: () => void;
  private readonly _preferences: Preferences;
  private readonly _clock: Clock;
  private _favoriteIds: ReadonlySet<number> = new Set();
  private readonly _legacyFavorites: ReadonlySet<number>;
  private readonly _accounts = new Generation();
  private readonly _backOff = new BackOff(3000, 48_000);
  private readonly _passes = new PassLoop(() => this._synchronize());
  private readonly _records: FavoritesRecords;
  private _lastWrite: Promise<void> = Promise.resolve();
  private _owner: number | undefined;
  /** What the account has not confirmed, in the order in which it was changed. */
  private _pendingChanges = new Map<number, boolean>();
  private _legacyConsent = false;
  private _syncFailed = false;
  /** This phone has never heard which favourites the account has. */
  private _isUnheard = false;
  private _timer: Timer | undefined;

  constructor(options: {
    auth: Account;
    /** The shop keeps favourites for accounts. */
    enabled: () => boolean;
    /** Hears the favourites whenever the account has confirmed them. */
    confirmed: (favoriteIds: ReadonlySet<number>) => Promise<void>;
    notify: () => void;
    preferences: Preferences;
    /** The favourites from before there were accounts. */
    formerFavorites: ReadonlySet<number>;
    clock?: Clock;
  }) {
    this._auth = options.auth;
    this._enabled = options.enabled;
    this._confirmed = options.confirmed;
    this._notify = options.notify;
    this._preferences = options.preferences;
    this._records = new FavoritesRecords(options.preferences);
    this._clock = options.clock ?? systemClock;
    this._legacyFavorites = new Set([...options.formerFavorites].filter((id) => id > 0));
  }

  /** A set with some changes made, in their order. */
  static apply(set: Iterable<number>, changes: FavoriteChanges): Set<number> {
    const result = new Set(set);
    for (const [id, isOn] of changes) {
      if (isOn) result.add(id);
      else result.delete(id);
    }
    return result;
  }

  /** The favourites as the shopper sees them, in their order. Another set takes the place of this one when they change. */
  get favoriteIds(): ReadonlySet<number> {
    return this._favoriteIds;
  }

  /** The account has yet to tell which favourites it has. */
  get awaited(): boolean {
    return this._isUnheard && this._enabled();
  }

  /** Brings device and account together; never fails. */
  async sync(): Promise<void> {
    await this._passes.join();
  }

  /** The account's favourites have changed elsewhere. */
  invalidate(): void {
    void this._passes.request();
  }

  /** The shopper has changed a favourite: it shows at once. */
  changed(productId: number, isOn: boolean): void {
    if (!this._isSignedIn) {
      this._show(new Set());
      this._notify();
      return;
    }
    this._show(FavoritesSync.apply(this._favoriteIds, new Map([[productId, isOn]])));
    this._pendingChanges.set(productId, isOn);
    void this._persist();
    this._syncAfter(gatheringMs);
  }

  saveState(productId: number): CollectionSaveState {
    if (!this._pendingChanges.has(productId)) return 'idle';
    return this.foreground && this._enabled() && !this._syncFailed ? 'saving' : 'queued';
  }

  /** How many old favourites the account may still take in. */
  get legacyFavoriteCount(): number {
    if (this._owner === undefined || this._legacyConsent) return 0;
    return this._preferences.getBool(`favorites.merged:${this._owner}`) ? 0 : this._legacyFavorites.size;
  }

  /** Gives the account the old favourites; true when it has confirmed all of them. */
  async importLegacyFavorites(): Promise<boolean> {
    if (!this._isSignedIn || !this._enabled()) return false;
    if (this.legacyFavoriteCount === 0) return true;
    const account = this._accounts.join();
    this._legacyConsent = true;
    for (const id of this._legacyFavorites) this._pendingChanges.set(id, true);
    this._show(new Set([...this._favoriteIds, ...this._legacyFavorites]));
    await this._persist();
    if (account.stale) return false;
    this._notify();
    await this.sync();
    return !account.stale && ![...this._legacyFavorites].some((id) => this._pendingChanges.has(id));
  }

  /** Takes up the favourites of whoever is signed in now. */
  accountChanged(): void {
    const owner = this._accountOwner;
    if (owner === this._owner) return;
    this._accounts.end();
    this._backOff.reset();
    this._syncFailed = false;
    this._timer?.cancel();
    this._owner = owner;
    this._isUnheard = owner !== undefined && !this._records.has(owner);
    const record = owner === undefined ? noFavorites : this._records.read(owner);
    this._pendingChanges = new Map(record.changes);
    this._legacyConsent = record.legacyConsent;
    this._show(record.items);
    void this._passes.request(); // a pass that is just ending may have found nobody signed in
    this._notify();
  }

  /** Sends what is left before accounts are merged; true when the account has everything. */
  async flushForMerge(): Promise<boolean> {
    const owner = this._owner;
    await this._stored();
    await this.sync();
    await this._stored();
    return owner !== undefined && owner === this._owner && this._pendingChanges.size === 0;
  }

  private get _accountOwner(): number | undefined {
    return this._auth.hasAccount ? this._auth.accountId : undefined;
  }

  /** The favourites held here are those of the account in whose name requests are sent now. */
  private get _isSignedIn(): boolean {
    return this._owner !== undefined && this._owner === this._accountOwner;
  }

  private get _maySync(): boolean {
    return this.foreground && this._isSignedIn && this._enabled();
  }

  private async _synchronize(): Promise<void> {
    if (!this._maySync) return;
    const account = this._accounts.join();
    const changes = new Map(this._pendingChanges);
    if (this._syncFailed) {
      this._syncFailed = false;
      if (changes.size > 0) this._notify();
    }
    try {
      // A change is on the phone before it is sent; what the account says can be shown without that.
      if (changes.size > 0) await this._stored();
      const items = await changeAccountFavorites(
        this._auth,
        (known) => FavoritesSync.apply(known, changes),
        () => !account.stale && this._isSignedIn,
      );
      if (items && !account.stale) this._confirm(items, changes);
      // What the shopper changed meanwhile, or another account, has its turn at once.
      if (account.stale || this._pendingChanges.size > 0) void this._passes.request();
    } catch {
      if (account.stale) void this._passes.request();
      else if (this._isUnheard || this._pendingChanges.size > 0) this._retryLater();
    }
  }

  private _confirm(items: ReadonlySet<number>, changes: FavoriteChanges): void {
    // One that was changed again meanwhile still waits.
    for (const [id, isOn] of changes)
      if (this._pendingChanges.get(id) === isOn) this._pendingChanges.delete(id);
    if (this._pendingChanges.size === 0) this._timer?.cancel();
    this._show(FavoritesSync.apply(items, this._pendingChanges));
    this._isUnheard = false;
    this._backOff.reset();
    void this._persist();
    this._notify();
    void this._confirmed(this._favoriteIds); // loads their products: a new change does not wait for that
  }

  private _retryLater(): void {
    this._syncFailed = true;
    this._notify();
    if (this.foreground && !this._timer?.active) this._syncAfter(this._backOff.next());
  }

  private _syncAfter(wait: number): void {
    this._timer?.cancel();
    this._timer = this._clock.after(wait, () => void this.sync());
  }

  private _show(items: ReadonlySet<number>): void {
    if (!sameItems([...this._favoriteIds], [...items])) this._favoriteIds = items;
  }

  /** Ends when the favourites are on the phone; a write that failed is tried once more. */
  private _stored(): Promise<void> {
    return this._lastWrite.catch(() => this._persist());
  }

  /** Stores the favourites as they are now. Whoever depends on it waits for `_stored`. */
  private _persist(): Promise<void> {
    if (this._owner === undefined) return Promise.resolve();
    this._lastWrite = this._records.save(this._owner, {
      items: this._favoriteIds,
      changes: new Map(this._pendingChanges),
      legacyConsent: this._legacyConsent,
    });
    this._lastWrite.catch(() => undefined); // whoever depends on it writes again
    return this._lastWrite;
  }
}
