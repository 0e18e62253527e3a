/** Single flight: callers that ask while the work runs share its result. */
export class SingleFlight<T> {
  private _running: Promise<T> | undefined;

  get running(): Promise<T> | undefined {
    return this._running;
  }

  run(work: () => Promise<T>): Promise<T> {
    if (this._running) return this._running;
    const running = work().finally(() => {
      if (this._running === running) this._running = undefined;
    });
    this._running = running;
    return running;
  }
}
