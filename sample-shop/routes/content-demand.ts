/*
 * Lets a client ask for content that a product lacks, in two steps. The first route describes the
 * quality of the content and hands out a proof that is bound to one product; the second takes a
 * signal with that proof. A signal is checked for form, proof and repetition before it is judged,
 * and its outcome, refusals included, is settled under its intent id. The proofs live in a map in
 * memory, while intents and counts are kept by `contentRequests`.
 */
import { createHash, randomBytes } from 'node:crypto';
import { buildSettings } from '../../app/base/build-settings.ts';
import { isDigest } from '../../app/base/digest.ts';
import { instantText, parseInstant } from '../../app/base/instant.ts';
import type { JsonObject } from '../../app/base/json.ts';
import { isUuid } from '../../app/base/uuid.ts';
import { contentQuality } from '../catalog/content-quality.ts';
import { hexDigest } from '../catalog/photos.ts';
import { type Answer, jsonAnswer, refusal } from '../http/answer.ts';
import { BadRequest, type ShopRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';

/**
 * Ten minutes.
 */
const proofLife = 600_000;
/** A request that arrives later is no longer what its shopper wants. */
const intentLife = 30 * 86_400_000;
/**
 * Must stay in alphabetical order, because `isSignal` compares it with the sorted keys of the
 * body.
 */
const required = ['intent_created_at', 'intent_id', 'kind', 'outcome', 'platform', 'quality_revision'];
/**
 * Final refusals with their HTTP status. They are settled like admissions, unlike the refusals for
 * a bad proof or a rate limit, which leave no trace.
 */
const refusals = {
  content_quality_changed: 409,
  content_gap_resolved: 409,
  content_intent_expired: 410,
} as const;

/** Clients ask for content that a product lacks, and tell when such a product was seen. */
export function contentDemandRoutes(shop: Shop): void {
  const { clock, catalog, contentRequests, switches } = shop;
  /** Rights to send a signal: for which product, and until when. */
  const proofs = new Map<string, { product: number; end: number }>();
  shop.offer(() => ({ capabilities: { product_content_demand: true } }));
  switches.declare({
    content_rate_limited: 'A signal about missing content must wait for 30 seconds',
    content_gap_resolved: 'A request for missing content is refused for good: it is there by now',
  });

  // Shared by both routes, so that the revision shown and the revision checked are worked out the
  // same way. The id may be that of a product or of one of its models: a model leads to its
  // family, which does the counting, while `id` stays as it was asked.
  const judge = (request: ShopRequest) => {
    if (!isUuid(request.header('x-zelvora-content-session')))
      throw new BadRequest(400, 'content_session_invalid');
    const id = request.id();
    const model = catalog.models.get(id);
    const product = catalog.product(model?.family.id ?? id);
    if (!product) throw new BadRequest(404, 'content_product_not_found');
    return { id, family: product.id, quality: contentQuality(product, model?.model, clock.now()) };
  };

  shop.router.api('GET', '/products/:id/content-quality', (request) => {
    const { id, family, quality } = judge(request);
    const now = clock.now();
    // Expired proofs are dropped here and not when a signal arrives. Until the next such question,
    // a late signal can therefore still be told that its proof has expired rather than that it is
    // invalid.
    for (const [token, { end }] of proofs) if (end <= now) proofs.delete(token);
    const token = randomBytes(24).toString('base64url');
    proofs.set(token, { product: id, end: now + proofLife });
    return uncached({
      schema_version: 1,
      content_quality: quality,
      proof: { token, expires_at: instantText(now + proofLife), server_time: instantText(now) },
      unique_request_count: contentRequests.count(family),
    });
  });

  shop.router.api('POST', '/products/:id/content-signals', async (request) => {
    const { id, family, quality } = judge(request);
    const body = await request.json(4096);
    if (!isSignal(body)) return refusal(422, 'content_quality_invalid');
    const proof = proofs.get(request.header('x-zelvora-content-proof'));
    // An unknown token gives `undefined`, which differs from any id, so it is refused in the same
    // way as a proof for another product. The proof is not used up: it serves further signals for
    // this product until it ends.
    if (proof?.product !== id) return refusal(403, 'content_proof_invalid');
    if (proof.end <= clock.now()) return refusal(403, 'content_proof_expired');
    // Comes before the intent is looked up or settled, so the client can send the same signal
    // again after waiting.
    if (switches.take('content_rate_limited')) {
      const answer = refusal(429, 'content_rate_limited');
      return { ...answer, headers: { ...answer.headers, 'retry-after': '30' } };
    }
    const intent = String(body.intent_id);
    const payload = payloadHash(id, body);
    const known = contentRequests.answered(intent);
    if (known && known.payload !== payload) return refusal(409, 'content_intent_conflict');
    // A repeat gets the stored answer, whatever the product looks like by now. Only 201 turns into
    // 200, as nothing is created this time; a stored 409 or 410 is repeated as it is.
    if (known) return uncached(known.answer, known.status === 201 ? 200 : known.status);

    // The snapshot header is optional and compared only if it was sent; the revision in the body
    // must match in any case.
    const snapshot = request.header('x-zelvora-quality-snapshot');
    const isChanged =
      body.quality_revision !== quality.revision || (snapshot !== '' && snapshot !== quality.snapshot_token);
    const isRequest = body.kind === 'request';
    // `isSignal` has already made sure that the instant can be read, so the 0 merely satisfies the
    // type. An age of exactly 30 days still passes.
    const isLate = clock.now() - (parseInstant(body.intent_created_at) ?? 0) > intentLife;
    // The first reason that applies wins: age, then content that is there by now, then a changed
    // revision. A filled gap is thus reported as resolved even if the revision changed with it.
    // The switch is reached only by a request that is in time and could be admitted, so other
    // signals do not use it up.
    const refused: keyof typeof refusals | undefined = isLate
      ? 'content_intent_expired'
      : isRequest && (quality.requestable !== true || switches.take('content_gap_resolved'))
        ? 'content_gap_resolved'
        : isChanged
          ? 'content_quality_changed'
          : undefined;
    // Stands in admissions and refusals alike. The receipt is derived from intent and payload, so
    // the same signal has the same receipt.
    const common = {
      schema_version: 1,
      intent_id: intent,
      product_id: id,
      kind: String(body.kind),
      payload_hash: payload,
      receipt_id: hexDigest('content-receipt', intent, payload),
    };
    // The count is changed inside this callback, so that it happens as part of settling the
    // intent.
    const settled = contentRequests.settle(intent, payload, () => {
      if (refused) {
        const status = refusals[refused];
        return { status, answer: refusalFor(common, refused, status, clock.now()) };
      }
      // For a view `add` is not called: it is admitted with 201 but neither counted nor given an
      // event. A request for which `add` returns false, such as a second one from the same
      // address, gets 200 and `deduplicated`. The count belongs to the family, so requests for two
      // models of one product add up.
      const isNew = !isRequest || contentRequests.add(intent, family, request.remoteAddress);
      const isCounted = isRequest && isNew;
      const answer = {
        ...common,
        research_parent_id: family,
        admission_state: 'committed',
        disposition: isNew ? 'admitted' : 'deduplicated',
        event_id: isCounted ? hexDigest('content-event', intent) : null,
        notification_state: isCounted ? 'pending' : 'not_required',
        admitted_at: instantText(clock.now()),
        ...(isRequest && { unique_request_count: contentRequests.count(family) }),
      };
      return { status: isNew ? 201 : 200, answer };
    });
    return uncached(settled.answer, settled.status);
  });
}

function refusalFor(common: JsonObject, code: string, status: number, now: number): JsonObject {
  return {
    ...common,
    admission_state: 'not_admitted',
    terminal: true,
    code,
    http_status: status,
    notification_state: 'not_required',
    event_id: null,
    rejected_at: instantText(now),
  };
}

/**
 * The keys must match exactly: a missing or an additional one makes the signal invalid.
 * `client_version` is set aside first because it may be absent, and has its own check at the end.
 * The platform is compared in its form with underscores, such as `flutter_android`.
 */
function isSignal(body: JsonObject): boolean {
  const { client_version: version, ...others } = body;
  return (
    JSON.stringify(Object.keys(others).sort()) === JSON.stringify(required) &&
    isUuid(body.intent_id) &&
    parseInstant(body.intent_created_at) !== undefined &&
    (body.kind === 'request' ? body.outcome === 'content_gap' : body.kind === 'visible_view') &&
    isDigest(body.quality_revision) &&
    body.platform === buildSettings.clientKind.replaceAll('-', '_') &&
    (version === undefined || /^[A-Za-z0-9][A-Za-z0-9._+-]{0,63}$/.test(String(version)))
  );
}

/** Stands for the whole signal: two with one id must be the same. */
function payloadHash(product: number, body: JsonObject): string {
  // Sorting makes the hash independent of the order in which a client writes its fields. The
  // product id is added because it stands in the path and not in the body; without it, one intent
  // id could be repeated for another product unnoticed.
  const content = Object.entries({ ...body, product_id: product }).sort(([a], [b]) => (a < b ? -1 : 1));
  return createHash('sha256')
    .update(JSON.stringify(Object.fromEntries(content)))
    .digest('hex');
}

/**
 * A stored copy would hand out an old proof or an old count.
 */
function uncached(value: JsonObject, status = 200): Answer {
  return jsonAnswer(value, status, { 'cache-control': 'no-store' });
}
