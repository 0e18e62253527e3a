/*
 * Takes a tap through a fixed order of steps: read the journal, settle an answer already known,
 * find or make a draft, get a grant, freeze the body, send it, and write the answer down. The
 * journal keeps open and settled requests across restarts, the board holds statuses, waits and
 * answers in memory, and the views know which judgement is on the screen. The public actions
 * differ in the flags of their `Attempt` and share `_explicit`, which allows one run per product
 * at a time and hands what a run throws to `_fail`.
 */
import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { ArgumentError, FormatError } from '../../base/errors.ts';
import { SingleFlight } from '../../base/single-flight.ts';
import { utcTimeText } from '../../base/utc-time.ts';
import { requestUuid } from '../../base/uuid.ts';
import type { Channels } from '../../platform/platform.ts';
import { contentClientVersion } from './content-client-version.ts';
import type { ContentDemandApi } from './content-demand-api.ts';
import { ContentDemandFailure } from './content-demand-failure.ts';
import { demandMessages as messages } from './content-demand-messages.ts';
import type { ContentDemandSnapshot, ZvContentFeedbackStatus } from './content-demand-snapshot.ts';
import { ContentIntentJournal, JournalFailure } from './content-intent-journal.ts';
import { isAnswerFor, PublicIntent, SettledIntent } from './content-intents.ts';
import { contentPlatform, isClientPlatform } from './content-platform.ts';
import { type ContentQuality, isProductId } from './content-quality.ts';
import type { ContentQualityGrant } from './content-quality-grant.ts';
import { ContentRequestBoard } from './content-request-board.ts';
import { contentIntentId, isContentClientVersion } from './content-signal.ts';
import { ContentSignalReceipt } from './content-signal-answers.ts';
import { type ContentPresentation, ContentViews } from './content-views.ts';
import type { PreferencesContentIntentStore } from './preferences-content-intent-store.ts';

/**
 * Milliseconds in 24 hours, the time after an admission before a new request may be made.
 */
const day = 86_400_000;

/**
 * `forProduct` translates each missing subject through this map, so a subject without an entry
 * here makes it throw.
 */
const subjectLabels: ReadonlyMap<string, string> = new Map([
  ['missing_image', 'عکس واقعی'],
  ['missing_description', 'توضیحات'],
  ['missing_pinout', 'پین‌آوت'],
]);

/** One run of a request, as far as its failures depend on it. */
interface Attempt {
  /**
   * When false, only a request that already exists is followed and no draft is made.
   */
  readonly mayCreate: boolean;
  /**
   * When true, a settled request is replaced by a new draft instead of being shown again.
   */
  readonly newGeneration: boolean;
  /** The shop may have heard of it. */
  sent: boolean;
}

/**
 * Requests to the shop for content that products lack. Each is journaled before it is sent; after a lost answer the
 * very same one is sent again, so that it counts once.
 */
export class ContentDemandController extends ChangeNotifier {
  private readonly _api: ContentDemandApi;
  private readonly _clock: Clock;
  private readonly _channels: Channels | undefined;
  private readonly _journal: ContentIntentJournal;
  private readonly _views: ContentViews;
  private readonly _restoring = new SingleFlight<void>();
  /**
   * This and `_restoreFailed` are not opposites: before the first reading ends both are false.
   */
  private _restored = false;
  private _restoreFailed = false;
  private readonly _board: ContentRequestBoard;
  /**
   * Products with a run under way; a further tap on one of them is dropped.
   */
  private readonly _inFlight = new Set<number>();

  /** Without `channels` the shop does not hear which version of the application asks. */
  constructor(
    api: ContentDemandApi,
    store: PreferencesContentIntentStore,
    { clock = systemClock, channels }: { clock?: Clock; channels?: Channels } = {},
  ) {
    super();
    if (!isClientPlatform(contentPlatform)) throw new ArgumentError('Invalid content demand platform');
    this._api = api;
    this._clock = clock;
    this._channels = channels;
    this._board = new ContentRequestBoard(clock, () => this.notifyListeners());
    this._journal = new ContentIntentJournal(store, (productId) => this._board.forget(productId));
    this._views = new ContentViews({
      api,
      clock,
      version: () => this._version(),
      onGrant: (productId, grant) => this._board.rememberRequestCount(productId, grant.uniqueRequestCount),
      onChange: () => this.notifyListeners(),
    });
  }

  /** Earlier requests have been read, so that none is sent twice. */
  get restored(): boolean {
    return this._restored;
  }

  static subjectLabel(subject: string): string {
    const label = subjectLabels.get(subject);
    if (label === undefined) throw new FormatError('Unknown content subject');
    return label;
  }

  /** Reads earlier requests, once; a reading that failed is tried again by the next call. */
  async initialize(): Promise<void> {
    if (!this._restored) await this._restoring.run(() => this._restore());
  }

  /**
   * Joins what journal, board and views know, without changing anything. The status of the board
   * goes first, then a failed reading, then the open request: a draft is `offline`, a frozen one
   * `uncertain`, none `idle`.
   */
  forProduct(productId: number): ContentDemandSnapshot {
    const open = this._journal.open.get(productId);
    const settled = this._journal.settled.get(productId);
    const known = this._board.answer(productId);
    // The receipt in the journal goes first; the one on the board covers an answer that could not
    // be written down.
    const receipt = settled?.receipt ?? (known instanceof ContentSignalReceipt ? known : undefined);
    const quality = this._views.rendered(productId);
    const message = this._restoreFailed ? messages.unreadable : undefined;
    // Subjects come from the page on display, or else from the open request. A new request is
    // offered only while the page shows a requestable judgement: at once after a rejection, or a
    // day after an admission, so one taken on Monday at 08:00 opens on Tuesday at 08:00. This goes
    // by the phone's clock; `_renew` checks again by the shop's.
    return {
      status: this._board.status(productId) ?? (this._restoreFailed ? 'error' : statusOf(open)),
      quality,
      subjects: (quality?.missing ?? open?.missing ?? []).map(ContentDemandController.subjectLabel),
      hasIntent: open !== undefined || settled !== undefined,
      message: this._board.message(productId) ?? message,
      rejection: settled?.rejection,
      uniqueRequestCount: this._board.requestCount(productId) ?? receipt?.uniqueRequestCount,
      canRequestAgain:
        isActionable(quality) &&
        (settled?.rejection !== undefined ||
          (receipt !== undefined && this._clock.now() >= receipt.admittedAt + day)),
    };
  }

  /** A page was drawn. */
  presentAfterFrame(presentation: ContentPresentation): void {
    this._views.presentAfterFrame(presentation);
  }

  /** The page is hidden. */
  suspend(page: object): void {
    this._views.suspend(page);
  }

  /** The page is closed. */
  release(page: object): void {
    this._views.release(page);
  }

  /**
   * Continues an open request if there is one and just shows a settled one, so a repeated tap
   * makes no second request.
   */
  request(productId: number): Promise<void> {
    return this._explicit(productId, { mayCreate: true, newGeneration: false, sent: false });
  }

  /** Asks what became of an earlier request; never makes a new one. */
  recover(productId: number): Promise<void> {
    return this._explicit(productId, { mayCreate: false, newGeneration: false, sent: false });
  }

  /** Makes a new request after one that the shop has answered. */
  requestAgain(productId: number): Promise<void> {
    return this._explicit(productId, { mayCreate: true, newGeneration: true, sent: false });
  }

  private async _restore(): Promise<void> {
    try {
      await this._journal.restore();
      this._restored = true;
      this._restoreFailed = false;
      // A tap may have set `sending` before this reading ended, hence `setIfNew`. A request
      // without a body was never sent, and its message says so.
      for (const [productId, open] of this._journal.open)
        this._board.setIfNew(productId, statusOf(open), open.body ? undefined : messages.draftKept);
      for (const settled of this._journal.settled.values()) this._board.settle(settled);
    } catch {
      // Nothing is sent until a reading succeeds: it could be a second time.
      this._restoreFailed = true;
    }
    this.notifyListeners();
  }

  /**
   * An unfit id or a product in flight is ignored without a message. The product is marked before
   * the first await, so a second tap in the same moment already finds it.
   */
  private async _explicit(productId: number, attempt: Attempt): Promise<void> {
    if (!isProductId(productId) || this._inFlight.has(productId)) return;
    this._inFlight.add(productId);
    // Takes back the pending wake-up but not the time still to be waited: `_run` reads that later
    // and may start the wait anew.
    this._board.stopWaiting(productId);
    this._board.set(productId, 'sending');
    try {
      await this._run(productId, attempt);
    } catch (error) {
      await this._fail(productId, attempt, error);
    } finally {
      // Also reached when `_fail` itself throws; otherwise the product would take no further taps
      // until a restart.
      this._inFlight.delete(productId);
      this.notifyListeners();
    }
  }

  private async _run(productId: number, attempt: Attempt): Promise<void> {
    // Reads the journal if that has not succeeded yet. Without it an earlier request would be
    // unknown and could be made twice, so the run ends here when the reading fails.
    await this.initialize();
    if (!this._restored) {
      this._board.set(productId, 'error', messages.unreadableNow);
      return;
    }
    // An answer held only in memory is written down first, so that the request counts as settled
    // and is not sent again.
    const settled = this._journal.settled.get(productId) ?? (await this._settleKnownAnswer(productId));
    if (settled && !attempt.newGeneration) {
      this._board.settle(settled);
      return;
    }
    let open = this._journal.open.get(productId);
    // The fate of an open request has to be known before another takes its place, so
    // `requestAgain` only points to it.
    if (open && attempt.newGeneration) {
      this._board.set(productId, statusOf(open), messages.earlierFirst);
      return;
    }
    let grant: ContentQualityGrant | undefined;
    if (settled) {
      const renewed = await this._renew(productId, settled);
      if (!renewed) return;
      ({ open, grant } = renewed);
    }
    // Reached without an open request only when nothing is settled either; a renewed one has been
    // put into `open` above.
    open ??= await this._create(productId, attempt.mayCreate);
    if (!open) return;
    // With 10 seconds left the run ends and waits for those 10. The open request stays in the
    // journal for the next tap.
    const left = this._board.waitLeft(productId);
    if (left > 0) {
      this._board.wait(productId, left);
      return;
    }
    // A renewed request uses the grant that `_renew` has read. Otherwise one is read now, since
    // even a request that is sent again needs a proof token.
    grant ??= await this._readGrant(productId);
    // Only a draft depends on the page. A request that has its body goes out unchanged, whatever
    // the page shows now.
    if (!open.body) {
      const selection = this._currentSelection(productId, grant);
      if (!selection) {
        this._board.set(productId, 'error', messages.draftNeedsPage);
        return;
      }
      open = await this._freeze(open, selection, grant);
    }
    await this._send(open, grant, attempt);
  }

  /** The shop's answer is known, and could not be written down when it came. */
  private async _settleKnownAnswer(productId: number): Promise<SettledIntent | undefined> {
    const body = this._journal.open.get(productId)?.body;
    const answer = this._board.answer(productId);
    // The intent ids must match, or the answer to an earlier request would be filed under the body
    // of a newer one. A draft has no body and so no answer.
    if (!body || answer?.intentId !== body.intent_id) return undefined;
    const settled = new SettledIntent(productId, body, answer);
    await this._journal.saveSettlement(settled);
    return settled;
  }

  /** A new draft in the place of a request that was answered; nothing when it may not be made now. */
  private async _renew(
    productId: number,
    settled: SettledIntent,
  ): Promise<{ open: PublicIntent; grant: ContentQualityGrant } | undefined> {
    // Checked before the shop is asked, and again through `_currentSelection` once the grant is
    // there, because the page can change in the meantime.
    if (!isActionable(this._views.rendered(productId))) {
      this._board.set(productId, 'error', messages.againNeedsPage);
      return undefined;
    }
    // Asked before the grant is read, so that no wait lies between the arrival of the grant and
    // its comparison with the page.
    const clientVersion = await this._version();
    const grant = await this._readGrant(productId);
    const selection = this._currentSelection(productId, grant);
    if (!selection) {
      this._board.set(productId, 'error', messages.againNeedsRefresh);
      return undefined;
    }
    const { serverTime } = grant.proof;
    // Counts by the shop's time, which a change of the phone's clock does not move. A grant from
    // 07:00 for an admission at 08:00 the day before is 23 hours on, so the earlier answer is
    // shown again. A rejection has no such wait.
    if (settled.receipt && serverTime < settled.receipt.admittedAt + day) {
      this._board.settle(settled);
      return undefined;
    }
    const open = this._draft(selection, clientVersion);
    // The old answer is forgotten only after the new draft is stored; if the write fails, it still
    // stands.
    await this._journal.save(open, { replaceSettled: true, serverTime });
    this._board.forgetAnswer(productId);
    return { open, grant };
  }

  /**
   * The draft is in the journal before the shop is asked for a grant. A failed write throws, and
   * the tap ends without a request.
   */
  private async _create(productId: number, mayCreate: boolean): Promise<PublicIntent | undefined> {
    const quality = this._views.rendered(productId);
    if (!mayCreate || !isActionable(quality)) {
      this._board.set(productId, 'error', mayCreate ? messages.needsPage : messages.nothingToFollow);
      return undefined;
    }
    const open = this._draft(quality, await this._version());
    await this._journal.save(open);
    return open;
  }

  private async _readGrant(productId: number): Promise<ContentQualityGrant> {
    const grant = await this._api.quality(productId);
    if (grant.quality.productId !== productId)
      throw new FormatError('Content grant belongs to another product');
    // The count is kept even when the run ends later without sending anything.
    this._board.rememberRequestCount(productId, grant.uniqueRequestCount);
    return grant;
  }

  /** From now on the request is the same whenever it is sent. */
  private async _freeze(
    draft: PublicIntent,
    selection: ContentQuality,
    { proof: { serverTime } }: ContentQualityGrant,
  ): Promise<PublicIntent> {
    // The draft first takes over the judgement on the page, then gets its body. The time of
    // creation is the shop's, from the proof, and `client_version` is left out altogether when it
    // is unknown.
    const frozen = draft.refresh(selection).freeze({
      intent_id: draft.intentId,
      intent_created_at: utcTimeText(serverTime),
      kind: 'request',
      quality_revision: selection.revision,
      platform: contentPlatform,
      outcome: 'content_gap',
      ...(draft.clientVersion !== undefined && { client_version: draft.clientVersion }),
    });
    // The body is stored before it is returned for sending. If the application ends in between,
    // the next run finds this same body and sends it under the same intent id.
    await this._journal.save(frozen, { serverTime, reserveSettlement: true });
    return frozen;
  }

  private async _send(
    { productId, body, qualityRevision }: PublicIntent,
    grant: ContentQualityGrant,
    attempt: Attempt,
  ): Promise<void> {
    if (!body) throw new FormatError('Content intent has no body');
    const rendered = this._views.rendered(productId);
    // The page counts only if it shows the revision in the request and stays valid beyond the
    // shop's time; a judgement that ends at exactly that time is stale. Without a fresh page the
    // signal goes out as a recovery.
    const isFresh = rendered?.revision === qualityRevision && rendered.validUntil > grant.proof.serverTime;
    // Set before the call, because a lost answer shows up as an error and `_fail` must know that
    // the shop may have the request.
    attempt.sent = true;
    const receipt = await this._api.signal(productId, grant, body, isFresh ? rendered : undefined, {
      recoverOnly: !isFresh,
    });
    // A receipt for something else proves nothing about this request. The error leaves it
    // `uncertain`, since it has been sent.
    if (!isAnswerFor(receipt, productId, body))
      throw new FormatError('Committed receipt does not match intent');
    // Kept in memory before the write, so that `_settleKnownAnswer` can still store it when the
    // write fails.
    this._board.keepAnswer(productId, receipt);
    this._board.rememberRequestCount(productId, receipt.uniqueRequestCount);
    try {
      await this._journal.saveSettlement(new SettledIntent(productId, body, receipt));
    } catch (error) {
      // The request is taken all the same; the next look at it writes the answer down.
      if (!(error instanceof JournalFailure)) throw error;
    }
    this._board.endWait(productId);
    this._board.set(productId, 'admitted');
  }

  private async _fail(productId: number, { sent }: Attempt, error: unknown): Promise<void> {
    const body = this._journal.open.get(productId)?.body;
    // A body from an earlier run may have reached the shop even if this run sent nothing. A failed
    // reading of the grant therefore means `error` for a draft, but `uncertain` for a frozen
    // request.
    const mayBeThere = sent || body !== undefined;
    const tell = (ifThere: string, ifNot: string) =>
      this._board.set(productId, mayBeThere ? 'uncertain' : 'error', mayBeThere ? ifThere : ifNot);
    // A receipt in hand outweighs the failed write: the request is taken, whatever the journal
    // could keep.
    if (error instanceof JournalFailure) {
      if (this._board.answer(productId) instanceof ContentSignalReceipt)
        this._board.set(productId, 'admitted');
      else tell(messages.answerNotKept, messages.requestNotKept);
      return;
    }
    if (!(error instanceof ContentDemandFailure)) {
      tell(messages.noAnswer, messages.notSent);
      return;
    }
    const { rejection, retryAfter = 0 } = error;
    // A rejection counts only when this run sent the request and the rejection names it. Any other
    // refusal leads to a wait if the shop asked for one, or else to a message.
    if (rejection && sent && body && isAnswerFor(rejection, productId, body)) {
      await this._takeRejection(productId, new SettledIntent(productId, body, rejection));
    } else if (retryAfter > 0) this._board.wait(productId, retryAfter);
    else tell(messages.noAnswer, messages.noQuality);
  }

  private async _takeRejection(productId: number, settled: SettledIntent): Promise<void> {
    // As with a receipt, the answer goes into memory before the write. If that write fails the
    // status is `uncertain`, and the next tap stores the rejection without asking the shop.
    this._board.keepAnswer(productId, settled.answer);
    try {
      await this._journal.saveSettlement(settled);
      this._board.settle(settled);
    } catch (error) {
      if (!(error instanceof JournalFailure)) throw error;
      this._board.set(productId, 'uncertain', messages.refusalNotKept);
    }
  }

  /** What the page shows, when the shop still sees the product so. */
  private _currentSelection(productId: number, grant: ContentQualityGrant): ContentQuality | undefined {
    // The judgement on the page is handed back, not that of the grant, so the signal rests on what
    // the shopper saw. Both must be requestable and share the revision, and the page must outlast
    // the shop's time.
    const rendered = this._views.rendered(productId);
    const { quality, proof } = grant;
    const isCurrent =
      isActionable(rendered) &&
      quality.productId === productId &&
      quality.requestable &&
      quality.revision === rendered.revision &&
      rendered.validUntil > proof.serverTime;
    return isCurrent ? rendered : undefined;
  }

  /**
   * A draft has an identity but no body and no time of creation; those come with `_freeze`, once a
   * grant is there.
   */
  private _draft(quality: ContentQuality, clientVersion: string | undefined): PublicIntent {
    const { productId, researchParentId, revision: qualityRevision, missing } = quality;
    const intentId = this._freshIntentId();
    return new PublicIntent({
      productId,
      researchParentId,
      intentId,
      qualityRevision,
      clientVersion,
      missing,
    });
  }

  /**
   * An id that is already open, settled or used by the visible view is refused with an error, not
   * replaced by another try. Reusing one would mix up the answers of two signals.
   */
  private _freshIntentId(): string {
    const id = requestUuid();
    const isKnown =
      [...this._journal.open.values()].some(({ intentId }) => intentId === id) ||
      [...this._journal.settled.values()].some(({ body }) => body.intent_id === id) ||
      this._views.visibleIntentId === id;
    if (isKnown || !contentIntentId(id)) throw new FormatError('Content intent identity was not fresh');
    return id;
  }

  private async _version(): Promise<string | undefined> {
    // Without channels nothing is asked and the version stays undefined. The text is checked once
    // more by the rule for signals, so that an unfit version is left out and does not spoil the
    // whole body.
    const version = this._channels && (await contentClientVersion(this._channels, this._clock));
    return isContentClientVersion(version) ? version : undefined;
  }
}

/**
 * A body means that the request may have been sent, so its state is `uncertain`; without one it
 * has not left the phone.
 */
function statusOf(open: PublicIntent | undefined): ZvContentFeedbackStatus {
  if (!open) return 'idle';
  return open.body ? 'uncertain' : 'offline';
}

/**
 * Also narrows the type, so that callers can use the judgement without checking again that there
 * is one.
 */
function isActionable(quality: ContentQuality | undefined): quality is ContentQuality {
  return quality?.requestable === true;
}
