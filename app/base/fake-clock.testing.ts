import type { Clock, Timer } from './clock.ts';

interface Entry {
  at: number;
  readonly period: number | undefined;
  readonly action: () => void;
  readonly order: number;
}

/** A clock that stands still until a test moves it. */
export class FakeClock implements Clock {
  private _now: number;
  private _elapsed = 0;
  private _order = 0;
  private readonly _entries = new Set<Entry>();

  constructor(now = Date.UTC(2026, 11, 30, 8)) {
    this._now = now;
  }

  now(): number {
    return this._now;
  }

  monotonic(): number {
    return this._elapsed;
  }

  /** Timers that still wait. */
  get pending(): number {
    return this._entries.size;
  }

  /** Moves the wall clock alone, as a shopper does in the settings. */
  setWallClock(now: number): void {
    this._now = now;
  }

  after(delayMs: number, action: () => void): Timer {
    return this._add(Math.max(0, delayMs), undefined, action);
  }

  every(periodMs: number, action: () => void): Timer {
    return this._add(periodMs, periodMs, action);
  }

  /** Lets time pass, running every timer at its moment and the promises between them. */
  async advance(ms: number): Promise<void> {
    const end = this._elapsed + ms;
    await settle();
    for (;;) {
      const next = [...this._entries]
        .filter((entry) => entry.at <= end)
        .sort((a, b) => a.at - b.at || a.order - b.order)[0];
      if (!next) break;
      this._move(next.at);
      if (next.period === undefined) this._entries.delete(next);
      else next.at += Math.max(1, next.period);
      next.action();
      await settle();
    }
    this._move(end);
    await settle();
  }

  private _move(to: number): void {
    this._now += Math.max(0, to - this._elapsed);
    this._elapsed = Math.max(this._elapsed, to);
  }

  private _add(delayMs: number, period: number | undefined, action: () => void): Timer {
    const entry: Entry = { at: this._elapsed + delayMs, period, action, order: this._order++ };
    const entries = this._entries;
    entries.add(entry);
    return {
      cancel: () => void entries.delete(entry),
      get active() {
        return entries.has(entry);
      },
    };
  }
}

/** Lets everything that is already resolved run on, through several steps of promises. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 3; turn++) await new Promise((resolve) => setTimeout(resolve, 0));
}
