/*
 * Measures the speed of a download from successive progress events. The first event only sets a
 * starting point; later ones are compared with the last sample, and a timer drops the speed when
 * no new sample follows in time.
 */
import type { Clock, Timer } from '../../../base/clock.ts';
import type { UpdateProgress } from '../update-service.ts';

const shortestSample = 500;
const lifetime = 5000;

/** How fast a package comes that the application downloads itself. */
export class TransferRate {
  /** In bytes per second; nothing before the first sample and when nothing has come for a while. */
  value: number | undefined;
  private readonly _clock: Clock;
  private readonly _expired: () => void;
  private _sample: { readonly since: number; readonly bytes: number } | undefined;
  private _timer: Timer | undefined;

  constructor(clock: Clock, expired: () => void) {
    this._clock = clock;
    this._expired = expired;
  }

  observe(event: UpdateProgress, previous: UpdateProgress | undefined): void {
    if (event.phase !== 'downloading') {
      this.reset();
      return;
    }
    const { progress: bytes, total } = event;
    const now = this._clock.monotonic();
    // A changed total, a falling count or an event without wroteBytes breaks the run, so measuring
    // starts afresh here.
    const goesOn = event.wroteBytes && previous?.total === total && bytes >= previous.progress;
    if (!goesOn || !this._sample) {
      this.reset();
      this._sample = { since: now, bytes };
      return;
    }
    const elapsed = now - this._sample.since;
    // The old sample stays, so the bytes of quick events add up until the span is long enough.
    if (elapsed < shortestSample) return;
    // 50000 more bytes after 800 ms give 62500 bytes per second.
    this.value = Math.round(((bytes - this._sample.bytes) * 1000) / elapsed);
    this._sample = { since: now, bytes };
    this._timer?.cancel();
    // The value vanishes here without any event, so the owner has to be told.
    this._timer = this._clock.after(lifetime, () => {
      this.value = undefined;
      this._expired();
    });
  }

  reset(): void {
    this._timer?.cancel();
    this.value = undefined;
    this._sample = undefined;
  }
}
