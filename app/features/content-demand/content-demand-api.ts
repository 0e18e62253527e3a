import { type Clock, systemClock } from '../../base/clock.ts';
import { dropOldest } from '../../base/drop-oldest.ts';
import { ArgumentError, FormatError, TimeoutError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { requestUuid } from '../../base/random.ts';
import { Uri } from '../../base/uri.ts';
import type { BoundedHttp, CompleteResponse, Headers } from '../../data/bounded-http.ts';
import type { StoreApiRoutes } from '../../data/store-api-routes.ts';
import { answeredObject, checkHeaderBounds, isShopBase } from '../../data/strict-answer.ts';
import { ContentDemandFailure } from './content-demand-failure.ts';
import { contentPlatform, isClientPlatform } from './content-platform.ts';
import { type ContentQuality, isProductId } from './content-quality.ts';
import { ContentQualityGrant } from './content-quality-grant.ts';
import {
  type ContentSignalBody,
  contentSignalPayloadHash,
  validateContentSignalBody,
} from './content-signal.ts';
import {
  ContentSignalReceipt,
  ContentSignalRejection,
  type ExpectedSignal,
} from './content-signal-answers.ts';
import { retryAfter } from './retry-after.ts';

/** From sending to the last byte. */
const timeBudget = 18_000;
const mostBytes = 32_768;
const mostWitnesses = 256;

const knownCodes: ReadonlySet<unknown> = new Set([
  'rate_limited',
  'content_rate_limited',
  'content_product_not_found',
  'content_quality_invalid',
  'content_quality_stale',
  'content_quality_changed',
  'content_proof_required',
  'content_proof_invalid',
  'content_proof_expired',
  'content_session_invalid',
  'content_intent_conflict',
  'content_intent_expired',
  'content_gap_resolved',
  'content_admission_unavailable',
  'rest_no_route',
  'rest_forbidden',
]);

interface Exchange {
  readonly body?: string;
  /** The signal that is sent; a refusal for good must name it. */
  readonly signal?: ExpectedSignal;
}

/**
 * Asks the shop for its judgement of a product's content, and sends signals about it. Every failure is a
 * `ContentDemandFailure`; a shop that answers one signal in two ways is caught.
 */
export class ContentDemandApi {
  private readonly _routes: StoreApiRoutes;
  private readonly _base: Uri;
  private readonly _http: BoundedHttp;
  private readonly _clock: Clock;
  private readonly _sessionId = requestUuid();
  /** What the shop has answered to each signal, the oldest first. */
  private readonly _witnesses = new Map<string, string>();

  constructor(routes: StoreApiRoutes, base: string, http: BoundedHttp, clock: Clock = systemClock) {
    const origin = Uri.parse(base);
    if (!origin || !isShopBase(origin) || !isClientPlatform(contentPlatform))
      throw new ArgumentError('Invalid content gateway configuration');
    this._routes = routes;
    this._base = origin;
    this._http = http;
    this._clock = clock;
  }

  async quality(productId: number): Promise<ContentQualityGrant> {
    const url = this._route(productId, 'content-quality');
    const { status, json } = await this._exchange('GET', url, this._headers);
    return sound('content_response_invalid', status, () => {
      if (status !== 200) throw new FormatError('Unexpected content quality status');
      return ContentQualityGrant.fromJson(json, productId);
    });
  }

  /**
   * `quality` is the judgement that the signal was built on. A signal that is sent again to hear what became of
   * it (`recoverOnly`) may do without.
   */
  async signal(
    productId: number,
    grant: ContentQualityGrant,
    body: ContentSignalBody,
    quality: ContentQuality | undefined,
    { recoverOnly = false } = {},
  ): Promise<ContentSignalReceipt> {
    const url = this._route(productId, 'content-signals');
    const { text, expected } = sound('content_intent_invalid', 400, () => {
      const checked = validateContentSignalBody(productId, body, { platform: contentPlatform });
      const isSelected = quality
        ? quality.productId === productId && quality.revision === checked.quality_revision
        : recoverOnly;
      if (grant.quality.productId !== productId || !isSelected)
        throw new FormatError('Invalid content signal selection');
      const payloadHash = contentSignalPayloadHash(productId, checked);
      const { intent_id: intentId, kind } = checked;
      return { text: JSON.stringify(checked), expected: { payloadHash, intentId, kind, productId } };
    });
    const headers = {
      ...this._headers,
      'Content-Type': 'application/json',
      'X-Zelvora-Content-Proof': grant.proof.token,
      ...(quality && { 'X-Zelvora-Quality-Snapshot': quality.snapshotToken }),
    };
    const { status, json } = await this._exchange('POST', url, headers, { body: text, signal: expected });
    const receipt = sound('content_receipt_invalid', status, () => {
      if (status !== 200 && status !== 201) throw new FormatError('Content admission is not committed');
      const researchParentId = recoverOnly ? undefined : quality?.researchParentId;
      const committed = ContentSignalReceipt.fromJson(json, { ...expected, researchParentId });
      if (status === 201 && committed.disposition !== 'admitted')
        throw new FormatError('Invalid admission disposition');
      return committed;
    });
    this._rememberWitness(expected, receipt.toJson({ includeRequestCount: false }), status);
    return receipt;
  }

  private _route(productId: number, leaf: string): string {
    if (!isProductId(productId)) throw new ContentDemandFailure('content_product_invalid', 400);
    return this._base.replace({ path: `${this._routes.prefix}/products/${productId}/${leaf}` }).toString();
  }

  private get _headers(): Headers {
    return {
      Accept: 'application/json',
      'X-Zelvora-Client': contentPlatform.replaceAll('_', '-'),
      'X-Zelvora-Content-Session': this._sessionId,
    };
  }

  /** The object that a success holds; anything else fails. */
  private async _exchange(
    method: string,
    url: string,
    headers: Headers,
    { body, signal }: Exchange = {},
  ): Promise<{ status: number; json: JsonObject }> {
    const abort = new AbortController();
    let isLate = false;
    const timer = this._clock.after(timeBudget, () => {
      isLate = true;
      abort.abort();
    });
    let status: number | undefined;
    try {
      const answer = await this._http.send(method, url, headers, {
        ...(body !== undefined && { body }),
        signal: abort.signal,
        maxBytes: mostBytes,
        onHead: (head) => {
          status = head.status;
          checkHeaderBounds(head);
          if (status >= 300 && status < 400)
            throw new ContentDemandFailure('content_redirect_denied', status);
        },
      });
      const json = answeredObject(answer);
      if (answer.status < 200 || answer.status > 299) throw this._refusal(answer, json, signal);
      if (!json) throw new FormatError('Invalid content JSON response');
      return { status: answer.status, json };
    } catch (error) {
      if (error instanceof ContentDemandFailure) throw error;
      if (error instanceof TimeoutError) throw new ContentDemandFailure('content_timeout');
      if (error instanceof FormatError) throw new ContentDemandFailure('content_response_invalid', status);
      throw new ContentDemandFailure(isLate ? 'content_timeout' : 'content_transport_unavailable', status);
    } finally {
      timer.cancel();
    }
  }

  private _refusal(
    { status, headers }: CompleteResponse,
    json: JsonObject | undefined,
    signal: ExpectedSignal | undefined,
  ): ContentDemandFailure {
    const delay = { retryAfter: retryAfter(headers, this._clock.now()) };
    const rejection = json && signal && readRejection(json, signal, status);
    if (rejection) {
      this._rememberWitness(signal, rejection.toJson(), status);
      return new ContentDemandFailure(rejection.code, status, { ...delay, rejection });
    }
    const code = knownCodes.has(json?.code) ? String(json?.code) : undefined;
    const usual = status === 429 ? 'rate_limited' : 'content_http_error';
    return new ContentDemandFailure(code ?? usual, status, delay);
  }

  private _rememberWitness(
    { intentId, payloadHash }: ExpectedSignal,
    answer: JsonObject,
    status: number,
  ): void {
    const witness = JSON.stringify({ payload_hash: payloadHash, receipt: answer });
    const known = this._witnesses.get(intentId);
    if (known !== undefined && known !== witness)
      throw new ContentDemandFailure('content_receipt_changed', status);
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
    if (error instanceof FormatError) throw new ContentDemandFailure(code, status);
    throw error;
  }
}

function readRejection(
  json: JsonObject,
  signal: ExpectedSignal,
  httpStatus: number,
): ContentSignalRejection | undefined {
  if (httpStatus !== 409 && httpStatus !== 410) return undefined;
  try {
    return ContentSignalRejection.fromJson(json, { ...signal, httpStatus });
  } catch (error) {
    if (error instanceof FormatError) return undefined; // an ordinary refusal
    throw error;
  }
}
