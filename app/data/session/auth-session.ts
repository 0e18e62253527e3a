import type { Timer } from '../../base/clock.ts';
import { intValue, type JsonObject } from '../../base/json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import type { ShopClock } from '../shop-clock.ts';
import type { AccountMerge, AccountMerges } from './account-merges.ts';
import { type Session, type SessionRecord, sessionMembers } from './session-record.ts';
import type { SessionStorage } from './session-storage.ts';

/**
 * Which controller this is: the application's own, the one of a second sign-in beside it, or that of a
 * hosted mini-app, which never holds an ordinary account.
 */
export type AuthKind = 'main' | 'pending-phone' | 'mini-app';

/** Called when the held session ends or something about it changes. */
export interface SessionListener {
  /** Whatever depends on the session must be cancelled. */
  ending(): void;
  /** The session is gone from memory. */
  ended(): void;
  changed(): void;
  /** More members for the stored record. */
  recordMarks(): JsonObject;
}

interface AuthSessionOptions {
  readonly clock: ShopClock;
  readonly kind: AuthKind;
  readonly merges: AccountMerges;
  readonly privateContextAllowed: boolean;
  readonly storage: SessionStorage;
  readonly listener: SessionListener;
}

interface SessionEnd {
  /** An unfinished merge, whose mark takes the record's place. */
  readonly mergeLogoutOperation?: string | undefined;
}

/** The record is written often: of an account of ten years it holds the newest orders. */
const storedOrderPages = 3;

/** The signed-in session, in memory and in the secure store. Access to the store is serialized. */
export class AuthSession {
  readonly clock: ShopClock;
  readonly kind: AuthKind;
  readonly merges: AccountMerges;
  readonly privateContextAllowed: boolean;
  accessToken: string | undefined;
  expiresAt: number | undefined;
  sessionId: string | undefined;
  profile: JsonObject = {};
  /** The answers of the order list, by page number. */
  orderPages = new Map<string, JsonObject>();
  /** Rises whenever the held session ends or is replaced. */
  generation = 0;
  /** Rises when a sign-in is accepted and when a sign-out begins: older sign-ins are dropped. */
  signInGeneration = 0;
  disposed = false;
  private readonly _storage: SessionStorage;
  private readonly _listener: SessionListener;
  private readonly _writes = new SerialChain();
  private _expiryTimer: Timer | undefined;
  private _isLeaving = false;

  constructor(options: AuthSessionOptions) {
    this.clock = options.clock;
    this.kind = options.kind;
    this.merges = options.merges;
    this.privateContextAllowed = options.privateContextAllowed;
    this._storage = options.storage;
    this._listener = options.listener;
  }

  get signedIn(): boolean {
    return (
      this.privateContextAllowed &&
      this.merges.heldMerge === undefined &&
      this.accessToken !== undefined &&
      this.accountId >= 1 &&
      this.expiresAt !== undefined &&
      this.expiresAt > this.clock.now()
    );
  }

  /** Signed in with an ordinary account: what private requests and records ask for. */
  get hasAccount(): boolean {
    return this.kind !== 'mini-app' && this.signedIn;
  }

  /** The id of this sign-in while it lasts. */
  get identity(): string | undefined {
    return this.hasAccount ? this.sessionId : undefined;
  }

  /** 0 when nobody is signed in. */
  get accountId(): number {
    return intValue(this.profile.id);
  }

  get mergeNeedsRecovery(): boolean {
    return this.merges.needsRecovery(this.accountId);
  }

  /** Returns a check: is the session of this moment still the signed-in one? */
  watch(): () => boolean {
    const { accessToken, generation } = this;
    return () =>
      !this.disposed && this.accessToken === accessToken && this.generation === generation && this.signedIn;
  }

  /** Returns a check: has nobody signed in or out, and no session ended, since this moment? */
  watchSignIns(): () => boolean {
    const { generation, signInGeneration } = this;
    return () =>
      !this.disposed && this.generation === generation && this.signInGeneration === signInGeneration;
  }

  /** Makes an accepted session the signed-in one. */
  take(session: Session): void {
    this.orderPages.clear();
    this.merges.heldMerge = undefined;
    this._isLeaving = false;
    this.accessToken = session.accessToken;
    this.expiresAt = session.expiresAt;
    this.sessionId = session.sessionId;
    this.profile = session.profile;
    this.scheduleExpiry();
  }

  /** Restores the stored session; the caller checks whether it has expired. */
  takeRecord(record: SessionRecord): void {
    this.accessToken = record.accessToken;
    this.expiresAt = record.expiresAt;
    this.sessionId = record.sessionId;
    this.profile = record.profile;
    this.orderPages = new Map(record.orders);
  }

  /** Serializes access to the secure store. An earlier failure never stops a later step. */
  store<T>(action: (storage: SessionStorage) => Promise<T>): Promise<T> {
    return this._writes.run(() => action(this._storage));
  }

  /**
   * Writes the session as it is now, unless it has ended or been replaced before its turn comes. Never fails:
   * the record is a copy, and the next start asks the shop again.
   */
  async save(): Promise<void> {
    const isCurrent = this.watch();
    const text = JSON.stringify({
      ...sessionMembers(this),
      ...this._listener.recordMarks(),
      orders: Object.fromEntries([...this.orderPages].filter(([page]) => Number(page) <= storedOrderPages)),
    });
    const write = async (storage: SessionStorage) => {
      if (isCurrent() && this.hasAccount && !this._isLeaving) await storage.write(text);
    };
    await this.store(write).catch(() => undefined);
  }

  /** Deletes the record before the shop is asked to end the session: a phone that dies meanwhile starts signed out. */
  forget(end: SessionEnd): Promise<void> {
    this._isLeaving = true;
    return this._endRecord(end);
  }

  /** Ends the held session. */
  clear(end: SessionEnd = {}): Promise<void> {
    this._listener.ending();
    this.generation++;
    this._expiryTimer?.cancel();
    this.accessToken = undefined;
    this.expiresAt = undefined;
    this.sessionId = undefined;
    this.profile = {};
    this.orderPages.clear();
    this._listener.ended();
    this.changed();
    return this._endRecord(end);
  }

  /** Signs out when the session expires; there is no token refresh. */
  scheduleExpiry(): void {
    this._expiryTimer?.cancel();
    if (this.expiresAt === undefined) return;
    this._expiryTimer = this.clock.after(this.expiresAt - this.clock.now(), () => {
      // A record that can't be deleted has expired all the same, and the next start finds it so.
      this.clear().catch(() => undefined);
    });
  }

  /** A merge has consumed the session at the shop: nobody is signed in until its outcome is taken. */
  holdFor(merge: AccountMerge): void {
    this.merges.heldMerge = merge;
    this._expiryTimer?.cancel();
  }

  changed(): void {
    this._listener.changed();
  }

  dispose(): void {
    this.disposed = true;
    this._expiryTimer?.cancel();
  }

  private _endRecord({ mergeLogoutOperation: operation }: SessionEnd): Promise<void> {
    return this.store((storage) =>
      operation === undefined
        ? storage.clear()
        : storage.write(JSON.stringify({ signed_out_merge_operation: operation })),
    );
  }
}
