import { FormatError } from '../../base/errors.ts';
import { isJsonObject } from '../../base/json.ts';
import { BoardPinout } from '../../domain/board-pinout.ts';
import type { Product } from '../../domain/product.ts';
import { ContentQuality } from '../../features/content-demand/content-quality.ts';

interface Representation {
  readonly quality: ContentQuality | undefined;
  readonly pinout: BoardPinout | undefined;
}

const nothing: Representation = { quality: undefined, pinout: undefined };

/** Pages ask with every redraw; a product never changes. */
const known = new WeakMap<Product, Representation>();

/** The shop's judgement of a product's content, as long as the product shows what the judgement says. */
export function renderedQuality(product: Product): ContentQuality | undefined {
  return representationOf(product).quality;
}

/** The pinout that came with the product, when it is the one that the shop has judged. */
export function pinoutSnapshot(product: Product): BoardPinout | undefined {
  return representationOf(product).pinout;
}

/** Two readings of the same content; two products without a judgement count as such too. */
export function isSameRepresentation(a: ContentQuality | undefined, b: ContentQuality | undefined): boolean {
  return a?.revision === b?.revision && a?.snapshotToken === b?.snapshotToken;
}

function representationOf(product: Product): Representation {
  let representation = known.get(product);
  if (!representation) {
    representation = read(product);
    known.set(product, representation);
  }
  return representation;
}

function read(product: Product): Representation {
  const { content_quality: json } = product.json;
  if (!product.hasResolvedPresentation || !isJsonObject(json)) return nothing;
  const quality = ifSound(() => ContentQuality.fromJson(json, product.id));
  if (!quality) return nothing;
  const isEmptied =
    !quality.requestable &&
    quality.fields.get('description')?.state === 'present' &&
    product.description.trim() === '' &&
    product.summary.trim() !== '';
  if (quality.fields.get('pinout')?.state !== 'present')
    return isEmptied ? nothing : { quality, pinout: undefined };
  const pinout = readPinout(product, quality);
  return pinout && !isEmptied ? { quality, pinout } : nothing;
}

function readPinout(product: Product, quality: ContentQuality): BoardPinout | undefined {
  const field = quality.fields.get('pinout');
  const { pinout } = product.json;
  const isJudged =
    isJsonObject(pinout) &&
    pinout.source_product_id === field?.sourceProductId &&
    pinout.revision === field?.revision;
  return isJudged ? ifSound(() => BoardPinout.fromJson(pinout, product.id)) : undefined;
}

/** Nothing for data that does not have its form. */
function ifSound<T>(parse: () => T): T | undefined {
  try {
    return parse();
  } catch (error) {
    if (error instanceof FormatError) return undefined;
    throw error;
  }
}
