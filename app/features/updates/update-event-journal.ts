/*
 * Reads and settles the journal of update events that the phone keeps, by calls over a bridge. A
 * reader pages through it with the id of the last event it has seen, and releases an event by its
 * id and payload hash. Replies that carry data are checked before use, and one that breaks a rule
 * ends in a `FormatError` instead of a partial result. All calls pass through `_invoke`, which
 * refuses when the distribution has no direct updates and limits the wait for a reply.
 */
import { type Clock, systemClock } from '../../base/clock.ts';
import { isDigest } from '../../base/digest.ts';
import { FormatError } from '../../base/errors.ts';
import { isInteger, isJsonObject, type JsonObject } from '../../base/json.ts';
import { within } from '../../base/time-limit.ts';
import { isUuid } from '../../base/uuid.ts';
import type { HostValue } from '../../platform/platform.ts';
import type { AndroidBackgroundUpdateBridge, UpdateCall } from './android-background-update-bridge.ts';
import { DistributionPolicy } from './distribution-policy.ts';
import { UpdateEventBody } from './update-event-records.ts';

/**
 * Sent with the question and enforced on the reply, so a longer list is an error and is not cut
 * short.
 */
const limit = 4;
const replyLimit = 5000;

/** One look into the journal. */
export interface UpdateEventJournalSnapshot {
  readonly events: readonly UpdateEventBody[];
  /** The phone can't read its own journal. */
  readonly unreadable: boolean;
  /**
   * The Android journal leaves this and the next count undefined when it is unreadable; otherwise
   * both are whole numbers from zero up.
   */
  readonly overflow: number | undefined;
  readonly coverageUnknown: number | undefined;
}

/** Where the phone writes down how updates go, until the shop has heard of it. */
export interface UpdateEventJournal {
  configure(enabled: boolean): Promise<void>;
  /** The events after the one with this id, at most four. */
  pending(after: string | undefined): Promise<UpdateEventJournalSnapshot>;
  /** The shop has answered: the event can go. False when the journal did not let it. */
  acknowledge(event: UpdateEventBody): Promise<boolean>;
  recordUsableLaunch(): Promise<void>;
  recordOfferDisplayed(candidateSha256: string): Promise<void>;
}

/** The journal that the phone's update service keeps. */
export class AndroidUpdateEventJournal implements UpdateEventJournal {
  private readonly _bridge: AndroidBackgroundUpdateBridge;
  private readonly _clock: Clock;

  constructor(bridge: AndroidBackgroundUpdateBridge, clock: Clock = systemClock) {
    this._bridge = bridge;
    this._clock = clock;
  }

  async configure(enabled: boolean): Promise<void> {
    const reply = map(await this._invoke('configureTelemetry', { enabled }));
    // The phone has to echo the setting. A reply that names the other state counts as a failure,
    // even though the call itself succeeded.
    if (reply.schema_version !== 1 || reply.enabled !== enabled)
      throw new FormatError('Invalid update journal configuration');
  }

  async pending(after: string | undefined): Promise<UpdateEventJournalSnapshot> {
    if (after !== undefined && !isUuid(after)) throw new FormatError('Invalid update journal cursor');
    // Without a cursor the key is left out altogether, which asks from the start of the journal.
    const question = after === undefined ? { limit } : { limit, after_intent_id: after };
    const reply = map(await this._invoke('pendingTelemetry', question));
    const { unreadable, events, overflow, coverage_unknown: coverageUnknown } = reply;
    if (reply.schema_version !== 1 || typeof unreadable !== 'boolean')
      throw new FormatError('Invalid update journal snapshot');
    // Returned before the other fields are checked, since they are not used in this case. An
    // unreadable journal is a result, not an error.
    if (unreadable) return { events: [], unreadable, overflow: undefined, coverageUnknown: undefined };
    if (!Array.isArray(events) || events.length > limit || !isCount(overflow) || !isCount(coverageUnknown))
      throw new FormatError('Invalid update journal bounds');
    // One bad entry fails the whole snapshot; none is skipped silently.
    const read = events.map(readEntry);
    // Ids must be distinct, because they serve as cursor and as key for the acknowledgement. Three
    // entries with two equal ids give a set of two, and two is not three.
    if (new Set(read.map(({ intentId }) => intentId)).size !== read.length)
      throw new FormatError('Mismatched update journal entry');
    return { events: read, unreadable, overflow, coverageUnknown };
  }

  async acknowledge({ intentId, payloadHash }: UpdateEventBody): Promise<boolean> {
    // The hash goes along so that the call names the exact content that was read, not just an id.
    const { acknowledged } = map(
      await this._invoke('ackTelemetry', { intent_id: intentId, payload_hash: payloadHash }),
    );
    if (typeof acknowledged !== 'boolean') throw new FormatError('Invalid update journal acknowledgement');
    return acknowledged;
  }

  async recordUsableLaunch(): Promise<void> {
    await this._invoke('recordUsableLaunch');
  }

  async recordOfferDisplayed(candidateSha256: string): Promise<void> {
    if (!isDigest(candidateSha256)) throw new FormatError('Invalid update offer identity');
    await this._invoke('recordOfferDisplayed', { candidate_sha256: candidateSha256 });
  }

  private async _invoke(...call: UpdateCall): Promise<HostValue> {
    if (!DistributionPolicy.current.directUpdates) throw new FormatError('Update journal unsupported');
    return within(this._clock, replyLimit, this._bridge.invoke(...call), 'The update journal is silent');
  }
}

function readEntry(value: unknown): UpdateEventBody {
  const entry = map(value);
  // Exactly two keys, both of them known, so nothing extra can slip in unnoticed.
  if (Object.keys(entry).length !== 2 || !('body' in entry) || !('payload_hash' in entry))
    throw new FormatError('Invalid update journal entry');
  const event = UpdateEventBody.fromJson(map(entry.body));
  // The hash is computed afresh from the parsed body, so the phone must build the same canonical
  // text as `UpdateEventBody` does.
  if (event.payloadHash !== entry.payload_hash) throw new FormatError('Mismatched update journal entry');
  return event;
}

function map(value: unknown): JsonObject {
  if (!isJsonObject(value)) throw new FormatError('Update journal unavailable');
  return value;
}

/**
 * The upper bound is the largest signed 32-bit integer.
 */
function isCount(value: unknown): value is number {
  return isInteger(value) && value >= 0 && value <= 2_147_483_647;
}
