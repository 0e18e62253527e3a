import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { ArgumentError, FormatError } from '../../base/errors.ts';
import { Generation } from '../../base/generation.ts';
import { isOneOf } from '../../base/is-one-of.ts';
import { isJsonObject, type JsonObject, type JsonValue } from '../../base/json.ts';
import { sameJson } from '../../base/same-json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { requestUuid } from '../../base/uuid.ts';
import type { SecureStore } from '../../platform/platform.ts';
import type { AddressDraftConflict } from './address-draft-conflict.ts';
import { AddressDraftSave } from './address-draft-save.ts';
import type { AddressLocation } from './address-location.ts';
import {
  type AddressSnapshot,
  copyJson,
  locationKey,
  plainFields,
  sameField,
  shopSnapshot,
  storedSnapshot,
  withField,
} from './address-snapshot.ts';

export type AddressSection = 'billing' | 'shipping';

interface AddressDraftOptions {
  /** False once the page is gone or the account is no longer the one that opened it. */
  readonly isActive: () => boolean;
  /** The account's number. */
  readonly owner: number;
  readonly section: AddressSection;
  readonly vault: Pick<SecureStore, 'read' | 'write' | 'delete'>;
  readonly clock?: Clock;
}

const pauseMs = 250;
const nothing: AddressSnapshot = { [locationKey]: null };
const none: ReadonlySet<string> = new Set();

/** One write queue for each store. */
const queues = new WeakMap<object, SerialChain>();

/**
 * Offline draft of one address section, with a three-way merge against the account: where both have changed a field,
 * the shopper decides. A save without an answer is kept until the account shows whether it counted. This class sends
 * nothing itself.
 */
export class AddressDraftController extends ChangeNotifier {
  readonly owner: number;
  readonly section: AddressSection;
  private readonly _isActive: () => boolean;
  private readonly _vault: AddressDraftOptions['vault'];
  private readonly _queue: SerialChain;
  private readonly _clock: Clock;
  private readonly _restores = new Generation();
  private readonly _flushes = new Generation();
  /** What the account said when the edits were made. */
  private _base = nothing;
  private _working = nothing;
  /** What the account said last. */
  private _server = nothing;
  private _conflicts: ReadonlyMap<string, AddressDraftConflict> = new Map();
  private _pending: AddressDraftSave | undefined;
  /** Counts the changes made here. */
  private _draftRevision = 0;
  private _ready = false;
  /** The account was heard since the page was opened. */
  private _fresh = false;
  /** There may be a record in the store. */
  private _stored = false;
  private _reviewNeeded = false;
  private _error: string | undefined;
  private _pause: Timer | undefined;

  constructor({ isActive, owner, section, vault, clock = systemClock }: AddressDraftOptions) {
    super();
    if (!(owner >= 1) || !isOneOf(section, 'billing', 'shipping')) {
      throw new ArgumentError('Invalid address draft scope');
    }
    this.owner = owner;
    this.section = section;
    this._isActive = isActive;
    this._vault = vault;
    this._clock = clock;
    this._queue = queues.get(vault) ?? new SerialChain();
    queues.set(vault, this._queue);
  }

  get active(): boolean {
    return !this.disposed && this._isActive();
  }

  /** The section as the shopper has it now. */
  get working(): AddressSnapshot {
    return this._working;
  }

  /** The save whose outcome is open. */
  get pending(): AddressDraftSave | undefined {
    return this._pending;
  }

  /** The draft can be edited; before that nothing is known of what an earlier run has left. */
  get ready(): boolean {
    return this._ready;
  }

  /** The account was asked and does not show the save whose outcome is open. */
  get reviewNeeded(): boolean {
    return this._reviewNeeded;
  }

  /** Why the draft could not be stored or read, for the shopper. */
  get error(): string | undefined {
    return this._error;
  }

  get dirty(): boolean {
    return !sameJson(this._working, this._server);
  }

  get hasUnsavedWork(): boolean {
    return this.dirty || this._pending !== undefined;
  }

  /** By field, in the order in which they were found. */
  get conflicts(): ReadonlyMap<string, AddressDraftConflict> {
    return this._conflicts;
  }

  /** Takes up what an earlier run has left, against what the account says. `fresh` tells that it was just asked. */
  async restore(
    values: Readonly<JsonObject>,
    location: AddressLocation | undefined,
    fresh: boolean,
  ): Promise<void> {
    if (!this.active) return;
    const run = this._restores.next();
    const shop = shopSnapshot(values, location);
    const isCurrent = () => this.active && !run.stale;
    try {
      await this._queue.idle();
      const text = await this._vault.read(this._key);
      if (!isCurrent()) return;
      this._begin(shop, fresh);
      if (text !== undefined) this._takeRecord(JSON.parse(text), shop, fresh);
    } catch {
      if (!isCurrent()) return;
      this._ready = false;
      this._begin(shop, false);
      this._error = 'بازیابی پیش‌نویس نشانی کامل نشد. دوباره تلاش کنید.';
      this._changed();
      return;
    }
    this._ready = true;
    this._error = undefined;
    this._changed();
    // A failure shows in `error`.
    if (this._stored) await this.flush().catch(() => undefined);
  }

  /** Gives up a stored draft that can't be read, so that the section can be edited again; then restore anew. */
  async dropStored(): Promise<void> {
    if (!this.active || this._ready) return;
    await this._queue.run(() => this._vault.delete(this._key));
    this._stored = false;
  }

  /** The account was asked again. */
  async rebase(values: Readonly<JsonObject>, location: AddressLocation | undefined): Promise<void> {
    if (!this._isOpen) return;
    const shop = shopSnapshot(values, location);
    this._fresh = true;
    this._reconcile(shop, this._conflictKeys);
    this._settleObservedSave(shop);
    this._draftRevision++;
    this._changed();
    if (this._stored || this.hasUnsavedWork) await this.flush();
  }

  /** Sets a field; whether that was possible. */
  edit(field: string, value: JsonValue): boolean {
    if (!this._isOpen || field === '' || field === locationKey) return false;
    if (Object.hasOwn(this._working, field) && sameJson(this._working[field], value)) return true;
    this._edited({ ...this._working, [field]: value });
    return true;
  }

  /** Sets the point on the map, or takes it away. */
  setLocation(location: AddressLocation | undefined): boolean {
    if (!this._isOpen) return false;
    let point: JsonValue;
    try {
      point = shopSnapshot({}, location)[locationKey] ?? null;
    } catch {
      throw new ArgumentError('Invalid address location');
    }
    if (!sameJson(this._working[locationKey], point))
      this._edited({ ...this._working, [locationKey]: point });
    return true;
  }

  /** Settles a conflict: the shopper's value goes out with the next save, or the account's takes its place. */
  resolve(field: string, { keepMine }: { readonly keepMine: boolean }): boolean {
    if (!this.active || !this._conflicts.has(field)) return false;
    this._base = withField(this._base, this._server, field);
    if (!keepMine) this._working = withField(this._working, this._server, field);
    this._conflicts = new Map([...this._conflicts].filter(([key]) => key !== field));
    this._draftRevision++;
    this._flushSoon();
    this._changed();
    return true;
  }

  /** Gives up all edits. A save on its way still has to be settled. */
  async discard(): Promise<void> {
    if (!this._isOpen) return;
    this._base = this._server;
    this._working = this._server;
    this._conflicts = new Map();
    this._draftRevision++;
    this._changed();
    await this.flush();
  }

  /**
   * Records what is about to be sent. Gives nothing when there is nothing to send, when a question is open, or when
   * it could not be stored: then nothing may be sent.
   */
  async captureSave(): Promise<AddressDraftSave | undefined> {
    const isFree = this._conflicts.size === 0 && this._pending === undefined;
    if (!this._isOpen || !this._fresh || !this.dirty || !isFree) return undefined;
    const { _working: working, _server: server } = this;
    const fields = Object.entries(plainFields(working));
    const save = new AddressDraftSave({
      id: requestUuid(),
      revision: this._draftRevision,
      snapshot: working,
      changes: Object.fromEntries(fields.filter(([key]) => !sameField(working, server, key))),
      location_changed: !sameField(working, server, locationKey),
    });
    this._pending = save;
    this._reviewNeeded = false;
    this._changed();
    try {
      await this.flush();
      return this.active ? save : undefined;
    } catch {
      // The failure stands in `error`.
      if (this._pending === save) this._pending = undefined;
      this._changed();
      return undefined;
    }
  }

  /** The account has taken the save and now says this. */
  async confirmSaved(
    save: AddressDraftSave,
    values: Readonly<JsonObject>,
    location: AddressLocation | undefined,
  ): Promise<void> {
    if (!this.active || this._pending?.id !== save.id) return;
    this._takeAsApplied(this._pending, shopSnapshot(values, location));
    this._draftRevision++;
    this._changed();
    await this.flush();
  }

  /** The account has refused the save. The shopper's values stay, to be corrected. */
  async rejectSave(save: AddressDraftSave): Promise<void> {
    if (!this.active || this._pending?.id !== save.id) return;
    await this._dropPending();
  }

  /** The shopper has compared, and gives the save up. */
  async reviewPendingSave(): Promise<boolean> {
    if (!this.active || !this._pending || !this._reviewNeeded) return false;
    await this._dropPending();
    return true;
  }

  /** Stores the draft now, or deletes its record when there is nothing to keep. */
  async flush(): Promise<void> {
    this._pause?.cancel();
    if (!this._isOpen) return;
    const isEmpty = !this.hasUnsavedWork;
    if (isEmpty && !this._stored) return;
    const run = this._flushes.next();
    this._stored = !isEmpty;
    const text = isEmpty ? undefined : JSON.stringify(this._record);
    try {
      await this._queue.run(() =>
        text === undefined ? this._vault.delete(this._key) : this._vault.write(this._key, text),
      );
    } catch (error) {
      if (!run.stale) {
        this._stored = true;
        this._tell('ذخیره پیش‌نویس نشانی انجام نشد. دوباره تلاش کنید.');
      }
      throw error;
    }
    if (!run.stale) this._tell(undefined);
  }

  override dispose(): void {
    this._pause?.cancel();
    // Nobody is left to be told of a failure.
    void this.flush().catch(() => undefined);
    this._restores.end();
    super.dispose();
  }

  private get _key(): string {
    return `zelvora.address-draft.${this.owner}.${this.section}`;
  }

  private get _isOpen(): boolean {
    return this._ready && this.active;
  }

  private get _conflictKeys(): ReadonlySet<string> {
    return new Set(this._conflicts.keys());
  }

  private get _record(): JsonObject {
    return {
      version: 1,
      owner: this.owner,
      section: this.section,
      revision: this._draftRevision,
      base: this._base,
      working: this._working,
      server: this._server,
      conflicts: [...this._conflicts.keys()],
      ...(this._pending && { pending: this._pending.record }),
    };
  }

  private _begin(shop: AddressSnapshot, fresh: boolean): void {
    this._base = shop;
    this._working = shop;
    this._server = shop;
    this._fresh = fresh;
    this._pending = undefined;
    this._conflicts = new Map();
  }

  private _takeRecord(record: unknown, shop: AddressSnapshot, fresh: boolean): void {
    if (!isJsonObject(record)) throw new FormatError('Address draft scope mismatch');
    const { version, owner, section, base, working, server, conflicts, pending } = record;
    const isMine = version === 1 && owner === this.owner && section === this.section;
    if (!isMine || !isJsonObject(base) || !isJsonObject(working)) {
      throw new FormatError('Address draft scope mismatch');
    }
    this._base = storedSnapshot(base);
    this._working = storedSnapshot(working);
    const known = isJsonObject(server) ? storedSnapshot(server) : this._base;
    const revision = record.revision ?? 0;
    const held = conflicts ?? [];
    if (typeof revision !== 'number' || !Array.isArray(held)) throw new FormatError('Invalid address draft');
    this._draftRevision = Math.trunc(revision);
    this._stored = true;
    if (isJsonObject(pending)) this._pending = AddressDraftSave.fromStored(pending);
    this._reconcile(fresh ? shop : known, new Set(held.filter((key) => typeof key === 'string')));
    if (fresh) this._settleObservedSave(shop);
  }

  /**
   * Brings the draft in line with what the account says. A field held open stays a conflict even when the shopper
   * types back what stood there before: it goes with a decision, or when both agree.
   */
  private _reconcile(incoming: AddressSnapshot, heldOpen: ReadonlySet<string>): void {
    const conflicts = new Map<string, AddressDraftConflict>();
    const { _base: base, _working: working } = this;
    for (const key of new Set([base, working, incoming].flatMap((snapshot) => Object.keys(snapshot)))) {
      const isUntouched = sameField(working, base, key) && !heldOpen.has(key);
      if (sameField(working, incoming, key) || isUntouched) {
        this._working = withField(this._working, incoming, key);
        this._base = withField(this._base, incoming, key);
      } else if (!sameField(base, incoming, key)) {
        conflicts.set(key, { field: key, mine: working[key] ?? null, server: incoming[key] ?? null });
      }
    }
    this._conflicts = conflicts;
    this._server = incoming;
  }

  /** The account was heard: does it show the save whose answer was lost? */
  private _settleObservedSave(shop: AddressSnapshot): void {
    const { _pending: pending } = this;
    if (!pending) return;
    const { changes, locationChanged, snapshot } = pending;
    const isApplied =
      Object.keys(changes).every((key) => sameField(shop, changes, key)) &&
      (!locationChanged || sameField(shop, snapshot, locationKey));
    if (isApplied) this._takeAsApplied(pending, shop);
    else this._reviewNeeded = true;
  }

  /** What was edited since the save stays an edit; all else is as the account says. */
  private _takeAsApplied(save: AddressDraftSave, shop: AddressSnapshot): void {
    this._base = save.snapshot;
    this._reconcile(shop, none);
    this._pending = undefined;
    this._reviewNeeded = false;
  }

  private async _dropPending(): Promise<void> {
    this._pending = undefined;
    this._reviewNeeded = false;
    this._changed();
    await this.flush();
  }

  private _edited(working: AddressSnapshot): void {
    this._working = copyJson(working);
    this._draftRevision++;
    this._reconcile(this._server, this._conflictKeys);
    this._error = undefined;
    this._flushSoon();
    this._changed();
  }

  private _flushSoon(): void {
    this._pause?.cancel();
    // A failure shows in `error`.
    this._pause = this._clock.after(pauseMs, () => void this.flush().catch(() => undefined));
  }

  private _tell(error: string | undefined): void {
    if (!this.active) return;
    this._error = error;
    this._changed();
  }

  private _changed(): void {
    if (this.active) this.notifyListeners();
  }
}
