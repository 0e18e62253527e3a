import type { JsonObject } from '../base/json.ts';
import { sameJson } from '../base/same-json.ts';

/** What a product page shows of the product itself, as opposed to its price and stock. */
const presentationKeys: ReadonlySet<string> = new Set([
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
]);

/**
 * Merges newer data into that of a product's page: a presentation that the shop has resolved stays as it was. Gives the
 * very snapshot when nothing is new.
 */
export function mergeProductPresentationSnapshot(snapshot: JsonObject, update: JsonObject): JsonObject {
  const isResolved = snapshot.content_presentation_resolved === true;
  const news = Object.entries(update).filter(
    ([key, value]) => !(isResolved && presentationKeys.has(key)) && !sameJson(value, snapshot[key]),
  );
  return news.length === 0 ? snapshot : { ...snapshot, ...Object.fromEntries(news) };
}
