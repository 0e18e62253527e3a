import { isDigest } from '../../base/digest.ts';
import { intValue, type JsonObject, objectMap, textForm } from '../../base/json.ts';
import { isWebAddress } from './web-address.ts';

const recipe = 'unaltered-source-canvas-framing-vector-layout-v2';
const mostBytes = 2_097_152;
const mostPixels = 8192;

/** The photo of a story, framed by the shop for it: shown in place of the photo itself. */
export class ProductStoryArtwork {
  readonly fullUrl: string;
  readonly thumbnailUrl: string;
  /** Of the full rendition, in pixels; the small one has the same shape. */
  readonly width: number;
  readonly height: number;

  private constructor(full: Rendition, thumbnail: Rendition) {
    this.fullUrl = full.url;
    this.thumbnailUrl = thumbnail.url;
    this.width = full.width;
    this.height = full.height;
  }

  /** Nothing unless it was made of this very revision of the product's photo. */
  static parse(showcase: JsonObject, productId: number, revision: string): ProductStoryArtwork | undefined {
    const isOfPhoto =
      intValue(showcase.source_product_id) === productId &&
      showcase.source_revision === revision &&
      showcase.recipe === recipe;
    const full = readRendition(showcase.full);
    const thumbnail = readRendition(showcase.thumbnail);
    if (!isOfPhoto || !full || !thumbnail) return undefined;
    if (full.width * thumbnail.height !== full.height * thumbnail.width) return undefined;
    return new ProductStoryArtwork(full, thumbnail);
  }
}

interface Rendition {
  readonly url: string;
  readonly width: number;
  readonly height: number;
}

function readRendition(value: unknown): Rendition | undefined {
  const json = objectMap(value);
  const url = textForm(json.url);
  const width = intValue(json.width);
  const height = intValue(json.height);
  const isValid =
    isWebAddress(url) &&
    typeof json.sha256 === 'string' &&
    isDigest(json.sha256) &&
    json.mime === 'image/webp' &&
    isWithin(intValue(json.bytes), mostBytes) &&
    isWithin(width, mostPixels) &&
    isWithin(height, mostPixels);
  return isValid ? { url, width, height } : undefined;
}

function isWithin(value: number, most: number): boolean {
  return value > 0 && value <= most;
}
