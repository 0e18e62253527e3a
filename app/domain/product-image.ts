import { isDigest } from '../base/digest.ts';
import { intValue, isJsonObject, type JsonObject, objectMap, textForm } from '../base/json.ts';
import { Uri } from '../base/uri.ts';
import { catalogMediaUrl } from './catalog-media-url.ts';

/** Owner, hash and variant in the path of a photo that the shop manages: equal in all renditions of one photo. */
const managedPath = /^\/zv-(?:sku|product)-media\/([^/]+)\/([a-f0-9]{64})\/([123])\//;
const boardCaptions: readonly unknown[] = ['نمای روی برد', 'نمای زیر برد'];

/** Names one photo file: 24 lower-case hexadecimal digits. */
export const captureIdShape = /^[a-f0-9]{24}$/;

/** One product photo with its renditions. Texts are empty and ids 0 where the shop gives none. */
export class ProductImage {
  /** The full-size photo. */
  readonly url: string;
  /** The same photo in card size, or `url` when there is no such rendition. */
  readonly thumbnailUrl: string;
  /** Every rendition of the same photo. */
  readonly renditionUrls: readonly string[];
  readonly alt: string;
  /** Says which side of a board is seen; only for photos that the shop verified. */
  readonly orientationCaption: string;
  readonly revision: string;
  readonly fullRevision: string;
  readonly background: 'grid' | 'white';
  readonly captureId: string;
  readonly slot: number;
  readonly photoKey: string;
  readonly viewerPhotoKey: string;
  /** The product that owns the photo; a model may show its parent's. */
  readonly sourceProductId: number;
  readonly sourceSku: string;
  readonly shareUrl: string;
  readonly shareOwnerId: number;

  constructor(json: JsonObject) {
    const renditions = isJsonObject(json.renditions) ? json.renditions : {};
    const rendition = (name: string) => {
      const entry = renditions[name];
      return isJsonObject(entry) ? entry : {};
    };

    this.url = firstUsable(
      rendition('full').url,
      json.src,
      json.asset_url,
      rendition('fallback').url,
      json.fallback_url,
    );
    const isSamePhoto = samePhotoAs(this.url);
    const smaller = [
      rendition('card').url,
      rendition('fallback').url,
      rendition('strip').url,
      json.thumbnail,
      json.thumbnail_url,
      json.medium,
    ].find((candidate) => firstUsable(candidate) !== '' && isSamePhoto(firstUsable(candidate)));
    this.thumbnailUrl = firstUsable(smaller, this.url);
    const addresses = Object.keys(renditions)
      .map((name) => textForm(rendition(name).url))
      .filter((address) => address !== '' && isSamePhoto(address));
    this.renditionUrls = [...new Set(addresses.map(catalogMediaUrl))];

    this.alt = textForm(json.alt);
    this.revision = textForm(json.revision);
    this.fullRevision = firstUsable(rendition('full').revision);
    this.background = json.background === 'grid' ? 'grid' : 'white';
    this.sourceProductId = intValue(json.source_product_id);
    this.sourceSku = firstUsable(json.source_sku, json.sku);
    const verified = this.sourceProductId > 0 && isDigest(json.revision);
    this.orientationCaption =
      verified && boardCaptions.includes(json.orientation_caption) ? textForm(json.orientation_caption) : '';
    const captureId = textForm(objectMap(json.file_identity).photo_id);
    this.captureId = captureIdShape.test(captureId) ? captureId : '';
    this.slot = intValue(json.slot);
    this.photoKey = firstUsable(json.photo_key);
    this.viewerPhotoKey = firstUsable(json.viewer_photo_key);
    this.shareUrl = firstUsable(json.share_url);
    this.shareOwnerId = intValue(json.share_owner_id);
  }

  static readonly fromJson = (json: JsonObject): ProductImage => new ProductImage(json);

  /** The address that the photo was read from. */
  get sourceUrl(): string {
    return this.url;
  }

  /** Names the captured photo in every list and rendition; nothing for photos without such an identity. */
  get capture(): string | undefined {
    return this.sourceProductId > 0 && this.captureId
      ? `${this.sourceProductId}:${this.captureId}`
      : undefined;
  }

  /** As long as this stays equal, the page or card of that product shows the same photo. */
  retentionKey(productId: number): string {
    return `${productId}/${this.capture ?? this.url}`;
  }
}

/** The first value that says something as text, trimmed; the word "null" says nothing. */
function firstUsable(...candidates: unknown[]): string {
  for (const candidate of candidates) {
    const text = textForm(candidate).trim();
    if (text !== '' && text !== 'null') return text;
  }
  return '';
}

/** Tells renditions of a managed photo from other photos; an address of any other form vouches for itself. */
function samePhotoAs(url: string): (address: string) => boolean {
  const uri = Uri.parse(url);
  const identity = uri && managedPath.exec(uri.path);
  if (!identity) return () => true;
  // Nearly always all renditions stand in one folder, written alike.
  const folder = url.slice(0, url.lastIndexOf(identity[0]) + identity[0].length);
  return (address) => {
    if (address.startsWith(folder)) return uri.hasAuthority;
    const other = Uri.parse(address);
    if (!other || !uri.hasAuthority || !other.hasAuthority) return false;
    const match = managedPath.exec(other.path);
    return (
      match !== null &&
      other.scheme === uri.scheme &&
      other.host === uri.host &&
      other.port === uri.port &&
      match[1] === identity[1] &&
      match[2] === identity[2] &&
      match[3] === identity[3]
    );
  };
}
