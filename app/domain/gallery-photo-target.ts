import { decodeBase64Url } from '../base/base64.ts';
import { buildSettings } from '../base/build-settings.ts';
import { isDigest } from '../base/digest.ts';
import { decodeUtf8 } from '../base/json.ts';
import { Uri } from '../base/uri.ts';
import type { ProductImage } from './product-image.ts';

const managed = /^\/zv-(product|sku)-media\/([0-9]+)\/([a-f0-9]{64})\/([123])\/[0-9]+\.(?:webp|jpg)$/;
const upload = /^\/(?:wp-content\/uploads\/)?([0-9]{4}\/[0-9]{2}\/[^/]+\.(?:jpe?g|png|webp|avif|gif))$/i;
const signed = /^\/gallery\/1\.([1-9][0-9]{0,9})\.([A-Za-z0-9_-]{1,1800})\.([A-Za-z0-9_-]{8,180})\/?$/;
const longestKey = 512;

/** A photo that can be shared, kept or reported: its address, its owner and its key have been found to agree. */
export class GalleryPhotoTarget {
  /** The product that owns the photo. */
  readonly productId: number;
  readonly pictureKey: string;
  readonly source: Uri;
  readonly shareUrl: Uri;

  private constructor(productId: number, pictureKey: string, source: Uri, shareUrl: Uri) {
    this.productId = productId;
    this.pictureKey = pictureKey;
    this.source = source;
    this.shareUrl = shareUrl;
  }

  /** The target of a photo in the gallery of a product; nothing for a photo that offers no actions. */
  static resolve(image: ProductImage, productId: number): GalleryPhotoTarget | undefined {
    const id = image.sourceProductId > 0 ? image.sourceProductId : productId;
    const key = image.viewerPhotoKey;
    if (id <= 0 || key.length < 1 || key.length > longestKey) return undefined;
    const source = Uri.parse(image.sourceUrl);
    if (!source || !isShopPhotoAddress(source) || keyOfSource(image, source, id) !== key) return undefined;
    const share = image.shareOwnerId === id ? Uri.parse(image.shareUrl) : undefined;
    const shareUrl = share && isShareOf(share, id, key) ? share : productPagePhoto(id, key);
    return new GalleryPhotoTarget(id, key, source, shareUrl);
  }
}

function productPagePhoto(id: number, key: string): Uri {
  const fragment = `photo=${encodeURIComponent(key.toWellFormed())}`;
  return Uri.https(buildSettings.storeHost, `/${id}`).replace({ fragment });
}

/** Whether something of the shop's photos can lie at an address, whatever it may be. */
export function isShopPhotoAddress(uri: Uri): boolean {
  return (
    uri.scheme === 'https' &&
    uri.port === 443 &&
    uri.userInfo === undefined &&
    uri.fragment === undefined &&
    (uri.host === buildSettings.storeHost || uri.host === buildSettings.mediaHost)
  );
}

/** The only key that a photo at this address can have; nothing when the address is not this product's. */
function keyOfSource(image: ProductImage, source: Uri, id: number): string | undefined {
  const match = source.host === buildSettings.mediaHost ? managed.exec(source.path) : null;
  if (!match) {
    const file = upload.exec(source.path)?.[1];
    return file && `upload/${file}`;
  }
  const [, kind, owner, hash, slot] = match;
  if (owner !== (kind === 'sku' ? image.sourceSku : String(id))) return undefined;
  if (image.slot !== 0 && String(image.slot) !== slot) return undefined;
  if (image.revision !== '' && image.revision !== hash) return undefined;
  if (image.fullRevision !== '' && image.fullRevision !== hash) return undefined;
  if (image.photoKey === '') return `${id}/${slot}/${hash}`;
  // A photo key outlives renditions, so it only counts on a photo that says everything about itself.
  const isComplete = image.sourceProductId === id && String(image.slot) === slot && image.revision === hash;
  return isComplete && isDigest(image.photoKey) ? `${id}/${slot}/${image.photoKey}` : undefined;
}

function isShareOf(share: Uri, id: number, key: string): boolean {
  if (!isShopPhotoAddress(share) || share.host !== buildSettings.mediaHost || share.query !== undefined)
    return false;
  const match = signed.exec(share.path);
  if (match?.[1] !== String(id)) return false;
  const payload = decodeBase64Url(match[2] ?? '');
  return payload !== undefined && decodeUtf8(payload) === key;
}
