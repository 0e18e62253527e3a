import type { ProductImage } from '../../domain/product-image.ts';

/** A name for each photo of a list, which it keeps in later lists. The shop may have put a photo in twice. */
export function uniquePhotoKeys(images: readonly ProductImage[], photoOwner: number): readonly string[] {
  const counts = new Map<string, number>();
  return images.map((image) => {
    const key = image.retentionKey(photoOwner);
    const count = counts.get(key) ?? 0;
    counts.set(key, count + 1);
    return count === 0 ? key : `${key}#${count}`;
  });
}
