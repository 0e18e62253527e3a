/** One message on the way: JSON, or JSON with bytes behind it. */
export type Frame = string | Uint8Array;

export interface WireListener {
  frame(frame: Frame): void;
  /** Comes once; after it nothing more arrives. */
  closed(): void;
}

/** Carries frames to the other side, whole and in order. */
export interface Wire {
  /** Asked once, before anything is sent. */
  listen(listener: WireListener): void;
  send(frame: Frame): void;
  close(): void;
}

class LocalWire implements Wire {
  private _listener: WireListener | undefined;
  private _other: LocalWire | undefined;
  private _closed = false;

  static pair(): [Wire, Wire] {
    const first = new LocalWire();
    const second = new LocalWire();
    first._other = second;
    second._other = first;
    return [first, second];
  }

  listen(listener: WireListener): void {
    this._listener = listener;
  }

  send(frame: Frame): void {
    const other = this._other;
    if (this._closed || !other) return;
    queueMicrotask(() => {
      if (!other._closed) other._listener?.frame(frame);
    });
  }

  close(): void {
    this._end();
    this._other?._end();
  }

  private _end(): void {
    if (this._closed) return;
    this._closed = true;
    queueMicrotask(() => this._listener?.closed());
  }
}

/** Two ends within one process. */
export const localWires = LocalWire.pair;
