/** One run of asynchronous work. It is stale as soon as a newer one has begun or all were ended. */
export interface Run {
  readonly stale: boolean;
}

/** Marks the newest run of asynchronous work: an older one finds itself `stale`, and drops its late answer. */
export class Generation {
  private _current = 0;

  /** Begins a run and makes all earlier ones stale. */
  next(): Run {
    this._current++;
    return this.join();
  }

  /** Joins the newest run without ending it. */
  join(): Run {
    const mine = this._current;
    const isStale = () => mine !== this._current;
    return {
      get stale() {
        return isStale();
      },
    };
  }

  /** Makes every run stale. */
  end(): void {
    this._current++;
  }
}
