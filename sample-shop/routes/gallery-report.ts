/*
 * Takes reports about product photos through a single path. GET hands out a nonce, and each POST
 * uses one up, whether it sends a report or asks how an earlier one fares. A report goes through
 * checks of its id, photo and text before it is recorded in `shop.answered` under its request id.
 * The receipt is computed from that id, so a later question can be verified without storing it.
 * Switches bring about the refusals and a late failure.
 */
import { randomBytes } from 'node:crypto';
import type { JsonObject } from '../../app/base/json.ts';
import { hexDigest, photoAddress, photosOf, photoWidths, viewerPhotoKey } from '../catalog/photos.ts';
import { type Answer, jsonAnswer, refusal } from '../http/answer.ts';
import type { Shop } from '../shop.ts';

const path = '/wp-json/zelvora/v1/gallery-report';
const scope = 'gallery-report';
const hour = 3_600_000;

/** Shoppers' reports about a photo. The first answer says "queued"; the next question finds it accepted. */
export function galleryReportRoutes(shop: Shop): void {
  // Each nonce with the instant at which it ends, an hour after it was issued.
  const nonces = new Map<string, number>();
  shop.switches.declare({
    media_identity_conflict: 'A photo report is refused: the photo has changed',
    report_rate_limited: 'A photo report is refused: too many',
    report_invalid_text: 'A photo report is refused: its text',
    report_failed: 'A queued photo report turns out to have failed',
  });

  shop.router.add('GET', path, () => {
    const now = shop.clock.now();
    for (const [nonce, end] of nonces) if (end <= now) nonces.delete(nonce);
    const nonce = randomBytes(5).toString('hex');
    nonces.set(nonce, now + hour);
    return jsonAnswer({ nonce }, 200, { 'cache-control': 'no-store' });
  });

  shop.router.add('POST', path, async (request): Promise<Answer> => {
    const { nonce, request_id: id, operation, ...body } = await request.json(8192);
    const end = nonces.get(String(nonce));
    // Removed before anything is judged, so even a request that is refused below has spent its
    // nonce and the client must fetch another.
    nonces.delete(String(nonce));
    if (end === undefined || end <= shop.clock.now()) return refusal(403, 'report_nonce_invalid');
    if (typeof id !== 'string' || !/^[a-f0-9]{32}$/.test(id)) return refusal(400, 'report_invalid');
    if (operation === 'status') return status(id, body.receipt);
    if (operation !== 'report') return refusal(400, 'report_invalid');
    // A repeated report is treated as a question about the first one: it gets the status instead
    // of "queued", and its photo and text are not checked again.
    if (shop.answered.find(scope, id)) return status(id, hexDigest('report', id));
    // The refusals from here on record nothing, so the client may correct the report and send it
    // under the same id. The switch stands first and is therefore used up even if the photo does
    // not match either.
    if (shop.switches.take('media_identity_conflict') || !isPhoto(shop, body))
      return refusal(409, 'media_identity_conflict');
    if (shop.switches.take('report_rate_limited')) return refusal(429, 'report_rate_limited');
    if (shop.switches.take('report_invalid_text') || !isReadable(body.text))
      return refusal(422, 'report_invalid_text');
    const queued = { request_id: id, status: 'queued', receipt: hexDigest('report', id) };
    // Recording the id is what lets `status` find the report later.
    return jsonAnswer(shop.answered.once(scope, id, body, () => queued).answer);
  });

  // Declared after the handler that uses it, which works because handlers run only once this
  // function has finished.
  const status = (id: string, receipt: unknown): Answer => {
    // An unknown id and a wrong receipt get the same answer.
    if (!shop.answered.find(scope, id) || receipt !== hexDigest('report', id))
      return refusal(404, 'report_not_found');
    return jsonAnswer({
      request_id: id,
      status: shop.switches.take('report_failed') ? 'failed' : 'accepted',
    });
  };
}

/**
 * The lower limit ignores blanks at both ends, the upper one counts them: "  ab  " is too short.
 */
function isReadable(text: unknown): boolean {
  return typeof text === 'string' && text.trim().length >= 3 && text.length <= 2000;
}

/** Whether the report names a photo that the product (or one of its models) still has. */
function isPhoto(shop: Shop, { product_id: id, picture_key: key, source }: JsonObject): boolean {
  if (typeof id !== 'number') return false;
  const owner = shop.catalog.models.get(id);
  // The id may belong to a product or to a model; a model leads to its family.
  const product = shop.catalog.product(id) ?? owner?.family;
  if (!product) return false;
  // Photos may belong to another product, named by `photoOwner`; if that one cannot be found, the
  // product itself is used.
  const family = shop.catalog.products.get(product.photoOwner) ?? product;
  // For a model its own photos count as well as those of the family. Key and source must fit the
  // same photo, but the source may be its address in any of the offered widths, as the client
  // reports the size it was showing.
  return [...photosOf(family), ...(owner ? photosOf(product, owner.model) : [])].some(
    (photo) =>
      viewerPhotoKey(photo) === key && photoWidths.some((width) => photoAddress(photo, width) === source),
  );
}
