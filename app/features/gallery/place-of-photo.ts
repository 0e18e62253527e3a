import type { ProductImage } from '../../domain/product-image.ts';

/** Where a photo lies in a newer list, -1 when it has gone. One that the shop has put in twice stays at its place. */
export function placeOfPhoto(
  images: readonly ProductImage[],
  isIt: (image: ProductImage) => boolean,
  before: number,
): number {
  const there = images[before];
  return there && isIt(there) ? before : images.findIndex(isIt);
}
