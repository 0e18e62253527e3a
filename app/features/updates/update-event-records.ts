/*
 * Holds the events, proofs, receipts and rejections of update telemetry and refuses JSON that
 * departs from their form. Instances come from static `fromJson` methods, which check first and
 * then call a private constructor that relies on those checks. An event gets one canonical text
 * when it is built, and the SHA-256 of that text is the payload hash that ties proofs and answers
 * to it. Receipts and rejections are compared with the event that was sent, target included,
 * before they take over its values. A broken rule ends in a `FormatError`.
 */
import { sha256 } from '@noble/hashes/sha2.js';
import { isDigest } from '../../base/digest.ts';
import { FormatError } from '../../base/errors.ts';
import { hasKeys } from '../../base/has-keys.ts';
import { isInteger, isJsonObject, type JsonObject, type JsonValue } from '../../base/json.ts';
import { hex } from '../../base/random.ts';
import { readUtcTime, utcTimeText } from '../../base/utc-time.ts';
import { encodeUtf8 } from '../../base/utf8.ts';
import { isUuid } from '../../base/uuid.ts';

export const updateEventPlatform = 'flutter_android';
const largestBody = 4096;
const mostAttempts = 10_000;
/**
 * In milliseconds, so fifteen minutes.
 */
const proofLife = 900_000;
/** In percent of a package. */
const checkpoints: readonly unknown[] = [25, 50, 75];

/**
 * What the name of an event fixes about the rest of its body.
 */
interface Kind {
  readonly outcome: 'succeeded' | 'observed' | 'failed';
  /** It belongs to one attempt to update. */
  readonly isAttempt?: true;
  /**
   * Set for failures only. Its presence makes `stage` and `reason` required keys; without it,
   * either key makes the event invalid.
   */
  readonly stages?: readonly string[];
}

const kinds: Readonly<Record<string, Kind>> = {
  update_checked: { outcome: 'succeeded' },
  update_attempted: { outcome: 'observed', isAttempt: true },
  offer_displayed: { outcome: 'observed' },
  download_started: { outcome: 'observed', isAttempt: true },
  download_resumed: { outcome: 'observed', isAttempt: true },
  download_progress: { outcome: 'observed', isAttempt: true },
  download_received: { outcome: 'succeeded', isAttempt: true },
  artifact_verified: { outcome: 'succeeded', isAttempt: true },
  download_failed: {
    outcome: 'failed',
    isAttempt: true,
    stages: ['manifest', 'transport', 'verification'],
  },
  installer_handed_off: { outcome: 'observed', isAttempt: true },
  installer_handoff_failed: { outcome: 'failed', isAttempt: true, stages: ['installer'] },
  installed_version_observed: { outcome: 'observed' },
  first_usable_launch: { outcome: 'succeeded' },
};

/**
 * Reasons allowed for each stage. `size`, for example, fits `transport` and `verification` but not
 * `manifest`.
 */
const reasons: Readonly<Record<string, readonly string[]>> = {
  manifest: ['network', 'http', 'invalid', 'unknown'],
  transport: ['network', 'http', 'size', 'candidate_changed', 'unknown'],
  verification: ['size', 'integrity', 'candidate_changed', 'unknown'],
  installer: ['installer_unavailable'],
};

/**
 * Keys that an event of any kind must have. `from` has to be there even when its value is null.
 */
const usualKeys = [
  'schema_version',
  'intent_id',
  'cycle_id',
  'platform',
  'channel',
  'event',
  'outcome',
  'attempt',
  'observed_at',
  'from',
  'target',
];

/** An instant in UTC, in milliseconds since 1970. */
export function updateEventUtc(value: unknown): number {
  const time = readUtcTime(value);
  if (time === undefined) throw new FormatError('Invalid update event timestamp');
  return time;
}

/** Which version an event speaks of. */
export class UpdateEventRelease {
  readonly versionCode: number | undefined;
  readonly sha256: string | undefined;
  /** Names a release of the web application. */
  readonly releaseId: string | undefined;

  /**
   * Relies on `fromJson` having checked the keys. A field that the platform does not use stays
   * undefined here and is then left out of `toJson`.
   */
  private constructor(json: JsonObject) {
    this.versionCode = isInteger(json.version_code) ? json.version_code : undefined;
    this.sha256 = typeof json.sha256 === 'string' ? json.sha256 : undefined;
    this.releaseId = typeof json.release_id === 'string' ? json.release_id : undefined;
  }

  /**
   * With `target` false only a version code is allowed, which is the form of the version an update
   * starts from; a digest there is refused. For a platform that is neither of the two below, no
   * identity is valid.
   */
  static fromJson(value: unknown, platform: string, { target = true } = {}): UpdateEventRelease {
    const json = object(value);
    const { version_code: version, sha256: digest, release_id: id } = json;
    const isSound =
      platform === updateEventPlatform
        ? hasKeys(json, target ? ['version_code', 'sha256'] : ['version_code']) &&
          isInteger(version) &&
          version >= 1 &&
          version <= 2_147_483_647 &&
          (!target || isDigest(digest))
        : platform === 'flutter_web' &&
          hasKeys(json, ['release_id']) &&
          typeof id === 'string' &&
          /^[a-f0-9]{24}$/.test(id);
    if (!isSound) throw new FormatError('Invalid update event release identity');
    return new UpdateEventRelease(json);
  }

  toJson(): JsonObject {
    return {
      ...(this.versionCode !== undefined && { version_code: this.versionCode }),
      ...(this.sha256 !== undefined && { sha256: this.sha256 }),
      ...(this.releaseId !== undefined && { release_id: this.releaseId }),
    };
  }
}

/** One thing that happened while the application was updated. It never changes, so that its digest names it. */
export class UpdateEventBody {
  readonly intentId: string;
  readonly cycleId: string;
  readonly platform = updateEventPlatform;
  readonly channel = 'stable';
  readonly event: string;
  readonly outcome: string;
  readonly attempt: number;
  readonly observedAt: string;
  readonly from: UpdateEventRelease | undefined;
  readonly target: UpdateEventRelease;
  readonly stage: string | undefined;
  readonly reason: string | undefined;
  readonly progressCheckpoint: number | undefined;
  /**
   * The text that is both sent and hashed, made once so that the two can't drift apart.
   */
  readonly canonicalJson: string;
  readonly payloadHash: string;

  /**
   * The `String` and `Number` calls satisfy the type checker; `fromJson` has already established
   * the types of these values. Called with unchecked JSON, they would turn a missing id into the
   * text "undefined".
   */
  private constructor(json: JsonObject) {
    const { stage, reason, progress_checkpoint: checkpoint } = json;
    this.intentId = String(json.intent_id);
    this.cycleId = String(json.cycle_id);
    this.event = String(json.event);
    this.outcome = String(json.outcome);
    this.attempt = Number(json.attempt);
    this.observedAt = String(json.observed_at);
    this.from =
      json.from === null
        ? undefined
        : UpdateEventRelease.fromJson(json.from, updateEventPlatform, { target: false });
    this.target = UpdateEventRelease.fromJson(json.target, updateEventPlatform);
    this.stage = typeof stage === 'string' ? stage : undefined;
    this.reason = typeof reason === 'string' ? reason : undefined;
    this.progressCheckpoint = isInteger(checkpoint) ? checkpoint : undefined;
    // Has to come after all the fields above, because `toJson` reads them; a field set later would
    // be missing from the text and from the hash.
    this.canonicalJson = canonical(this.toJson());
    this.payloadHash = hex(sha256(encodeUtf8(this.canonicalJson)));
  }

  static fromJson(value: unknown): UpdateEventBody {
    const json = object(value);
    const { event, attempt, from, stage, reason } = json;
    // `Object.hasOwn` keeps out names that plain objects inherit: an event called `constructor`
    // would otherwise find something in `kinds`.
    const kind = typeof event === 'string' && Object.hasOwn(kinds, event) ? kinds[event] : undefined;
    const isProgress = event === 'download_progress';
    const more = [
      ...(kind?.stages ? ['stage', 'reason'] : []),
      ...(isProgress ? ['progress_checkpoint'] : []),
    ];
    // Held in a constant so that the compiler also narrows `kind` and `attempt` after the throw
    // below. The keys must match exactly, so a `stage` on an event that is no failure is refused
    // here.
    const isSound =
      kind &&
      hasKeys(json, [...usualKeys, ...more]) &&
      json.schema_version === 1 &&
      isUuid(json.intent_id) &&
      isUuid(json.cycle_id) &&
      json.platform === updateEventPlatform &&
      json.channel === 'stable' &&
      json.outcome === kind.outcome &&
      isInteger(attempt) &&
      attempt >= 0 &&
      attempt <= mostAttempts;
    if (!isSound) throw new FormatError('Invalid immutable update event');
    // These two events must name the version that is installed; for the others `from` may be null.
    if ((event === 'update_checked' || event === 'update_attempted') && from === null)
      throw new FormatError('Invalid Android update observation');
    // `includes` compares strictly, so the number 25 passes while the text "25" and the number 100
    // do not.
    const isReached = !isProgress || checkpoints.includes(json.progress_checkpoint);
    // The comparison with zero is evaluated first, then set against the kind. Events of an attempt
    // thus need 1 to 10,000 and all others exactly 0: `offer_displayed` with 1 is refused, and so
    // is `download_started` with 0.
    if (attempt > 0 !== (kind.isAttempt ?? false) || !isReached)
      throw new FormatError('Invalid update event episode');
    // A stage must belong to the event and the reason to the stage. `download_failed` with stage
    // `installer` is refused, although `installer` has reasons of its own.
    const isExplained =
      !kind.stages ||
      (typeof stage === 'string' &&
        typeof reason === 'string' &&
        kind.stages.includes(stage) &&
        reasons[stage]?.includes(reason));
    if (!isExplained) throw new FormatError('Invalid update event failure dimension');
    // Called only for the error it may throw. The event keeps the original text of the time, so
    // that its digits enter the hash unchanged.
    updateEventUtc(json.observed_at);
    const body = new UpdateEventBody(json);
    // Measured after building, since the constructor makes the canonical text.
    if (body.canonicalJson.length > largestBody)
      throw new FormatError('Update event exceeded its body bound');
    return body;
  }

  /**
   * Optional fields are left out instead of being set to undefined: `sorted` would turn undefined
   * into null, and that would change the payload hash.
   */
  toJson(): JsonObject {
    return {
      schema_version: 1,
      intent_id: this.intentId,
      cycle_id: this.cycleId,
      platform: this.platform,
      channel: this.channel,
      event: this.event,
      outcome: this.outcome,
      attempt: this.attempt,
      observed_at: this.observedAt,
      from: this.from?.toJson() ?? null,
      target: this.target.toJson(),
      ...(this.stage !== undefined && { stage: this.stage }),
      ...(this.reason !== undefined && { reason: this.reason }),
      ...(this.progressCheckpoint !== undefined && { progress_checkpoint: this.progressCheckpoint }),
    };
  }
}

/** Token with which one event can be reported, for a short time. */
export class UpdateEventProof {
  readonly payloadHash: string;
  readonly token: string;

  private constructor(payloadHash: string, token: string) {
    this.payloadHash = payloadHash;
    this.token = token;
  }

  static fromJson(value: unknown, { payloadHash }: UpdateEventBody): UpdateEventProof {
    const json = object(value);
    // A missing or malformed proof becomes an empty object, which then fails the key check below
    // with the usual error.
    const proof = isJsonObject(json.proof) ? json.proof : {};
    const { token } = proof;
    const isSound =
      hasKeys(json, ['schema_version', 'payload_hash', 'proof']) &&
      json.schema_version === 1 &&
      json.payload_hash === payloadHash &&
      hasKeys(proof, ['token', 'server_time', 'expires_at']) &&
      typeof token === 'string' &&
      token.length <= 1024 &&
      /^[A-Za-z0-9_-]+\.[a-f0-9]{64}$/.test(token);
    if (!isSound) throw new FormatError('Invalid update event proof');
    // Both times come from the shop, so the phone's own clock has no influence. A life of exactly
    // 900,000 ms is accepted, one of zero is not. The expiry itself is not kept in the proof.
    const life = updateEventUtc(proof.expires_at) - updateEventUtc(proof.server_time);
    if (life <= 0 || life > proofLife) throw new FormatError('Invalid update event proof lifetime');
    return new UpdateEventProof(payloadHash, token);
  }
}

/** The shop has taken an event, once and for good. */
export class UpdateEventReceipt {
  readonly intentId: string;
  readonly payloadHash: string;
  readonly disposition: 'admitted' | 'deduplicated';
  readonly receiptId: string;
  readonly receivedAt: number;
  readonly target: UpdateEventRelease;

  private constructor(json: JsonObject, event: UpdateEventBody) {
    this.intentId = event.intentId;
    this.payloadHash = event.payloadHash;
    // `fromJson` admits just these two values, so the other branch can only mean `deduplicated`.
    this.disposition = json.disposition === 'admitted' ? 'admitted' : 'deduplicated';
    this.receiptId = String(json.receipt_id);
    this.receivedAt = updateEventUtc(json.received_at);
    this.target = event.target;
  }

  static fromJson(value: unknown, event: UpdateEventBody, status: number): UpdateEventReceipt {
    const json = object(value);
    const { disposition } = json;
    // A new admission may come with 200 or 201, a duplicate only with 200, since nothing was
    // created for it.
    const isSound =
      hasKeys(json, [...answerKeys, 'disposition', 'received_at']) &&
      isAnswerTo(json, event) &&
      json.admission_state === 'committed' &&
      (disposition === 'admitted' ? status === 200 || status === 201 : status === 200) &&
      (disposition === 'admitted' || disposition === 'deduplicated');
    if (!isSound) throw new FormatError('Invalid committed update receipt');
    // Must precede the constructor, which takes the target from the event and not from the answer.
    if (!isTarget(json.target, event)) throw new FormatError('Update receipt target does not match');
    return new UpdateEventReceipt(json, event);
  }

  /**
   * The fixed values can be written out because `fromJson` accepts no others.
   */
  toJson(): JsonObject {
    return {
      schema_version: 1,
      intent_id: this.intentId,
      payload_hash: this.payloadHash,
      admission_state: 'committed',
      disposition: this.disposition,
      receipt_id: this.receiptId,
      received_at: utcTimeText(this.receivedAt),
      target: this.target.toJson(),
    };
  }
}

/** The shop will never take an event: it is too old. */
export class UpdateEventRejection {
  readonly intentId: string;
  readonly payloadHash: string;
  readonly receiptId: string;
  readonly rejectedAt: number;
  readonly target: UpdateEventRelease;

  private constructor(json: JsonObject, event: UpdateEventBody) {
    this.intentId = event.intentId;
    this.payloadHash = event.payloadHash;
    this.receiptId = String(json.receipt_id);
    this.rejectedAt = updateEventUtc(json.rejected_at);
    this.target = event.target;
  }

  /**
   * The body must repeat the HTTP status, and that status must be 409. A caller may treat the
   * `FormatError` as a sign of an ordinary refusal, so loosening a check here would make more
   * refusals final.
   */
  static fromJson(value: unknown, event: UpdateEventBody, status: number): UpdateEventRejection {
    const json = object(value);
    const isSound =
      hasKeys(json, [...answerKeys, 'terminal', 'code', 'http_status', 'rejected_at']) &&
      isAnswerTo(json, event) &&
      json.admission_state === 'not_admitted' &&
      json.terminal === true &&
      json.code === 'update_observation_expired' &&
      json.http_status === status &&
      status === 409;
    if (!isSound) throw new FormatError('Invalid terminal update receipt');
    if (!isTarget(json.target, event)) throw new FormatError('Terminal update target does not match');
    return new UpdateEventRejection(json, event);
  }

  toJson(): JsonObject {
    return {
      schema_version: 1,
      intent_id: this.intentId,
      payload_hash: this.payloadHash,
      admission_state: 'not_admitted',
      terminal: true,
      code: 'update_observation_expired',
      http_status: 409,
      receipt_id: this.receiptId,
      rejected_at: utcTimeText(this.rejectedAt),
      target: this.target.toJson(),
    };
  }
}

/**
 * Declared below the classes that use it, which works because they read it only when `fromJson` is
 * called, after the module has been evaluated.
 */
const answerKeys = ['schema_version', 'intent_id', 'payload_hash', 'admission_state', 'receipt_id', 'target'];

/**
 * The part that receipts and rejections share: the answer must name this very event by id and by
 * hash. The receipt id needs only the form of a digest, as there is nothing to compare it with.
 */
function isAnswerTo(json: JsonObject, event: UpdateEventBody): boolean {
  return (
    json.schema_version === 1 &&
    json.intent_id === event.intentId &&
    json.payload_hash === event.payloadHash &&
    isDigest(json.receipt_id)
  );
}

/**
 * Throws when the value is no valid identity at all, and returns false when it is a valid one of
 * another release. Comparing canonical texts makes key order irrelevant.
 */
function isTarget(value: unknown, event: UpdateEventBody): boolean {
  const target = UpdateEventRelease.fromJson(value, event.platform);
  return canonical(target.toJson()) === canonical(event.target.toJson());
}

function object(value: unknown): JsonObject {
  if (!isJsonObject(value)) throw new FormatError('Invalid update event object');
  return value;
}

/** The one text of a value: without blanks, every object's keys in order. */
function canonical(value: JsonObject): string {
  // `JSON.stringify` follows the order in which keys were inserted, so the sorting has to come
  // first.
  return JSON.stringify(sorted(value));
}

/**
 * Works through nested objects: `{b: 1, a: {d: 2, c: 3}}` ends up as `{"a":{"c":3,"d":2},"b":1}`.
 * Changing the order would change the hash of every event.
 */
function sorted(value: JsonValue): JsonValue {
  if (!isJsonObject(value)) return value;
  const keys = Object.keys(value).sort();
  return Object.fromEntries(keys.map((key) => [key, sorted(value[key] ?? null)]));
}
