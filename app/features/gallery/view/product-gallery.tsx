import { NotAvailablePage } from '../../../design/not-available-page.tsx';
import type { ProductGalleryInputs } from '../product-gallery-inputs.ts';

/** The photos of a product as large as the screen: @notAvailable */
export function ProductGallery(_: ProductGalleryInputs) {
  return <NotAvailablePage title="تصاویر محصول" />;
}
