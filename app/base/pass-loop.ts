/** Single flight with a rerun: whoever asks during a pass shares one more pass after it. */
export class PassLoop {
  private readonly _pass: () => Promise<void>;
  private _wanted = false;
  private _running: Promise<void> | undefined;

  constructor(pass: () => Promise<void>) {
    this._pass = pass;
  }

  get isRunning(): boolean {
    return this._running !== undefined;
  }

  /** Asks for a pass that begins from now on; ends when no further one is wanted. */
  request(): Promise<void> {
    this._wanted = true;
    this._running ??= Promise.resolve().then(() => this._run());
    return this._running;
  }

  /** Waits for the passes under way without asking for another; begins one when none is. */
  join(): Promise<void> {
    return this._running ?? this.request();
  }

  private async _run(): Promise<void> {
    try {
      while (this._wanted) {
        this._wanted = false;
        await this._pass();
      }
    } finally {
      this._running = undefined; // in one step with the last look at the wish, so that none is lost
    }
  }
}
