import { type Clock, systemClock } from '../../base/clock.ts';
import { dropOldest } from '../../base/drop-oldest.ts';
import { ArgumentError, FormatError, TimeoutError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { requestUuid } from '../../base/random.ts';
import { Uri } from '../../base/uri.ts';
import type { BoundedHttp, CompleteResponse } from '../../data/bounded-http.ts';
import type { StoreApiRoutes } from '../../data/store-api-routes.ts';
import { answeredObject, checkHeaderBounds, isShopBase } from '../../data/strict-answer.ts';
import { retryAfter } from '../content-demand/retry-after.ts';
import {
  type UpdateEventBody,
  UpdateEventProof,
  UpdateEventReceipt,
  UpdateEventRejection,
  updateEventPlatform,
} from './update-event-records.ts';

/** From sending to the last byte. */
const timeBudget = 18_000;
const mostBytes = 32_768;
const mostWitnesses = 256;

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

/** An event could not be reported; `code` says why. */
export class UpdateEventFailure extends Error {
  override readonly name = 'UpdateEventFailure';
  readonly code: string;
  readonly status: number | undefined;
  /** In milliseconds: how long the shop asks to wait. */
  readonly retryAfter: number | undefined;
  /** The shop refuses the event for good. */
  readonly rejection: UpdateEventRejection | undefined;

  constructor(
    code: string,
    status?: number,
    more: { retryAfter?: number | undefined; rejection?: UpdateEventRejection } = {},
  ) {
    super(code);
    this.code = code;
    this.status = status;
    this.retryAfter = more.retryAfter;
    this.rejection = more.rejection;
  }

  override toString(): string {
    return `UpdateEventFailure(${this.code}, status: ${this.status ?? null})`;
  }
}

/** Where events are reported. Both fail only with an `UpdateEventFailure`. */
export interface UpdateEventGateway {
  proof(event: UpdateEventBody): Promise<UpdateEventProof>;
  send(event: UpdateEventBody, proof: UpdateEventProof): Promise<UpdateEventReceipt>;
}

/** Reports events to the shop, which learns nothing of who sends them. A shop that answers one event in two ways is caught. */
export class UpdateEventApi implements UpdateEventGateway {
  private readonly _routes: StoreApiRoutes;
  private readonly _base: Uri;
  private readonly _http: BoundedHttp;
  private readonly _clock: Clock;
  private readonly _session = requestUuid();
  /** What the shop has answered to each event, the oldest first. */
  private readonly _witnesses = new Map<string, string>();

  constructor(routes: StoreApiRoutes, base: string, http: BoundedHttp, clock: Clock = systemClock) {
    const origin = Uri.parse(base);
    if (!origin || !isShopBase(origin)) throw new ArgumentError('Invalid update event gateway configuration');
    this._routes = routes;
    this._base = origin;
    this._http = http;
    this._clock = clock;
  }

  async proof(event: UpdateEventBody): Promise<UpdateEventProof> {
    const { status, json } = await this._exchange('update-proof', event);
    return sound('update_proof_invalid', status, () => {
      if (status !== 200) throw new FormatError('Invalid update proof status');
      return UpdateEventProof.fromJson(json, event);
    });
  }

  async send(event: UpdateEventBody, proof: UpdateEventProof): Promise<UpdateEventReceipt> {
    if (proof.payloadHash !== event.payloadHash) throw new UpdateEventFailure('update_proof_invalid', 400);
    const { status, json } = await this._exchange('update-events', event, proof.token);
    const receipt = sound('update_receipt_invalid', status, () =>
      UpdateEventReceipt.fromJson(json, event, status),
    );
    this._rememberWitness(event, receipt.toJson(), status);
    return receipt;
  }

  /** The object that a success holds; anything else fails. */
  private async _exchange(
    route: string,
    event: UpdateEventBody,
    token?: string,
  ): Promise<{ status: number; json: JsonObject }> {
    const url = this._base.replace({ path: `${this._routes.prefix}/telemetry/${route}` }).toString();
    const headers = {
      Accept: 'application/json',
      'Content-Type': 'application/json',
      'X-Zelvora-Client': updateEventPlatform.replaceAll('_', '-'),
      'X-Zelvora-Update-Session': this._session,
      ...(token !== undefined && { 'X-Zelvora-Update-Proof': token }),
    };
    const abort = new AbortController();
    let isLate = false;
    const timer = this._clock.after(timeBudget, () => {
      isLate = true;
      abort.abort();
    });
    let status: number | undefined;
    try {
      const answer = await this._http.send('POST', url, headers, {
        body: event.canonicalJson,
        signal: abort.signal,
        maxBytes: mostBytes,
        onHead: (head) => {
          status = head.status;
          checkHeaderBounds(head);
          if (status >= 300 && status < 400) throw new UpdateEventFailure('update_redirect_denied', status);
        },
      });
      const json = answeredObject(answer);
      if (answer.status < 200 || answer.status > 299) throw this._refusal(answer, json, event);
      if (!json) throw new FormatError('Invalid update event JSON');
      return { status: answer.status, json };
    } catch (error) {
      if (error instanceof UpdateEventFailure) throw error;
      if (error instanceof TimeoutError) throw new UpdateEventFailure('update_timeout');
      if (error instanceof FormatError) throw new UpdateEventFailure('update_response_invalid', status);
      throw new UpdateEventFailure(isLate ? 'update_timeout' : 'update_transport_unavailable', status);
    } finally {
      timer.cancel();
    }
  }

  private _refusal(
    { status, headers }: CompleteResponse,
    json: JsonObject | undefined,
    event: UpdateEventBody,
  ): UpdateEventFailure {
    const delay = { retryAfter: retryAfter(headers, this._clock.now()) };
    const rejection = status === 409 && json ? readRejection(json, event, status) : undefined;
    if (rejection) {
      this._rememberWitness(event, rejection.toJson(), status);
      return new UpdateEventFailure('update_observation_expired', status, { ...delay, rejection });
    }
    const usual = status === 429 ? 'update_rate_limited' : 'update_http_error';
    return new UpdateEventFailure(knownCodes.has(json?.code) ? String(json?.code) : usual, status, delay);
  }

  private _rememberWitness({ intentId }: UpdateEventBody, answer: JsonObject, status: number): void {
    const witness = JSON.stringify(answer);
    const known = this._witnesses.get(intentId);
    if (known !== undefined && known !== witness)
      throw new UpdateEventFailure('update_receipt_changed', status);
    this._witnesses.delete(intentId);
    this._witnesses.set(intentId, witness);
    dropOldest(this._witnesses, mostWitnesses);
  }
}

/** Gives faulty data the name that callers know. */
function sound<T>(code: string, status: number, read: () => T): T {
  try {
    return read();
  } catch (error) {
    if (error instanceof FormatError) throw new UpdateEventFailure(code, status);
    throw error;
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
    if (error instanceof FormatError) return undefined; // an ordinary refusal
    throw error;
  }
}
