import type { ProductImage } from '../../domain/product-image.ts';

/**
 * The photos of a gallery with stable keys: one keeps its name in every later list that holds it, also when the shop
 * has told more of it by then.
 */
export class NamedPhotos {
  readonly images: readonly ProductImage[];
  /** No two are alike, though the shop may have put a photo in twice. */
  readonly names: readonly string[];

  constructor(images: readonly ProductImage[], photoOwner: number, before?: NamedPhotos) {
    const known = before ? before.images.map((image, at) => ({ image, name: before.names[at] ?? '' })) : [];
    const taken = new Set(before?.names);
    this.images = images;
    this.names = images.map((image) => {
      const at = known.findIndex((other) => isSamePhoto(other.image, image));
      const [found] = at < 0 ? [] : known.splice(at, 1);
      const name = found?.name ?? unused(image.retentionKey(photoOwner), taken);
      taken.add(name);
      return name;
    });
  }
}

/** Lists tell less of a photo than its product does: without a capture on both sides, the address names it. */
function isSamePhoto(one: ProductImage, other: ProductImage): boolean {
  return one.capture && other.capture ? one.capture === other.capture : one.url === other.url;
}

function unused(name: string, taken: ReadonlySet<string>): string {
  let [free, count] = [name, 0];
  while (taken.has(free)) free = `${name}#${++count}`;
  return free;
}
