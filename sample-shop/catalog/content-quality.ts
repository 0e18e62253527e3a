/*
 * Judges whether a product has a photo, a description and a pinout, and puts the verdict into one
 * JSON report. The list of gaps, the outcome and the requestable flag are derived from the states
 * of these three fields. A digest over the id and the fields becomes the revision and also ends
 * the snapshot token, so a changed field changes both.
 */
import { instantText } from '../../app/base/instant.ts';
import type { JsonObject, JsonValue } from '../../app/base/json.ts';
import { hasDescription } from './description.ts';
import { hexDigest } from './photos.ts';
import { pinoutOf } from './pinout.ts';
import type { ShopModel, ShopProduct } from './shop-product.ts';
import { specialCases } from './special-cases.ts';

/**
 * Milliseconds. The validity below ends at a UTC midnight, more than two and at most three days
 * after now.
 */
const day = 86_400_000;

/** What the shop knows of a page's content: what is there, what is missing and may be asked for. */
export function contentQuality(product: ShopProduct, model: ShopModel | undefined, now: number): JsonObject {
  // With a model, the report carries the model's id, while research_parent_id still names the
  // product.
  const id = model?.id ?? product.id;
  const pinout = pinoutOf(product, id);
  // A photo of either the product or the model is enough. The trouble is looked at only when both
  // have none, and "unknown" is not a gap, so it makes nothing requestable.
  const image =
    product.photoCount > 0 || (model?.photoCount ?? 0) > 0
      ? { state: 'present', reason: 'gallery_available' }
      : product.photoTrouble === 'unavailable'
        ? { state: 'unknown', reason: 'unavailable_projection' }
        : { state: 'missing', reason: 'confirmed_none' };
  const fields: Record<string, Record<string, JsonValue>> = {
    image,
    description: hasDescription(product)
      ? { state: 'present', reason: 'authored_text' }
      : { state: 'missing', reason: 'empty' },
    pinout: pinout
      ? {
          state: 'present',
          reason: 'normalized_pinout',
          source_product_id: pinout.source_product_id ?? id,
          revision: pinout.revision ?? '',
        }
      : product.article.part === specialCases.noPinout.part
        ? { state: 'missing', reason: 'required_unavailable' }
        : { state: 'not_applicable', reason: 'editorial_not_applicable' },
  };
  const missing = Object.entries(fields).flatMap(([name, field]) =>
    field.state === 'missing' ? [`missing_${name}`] : [],
  );
  const unknown = Object.values(fields).some((field) => field.state === 'unknown');
  // The time stays out of the digest, or the revision would change without any change of content.
  const revision = hexDigest('content', id, JSON.stringify(fields));
  return {
    policy_version: 1,
    product_id: id,
    research_parent_id: product.id,
    revision,
    requestable: missing.length > 0,
    fields,
    assessed_fields: ['image', 'description', 'pinout'],
    missing,
    outcome: missing.length > 0 ? 'content_gap' : unknown ? 'unknown' : 'content_ready',
    snapshot_token: `${Buffer.from(`${id}`).toString('base64url')}.${revision}`,
    // Whole days, so that the same content keeps the same entity tag.
    valid_until: instantText((Math.floor(now / day) + 3) * day),
  };
}
