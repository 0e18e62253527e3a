import type { AppState } from '../../../app-state/app-state.ts';
import { StateError } from '../../../base/errors.ts';
import type { Product } from '../../../domain/product.ts';
import type { ProductOpener } from '../product-story.ts';

/** Gets the product of a story ready. `open` is called once the story has made room, and may still refuse. */
export function storyProductOpener(
  hub: Pick<AppState, 'loadProduct'>,
  open: (product: Product) => void,
): ProductOpener {
  return async (productId) => {
    const product = await hub.loadProduct(productId, { allowSummary: false });
    if (product.id !== productId || !product.isPublicCatalogItem) {
      throw new StateError('Story product unavailable');
    }
    return () => open(product);
  };
}
