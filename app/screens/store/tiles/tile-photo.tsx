/*
 * Chooses what a tile shows in the place of its photo. A confirmed missing photo wins over
 * everything else, then comes a photo that cannot be had for the moment, and whatever remains goes
 * to the product's card image. The middle case gets a reload that skips the summary and forces a
 * refresh, and a revision that changes on reconnecting.
 */
import { useAppState, usePhotoStage } from '../../../app-state/hub-scope.tsx';
import { MissingProductPhoto } from '../../../design/photos/missing/missing-product-photo.tsx';
import { ZvPhotoAvailability } from '../../../design/photos/missing/photo-availability.tsx';
import { ZvProductCardImage } from '../../../design/photos/product-card-image.tsx';
import type { Product } from '../../../domain/product.ts';

interface TilePhotoProps {
  readonly product: Product;
  readonly selecting: boolean;
  readonly spotlight?: boolean;
}

/** Photo of a tile, or what stands in its place; as large as what holds it and with its corners. */
export function TilePhoto({ product, selecting, spotlight = false }: TilePhotoProps) {
  const hub = useAppState();
  // Both hooks run ahead of the early returns, since React needs the same hooks in the same order
  // on each render.
  const photoStage = usePhotoStage(product.id);
  if (product.confirmedMissingPhoto) return <TileMissingPhoto {...{ product, selecting }} />;
  // A product that still has a `cardImage` goes on to the image below, even while its status is
  // `temporarily_unavailable`.
  if (!product.cardImage && product.photoStatus === 'temporarily_unavailable') {
    return (
      <ZvPhotoAvailability
        key={product.id}
        product={product}
        reload={() => hub.loadProduct(product.id, { allowSummary: false, forceRefresh: true })}
        reconnect={hub.reconnectRevision}
        compact={!spotlight}
        enabled
      />
    );
  }
  return (
    <ZvProductCardImage
      product={product}
      photoStage={photoStage}
      maxHeight="fill"
      radius="inherit"
      full={spotlight}
    />
  );
}

/** Tells that there is no photo, and lets the shopper ask for one. */
export function TileMissingPhoto({
  product,
  selecting,
  compact = false,
}: Omit<TilePhotoProps, 'spotlight'> & { compact?: boolean }) {
  const { photoCaptureRequests } = useAppState();
  return (
    <MissingProductPhoto
      productId={product.id}
      requests={photoCaptureRequests}
      productName={product.name}
      allowed={!selecting && product.parentId === 0}
      compact={compact}
    />
  );
}
