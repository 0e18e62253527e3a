import type { JsonObject } from '../base/json.ts';

/** What a product page shows of the product itself, as opposed to its price and stock. */
const presentationKeys = [
  'name',
  'display_name',
  'zelvora_condition',
  'part_number',
  'manufacturer_part_number',
  'mpn',
  'description',
  'short_description',
  'description_source_product_id',
  'short_description_source_product_id',
  'images',
  'card_image',
  'photo_status',
  'product_photos',
  'content_quality',
  'content_presentation_resolved',
  'pinout',
  'pinout_applicability',
];

/** A product page's data brought up to date: a presentation that the shop has resolved stays as it was. */
export function mergeProductPresentationSnapshot(snapshot: JsonObject, update: JsonObject): JsonObject {
  const result = { ...snapshot, ...update };
  if (snapshot.content_presentation_resolved !== true) return result;
  for (const key of presentationKeys) {
    const kept = snapshot[key];
    if (kept === undefined) delete result[key];
    else result[key] = kept;
  }
  return result;
}
