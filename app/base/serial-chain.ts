/** Serial queue: runs steps one after another, each whatever the outcome of the one before. */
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
