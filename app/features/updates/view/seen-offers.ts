import { afterFrame } from '../../../toolkit/frames.ts';
import type { UpdateEventSync } from '../update-event-sync.ts';

interface Surroundings {
  /** Who hears which offers were seen, if the shopper allows that. */
  readonly events: () => UpdateEventSync | undefined;
  /** The release is offered in front of the shopper at this moment. */
  readonly isSeen: (sha256: string) => boolean;
}

/** Reports once for each release that the shopper has really seen it offered. */
export class SeenOffers {
  private readonly _around: Surroundings;
  private _reported: string | undefined;
  private _reporting: string | undefined;

  constructor(around: Surroundings) {
    this._around = around;
  }

  /** The release has been drawn. */
  drawn(sha256: string | undefined): void {
    const { events, isSeen } = this._around;
    const sync = events();
    if (sha256 === undefined || !sync) return;
    if (sha256 === this._reported || sha256 === this._reporting) return;
    this._reporting = sha256;
    afterFrame(async () => {
      try {
        if (!isSeen(sha256) || events() !== sync || !(await sync.offerDisplayed(sha256))) return;
        this._reported = sha256;
        void sync.wake();
      } finally {
        if (this._reporting === sha256) this._reporting = undefined;
      }
    });
  }
}
