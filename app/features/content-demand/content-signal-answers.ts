/*
 * Turns the shop's JSON answer to a content signal into a receipt or a final rejection, after
 * comparing it with the signal that was sent. Both classes have private constructors that check
 * before they assign, so an answer that doesn't fit throws a FormatError and leaves no half-filled
 * object. Their toJson methods write the same form that fromJson accepts, so a written answer can
 * be read again, given the same expected signal.
 */
import { FormatError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { readUtcTime, utcTimeText } from '../../base/utc-time.ts';
import { contentRevision, isProductId } from './content-quality.ts';
import { requestCount } from './content-quality-grant.ts';
import { type ContentSignalKind, contentIntentId, isContentSignalKind } from './content-signal.ts';
import { contentUtcTime } from './content-time.ts';

/** The signal that an answer must belong to. */
export interface ExpectedSignal {
  readonly payloadHash: string;
  readonly intentId: string;
  readonly kind: ContentSignalKind;
  readonly productId: number;
}

/**
 * Checks the caller's side too: equality alone would accept a malformed value that both sides
 * happen to share.
 */
function isSound({ payloadHash, intentId, kind, productId }: ExpectedSignal): boolean {
  return (
    isProductId(productId) &&
    contentIntentId(intentId) &&
    isContentSignalKind(kind) &&
    contentRevision(payloadHash)
  );
}

/**
 * What receipts and rejections have in common. Strict equality converts nothing, so a product id
 * of "7" doesn't answer for 7. The research parent is left to the receipt, as a rejection carries
 * none.
 */
function isAnswerTo(json: JsonObject, expected: ExpectedSignal): boolean {
  return (
    isSound(expected) &&
    json.schema_version === 1 &&
    json.intent_id === expected.intentId &&
    json.product_id === expected.productId &&
    json.kind === expected.kind &&
    json.payload_hash === expected.payloadHash
  );
}

/** The shop has taken a signal, once and for good. */
export class ContentSignalReceipt {
  readonly intentId: string;
  readonly productId: number;
  readonly researchParentId: number;
  readonly kind: ContentSignalKind;
  readonly disposition: 'admitted' | 'deduplicated';
  readonly payloadHash: string;
  readonly receiptId: string;
  /**
   * Set only for a request that was newly admitted.
   */
  readonly eventId: string | undefined;
  readonly notificationState: 'pending' | 'not_required';
  readonly admittedAt: number;
  /**
   * Undefined for other kinds of signal, even if the shop sends a count.
   */
  readonly uniqueRequestCount: number | undefined;

  private constructor(
    json: JsonObject,
    expected: ExpectedSignal & { researchParentId?: number | undefined },
  ) {
    // A missing event_id is read as null, so both forms mean "no event".
    const { research_parent_id: parent, disposition, receipt_id: id, event_id: event = null } = json;
    const isAdmitted = disposition === 'admitted';
    // Only this case brings an event and a pending notification. A deduplicated request, like an
    // admitted view, must have a null event and "not_required".
    const isNewRequest = expected.kind === 'request' && isAdmitted;
    const notificationState = isNewRequest ? 'pending' : 'not_required';
    // Without an expected research parent, any valid product id will do. Further keys are
    // tolerated here, unlike in a rejection.
    const isCommitted =
      isAnswerTo(json, expected) &&
      isProductId(parent) &&
      (expected.researchParentId === undefined || parent === expected.researchParentId) &&
      json.admission_state === 'committed' &&
      (isAdmitted || disposition === 'deduplicated') &&
      contentRevision(id) &&
      (isNewRequest ? contentRevision(event) : event === null) &&
      json.notification_state === notificationState;
    if (!isCommitted) throw new FormatError('Invalid committed content receipt');
    this.intentId = expected.intentId;
    this.productId = expected.productId;
    this.researchParentId = parent;
    this.kind = expected.kind;
    this.disposition = isAdmitted ? 'admitted' : 'deduplicated';
    this.payloadHash = expected.payloadHash;
    this.receiptId = id;
    this.eventId = contentRevision(event) ? event : undefined;
    this.notificationState = notificationState;
    // Can still throw, with the timestamp's own message, after the rest has passed.
    this.admittedAt = contentUtcTime(json.admitted_at);
    // A malformed count, such as -1, becomes undefined and doesn't cost the receipt.
    this.uniqueRequestCount = this.kind === 'request' ? requestCount(json.unique_request_count) : undefined;
  }

  static fromJson(
    json: JsonObject,
    expected: ExpectedSignal & { readonly researchParentId?: number | undefined },
  ): ContentSignalReceipt {
    return new ContentSignalReceipt(json, expected);
  }

  /**
   * The count can be left out because it isn't needed to read the receipt again. A count of 0 is
   * written, since only undefined is skipped.
   */
  toJson({ includeRequestCount = true } = {}): JsonObject {
    const { uniqueRequestCount: count } = this;
    return {
      schema_version: 1,
      intent_id: this.intentId,
      product_id: this.productId,
      research_parent_id: this.researchParentId,
      kind: this.kind,
      payload_hash: this.payloadHash,
      admission_state: 'committed',
      disposition: this.disposition,
      receipt_id: this.receiptId,
      event_id: this.eventId ?? null,
      notification_state: this.notificationState,
      admitted_at: utcTimeText(this.admittedAt),
      ...(includeRequestCount && count !== undefined && { unique_request_count: count }),
    };
  }
}

/** Why the shop refuses a signal for good, each with the only status that it comes with. */
const refusals: ReadonlyMap<unknown, number> = new Map([
  ['content_quality_stale', 409],
  ['content_quality_changed', 409],
  ['content_gap_resolved', 409],
  ['content_intent_expired', 410],
]);

/** The shop will never take this signal; another one may be sent. */
export class ContentSignalRejection {
  readonly intentId: string;
  readonly productId: number;
  readonly kind: ContentSignalKind;
  readonly payloadHash: string;
  /**
   * One of the keys of the refusals above.
   */
  readonly code: string;
  readonly httpStatus: number;
  readonly receiptId: string;
  readonly rejectedAt: number;

  private constructor(json: JsonObject, expected: ExpectedSignal & { readonly httpStatus: number }) {
    const { code, receipt_id: id } = json;
    // Gives undefined for an unreadable time, which is judged below together with the other
    // faults.
    const rejectedAt = readUtcTime(json.rejected_at);
    // Thirteen is the number of keys checked here, rejected_at included, so an additional key is
    // refused as much as a lacking one. The status must agree in three places: the table, the
    // response and the body. With "content_intent_expired" and 409, the table says 410 and the
    // answer is refused.
    const isTerminal =
      Object.keys(json).length === 13 &&
      isAnswerTo(json, expected) &&
      json.admission_state === 'not_admitted' &&
      json.terminal === true &&
      typeof code === 'string' &&
      refusals.get(code) === expected.httpStatus &&
      json.http_status === expected.httpStatus &&
      contentRevision(id) &&
      json.notification_state === 'not_required' &&
      json.event_id === null;
    if (!isTerminal || rejectedAt === undefined) throw new FormatError('Invalid terminal content receipt');
    this.intentId = expected.intentId;
    this.productId = expected.productId;
    this.kind = expected.kind;
    this.payloadHash = expected.payloadHash;
    this.code = code;
    this.httpStatus = expected.httpStatus;
    this.receiptId = id;
    this.rejectedAt = rejectedAt;
  }

  static fromJson(
    json: JsonObject,
    expected: ExpectedSignal & { readonly httpStatus: number },
  ): ContentSignalRejection {
    return new ContentSignalRejection(json, expected);
  }

  /**
   * Must write exactly the thirteen keys that the constructor counts; one more, and a stored
   * rejection could no longer be read.
   */
  toJson(): JsonObject {
    return {
      schema_version: 1,
      intent_id: this.intentId,
      product_id: this.productId,
      kind: this.kind,
      payload_hash: this.payloadHash,
      admission_state: 'not_admitted',
      terminal: true,
      code: this.code,
      http_status: this.httpStatus,
      receipt_id: this.receiptId,
      notification_state: 'not_required',
      event_id: null,
      rejected_at: utcTimeText(this.rejectedAt),
    };
  }
}
