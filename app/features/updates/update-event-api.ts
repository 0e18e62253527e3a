/*
 * Reports update events to the shop in two requests. The first fetches a short-lived proof bound
 * to the event's payload hash; the second posts the same canonical JSON again with the proof's
 * token in a header. Both go through one private exchange, which turns a refusal into an
 * `UpdateEventFailure`. An answer that settles an event, be it a receipt or a terminal rejection,
 * is also handed to the service's witness under the event's intent id.
 */
import { type Clock, systemClock } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { requestUuid } from '../../base/uuid.ts';
import type { BoundedHttp, CompleteResponse } from '../../data/bounded-http.ts';
import { retryAfter } from '../../data/retry-after.ts';
import type { StoreApiRoutes } from '../../data/store-api-routes.ts';
import { StrictFailure, StrictService } from '../../data/strict-service.ts';
import {
  type UpdateEventBody,
  UpdateEventProof,
  UpdateEventReceipt,
  UpdateEventRejection,
  updateEventPlatform,
} from './update-event-records.ts';

/**
 * Codes that are passed on to the caller unchanged; any other becomes a general one in `_refusal`.
 * The element type is `unknown` so that `has` can be asked about whatever the JSON holds, a
 * missing code included.
 */
const knownCodes: ReadonlySet<unknown> = new Set([
  'update_invalid',
  'update_intent_conflict',
  'update_cycle_conflict',
  'update_proof_expired',
  'update_rate_limited',
  'update_observation_expired',
  'update_target_unavailable',
  'update_storage_unavailable',
  'update_telemetry_unavailable',
  'update_admission_uncertain',
  'update_context_denied',
  'rest_no_route',
  'rest_forbidden',
]);

/** An event could not be reported. */
export class UpdateEventFailure extends StrictFailure<UpdateEventRejection> {
  override readonly name = 'UpdateEventFailure';
}

/** Where events are reported. Both fail only with an `UpdateEventFailure`. */
export interface UpdateEventGateway {
  proof(event: UpdateEventBody): Promise<UpdateEventProof>;
  send(event: UpdateEventBody, proof: UpdateEventProof): Promise<UpdateEventReceipt>;
}

/** Client for update telemetry, which is anonymous. A shop that answers one event in two ways is caught. */
export class UpdateEventApi implements UpdateEventGateway {
  private readonly _service: StrictService<UpdateEventFailure>;
  private readonly _clock: Clock;
  /**
   * Made once per client, so both requests for an event carry the same session, while a new client
   * starts another.
   */
  private readonly _session = requestUuid();

  constructor(routes: StoreApiRoutes, base: string, http: BoundedHttp, clock: Clock = systemClock) {
    this._service = new StrictService({
      name: 'update event',
      code: 'update',
      failure: UpdateEventFailure,
      routes,
      base,
      http,
      clock,
    });
    this._clock = clock;
  }

  async proof(event: UpdateEventBody): Promise<UpdateEventProof> {
    const { status, json } = await this._exchange('update-proof', event);
    return this._service.read('proof_invalid', status, () => {
      if (status !== 200) throw new FormatError('Invalid update proof status');
      return UpdateEventProof.fromJson(json, event);
    });
  }

  async send(event: UpdateEventBody, proof: UpdateEventProof): Promise<UpdateEventReceipt> {
    // Checked before a request is made, because a proof counts for one payload only. The status
    // 400 is set here and does not come from the shop.
    if (proof.payloadHash !== event.payloadHash) throw new UpdateEventFailure('update_proof_invalid', 400);
    const { status, json } = await this._exchange('update-events', event, proof.token);
    const receipt = this._service.read('receipt_invalid', status, () =>
      UpdateEventReceipt.fromJson(json, event, status),
    );
    // The receipt is rebuilt from its checked fields, so the key order of the raw answer plays no
    // part in what is witnessed.
    this._service.witness(event.intentId, receipt.toJson(), status);
    return receipt;
  }

  private _exchange(
    route: string,
    event: UpdateEventBody,
    token?: string,
  ): Promise<{ status: number; json: JsonObject }> {
    const headers = {
      Accept: 'application/json',
      'Content-Type': 'application/json',
      'X-Zelvora-Client': updateEventPlatform.replaceAll('_', '-'),
      'X-Zelvora-Update-Session': this._session,
      ...(token !== undefined && { 'X-Zelvora-Update-Proof': token }),
    };
    const path = `/telemetry/${route}`;
    // The body is the very text that `payloadHash` was computed from. Serialising the event anew
    // here could break that tie.
    return this._service.ask({ method: 'POST', path, headers, body: event.canonicalJson }, (answer, json) =>
      this._refusal(answer, json, event),
    );
  }

  private _refusal(
    { status, headers }: CompleteResponse,
    json: JsonObject | undefined,
    event: UpdateEventBody,
  ): UpdateEventFailure {
    const delay = { retryAfter: retryAfter(headers, this._clock.now()) };
    // A 409 can mean two things: a terminal rejection of this event, or an ordinary refusal such
    // as a conflict. Only a body that passes all checks of the rejection counts as the former.
    const rejection = status === 409 && json ? readRejection(json, event, status) : undefined;
    if (rejection) {
      this._service.witness(event.intentId, rejection.toJson(), status);
      // The same code can also come out of `knownCodes` below, without a rejection. The
      // `rejection` field, not the code, shows that the answer was checked against this event.
      return new UpdateEventFailure('update_observation_expired', status, { ...delay, rejection });
    }
    // A 429 with an unlisted code gives `update_rate_limited`, a 503 with one gives
    // `update_http_error`; a listed code wins over both.
    const usual = status === 429 ? 'update_rate_limited' : 'update_http_error';
    return new UpdateEventFailure(knownCodes.has(json?.code) ? String(json?.code) : usual, status, delay);
  }
}

function readRejection(
  json: JsonObject,
  event: UpdateEventBody,
  status: number,
): UpdateEventRejection | undefined {
  try {
    return UpdateEventRejection.fromJson(json, event, status);
  } catch (error) {
    // Other errors are rethrown, so that a programming mistake does not pass for a refusal.
    if (error instanceof FormatError) return undefined; // an ordinary refusal
    throw error;
  }
}
