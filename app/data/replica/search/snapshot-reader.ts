import type { Clock, Timer } from '../../../base/clock.ts';
import { type JsonObject, parseObject } from '../../../base/json.ts';
import { nextTask } from '../../../base/next-task.ts';
import { type CatalogStorage, snapshotPointerKey } from '../../catalog-storage.ts';
import { createIndex } from './create-index.ts';
import type { SnapshotIndex } from './snapshot-index.ts';

/** A checked snapshot is let go when nobody has asked for so long. */
const idleMs = 300_000;
/** So few that handing them on never holds up the page. */
const pagesAtOnce = 8;

export interface LoadedSnapshot {
  readonly pointer: JsonObject;
  readonly index: SnapshotIndex;
}

/**
 * Loads and validates the stored snapshot once, and caches its index until the snapshot is replaced or nobody has asked
 * for a while.
 */
export class SnapshotReader {
  private readonly _storage: CatalogStorage;
  private readonly _clock: Clock;
  private _loading: Loading | undefined;
  private _idle: Timer | undefined;

  constructor(storage: CatalogStorage, clock: Clock) {
    this._storage = storage;
    this._clock = clock;
  }

  /** Nothing when there is no snapshot or any part of it is unsound; fails when the storage does. */
  async ask<T>(question: (snapshot: LoadedSnapshot) => T | Promise<T>): Promise<T | undefined> {
    const stamp = await this._storage.snapshotStamp();
    if (this._loading?.stamp !== stamp) {
      this.release();
      this._loading = new Loading(stamp, this._load(stamp));
    }
    const loading = this._loading;
    this._idle?.cancel();
    this._idle = this._clock.after(idleMs, () => this.release());
    try {
      return await loading.ask(question);
    } catch (error) {
      // A failure is no property of the snapshot: the next question loads again.
      if (this._loading === loading) this.release();
      throw error;
    }
  }

  /** Gives the memory back once the questions under way are answered; the next one loads again. */
  release(): void {
    this._idle?.cancel();
    this._loading?.release();
    this._loading = undefined;
  }

  private async _load(stamp: string): Promise<LoadedSnapshot | undefined> {
    const text = (await this._storage.read(snapshotPointerKey)) ?? '';
    const pointer = parseObject(text);
    const index = await createIndex();
    try {
      const isSound = (await index.begin(text)) && (await this._feed(index, pointer.pages as string[]));
      // Whatever replaced the snapshot meanwhile has mixed its pages with these.
      if (isSound && (await this._storage.snapshotStamp()) === stamp) return { pointer, index };
    } catch (error) {
      index.dispose();
      throw error;
    }
    index.dispose();
    return undefined;
  }

  private async _feed(index: SnapshotIndex, keys: readonly string[]): Promise<boolean> {
    const read = (from: number) => {
      if (from >= keys.length) return undefined;
      const pages = this._storage.readSnapshotPages(keys.slice(from, from + pagesAtOnce));
      pages.catch(() => undefined); // heard of in its turn, unless a page before it is unsound
      return pages;
    };
    // The next pages are read while the last ones are checked.
    let coming = read(0);
    for (let from = 0; coming; from += pagesAtOnce) {
      const pages = await coming;
      coming = read(from + pagesAtOnce);
      const isWhole = pages.length === Math.min(pagesAtOnce, keys.length - from);
      if (!isWhole || !(await index.add(pages))) return false;
      await nextTask();
    }
    return index.finish();
  }
}

/** A loaded snapshot, counted by its users: it is disposed of once it was released and nobody is still asking. */
class Loading {
  readonly stamp: string;
  private readonly _result: Promise<LoadedSnapshot | undefined>;
  private _questions = 0;
  private _released = false;

  constructor(stamp: string, result: Promise<LoadedSnapshot | undefined>) {
    this.stamp = stamp;
    this._result = result;
  }

  async ask<T>(question: (snapshot: LoadedSnapshot) => T | Promise<T>): Promise<T | undefined> {
    this._questions++;
    try {
      const snapshot = await this._result;
      return snapshot && (await question(snapshot));
    } finally {
      this._questions--;
      this._disposeWhenDone();
    }
  }

  release(): void {
    this._released = true;
    this._disposeWhenDone();
  }

  private _disposeWhenDone(): void {
    if (!this._released || this._questions > 0) return;
    this._result.then(
      (snapshot) => snapshot?.index.dispose(),
      () => undefined, // whoever asked has heard of the failure
    );
  }
}
