import type { ReactElement } from 'react';
import type { Product } from '../../../domain/product.ts';

/**
 * The code of a product as it stands among the buttons of its photo gallery, 48 points wide; a touch shows it large.
 * Give it a `key`. Nothing yet: @notAvailable
 */
export function galleryQrPreview(_product: Product): ReactElement | undefined {
  return undefined;
}
