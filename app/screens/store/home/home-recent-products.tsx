import { useAppState, useHub, usePhotoStage } from '../../../app-state/hub-scope.tsx';
import { lazyScreen } from '../../../toolkit/pages/lazy-screen.tsx';
import { useStore } from '../store-context.tsx';

// Who has looked at what is only known behind the first screen.
const RecentProductsShelf = lazyScreen(
  async () => (await import('./recent-products-shelf.tsx')).RecentProductsShelf,
);

/** The products that the shopper has looked at last. */
export function HomeRecentProducts() {
  const hub = useAppState();
  const store = useStore();
  const products = useHub((state) => state.recentlyViewedProducts);
  const hasMore = useHub((state) => state.hasMoreViewed);
  const photoStage = usePhotoStage(...products.map(({ id }) => id));
  if (products.length === 0 && !hasMore) return null;
  return (
    <RecentProductsShelf
      products={products}
      hasMore={hasMore}
      onEnd={() => void hub.loadMoreViewed()}
      onOpen={(product, list) => store.openProduct(product, list)}
      photoStage={photoStage}
      requests={hub.photoCaptureRequests}
    />
  );
}
