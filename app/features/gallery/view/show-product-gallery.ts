import type { Pages } from '../../../app-state/pages.ts';
import type { ProductGalleryInputs } from '../product-gallery-inputs.ts';
import { photoTransition } from './photo-transition.ts';

/** Shows photos as large as the screen, until the shopper closes them. Without photos there is nothing to show. */
export async function showProductGallery(pages: Pages, gallery: ProductGalleryInputs): Promise<void> {
  const { initialPhotos = gallery.product.images } = gallery;
  if (initialPhotos.length > 0) {
    await pages.open({ kind: 'gallery', ...gallery }, { transition: photoTransition }).result;
  }
}
