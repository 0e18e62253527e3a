import { intValue, type JsonObject, objectList, objectMap, textForm } from '../base/json.ts';
import { Uri } from '../base/uri.ts';
import { catalogMediaUrl } from './catalog-media-url.ts';
import { ProductImage } from './product-image.ts';

const managedThumbnail =
  /^\/(?:public-media\/)?zv-(?:sku|product)-media\/[0-9]{1,12}\/[a-f0-9]{64}\/[123]\/(?:150|240|300|600|1200)\.webp$/;

/** A product's photos: its own list, else the one of the photo pipeline when that is about this very product. */
export function photosOf(json: JsonObject): readonly ProductImage[] {
  const own = readPhotos(json.images);
  if (own.length > 0) return own;
  const id = intValue(json.id);
  const pipeline = objectMap(json.product_photos);
  return id > 0 && objectMap(pipeline.identity).woocommerce_id === id ? readPhotos(pipeline.photos) : [];
}

/** The photo that stands for a product in lists: the one the shop chose, else its first. */
export function cardPhotoOf(json: JsonObject, photos: readonly ProductImage[]): ProductImage | undefined {
  for (const value of [json.card_image, objectMap(json.product_photos).card_image]) {
    const card = objectMap(value);
    if (Object.keys(card).length > 0) return new ProductImage(card);
  }
  // The listing chose one photo by its thumbnail: the card stays with it when the photos change their order.
  const chosen = managedIdentity(textForm(objectList(json.images)[0]?.thumbnail));
  const photo = chosen && photos.find((image) => managedIdentity(image.url) === chosen);
  return photo || photos[0];
}

/** The shop sends a picture of its own where it has no photo. */
export function isPlaceholderPhoto(address: string): boolean {
  return address.toLowerCase().includes('woocommerce-placeholder');
}

function readPhotos(value: unknown): ProductImage[] {
  return objectList(value)
    .map(ProductImage.fromJson)
    .filter((image) => image.url !== '');
}

/** The address of a managed photo without its rendition; nothing for other addresses. */
function managedIdentity(url: string): string | undefined {
  const uri = Uri.parse(catalogMediaUrl(url));
  if (!uri?.hasAuthority || !managedThumbnail.test(uri.path)) return undefined;
  const folder = uri.path.slice(0, uri.path.lastIndexOf('/') + 1);
  return uri.replace({ path: folder, query: null, fragment: null }).toString();
}
