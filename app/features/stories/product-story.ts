import { buildSettings } from '../../base/build-settings.ts';
import { isDigest } from '../../base/digest.ts';
import { parseInstant } from '../../base/instant.ts';
import { intValue, type JsonObject, objectList, objectMap } from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';
import { ProductImage } from '../../domain/product-image.ts';
import { ProductStoryArtwork } from './product-story-artwork.ts';
import { isWebAddress, webAddress } from './web-address.ts';

const utcShape = /^(\d{4}-\d{2}-\d{2})T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d(?:\.\d{1,6})?(?:Z|\+00:00)$/;
const mostShown = 6;
const mostFrames = 3;
const longestLabel = 64;
const usualLabel = 'مشاهده محصول';
const photoHosts: readonly string[] = [buildSettings.mediaHost, buildSettings.storeHost];

type Window = Pick<ProductStory, 'id' | 'publishedAt' | 'expiresAt'>;

/** Gets a product ready and returns the function that shows it; fails when it can't be had. */
export type ProductOpener = (productId: number) => Promise<() => void>;

/** A close look at one product, as the shop has published it. There are only stories that are fit to be shown. */
export class ProductStory {
  /** Names the publication. */
  readonly id: string | undefined;
  /** The first moment in which it may be seen, and the first in which it no longer may; both or none. */
  readonly publishedAt: number | undefined;
  readonly expiresAt: number | undefined;
  /** Addresses of further photos. */
  readonly frames: readonly string[];
  readonly productId: number;
  readonly title: string;
  readonly caption: string;
  readonly mediaNote: string;
  /** On the button that opens the product. */
  readonly actionLabel: string;
  readonly image: ProductImage;
  readonly artwork: ProductStoryArtwork | undefined;

  private constructor(
    entry: JsonObject,
    { id, publishedAt, expiresAt }: Window,
    photo: { readonly image: ProductImage; readonly frames: readonly string[] },
  ) {
    this.id = id;
    this.publishedAt = publishedAt;
    this.expiresAt = expiresAt;
    this.frames = photo.frames;
    this.productId = intValue(entry.product_id);
    this.title = readText(entry.title);
    this.caption = readText(entry.caption);
    this.mediaNote = readText(entry.media_note);
    this.actionLabel = readLabel(entry.cta_label);
    this.image = photo.image;
    this.artwork = ProductStoryArtwork.parse(objectMap(entry.showcase), this.productId, photo.image.revision);
  }

  /** The first stories of this moment, as the shop has ordered them. A publication that comes twice is left out altogether. */
  static fromFeed(feed: unknown, { now }: { now: number }): ProductStory[] {
    const entries = objectList(feed).filter(({ kind }) => kind === 'product_story');
    const ids = entries.map(({ story_id }) => publicationId(story_id));
    return entries
      .map((entry) => ProductStory.parse(entry, now))
      .filter((story) => story !== undefined)
      .filter(({ id }) => id === undefined || ids.indexOf(id) === ids.lastIndexOf(id))
      .slice(0, mostShown);
  }

  /** Nothing for an entry that is malformed, not reviewed, not published or not to be seen now. */
  static parse(entry: JsonObject, now: number): ProductStory | undefined {
    const productId = intValue(entry.product_id);
    if (entry.kind !== 'product_story' || productId <= 0) return undefined;
    if (typeof entry.title !== 'string' || readText(entry.title) === '') return undefined;
    const window = readWindow(entry);
    const image = window && readPhoto(objectMap(entry.media), productId);
    const frames = image && readFrames(entry.photo_frames, image);
    if (!frames) return undefined;
    const story = new ProductStory(entry, window, { image, frames });
    return story.visibleAt(now) ? story : undefined;
  }

  visibleAt(now: number): boolean {
    if (this.publishedAt !== undefined && now < this.publishedAt) return false;
    return this.expiresAt === undefined || now < this.expiresAt;
  }

  /** A notice names a publication; one without an end of its own is never opened by it. */
  canOpenFromAlert(id: unknown, now: number): boolean {
    return (
      publicationId(id) !== undefined &&
      id === this.id &&
      this.publishedAt !== undefined &&
      this.expiresAt !== undefined &&
      this.visibleAt(now)
    );
  }
}

/** Nothing when a part of it can't be read or is missing. */
function readWindow({ story_id, published_at, expires_at }: JsonObject): Window | undefined {
  const id = publicationId(story_id);
  const publishedAt = timestamp(published_at);
  const expiresAt = timestamp(expires_at);
  const isUnread = (given: unknown, read: unknown) =>
    given !== undefined && given !== null && read === undefined;
  if (isUnread(story_id, id) || isUnread(published_at, publishedAt) || isUnread(expires_at, expiresAt)) {
    return undefined;
  }
  if (publishedAt === undefined && expiresAt === undefined) return { id, publishedAt, expiresAt };
  if (publishedAt === undefined || expiresAt === undefined) return undefined;
  return id !== undefined && expiresAt > publishedAt ? { id, publishedAt, expiresAt } : undefined;
}

function readPhoto(media: JsonObject, productId: number): ProductImage | undefined {
  const image = ProductImage.fromJson(media);
  const isFit =
    image.sourceProductId === productId &&
    isDigest(image.revision) &&
    media.review_status === 'reviewed' &&
    media.publication_status === 'published' &&
    isWebAddress(image.url) &&
    isWebAddress(image.thumbnailUrl);
  return isFit ? image : undefined;
}

/** All of them or nothing. */
function readFrames(value: unknown, { url, thumbnailUrl }: ProductImage): readonly string[] | undefined {
  const frames: unknown = value ?? [];
  if (!Array.isArray(frames) || frames.length > mostFrames) return undefined;
  const isFit = (frame: unknown, index: number): frame is string =>
    typeof frame === 'string' &&
    isShopPhoto(frame) &&
    frame !== url &&
    frame !== thumbnailUrl &&
    frames.indexOf(frame) === index;
  return frames.every(isFit) ? [...frames] : undefined;
}

function isShopPhoto(address: string): boolean {
  const uri = webAddress(address);
  return (
    uri !== undefined &&
    photoHosts.includes(uri.host) &&
    uri.port === 443 &&
    uri.fragment === undefined &&
    uri.path !== ''
  );
}

function readLabel(value: unknown): string {
  const label = typeof value === 'string' ? readText(value) : '';
  return label === '' || [...label].length > longestLabel ? usualLabel : label;
}

function readText(value: unknown): string {
  return plainText(value).trim();
}

function publicationId(value: unknown): string | undefined {
  return isDigest(value) ? value : undefined;
}

/** Milliseconds since 1970. A day that the calendar does not have is refused. */
function timestamp(value: unknown): number | undefined {
  if (typeof value !== 'string') return undefined;
  const day = utcShape.exec(value)?.[1];
  const time = parseInstant(value);
  if (day === undefined || time === undefined) return undefined;
  return new Date(time).toISOString().startsWith(day) ? time : undefined;
}
