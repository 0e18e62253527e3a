import { StoreTab } from '../../../app-state/store-tab.ts';
import { StateError } from '../../../base/errors.ts';
import type { ProductOpener } from '../../../features/stories/product-story.ts';
import type { StoreScreenState } from '../store-screen-state.ts';

/** Gets the product of a story ready; it opens while the shopper is still on the home tab. */
export function storyProductOpener(store: StoreScreenState): ProductOpener {
  const { hub, context } = store;
  return async (productId) => {
    const product = await hub.loadProduct(productId, { allowSummary: false });
    if (product.id !== productId || !product.isPublicCatalogItem) {
      throw new StateError('Story product unavailable');
    }
    return () => {
      if (context.mounted && hub.tab === StoreTab.home) store.openProduct(product, [product]);
    };
  };
}
