import { useHub, useStore } from '../store-context.tsx';
import { RecentProductsShelf } from './recent-products-shelf.tsx';

/** The products that the shopper has looked at last. */
export function HomeRecentProducts() {
  const store = useStore();
  const products = useHub((hub) => hub.recentlyViewedProducts);
  if (products.length === 0) return null;
  return (
    <RecentProductsShelf
      products={products}
      onOpen={(product, list) => store.openProduct(product, list)}
      photoStage={store.hub.photoStage}
      requests={store.hub.repository.photoCaptureRequests}
    />
  );
}
