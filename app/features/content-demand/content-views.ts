import { type Clock, systemClock } from '../../base/clock.ts';
import { dropOldest } from '../../base/drop-oldest.ts';
import { utcTimeText } from '../../base/utc-time.ts';
import { PdpVisibilityGate, type PdpVisibilityLease } from '../../data/pdp-visibility-gate.ts';
import type { ContentDemandApi } from './content-demand-api.ts';
import { contentPlatform } from './content-platform.ts';
import type { ContentQuality } from './content-quality.ts';
import type { ContentQualityGrant } from './content-quality-grant.ts';
import { validateContentSignalBody } from './content-signal.ts';

const mostRemembered = 256;
/** Before a reading that failed is tried again. */
const pause = 30_000;

/** What a page tells of itself after a frame. */
export interface ContentPresentation {
  readonly visible: boolean;
  readonly foreground: boolean;
  readonly page: object;
  readonly productId: number;
  readonly quality: ContentQuality | undefined;
  /** Asked after every wait: whether the page still shows this. */
  readonly stillCurrent?: () => boolean;
}

interface Surroundings {
  readonly api: ContentDemandApi;
  readonly version: () => Promise<string | undefined>;
  readonly onGrant: (productId: number, grant: ContentQualityGrant) => void;
  readonly onChange: () => void;
  readonly clock?: Clock;
}

/**
 * Reports to the shop that a product's page was seen, once for each visit, with the judgement of its content that it
 * has shown. A failure is no matter of the shopper's.
 */
export class ContentViews {
  private readonly _around: Surroundings;
  private readonly _clock: Clock;
  private readonly _gate: PdpVisibilityGate;
  private readonly _rendered = new Map<number, ContentQuality>();
  /** By visit: the judgement that was tried, or an empty text when the shop has been told. */
  private readonly _markers = new Map<string, string>();
  private _observing = false;
  private _stillRendered: (() => boolean) | undefined;
  /** The visit whose last try failed, and when the next one may come. */
  private _resting: { readonly intentId: string; readonly until: number } | undefined;

  constructor(around: Surroundings) {
    this._around = around;
    this._clock = around.clock ?? systemClock;
    this._gate = new PdpVisibilityGate(this._clock);
  }

  /** The judgement that the product's page has shown last. */
  rendered(productId: number): ContentQuality | undefined {
    return this._rendered.get(productId);
  }

  /** Names the visit that goes on now. */
  get visibleIntentId(): string | undefined {
    return this._gate.lease?.episode.intentId;
  }

  presentAfterFrame(presentation: ContentPresentation): void {
    const { foreground, visible, page, productId, quality, stillCurrent } = presentation;
    if (!this._gate.presentAfterFrame(foreground, visible, page, productId)) return;
    this._stillRendered = stillCurrent;
    const before = this._rendered.get(productId);
    const now = quality?.productId === productId ? quality : undefined;
    this._rendered.delete(productId);
    if (now) this._rendered.set(productId, now);
    dropOldest(this._rendered, mostRemembered);
    if (!isSameJudgement(before, now) || before?.outcome !== now?.outcome) this._around.onChange();
    this._maybeObserve();
  }

  suspend(page: object): void {
    this._gate.suspend(page);
  }

  release(page: object): void {
    this._gate.release(page);
  }

  private _maybeObserve(): void {
    const { lease } = this._gate;
    const quality = lease && this._rendered.get(lease.episode.productId);
    if (this._observing || !lease || !quality) return;
    const { intentId } = lease.episode;
    const marker = this._markers.get(intentId);
    if (marker === '' || marker === quality.snapshotToken) return;
    if (this._resting?.intentId === intentId && this._clock.monotonic() < this._resting.until) return;
    const isEligible = this._eligibility(lease, quality, this._stillRendered);
    if (!isEligible()) return;
    this._observing = true;
    this._markers.set(intentId, quality.snapshotToken);
    dropOldest(this._markers, mostRemembered);
    void this._observe(lease, quality, isEligible);
  }

  private async _observe(
    lease: PdpVisibilityLease,
    quality: ContentQuality,
    isEligible: () => boolean,
  ): Promise<void> {
    const { intentId } = lease.episode;
    try {
      if (!(await this._tell(lease, quality, isEligible))) this._markers.delete(intentId);
    } catch {
      // The next visit, or a later frame of this one, says it again.
      if (this._markers.get(intentId) !== '') {
        this._markers.delete(intentId);
        this._resting = { intentId, until: this._clock.monotonic() + pause };
      }
    } finally {
      this._observing = false;
      this._maybeObserve();
    }
  }

  /** False when the page has changed or gone before the shop was told. */
  private async _tell(
    lease: PdpVisibilityLease,
    quality: ContentQuality,
    isEligible: () => boolean,
  ): Promise<boolean> {
    const { intentId, productId } = lease.episode;
    const version = await this._around.version();
    if (!isEligible()) return false;
    const grant = await this._around.api.quality(productId);
    if (!isEligible()) return false;
    const { serverTime } = grant.proof;
    if (grant.quality.productId !== productId || quality.validUntil <= serverTime) return true;
    this._around.onGrant(productId, grant);
    const body = validateContentSignalBody(
      productId,
      {
        intent_id: intentId,
        intent_created_at: utcTimeText(serverTime),
        kind: 'visible_view',
        quality_revision: quality.revision,
        platform: contentPlatform,
        outcome: quality.outcome,
        ...(version !== undefined && { client_version: version }),
      },
      { platform: contentPlatform },
    );
    if (!isEligible()) return false;
    const isClaimed = this._gate.claim(lease);
    this._markers.set(intentId, '');
    if (isClaimed) await this._around.api.signal(productId, grant, body, quality);
    return true;
  }

  /** The page still shows this product, with this judgement. */
  private _eligibility(
    lease: PdpVisibilityLease,
    quality: ContentQuality,
    stillRendered: (() => boolean) | undefined,
  ): () => boolean {
    return () => {
      const now = this._gate.lease;
      if (now?.episode !== lease.episode || now.generation !== lease.generation) return false;
      if (!isSameJudgement(this._rendered.get(lease.episode.productId), quality)) return false;
      try {
        return stillRendered?.() !== false;
      } catch {
        return false; // a page that can't say what it shows
      }
    };
  }
}

function isSameJudgement(a: ContentQuality | undefined, b: ContentQuality | undefined): boolean {
  return a?.revision === b?.revision && a?.snapshotToken === b?.snapshotToken;
}
