/*
 * Hands out single-use tokens over GET and takes photo requests over POST, at one path where the
 * action field tells them apart. Tokens live in memory, while accepted requests go into a table. A
 * visitor is known only by the remote address. The POST checks run in a fixed order, and the first
 * that fails decides the answer.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { buildSettings } from '../../app/base/build-settings.ts';
import type { JsonObject } from '../../app/base/json.ts';
import { type Answer, jsonAnswer } from '../http/answer.ts';
import type { Shop } from '../shop.ts';

const path = '/wp-admin/admin-ajax.php';
const nonceLife = 600_000;
/**
 * Counted for each visitor over the past 24 hours, not by calendar day.
 */
const perDay = 20;
const day = 86_400_000;

/** Visitors ask for a photo of a product that has none. Each request needs a nonce, a token for one use. */
export function photoRequestRoutes(shop: Shop): void {
  /** Tokens not used yet: whose they are and when they end. */
  const nonces = new Map<string, { visitor: string; end: number }>();
  // The primary key allows one request for each visitor and product, and the time in "at" serves
  // the daily limit.
  shop.database.define(`CREATE TABLE IF NOT EXISTS photo_requests (
    visitor TEXT NOT NULL, product INTEGER NOT NULL, id TEXT NOT NULL, at INTEGER NOT NULL,
    PRIMARY KEY (visitor, product)) WITHOUT ROWID`);
  shop.switches.declare({
    photo_request_state_changed: 'A photo request is refused: a photo exists by now',
    photo_request_limit: 'A photo request is refused: too many',
  });

  shop.router.add('GET', path, (request) => {
    if (request.query.get('action') !== 'zelvora_media_session') return refused(400, 'unknown_action');
    const now = shop.clock.now();
    // Tokens that were never used are cleared here, whenever a new one is issued, which keeps the
    // map from growing without end.
    for (const [nonce, { end }] of nonces) if (end <= now) nonces.delete(nonce);
    const nonce = randomBytes(18).toString('base64url');
    nonces.set(nonce, { visitor: request.remoteAddress, end: now + nonceLife });
    return success({ photoRequestNonce: nonce });
  });

  shop.router.add('POST', path, async (request) => {
    const form = await request.form(8192);
    if (form.get('action') !== 'zelvora_request_product_photo') return refused(400, 'unknown_action');
    if (request.header('origin') !== `https://${buildSettings.storeHost}`)
      return refused(403, 'photo_request_forbidden');
    const visitor = request.remoteAddress;
    const now = shop.clock.now();
    const nonce = nonces.get(form.get('nonce') ?? '');
    // The token is removed before it is judged, so one sent from the wrong address or too late is
    // spent as well. A token issued at time 0 is refused from 600000 on.
    nonces.delete(form.get('nonce') ?? '');
    if (!nonce || nonce.visitor !== visitor || nonce.end <= now)
      return refused(403, 'photo_request_forbidden');
    const product = shop.catalog.product(Number(form.get('product_id')));
    if (!product) return refused(404, 'photo_request_unavailable');
    if (product.photoCount > 0 || shop.switches.take('photo_request_state_changed'))
      return refused(409, 'photo_request_state_changed');
    const known = shop.database.one(
      'SELECT id FROM photo_requests WHERE visitor = ? AND product = ?',
      visitor,
      product.id,
    );
    // Comes before the limit, so a visitor who has used up the day's requests still gets the known
    // id for a repeated one.
    if (known) return success({ request_id: String(known.id), product_id: product.id });
    const recent = shop.database.one(
      'SELECT count(*) AS n FROM photo_requests WHERE visitor = ? AND at > ?',
      visitor,
      now - day,
    );
    // With 19 recent requests the next is stored as the twentieth; with 20 it is refused. A
    // request exactly one day old no longer counts.
    if (Number(recent?.n) >= perDay || shop.switches.take('photo_request_limit'))
      return refused(429, 'photo_request_limit');
    const id = randomUUID();
    shop.database.run(
      'INSERT INTO photo_requests (visitor, product, id, at) VALUES (?, ?, ?, ?)',
      visitor,
      product.id,
      id,
      now,
    );
    return success({ request_id: id, product_id: product.id });
  });
}

function success(data: JsonObject): Answer {
  return jsonAnswer({ success: true, data }, 200, { 'cache-control': 'no-store' });
}

function refused(status: number, code: string): Answer {
  return jsonAnswer({ success: false, data: { code } }, status, { 'cache-control': 'no-store' });
}
