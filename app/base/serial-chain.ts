/** Runs steps one after another, each whatever the outcome of the one before. */
export class SerialChain {
  private _last: Promise<unknown> = Promise.resolve();

  run<T>(step: () => Promise<T> | T): Promise<T> {
    const result = this._last.then(step);
    this._last = result.catch(() => undefined);
    return result;
  }

  /** Ends when every step that was asked for until now has ended. */
  async idle(): Promise<void> {
    await this._last;
  }
}

/** Work that several callers may ask for at once and that then runs only once. */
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
