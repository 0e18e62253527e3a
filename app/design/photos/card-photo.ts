import type { Product } from '../../domain/product.ts';
import type { ProductImage } from '../../domain/product-image.ts';
import type { ProductPhotoStage } from '../../domain/product-photo-stage.ts';

/** Tells how far the shop is with a photo of a product. */
export type PhotoStageOf = (
  product: Product,
  photo: ProductImage | undefined,
) => ProductPhotoStage | undefined;

/**
 * The photo that a card shows after its product was read anew. A card stays with the photo that it chose as
 * long as that makes sense, and follows one that is still being prepared.
 */
export function nextCardPhoto(
  current: ProductImage | undefined,
  before: Product,
  product: Product,
  stageOf: PhotoStageOf,
): ProductImage | undefined {
  const next = product.cardImage;
  if (product.id !== before.id) return next;
  const capture = current?.capture;
  if (capture === undefined && current && next && next.url !== current.url) return current;
  const isPrepared = stageOf(product, current) !== undefined;
  if (!next && (product.photoStatus === 'temporarily_unavailable' || isPrepared)) return current;
  if (capture !== undefined && next?.capture !== capture && isPrepared) {
    const same = product.images.filter((image) => image.capture === capture);
    return same.length === 1 ? same[0] : current;
  }
  return next;
}
