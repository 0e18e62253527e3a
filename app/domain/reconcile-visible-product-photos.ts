import type { ProductImage } from './product-image.ts';

/**
 * Takes a fresh photo list into a gallery that is on screen: photos keep their places and become their fresh
 * form, new ones come last, and `keep` decides about a captured photo that the fresh list no longer holds.
 */
export function reconcileVisibleProductPhotos(
  visible: readonly ProductImage[],
  fresh: readonly ProductImage[],
  keep: (photo: ProductImage) => boolean,
): ProductImage[] {
  const remaining = [...fresh];
  const result: ProductImage[] = [];
  for (const photo of visible) {
    const { capture } = photo;
    const freshCount = fresh.filter((other) => other.capture === capture).length;
    const isUnique =
      capture !== undefined &&
      freshCount <= 1 &&
      visible.filter((other) => other.capture === capture).length === 1;
    const at = remaining.findIndex(
      isUnique && freshCount === 1
        ? (other) => other.capture === capture
        : (other) => other.url === photo.url,
    );
    if (at >= 0) result.push(...remaining.splice(at, 1));
    else if (!isUnique || keep(photo)) result.push(photo);
  }
  return [...result, ...remaining];
}
