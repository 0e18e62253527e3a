import { type Clock, systemClock } from '../../base/clock.ts';
import { dropOldest } from '../../base/drop-oldest.ts';

const readableId = /^[A-Za-z0-9._:-]{1,128}$/;

/** Deduplicates events by their id, for an hour. One without a readable id always passes. */
export class EventDeliveryGate {
  private readonly _capacity: number;
  private readonly _windowMs: number;
  private readonly _clock: Clock;
  /** When each event was accepted, the oldest first. */
  private readonly _seen = new Map<string, number>();

  constructor({
    capacity = 512,
    windowMs = 3_600_000,
    clock = systemClock,
  }: {
    capacity?: number;
    windowMs?: number;
    clock?: Clock;
  } = {}) {
    this._capacity = capacity;
    this._windowMs = windowMs;
    this._clock = clock;
  }

  /** Whether the event is to be delivered. The scope keeps apart the accounts that may hear of one event. */
  accept(eventId: string | undefined, kind: string, scope: string): boolean {
    if (eventId === undefined || !readableId.test(eventId)) return true;
    const now = this._clock.now();
    const key = [scope, kind, eventId].join('\0');
    const acceptedAt = this._seen.get(key);
    if (acceptedAt !== undefined && now - acceptedAt < this._windowMs) return false;
    this._seen.delete(key);
    this._seen.set(key, now);
    dropOldest(this._seen, this._capacity);
    return true;
  }

  clear(): void {
    this._seen.clear();
  }
}
