/** Holds back a route that opens, for as long as what it shows is still being loaded. */
export class Entrance {
  private _awaited = 0;
  private _waiting: readonly (() => void)[] = [];

  get isHeld(): boolean {
    return this._awaited > 0;
  }

  /** Something is not there yet. Returns the function that says that it is, or that it will never be. */
  hold(): () => void {
    this._awaited++;
    let isHeld = true;
    return () => {
      if (!isHeld) return;
      isHeld = false;
      this._awaited--;
      // What has come is still being put on the page.
      queueMicrotask(() => this._open());
    };
  }

  whenFree(act: () => void): void {
    if (this.isHeld) this._waiting = [...this._waiting, act];
    else act();
  }

  private _open(): void {
    if (this.isHeld) return;
    const waiting = this._waiting;
    this._waiting = [];
    for (const act of waiting) act();
  }
}
