import type { Clock } from '../../base/clock.ts';
import { intValue, parseObject } from '../../base/json.ts';
import type { Preferences } from '../../platform/platform.ts';

/** The marks under which a document was fetched. */
export interface Marks {
  readonly catalog: number;
  readonly key: number;
}

const preference = 'pdp.invalidation.v1';
const catalog = '*';
const mostMarks = 256;

/** Persistent invalidation times of stored documents, by key and for all. A mark only ever grows. */
export class InvalidationMarks {
  private readonly _preferences: Preferences;
  private readonly _clock: Clock;
  private _known: Map<string, number> | undefined;
  /** What was fetched since the last mark for everything: nothing else can be current. Not known before the first in this run. */
  private _fetched: Set<string> | undefined;

  constructor(preferences: Preferences, clock: Clock) {
    this._preferences = preferences;
    this._clock = clock;
  }

  of(key: string): Marks {
    return { catalog: this._marks.get(catalog) ?? 0, key: this._marks.get(key) ?? 0 };
  }

  /** The marks of a document that is fetched from now on. */
  begin(key: string): Marks {
    this._fetched?.add(key);
    return this.of(key);
  }

  areCurrent(key: string, marks: Marks | undefined): boolean {
    const current = this.of(key);
    return marks?.catalog === current.catalog && marks.key === current.key;
  }

  /**
   * Gives these keys new marks, or everything; false when all of them were out of date. One mark for everything also takes
   * the place of too many single ones.
   */
  raise(keys: readonly string[] | undefined): boolean {
    const current = keys?.filter((key) => this._fetched?.has(key) ?? true);
    if (current?.length === 0) return false;
    for (const key of current ?? []) {
      const next = this._nextAfter(key);
      this._marks.delete(key);
      this._marks.set(key, next);
    }
    if (keys && this._marks.size <= mostMarks) return true;
    const next = this._nextAfter(catalog);
    this._marks.clear();
    this._marks.set(catalog, next);
    this._fetched = new Set();
    return true;
  }

  /** Gives the write of the marks as they are now. */
  store(): () => Promise<boolean> {
    const text = JSON.stringify(Object.fromEntries(this._marks));
    return () => this._preferences.setString(preference, text);
  }

  private get _marks(): Map<string, number> {
    if (!this._known) {
      const stored = parseObject(this._preferences.getString(preference));
      this._known = new Map(Object.entries(stored).map(([key, mark]) => [key, intValue(mark)]));
    }
    return this._known;
  }

  private _nextAfter(key: string): number {
    return Math.max(this._clock.now(), (this._marks.get(key) ?? 0) + 1);
  }
}
