import { type JsonObject, objectList, objectMap } from '../base/json.ts';
import { Product } from './product.ts';
import type { Teller } from './product-copy.ts';
import { ProductImage } from './product-image.ts';

const tileKeys = [
  'id',
  'parent_id',
  'type',
  'name',
  'display_name',
  'zelvora_condition',
  'sku',
  'part_number',
  'mpn',
  'manufacturer_part_number',
  'permalink',
  'is_in_stock',
  'stock_status',
  'stock_quantity',
  'is_purchasable',
  'prices',
  'attributes',
  'options',
  'variation_attributes',
  'variation_count',
  'model_codes',
  'photo_status',
];

/** Of each product, which never changes in place: a long list is compared and written more than once. */
const known = new WeakMap<JsonObject, JsonObject>();

/** As much of a product as tiles and cart lines show: no more than a listing says, also of one whose page was read. */
export function tileJson(json: JsonObject): JsonObject {
  let tile = known.get(json);
  if (!tile) {
    tile = makeTile(json);
    known.set(json, tile);
  }
  return tile;
}

function makeTile(json: JsonObject): JsonObject {
  const tile: JsonObject = {};
  for (const key of tileKeys) {
    const value = json[key];
    if (value !== undefined) tile[key] = value;
  }
  const codes = objectList(json.variations).map(({ id = null, sku = null, parent_id: parent }) => ({
    id,
    sku,
    ...(parent !== undefined && { parent_id: parent }),
  }));
  if (codes.length > 0) tile.variations = codes;
  const photo = cardPhoto(json);
  if (photo) tile.images = [photo];
  if (json.told_by) tile.told_by = 'tile' satisfies Teller;
  return tile;
}

/** The one photo that stands for the product, as the shop sent it. */
function cardPhoto(json: JsonObject): JsonObject | undefined {
  const own = objectList(json.images);
  const pipeline = objectMap(json.product_photos);
  if (own.length === 1 && !json.card_image && !pipeline.card_image) return own[0];
  const shown = new Product(json).cardImage?.url;
  if (!shown) return undefined;
  const photos = [objectMap(json.card_image), objectMap(pipeline.card_image), ...own];
  return [...photos, ...objectList(pipeline.photos)].find((photo) => new ProductImage(photo).url === shown);
}
