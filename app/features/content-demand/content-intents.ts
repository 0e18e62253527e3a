/*
 * Holds the two stages in which a request for missing content is kept in the journal. A
 * `PublicIntent` begins as a draft that can follow the product's state, and `freeze` gives it the
 * body that is sent. Once the shop has answered, a `SettledIntent` joins that body to the receipt
 * or rejection. Both are checked in their constructors, so objects made in memory and those read
 * from stored JSON meet the same rules, and a breach throws a `FormatError`.
 */
import { FormatError } from '../../base/errors.ts';
import { hasKeys } from '../../base/has-keys.ts';
import { isInteger, type JsonObject, type JsonValue } from '../../base/json.ts';
import { contentPlatform } from './content-platform.ts';
import {
  type ContentQuality,
  contentRevision,
  contentSubjects,
  isProductId,
  isSetOf,
} from './content-quality.ts';
import { contentObject } from './content-quality-grant.ts';
import {
  type ContentSignalBody,
  contentIntentId,
  contentSignalPayloadHash,
  isContentClientVersion,
  validateContentSignalBody,
} from './content-signal.ts';
import { ContentSignalReceipt, ContentSignalRejection } from './content-signal-answers.ts';

/**
 * What a request is about, apart from its body. `PublicIntent` has these fields too, so `freeze`
 * can pass the intent itself as the selection.
 */
interface Selection {
  readonly productId: number;
  readonly researchParentId: number;
  readonly intentId: string;
  readonly qualityRevision: string;
  readonly clientVersion: string | undefined;
  readonly missing: readonly string[];
}

/**
 * The keys an open entry may have, not those it must have: `client_version` and `body` can be
 * absent, but an unknown key spoils the entry.
 */
const openKeys = [
  'product_id',
  'research_parent_id',
  'intent_id',
  'quality_revision',
  'missing',
  'platform',
  'client_version',
  'body',
  'phase',
];

/** A request that the shop has not settled: a draft, until the body that is sent is frozen. */
export class PublicIntent implements Selection {
  readonly productId: number;
  readonly researchParentId: number;
  readonly intentId: string;
  readonly qualityRevision: string;
  readonly clientVersion: string | undefined;
  readonly missing: readonly string[];
  /**
   * Its presence alone marks a request as dispatching; no separate flag is kept that could
   * disagree with it.
   */
  readonly body: ContentSignalBody | undefined;

  constructor(selection: Selection, body?: JsonObject | ContentSignalBody) {
    const { productId, researchParentId, intentId, qualityRevision, clientVersion, missing } = selection;
    // At least one subject must be missing, since a request for nothing has no meaning. The client
    // version is the only part that may be left out.
    const isSound =
      isProductId(productId) &&
      isProductId(researchParentId) &&
      contentIntentId(intentId) &&
      contentRevision(qualityRevision) &&
      missing.length > 0 &&
      isSetOf([...missing], contentSubjects) &&
      (clientVersion === undefined || isContentClientVersion(clientVersion));
    if (!isSound) throw new FormatError('Invalid public intent selection');
    this.productId = productId;
    this.researchParentId = researchParentId;
    this.intentId = intentId;
    this.qualityRevision = qualityRevision;
    this.clientVersion = clientVersion;
    // A copy, so that a later change to the caller's list doesn't reach the intent.
    this.missing = [...missing];
    this.body = body && validateContentSignalBody(productId, body, { platform: contentPlatform });
    // The body repeats the id, revision and client version, and each must equal the selection's.
    // An absent version matches only an absent one. Otherwise the journal would describe another
    // request than the one sent.
    const isSame =
      !this.body ||
      (this.body.intent_id === intentId &&
        this.body.kind === 'request' &&
        this.body.quality_revision === qualityRevision &&
        this.body.client_version === clientVersion);
    if (!isSame) throw new FormatError('Changed public intent semantics');
  }

  /** The same draft for the product's present state. What is on its way to the shop never changes. */
  refresh(quality: ContentQuality): PublicIntent {
    // The shop may already have the body under this id, so different content may no longer go
    // under it.
    if (this.body || quality.productId !== this.productId)
      throw new FormatError('Cannot rewrite a dispatching intent');
    // The parent, revision and missing subjects come from the new judgement, while the id and
    // client version stay. The draft therefore remains the same request.
    const { researchParentId, revision: qualityRevision, missing } = quality;
    const { productId, intentId, clientVersion } = this;
    return new PublicIntent({
      productId,
      intentId,
      clientVersion,
      researchParentId,
      qualityRevision,
      missing,
    });
  }

  /**
   * Returns a new intent and leaves this one a draft, so nothing counts as dispatching until the
   * caller has saved the result.
   */
  freeze(body: JsonObject | ContentSignalBody): PublicIntent {
    return new PublicIntent(this, body);
  }

  /**
   * Absent values are left out, not written as null. A draft without a client version has seven
   * keys, and a body adds an eighth.
   */
  toJson(): JsonObject {
    return {
      phase: this.body ? 'dispatching' : 'draft',
      product_id: this.productId,
      research_parent_id: this.researchParentId,
      intent_id: this.intentId,
      quality_revision: this.qualityRevision,
      missing: [...this.missing],
      platform: contentPlatform,
      ...(this.clientVersion !== undefined && { client_version: this.clientVersion }),
      ...(this.body && { body: { ...this.body } as JsonObject }),
    };
  }

  /** `legacy` intents come from a journal that did not name their phase. */
  static fromJson(json: JsonObject, legacy: boolean): PublicIntent {
    const { product_id: productId, research_parent_id: researchParentId, intent_id: intentId } = json;
    // The null defaults make an absent key and a stored null count as the same.
    const { quality_revision: qualityRevision, client_version: version = null, missing, body = null } = json;
    // The phase must agree with the body: `draft` with a body is refused, as is `dispatching`
    // without one. A legacy entry must not have the key at all.
    const isPhase = legacy ? !('phase' in json) : json.phase === (body === null ? 'draft' : 'dispatching');
    // Mostly settles the types; the form of the id and revision, and which subjects are allowed,
    // are left to the constructor.
    const isSound =
      isPhase &&
      Object.keys(json).every((key) => openKeys.includes(key)) &&
      isProductId(productId) &&
      isProductId(researchParentId) &&
      typeof intentId === 'string' &&
      typeof qualityRevision === 'string' &&
      json.platform === contentPlatform &&
      isTextList(missing) &&
      (version === null || typeof version === 'string');
    if (!isSound) throw new FormatError('Invalid public intent journal entry');
    const clientVersion = version ?? undefined;
    return new PublicIntent(
      { productId, researchParentId, intentId, qualityRevision, clientVersion, missing },
      body === null ? undefined : contentObject(body),
    );
  }
}

/** What the shop has answered to a request for good. */
export class SettledIntent {
  readonly productId: number;
  readonly body: ContentSignalBody;
  readonly answer: ContentSignalReceipt | ContentSignalRejection;

  /**
   * Takes only a body of kind `request` and an answer that belongs to it, so a record can't pair
   * one request with the answer to another.
   */
  constructor(
    productId: number,
    body: JsonObject | ContentSignalBody,
    answer: ContentSignalReceipt | ContentSignalRejection,
  ) {
    this.productId = productId;
    this.body = validateContentSignalBody(productId, body);
    this.answer = answer;
    if (this.body.kind !== 'request') throw new FormatError('Invalid settled content intent');
    if (!isAnswerFor(answer, productId, this.body)) {
      const kind = answer instanceof ContentSignalReceipt ? 'receipt' : 'rejection';
      throw new FormatError(`Mismatched final content ${kind}`);
    }
  }

  /**
   * Just one of `receipt` and `rejection` is defined, depending on the class of the answer.
   */
  get receipt(): ContentSignalReceipt | undefined {
    return this.answer instanceof ContentSignalReceipt ? this.answer : undefined;
  }

  get rejection(): ContentSignalRejection | undefined {
    return this.answer instanceof ContentSignalRejection ? this.answer : undefined;
  }

  /**
   * The journal goes by this time when it needs room: it decides whether a record is a day old and
   * which goes first.
   */
  get settledAt(): number {
    return this.answer instanceof ContentSignalReceipt ? this.answer.admittedAt : this.answer.rejectedAt;
  }

  /**
   * The request count is left out of a stored receipt. `fromJson` checks the receipt against
   * `receiptKeys`, which doesn't list it, so the two must change together.
   */
  toJson(): JsonObject {
    const { productId, answer } = this;
    const body = { ...this.body } as JsonObject;
    return answer instanceof ContentSignalReceipt
      ? {
          product_id: productId,
          phase: 'confirmed',
          body,
          receipt: answer.toJson({ includeRequestCount: false }),
        }
      : { product_id: productId, phase: 'terminal', body, rejection: answer.toJson() };
  }

  static fromJson(json: JsonObject): SettledIntent {
    const { product_id: productId, phase } = json;
    const keys = Object.keys(json);
    // Four keys are the product, phase, body and one answer. An entry with both answers but no
    // phase also has four, and is refused at the end of the method.
    const isSound =
      keys.length === 4 &&
      keys.every((key) => ['product_id', 'phase', 'body', 'receipt', 'rejection'].includes(key)) &&
      isProductId(productId);
    if (!isSound) throw new FormatError('Invalid final content journal entry');
    const body = validateContentSignalBody(productId, contentObject(json.body), {
      platform: contentPlatform,
    });
    // Worked out anew from the stored body, so that the answer is read against what was really
    // sent.
    const payloadHash = contentSignalPayloadHash(productId, body);
    const expected = { payloadHash, intentId: body.intent_id, kind: 'request', productId } as const;
    if (phase === 'confirmed' && 'receipt' in json) {
      const stored = contentObject(json.receipt);
      if (!hasKeys(stored, receiptKeys)) throw new FormatError('Invalid content receipt journal fields');
      return new SettledIntent(productId, body, ContentSignalReceipt.fromJson(stored, expected));
    }
    if (phase === 'terminal' && 'rejection' in json) {
      const stored = contentObject(json.rejection);
      // A status that is missing or no integer is handed on as 0.
      const httpStatus = isInteger(stored.http_status) ? stored.http_status : 0;
      return new SettledIntent(
        productId,
        body,
        ContentSignalRejection.fromJson(stored, { ...expected, httpStatus }),
      );
    }
    // Reached when phase and answer don't go together, such as `confirmed` with a rejection.
    throw new FormatError('Invalid final content journal phase');
  }
}

const receiptKeys = [
  'schema_version',
  'intent_id',
  'product_id',
  'research_parent_id',
  'kind',
  'payload_hash',
  'admission_state',
  'disposition',
  'receipt_id',
  'event_id',
  'notification_state',
  'admitted_at',
];

/** The shop's answer belongs to this very request. */
export function isAnswerFor(
  answer: ContentSignalReceipt | ContentSignalRejection,
  productId: number,
  body: ContentSignalBody,
): boolean {
  // The id alone isn't enough: the hash is computed from product and body, so an answer to a
  // different body under the same id doesn't match.
  return (
    answer.productId === productId &&
    answer.intentId === body.intent_id &&
    answer.kind === 'request' &&
    answer.payloadHash === contentSignalPayloadHash(productId, body)
  );
}

/**
 * An empty list passes here; the constructor of `PublicIntent` refuses it.
 */
function isTextList(value: JsonValue | undefined): value is string[] {
  return Array.isArray(value) && value.every((item) => typeof item === 'string');
}
