import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { ImageLoadState } from './image-load-state.ts';

const maxAddresses = 120;

/** Load states of all picture addresses; tells its listeners of each change. */
export class PublicImageTransfers extends ChangeNotifier {
  private readonly _clock: Clock;
  /** In the order of their last change. */
  private readonly _states = new Map<string, ImageLoadState>();
  private readonly _starts = new Map<string, number>();

  constructor(clock: Clock = systemClock) {
    super();
    this._clock = clock;
  }

  state(url: string): ImageLoadState | undefined {
    return this._states.get(url);
  }

  /** A transfer of the address begins now. */
  begin(url: string): void {
    this._starts.set(url, this._clock.monotonic());
  }

  record(url: string, state: ImageLoadState): void {
    if (state.equals(this._states.get(url))) return;
    const begins = state.phase === 'waitingHeaders' && state.elapsedMs === 0;
    if (begins || !this._starts.has(url)) this._starts.set(url, this._clock.monotonic() - state.elapsedMs);
    this._states.delete(url);
    this._states.set(url, state);
    for (const oldest of this._states.keys()) {
      if (this._states.size <= maxAddresses) break;
      this._states.delete(oldest);
      this._starts.delete(oldest);
    }
    this.notifyListeners();
  }

  /** The picture of the address is on the screen. */
  rendered(url: string): void {
    const state = this._states.get(url);
    if (state?.phase === 'ready') return;
    const start = this._starts.get(url);
    this.record(
      url,
      new ImageLoadState('ready', {
        received: state?.received ?? 0,
        total: state?.total,
        status: state?.status,
        mediaEvent: state?.mediaEvent,
        elapsedMs: start === undefined ? 0 : this._clock.monotonic() - start,
      }),
    );
  }
}
