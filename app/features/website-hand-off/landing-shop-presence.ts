import { sha256 } from '@noble/hashes/sha2.js';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { Generation } from '../../base/generation.ts';
import { hex } from '../../base/random.ts';
import { encodeUtf8 } from '../../base/utf8.ts';
import { shopAddress } from '../../data/shop-address.ts';
import { confirmLandingShop } from './confirm-landing-shop.ts';
import type { LandingShopPeer } from './landing-shop-peer.ts';

const shopPage = shopAddress('/shop/');
const mark = 'zv-open=';
const lifeMs = 75_000;

/**
 * Visitors of the shop's website who are handed over to the application. Each of them is confirmed to the website at
 * most once, and only when the shop's list has been seen soon enough.
 */
export class LandingShopPresence {
  private readonly _openPeer: () => LandingShopPeer;
  private readonly _clock: Clock;
  /** Digests of every visitor taken so far: the names themselves are nobody's business. */
  private readonly _seen = new Set<string>();
  private _pendingId: string | undefined;
  private _takenAt = 0;
  private _expiry: Timer | undefined;
  /** Rises with every end of a hand-over, so that a late confirmation leaves the next one alone. */
  private readonly _runs = new Generation();
  private _disposed = false;

  constructor(openPeer: () => LandingShopPeer, clock: Clock = systemClock) {
    this._openPeer = openPeer;
    this._clock = clock;
  }

  /** A hand-over waits to be confirmed. */
  get pending(): boolean {
    return this._pendingId !== undefined && this._isFresh;
  }

  /** The link to open in place of one that the phone has brought; nothing for a damaged hand-over. */
  captureAndroidView(link: string): string | undefined {
    if (this._disposed) return undefined;
    if (!link.includes(mark)) return link;
    const start = `${shopPage}#${mark}`;
    const id = link.startsWith(start) ? link.slice(start.length) : '';
    if (!/^[0-9a-f]{32}$/.test(id)) return undefined;
    const digest = hex(sha256(encodeUtf8(id)));
    if (this._seen.has(digest)) return shopPage;
    this._seen.add(digest);
    this.discard();
    this._pendingId = id;
    this._takenAt = this._clock.monotonic();
    this._expiry = this._clock.after(lifeMs, () => this.discard());
    return shopPage;
  }

  discard(): void {
    this._runs.end();
    this._pendingId = undefined;
    this._expiry?.cancel();
    this._expiry = undefined;
  }

  /** The shop's list has been drawn; `visible` tells whether the shopper still sees it. */
  afterVisibleFrame(visible: () => boolean): void {
    const id = this._pendingId;
    if (this._disposed || id === undefined || !this._isFresh || !visible()) return;
    this._pendingId = undefined;
    void this._confirm(id, visible);
  }

  dispose(): void {
    this._disposed = true;
    this.discard();
    this._seen.clear();
  }

  private get _isFresh(): boolean {
    return this._clock.monotonic() - this._takenAt < lifeMs;
  }

  private async _confirm(id: string, visible: () => boolean): Promise<void> {
    const run = this._runs.join();
    const isCurrent = () => !this._disposed && !run.stale;
    try {
      const stillWanted = () => isCurrent() && this._isFresh && visible();
      await confirmLandingShop(this._openPeer(), id, stillWanted, this._clock);
    } catch {
      // Without a way to the shop there is nobody to tell.
    }
    if (isCurrent()) this.discard();
  }
}
