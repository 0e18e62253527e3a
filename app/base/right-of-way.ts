import { deferred } from './deferred.ts';

/** Priority: background work waits while there is some that somebody waits for. */
export class RightOfWay {
  private _urgent = 0;
  private _waiting: (() => void)[] = [];

  /** Counts the work as urgent until it has ended in any way, and gives its result. */
  async during<T>(work: Promise<T>): Promise<T> {
    this._urgent++;
    try {
      return await work;
    } finally {
      this._urgent--;
      if (this._urgent === 0) for (const go of this._waiting.splice(0)) go();
    }
  }

  /** Nothing else goes on until the returned function is called. */
  claim(): () => void {
    const claim = deferred<void>();
    void this.during(claim.promise);
    return () => claim.resolve();
  }

  /** Ends as soon as nothing urgent is under way. */
  async free(): Promise<void> {
    while (this._urgent > 0) await new Promise<void>((resolve) => this._waiting.push(resolve));
  }
}
