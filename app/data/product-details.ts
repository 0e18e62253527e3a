import { type Clock, systemClock } from '../base/clock.ts';
import { intValue, type JsonObject, objectMap, parseObject } from '../base/json.ts';
import { sameJson } from '../base/same-json.ts';
import { SerialChain } from '../base/serial-chain.ts';
import { Throttle } from '../base/throttle.ts';
import type { Preferences } from '../platform/platform.ts';
import { spareMoment } from '../toolkit/spare-moment.ts';
import type { CatalogStorage } from './catalog-storage.ts';
import { InvalidationMarks, type Marks } from './details/invalidation-marks.ts';
import { SnapshotCopies, snapshotCopyKey } from './details/snapshot-copies.ts';
import { isMissing, isRefusal } from './shop-failures.ts';

/** Fetches a fresh document from the shop. */
export type DocumentLoader = () => Promise<JsonObject>;

interface Snapshot {
  readonly value: JsonObject;
  /** When the fetch finished, in milliseconds since 1970. */
  readonly at: number;
  /** The key's marks when the fetch started: every later invalidation changes them. */
  readonly marks: Marks;
}

interface PendingFetch {
  readonly marks: Marks;
  readonly result: Promise<Snapshot>;
  /** The document was removed meanwhile: what comes no longer counts. */
  isForgotten: boolean;
  /** The marks that were set because this fetch found the document gone. */
  marksOfRemoval: Marks | undefined;
}

const freshMs = 300_000;
/** After this time a copy is written anew although nothing has changed: the oldest copies are dropped first. */
const renewalMs = 3_600_000;
const mostSnapshots = 32;
const storingMs = 1000;
/** Longest stored text, in characters. */
const longestModels = 1_572_864;
const longestOther = 393_216;

/**
 * The documents of product pages: details, models and pinouts. A fresh one answers at once, a stale one stands
 * in while the shop is out of reach, and callers that ask at the same time share one fetch.
 */
export class ProductDetails {
  /** Gives the keys of what is on screen: others make room for new documents. */
  onScreen: () => readonly string[] = () => [];
  private readonly _storage: Pick<CatalogStorage, 'read' | 'write' | 'remove'>;
  private readonly _clock: Clock;
  private readonly _marks: InvalidationMarks;
  private readonly _copies: SnapshotCopies;
  /** A shop that changes a thousand prices has the marks written a few times, not a thousand. */
  private readonly _storing: Throttle;
  private readonly _clearing: Throttle;
  /** The least recently stored first. */
  private readonly _snapshots = new Map<string, Snapshot>();
  private readonly _reads = new Map<string, Promise<Snapshot | undefined>>();
  private readonly _fetches = new Map<string, PendingFetch>();
  private readonly _readErrors = new Map<string, unknown>();
  /** For the documents of which the phone has a copy: from when that is. */
  private readonly _copied = new WeakMap<JsonObject, number>();
  /** Keys whose stored copy is on its way out. */
  private readonly _removing = new Set<string>();
  /** Marks, copies and deletions reach the disk in the order in which they came up. */
  private readonly _writes = new SerialChain();

  constructor(
    preferences: Preferences,
    storage: Pick<CatalogStorage, 'read' | 'write' | 'remove'>,
    clock: Clock = systemClock,
  ) {
    this._storage = storage;
    this._clock = clock;
    this._marks = new InvalidationMarks(preferences, clock);
    this._copies = new SnapshotCopies(preferences);
    this._storing = new Throttle(clock, storingMs, () => this._write(this._marks.store()));
    this._clearing = new Throttle(clock, storingMs, () => this._write(() => this._clear()));
  }

  static productKey(id: number): string {
    return `product:${id}`;
  }

  static modelsKey(id: number): string {
    return `models:${id}`;
  }

  static pinoutKey(id: number): string {
    return `pinout:${id}`;
  }

  /** The document held in memory, fresh or stale. */
  value(key: string): JsonObject | undefined {
    return this._snapshots.get(key)?.value;
  }

  /** True only for the very object that is held, while it is fresh. */
  isFreshValue(key: string, value: JsonObject): boolean {
    const snapshot = this._snapshots.get(key);
    return snapshot?.value === value && this._isFresh(key, snapshot);
  }

  /** The failure of the last load, until the next success or invalidation. */
  readError(key: string): unknown {
    return this._readErrors.get(key);
  }

  /** What is known without asking the shop, however old. */
  async restore(key: string): Promise<JsonObject | undefined> {
    return (await this._read(key))?.value;
  }

  /**
   * What the shop says to somebody who asks now. When something changes while the answer is on its way, it counts all
   * the same, though not as fresh: whoever hears of the change asks again, and has one more fetch after this one.
   */
  async load(key: string, loader: DocumentLoader): Promise<JsonObject> {
    const known = await this._read(key);
    if (known && this._isFresh(key, known)) return known.value;
    const underWay = this._fetches.get(key);
    const isLate = underWay && !this._marks.areCurrent(key, underWay.marks);
    if (isLate) await underWay.result.catch(() => undefined);
    for (;;) {
      const fetch = this._fetches.get(key) ?? this._start(key, loader);
      try {
        const { value } = await fetch.result;
        if (!fetch.isForgotten) return value;
      } catch (error) {
        if (this._marks.areCurrent(key, fetch.marks)) return this._afterFailure(key, fetch, error);
        // Another caller of the same fetch has just removed the document: it is gone for all of them.
        if (this._marks.areCurrent(key, fetch.marksOfRemoval)) throw error;
      }
      // It has failed or was forgotten before the last change, so the shop is asked again.
    }
  }

  /** Makes the documents of these keys stale, or all; they stay readable. */
  invalidate(keys: readonly string[] | undefined): void {
    if (!keys) this._readErrors.clear();
    for (const key of keys ?? []) this._readErrors.delete(key);
    if (this._marks.raise(keys)) this._storing.request();
  }

  /** Makes the details and the models of these products stale. */
  invalidateProducts(ids: ReadonlySet<number>): void {
    const names = [...ids];
    this.invalidate([...names.map(ProductDetails.productKey), ...names.map(ProductDetails.modelsKey)]);
  }

  /** Forgets a document that no longer exists. */
  remove(key: string): void {
    this.invalidate([key]);
    const underWay = this._fetches.get(key);
    if (underWay) underWay.isForgotten = true;
    this._snapshots.delete(key);
    this._removing.add(key);
    this._clearing.request();
  }

  private async _clear(): Promise<void> {
    const keys = [...this._removing];
    try {
      await this._storage.remove(...keys.map(snapshotCopyKey)); // takes the copies in the preferences with it
      for (const key of keys) this._copies.forget(key);
    } finally {
      for (const key of keys) this._removing.delete(key);
    }
  }

  private _isFresh(key: string, snapshot: Snapshot): boolean {
    const age = this._clock.now() - snapshot.at;
    return (
      !isReplicaAnswer(snapshot.value) &&
      this._marks.areCurrent(key, snapshot.marks) &&
      age >= 0 &&
      age < freshMs
    );
  }

  private _afterFailure(key: string, fetch: PendingFetch, error: unknown): JsonObject {
    this._readErrors.set(key, error);
    if (isMissing(error)) {
      this.remove(key);
      fetch.marksOfRemoval = this._marks.of(key);
      throw error;
    }
    const stale = this._snapshots.get(key);
    if (stale && !isRefusal(error, 408, 409, 429)) return stale.value;
    throw error;
  }

  private _start(key: string, loader: DocumentLoader): PendingFetch {
    const marks = this._marks.begin(key);
    const result = loader()
      .then((value) => this._take(key, { value, at: this._clock.now(), marks }))
      .finally(() => this._fetches.delete(key));
    const fetch = { marks, result, isForgotten: false, marksOfRemoval: undefined };
    this._fetches.set(key, fetch);
    return fetch;
  }

  private _take(key: string, snapshot: Snapshot): Snapshot {
    if (this._fetches.get(key)?.isForgotten) return snapshot;
    this._readErrors.delete(key);
    this._removing.delete(key);
    const known = this.value(key);
    this._remember(key, snapshot);
    const isKept = isReplicaAnswer(snapshot.value) || this._hasCopy(snapshot, known);
    if (!isKept) void this._copy(key, snapshot);
    return snapshot;
  }

  private async _read(key: string): Promise<Snapshot | undefined> {
    const known = this._snapshots.get(key);
    if (known || this._removing.has(key)) return known;
    let read = this._reads.get(key);
    if (!read) {
      read = this._readStored(key).finally(() => this._reads.delete(key));
      this._reads.set(key, read);
    }
    return read;
  }

  private async _readStored(key: string): Promise<Snapshot | undefined> {
    const text = await this._storage.read(snapshotCopyKey(key)).catch(() => undefined); // then it is fetched
    if (text === undefined || this._removing.has(key)) return undefined;
    const stored = parseObject(text);
    const value = objectMap(stored.value);
    const at = intValue(stored.at);
    if (Object.keys(value).length === 0 || at <= 0) return undefined;
    const marks = { catalog: intValue(stored.catalog_mark), key: intValue(stored.key_mark) };
    this._copied.set(value, at);
    // A fetch may have been quicker than the disk.
    if (!this._snapshots.has(key)) this._remember(key, { value, at, marks });
    return this._snapshots.get(key);
  }

  private _remember(key: string, snapshot: Snapshot): void {
    this._snapshots.delete(key);
    this._snapshots.set(key, snapshot);
    if (this._snapshots.size <= mostSnapshots) return;
    const kept = this.onScreen();
    const oldest = [...this._snapshots.keys()].find((other) => !kept.includes(other));
    if (oldest !== undefined) this._snapshots.delete(oldest);
  }

  /** The shop says the same as before, and the phone has a copy of that. */
  private _hasCopy({ value, at }: Snapshot, known: JsonObject | undefined): boolean {
    const copiedAt = known && this._copied.get(known);
    if (copiedAt === undefined || at - copiedAt >= renewalMs || !sameJson(known, value)) return false;
    this._copied.set(value, copiedAt);
    return true;
  }

  private async _copy(key: string, snapshot: Snapshot): Promise<void> {
    await spareMoment(); // lists read their products while the shopper moves them
    this._write(() => this._persist(key, snapshot));
  }

  private async _persist(key: string, { value, at, marks }: Snapshot): Promise<void> {
    if (!this._marks.areCurrent(key, marks)) return;
    const text = JSON.stringify({ value, catalog_mark: marks.catalog, key_mark: marks.key, at });
    if (text.length > (key.startsWith('models:') ? longestModels : longestOther)) return;
    await this._storage.write(snapshotCopyKey(key), text);
    await this._copies.keep(key, text, at);
    this._copied.set(value, at);
  }

  private _write(task: () => Promise<unknown>): void {
    this._writes.run(task).catch(() => undefined); // a lost copy only costs another request
  }
}

/** What the offline catalog answered is shown, but the shop is asked again at the next chance. */
export function isReplicaAnswer(value: JsonObject): boolean {
  return value.catalog_replica_cached === true;
}
