import { memo } from 'react';
import type { AppState } from '../../../app-state/app-state.ts';
import { MissingProductPhoto } from '../../../design/photos/missing/missing-product-photo.tsx';
import { ZvPhotoAvailability } from '../../../design/photos/missing/photo-availability.tsx';
import { ZvProductCardImage } from '../../../design/photos/product-card-image.tsx';
import type { Product } from '../../../domain/product.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';

interface TilePhotoProps {
  readonly product: Product;
  readonly state: AppState;
  readonly selecting: boolean;
  readonly spotlight?: boolean;
}

/** What stands in the photo's place, as large as what holds it. */
export const TilePhoto = memo(function TilePhoto({
  product,
  state,
  selecting,
  spotlight = false,
}: TilePhotoProps) {
  // The shop may come further with a new photo while the product stays the same.
  useListenable(state, (hub) => hub.photoStage(product, product.cardImage));
  if (product.confirmedMissingPhoto) return <TileMissingPhoto {...{ product, state, selecting }} />;
  if (!product.cardImage && product.json.photo_status === 'temporarily_unavailable') {
    return (
      <ZvPhotoAvailability
        key={product.id}
        product={product}
        reload={() => state.loadProduct(product.id, { allowSummary: false, forceRefresh: true })}
        reconnect={state.reconnectRevision}
        compact={!spotlight}
        enabled
      />
    );
  }
  return (
    <ZvProductCardImage
      product={product}
      photoStage={state.photoStage}
      maxHeight="fill"
      radius={0}
      full={spotlight}
      reconnect={state.reconnectRevision}
    />
  );
});

/** Tells that there is no photo, and lets the shopper ask for one. */
export function TileMissingPhoto({
  product,
  state,
  selecting,
  compact = false,
}: Omit<TilePhotoProps, 'spotlight'> & { compact?: boolean }) {
  return (
    <MissingProductPhoto
      productId={product.id}
      requests={state.photoCaptureRequests}
      productName={product.name}
      allowed={!selecting && product.parentId === 0}
      compact={compact}
    />
  );
}
