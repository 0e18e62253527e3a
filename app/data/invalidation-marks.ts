import type { Clock } from '../base/clock.ts';
import { intValue, parseObject } from '../base/json.ts';
import type { Preferences } from '../platform/platform.ts';

/** The marks under which a document was fetched. */
export interface Marks {
  readonly catalog: number;
  readonly key: number;
}

const preference = 'pdp.invalidation.v1';
const catalog = '*';
const mostMarks = 256;

/** Remembers across restarts when stored documents went out of date. A mark is a time that only ever grows. */
export class InvalidationMarks {
  private readonly _preferences: Preferences;
  private readonly _clock: Clock;
  private _read: Map<string, number> | undefined;

  constructor(preferences: Preferences, clock: Clock) {
    this._preferences = preferences;
    this._clock = clock;
  }

  /** True when single marks have become too many to keep. */
  get full(): boolean {
    return this._marks.size > mostMarks;
  }

  of(key: string): Marks {
    return { catalog: this._marks.get(catalog) ?? 0, key: this._marks.get(key) ?? 0 };
  }

  areCurrent(key: string, marks: Marks): boolean {
    const current = this.of(key);
    return marks.catalog === current.catalog && marks.key === current.key;
  }

  raise(key: string): void {
    const next = this._nextAfter(this._marks.get(key) ?? 0);
    this._marks.delete(key);
    this._marks.set(key, next);
  }

  /** One mark for everything takes the place of all single ones. */
  raiseAll(): void {
    const next = this._nextAfter(this._marks.get(catalog) ?? 0);
    this._marks.clear();
    this._marks.set(catalog, next);
  }

  /** Gives the write of the marks as they are now. */
  store(): () => Promise<boolean> {
    const text = JSON.stringify(Object.fromEntries(this._marks));
    return () => this._preferences.setString(preference, text);
  }

  private get _marks(): Map<string, number> {
    if (!this._read) {
      const stored = parseObject(this._preferences.getString(preference));
      this._read = new Map(Object.entries(stored).map(([key, mark]) => [key, intValue(mark)]));
    }
    return this._read;
  }

  private _nextAfter(mark: number): number {
    return Math.max(this._clock.now(), mark + 1);
  }
}
