/** The animations that bring a route in or take it away; one that leaves while it still comes goes back the way it came. */
export class RouteMotion {
  private _running: readonly Animation[] = [];

  /** Ends when everything has come to rest. The elements keep their last look until `release`. */
  async play(start: () => readonly Animation[]): Promise<void> {
    const running = this._running.filter((animation) => animation.playState === 'running');
    if (running.length > 0) for (const animation of running) animation.reverse();
    else this._running = start();
    for (const animation of this._running) animation.effect?.updateTiming({ fill: 'both' });
    // A hidden page draws no frames, and its animations would never end.
    const finish = () => {
      if (document.hidden) for (const animation of this._running) animation.finish();
    };
    finish();
    document.addEventListener('visibilitychange', finish);
    await Promise.allSettled(this._running.map((animation) => animation.finished));
    document.removeEventListener('visibilitychange', finish);
  }

  release(): void {
    for (const animation of this._running) animation.cancel();
    this._running = [];
  }
}
