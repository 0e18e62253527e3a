/*
 * Builds a GET for the judgement of a product and a POST for a signal about it, and turns the
 * shop's answers into checked objects or failures. Both run through one `StrictService`, which
 * asks, wraps reading errors and keeps the answers given per intent. A grant from `quality` has to
 * come first, because `signal` sends its proof token along. Receipts and final rejections are
 * remembered under the intent id, so that a later answer can be compared with the first.
 */
import { type Clock, systemClock } from '../../base/clock.ts';
import { ArgumentError, FormatError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { requestUuid } from '../../base/uuid.ts';
import type { BoundedHttp, CompleteResponse, Headers } from '../../data/bounded-http.ts';
import { retryAfter } from '../../data/retry-after.ts';
import type { StoreApiRoutes } from '../../data/store-api-routes.ts';
import { StrictService } from '../../data/strict-service.ts';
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

/**
 * Codes that are passed on as the shop sent them; any other is replaced by one that follows from
 * the status.
 */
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

/**
 * Asks the shop for its judgement of a product's content, and sends signals about it. Every failure is a
 * `ContentDemandFailure`; a shop that answers one signal in two ways is caught.
 */
export class ContentDemandApi {
  private readonly _service: StrictService<ContentDemandFailure>;
  private readonly _clock: Clock;
  /**
   * Lives as long as this object and is not stored, so a new instance opens another session.
   */
  private readonly _sessionId = requestUuid();

  constructor(routes: StoreApiRoutes, base: string, http: BoundedHttp, clock: Clock = systemClock) {
    if (!isClientPlatform(contentPlatform)) throw new ArgumentError('Invalid content gateway configuration');
    this._service = new StrictService({
      name: 'content',
      code: 'content',
      failure: ContentDemandFailure,
      routes,
      base,
      http,
      clock,
    });
    this._clock = clock;
  }

  /**
   * An unfit id fails in `pathOf` before anything is asked. An error thrown inside `read` comes
   * out as `content_response_invalid` with the status of the answer; a 201 ends that way even when
   * its body is a good grant.
   */
  async quality(productId: number): Promise<ContentQualityGrant> {
    const path = pathOf(productId, 'content-quality');
    const { status, json } = await this._service.ask(
      { method: 'GET', path, headers: this._headers },
      (answer, json) => this._refusal(answer, json),
    );
    return this._service.read('response_invalid', status, () => {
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
    const path = pathOf(productId, 'content-signals');
    // Everything that goes out is checked before the shop is asked. A problem here becomes
    // `content_intent_invalid` with status 400, although no answer was received.
    const { text, expected } = this._service.read('intent_invalid', 400, () => {
      const checked = validateContentSignalBody(productId, body, { platform: contentPlatform });
      // A judgement that is given must fit product and revision, also when `recoverOnly` is set;
      // that flag only excuses a missing one.
      const isSelected = quality
        ? quality.productId === productId && quality.revision === checked.quality_revision
        : recoverOnly;
      // The grant is compared by product alone, not by revision: a signal that is sent again may
      // have been built on an older revision than the fresh grant shows.
      if (grant.quality.productId !== productId || !isSelected)
        throw new FormatError('Invalid content signal selection');
      // Hash and text come from the same checked body, so `expected` describes exactly what is
      // sent.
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
    // `expected` lets a refusal be read as the final rejection of this very signal; `quality` has
    // no signal and passes none.
    const { status, json } = await this._service.ask(
      { method: 'POST', path, headers, body: text },
      (answer, json) => this._refusal(answer, json, expected),
    );
    const receipt = this._service.read('receipt_invalid', status, () => {
      if (status !== 200 && status !== 201) throw new FormatError('Content admission is not committed');
      // The family is compared only with a judgement at hand and outside recovery. With a
      // judgement of parent 6, a receipt for parent 7 is refused.
      const researchParentId = recoverOnly ? undefined : quality?.researchParentId;
      const committed = ContentSignalReceipt.fromJson(json, { ...expected, researchParentId });
      // A 201 has to mean a new admission; under 200 this check lets either disposition pass.
      if (status === 201 && committed.disposition !== 'admitted')
        throw new FormatError('Invalid admission disposition');
      return committed;
    });
    // The request count may differ between two answers to the same signal, so it is left out of
    // what is compared.
    this._rememberWitness(expected, receipt.toJson({ includeRequestCount: false }), status);
    return receipt;
  }

  /**
   * The platform is written with hyphens in the header, `flutter_android` as `flutter-android`,
   * while the body of a signal keeps the underscores.
   */
  private get _headers(): Headers {
    return {
      Accept: 'application/json',
      'X-Zelvora-Client': contentPlatform.replaceAll('_', '-'),
      'X-Zelvora-Content-Session': this._sessionId,
    };
  }

  /**
   * A final rejection of the signal goes first, then a known code, then a code by status: 429
   * gives `rate_limited`, others `content_http_error`. The delay is attached in each case.
   */
  private _refusal(
    { status, headers }: CompleteResponse,
    json: JsonObject | undefined,
    signal?: ExpectedSignal,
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
    // Receipts and rejections share one witness per intent, so a rejection after a receipt differs
    // from what is remembered.
    this._service.witness(intentId, { payload_hash: payloadHash, receipt: answer }, status);
  }
}

function pathOf(productId: number, leaf: string): string {
  if (!isProductId(productId)) throw new ContentDemandFailure('content_product_invalid', 400);
  return `/products/${productId}/${leaf}`;
}

function readRejection(
  json: JsonObject,
  signal: ExpectedSignal,
  httpStatus: number,
): ContentSignalRejection | undefined {
  // Only these two statuses can carry a final rejection. The status is handed on to `fromJson`, so
  // that a body naming another one is treated as an ordinary refusal.
  if (httpStatus !== 409 && httpStatus !== 410) return undefined;
  try {
    return ContentSignalRejection.fromJson(json, { ...signal, httpStatus });
  } catch (error) {
    if (error instanceof FormatError) return undefined; // an ordinary refusal
    throw error;
  }
}
