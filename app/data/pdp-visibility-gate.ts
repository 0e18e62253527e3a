import { type Clock, systemClock } from '../base/clock.ts';
import { dropOldest } from '../base/drop-oldest.ts';
import { requestUuid } from '../base/uuid.ts';

/** One product detail page (PDP) showing one product; hiding the page and showing it again goes on with the same episode. */
interface PdpEpisode {
  /** Compared by identity only. */
  readonly page: object;
  readonly productId: number;
  /** Names what is told to the shop about this episode. */
  readonly intentId: string;
  claimed: boolean;
}

/** What was on screen when asynchronous work began. */
export interface PdpVisibilityLease {
  readonly episode: Readonly<PdpEpisode>;
  readonly generation: number;
}

const claimWindowMs = 15_000;
const mostClaims = 256;

/**
 * Rate limit for telling the shop that a product was seen: once for each time its page is opened, once in 15 seconds
 * for each product, and only while the page is on screen.
 */
export class PdpVisibilityGate {
  private readonly _clock: Clock;
  private _episode: PdpEpisode | undefined;
  private _visible = false;
  private _generation = 0;
  /** When each product was last claimed, the oldest first. */
  private readonly _claims = new Map<number, number>();

  constructor(clock: Clock = systemClock) {
    this._clock = clock;
  }

  /** A lease on what is on screen now, if anything is. */
  get lease(): PdpVisibilityLease | undefined {
    return this._visible && this._episode
      ? { episode: this._episode, generation: this._generation }
      : undefined;
  }

  /** A page was drawn. Only a page that is `shown` in an application in the foreground counts as visible. */
  presentAfterFrame(
    foreground: boolean,
    shown: boolean,
    page: object,
    productId: number,
  ): PdpVisibilityLease | undefined {
    if (productId <= 0 || !foreground || !shown) {
      this.suspend(page);
      return undefined;
    }
    if (this._episode?.page !== page || this._episode.productId !== productId) {
      this._episode = { page, productId, intentId: requestUuid(), claimed: false };
      this._generation++;
    }
    if (!this._visible) {
      this._visible = true;
      this._generation++;
    }
    return this.lease;
  }

  /** The page is hidden. */
  suspend(page: object): void {
    if (this._episode?.page !== page || !this._visible) return;
    this._visible = false;
    this._generation++;
  }

  /** The page is closed. */
  release(page: object): void {
    if (this._episode?.page !== page) return;
    this._episode = undefined;
    this._visible = false;
    this._generation++;
  }

  /** Asks, just before telling the shop, whether it may still be told. */
  claim(lease: PdpVisibilityLease): boolean {
    const episode = this._episode;
    if (!this._visible || !episode || lease.episode !== episode) return false;
    if (lease.generation !== this._generation || episode.claimed) return false;
    // Spent whatever follows: an episode that came too soon does not get another chance.
    episode.claimed = true;
    const now = this._clock.monotonic();
    for (const [productId, at] of this._claims) {
      if (now - at >= claimWindowMs) this._claims.delete(productId);
    }
    if (this._claims.has(episode.productId)) return false;
    this._claims.set(episode.productId, now);
    dropOldest(this._claims, mostClaims);
    return true;
  }
}
