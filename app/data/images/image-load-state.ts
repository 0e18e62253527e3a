export type ImageLoadPhase =
  /** Nothing is known yet. */
  | 'loading'
  | 'waitingHeaders'
  /** The media host is still producing the picture; it is asked again. */
  | 'preparing'
  | 'transferring'
  /** The body has ended. */
  | 'received'
  | 'decoding'
  /** Drawn. */
  | 'ready'
  | 'failed';

export interface ImageLoadDetails {
  /** Bytes of the body so far. */
  readonly received: number;
  /** Bytes of the whole picture; never less than `received`. */
  readonly total: number | undefined;
  /** HTTP status of the last answer. */
  readonly status: number | undefined;
  /** The server's own words for a 503. */
  readonly reason: string | undefined;
  /** Tells the shopper which step failed. */
  readonly failureStage: string | undefined;
  /** The software that gave the failing answer. */
  readonly serverHop: string | undefined;
  /** What the media host said of the preparation, such as "preview.generating". */
  readonly mediaEvent: string | undefined;
  /** The request was sent again after a wait for the preparation. */
  readonly rerequested: boolean;
  /** Since the transfer of this address began. */
  readonly elapsedMs: number;
}

/** Load state of one picture: its phase, its bytes, or why it failed. */
export class ImageLoadState implements ImageLoadDetails {
  static readonly loading = new ImageLoadState('loading');
  static readonly ready = new ImageLoadState('ready');

  readonly phase: ImageLoadPhase;
  readonly received: number;
  readonly total: number | undefined;
  readonly status: number | undefined;
  readonly reason: string | undefined;
  readonly failureStage: string | undefined;
  readonly serverHop: string | undefined;
  readonly mediaEvent: string | undefined;
  readonly rerequested: boolean;
  readonly elapsedMs: number;

  constructor(phase: ImageLoadPhase, details: Partial<ImageLoadDetails> = {}) {
    const { received = 0, total } = details;
    this.phase = phase;
    this.received = Math.max(0, received);
    this.total = total === undefined || total < 1 || total < received ? undefined : total;
    this.status = details.status;
    this.reason = details.reason;
    this.failureStage = details.failureStage;
    this.serverHop = details.serverHop;
    this.mediaEvent = details.mediaEvent;
    this.rerequested = details.rerequested ?? false;
    this.elapsedMs = Math.trunc(details.elapsedMs ?? 0);
  }

  /** The state of a byte count: decoding begins when every expected byte is there. */
  static bytes(received: number, total: number | undefined): ImageLoadState {
    const complete = total !== undefined && total >= 1 && total === received;
    return new ImageLoadState(complete ? 'decoding' : 'transferring', { received, total });
  }

  copyWith(phase: ImageLoadPhase, changes: Partial<ImageLoadDetails> = {}): ImageLoadState {
    return new ImageLoadState(phase, { ...this, ...changes });
  }

  equals(other: ImageLoadState | undefined): boolean {
    return (
      other !== undefined &&
      this.phase === other.phase &&
      this.received === other.received &&
      this.total === other.total &&
      this.status === other.status &&
      this.reason === other.reason &&
      this.failureStage === other.failureStage &&
      this.serverHop === other.serverHop &&
      this.mediaEvent === other.mediaEvent &&
      this.rerequested === other.rerequested &&
      this.elapsedMs === other.elapsedMs
    );
  }
}
