import type { Product } from '../../domain/product.ts';
import { previewDecodeWidth } from './loading/image-attempt.ts';
import type { ImageSource } from './loading/image-layer.ts';

/** Preloads the photo of a product's card, so that it is drawn together with the card. */
export function openCardPhoto(images: ImageSource, product: Product | undefined): void {
  const url = product?.cardImage?.thumbnailUrl;
  if (url === undefined) return;
  const opened = images.publicImageProvider(url).load(previewDecodeWidth);
  // Kept among the decoded ones. A card whose photo failed asks for it itself.
  opened.then(
    (picture) => picture.release(),
    () => undefined,
  );
}
