/*
 * Takes reports of updates in two steps. The first hashes the event and returns a token that binds
 * the hash to an end time; the second gets the same event with the token in a header, checks both,
 * and answers once for each intent_id. The proof is not stored, since the token carries the hash
 * and the time, and both handlers share the key that signs it.
 */
import { createHash, createHmac, randomBytes } from 'node:crypto';
import { instantText, parseInstant } from '../../app/base/instant.ts';
import { isJsonObject, type JsonObject, objectMap } from '../../app/base/json.ts';
import { isUuid } from '../../app/base/uuid.ts';
import { type Answer, jsonAnswer, refusal } from '../http/answer.ts';
import type { ShopRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import { RequestIdReused } from '../state/answered-requests.ts';

/**
 * Ten minutes in milliseconds.
 */
const proofLife = 600_000;
/** What happened longer ago tells the shop nothing any more. */
const eventLife = 30 * 86_400_000;

/** Telemetry of updates: a phone first fetches a signed proof for an event, then reports it. Reports are idempotent. */
export function updateEventRoutes(shop: Shop): void {
  const { clock, answered, releases } = shop;
  // The key is made when the routes are set up, so a proof from before a restart no longer matches
  // and has to be fetched again.
  const secret = randomBytes(32);
  shop.offer(() => ({
    capabilities: { app_update_events: true },
    members: { update_telemetry: { schema_version: 1, platforms: ['flutter_android'] } },
  }));
  const sign = (text: string) => createHmac('sha256', secret).update(text).digest('hex');

  shop.router.api('POST', '/telemetry/update-proof', async (request) => {
    const event = await readEvent(request);
    if (!event) return refusal(422, 'update_invalid');
    const now = clock.now();
    const end = now + proofLife;
    // Neither the hex hash nor the number contains a space, and base64url has no dot, so the
    // second step can split the token without doubt.
    const head = Buffer.from(`${event.hash} ${end}`).toString('base64url');
    return jsonAnswer({
      schema_version: 1,
      payload_hash: event.hash,
      proof: {
        token: `${head}.${sign(head)}`,
        server_time: instantText(now),
        expires_at: instantText(end),
      },
    });
  });

  shop.router.api('POST', '/telemetry/update-events', async (request): Promise<Answer> => {
    const event = await readEvent(request);
    if (!event) return refusal(422, 'update_invalid');
    const [head = '', signature] = request.header('x-zelvora-update-proof').split('.');
    const [hash, end] = Buffer.from(head, 'base64url').toString().split(' ');
    // The signature covers the end time too, so a changed time no longer fits it. Comparing the
    // hash keeps a proof from serving another event. A token without a dot has no signature and
    // fails here.
    if (signature !== sign(head) || hash !== event.hash) return refusal(403, 'update_context_denied');
    if (Number(end) <= clock.now()) return refusal(403, 'update_proof_expired');
    const { json } = event;
    if (Number(objectMap(json.target).version_code) > releases.newest)
      return refusal(409, 'update_target_unavailable');
    // An observed_at that cannot be read counts as the instant 0, and therefore as late.
    const isLate = clock.now() - (parseInstant(json.observed_at) ?? 0) > eventLife;
    const common = {
      schema_version: 1,
      intent_id: json.intent_id ?? null,
      payload_hash: event.hash,
      receipt_id: randomBytes(32).toString('hex'),
      target: json.target ?? null,
    };
    try {
      // The intent_id is the key and the whole event goes with it, so that an id which returns
      // with other content can be told from a repeat.
      const { answer, repeated } = answered.once('update-events', String(json.intent_id), json, () =>
        isLate
          ? {
              ...common,
              admission_state: 'not_admitted',
              terminal: true,
              code: 'update_observation_expired',
              http_status: 409,
              rejected_at: instantText(clock.now()),
            }
          : {
              ...common,
              admission_state: 'committed',
              disposition: 'admitted',
              received_at: instantText(clock.now()),
            },
      );
      // A late event is answered with 409 the first time and on a repeat. Otherwise the first
      // report gets 201 and a repeat 200.
      return jsonAnswer(answer, answer.terminal ? 409 : repeated ? 200 : 201);
    } catch (error) {
      if (error instanceof RequestIdReused) return refusal(409, 'update_intent_conflict');
      throw error;
    }
  });
}

async function readEvent(request: ShopRequest): Promise<{ json: JsonObject; hash: string } | undefined> {
  // The hash is taken from the parsed and rewritten event, so spaces in the body do not matter,
  // but the order of its members does. Both steps must therefore send them in the same order.
  const json = await request.json(4096);
  const isSound =
    isUuid(request.header('x-zelvora-update-session')) &&
    isUuid(json.intent_id) &&
    json.schema_version === 1 &&
    isJsonObject(json.target);
  // The phone writes an event in one way only, so its text can be made again.
  const hash = createHash('sha256').update(JSON.stringify(json)).digest('hex');
  // Both routes turn undefined into a 422.
  return isSound ? { json, hash } : undefined;
}
