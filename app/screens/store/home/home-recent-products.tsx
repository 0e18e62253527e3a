import { useAppState, useHub, usePhotoStage } from '../../../app-state/hub-scope.tsx';
import { lazyScreen } from '../../../toolkit/pages/lazy-screen.tsx';
import { useStore } from '../store-context.tsx';

// Who has looked at what is only known behind the first screen.
const RecentProductsShelf = lazyScreen(
  async () => (await import('./recent-products-shelf.tsx')).RecentProductsShelf,
);

/** Shelf of the products that the shopper has viewed last. */
export function HomeRecentProducts() {
  const hub = useAppState();
  const store = useStore();
  const products = useHub((hub) => hub.recentlyViewedProducts);
  const ids = useHub((hub) => hub.recentlyViewedIds);
  const photoStage = usePhotoStage(...products.map(({ id }) => id));
  if (ids.length === 0) return null;
  return (
    <RecentProductsShelf
      ids={ids}
      products={products}
      onAwaited={(id) => void hub.loadViewedProduct(id)}
      onOpen={(product, list) => store.openProduct(product, list)}
      photoStage={photoStage}
      requests={hub.photoCaptureRequests}
    />
  );
}
