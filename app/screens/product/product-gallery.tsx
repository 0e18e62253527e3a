/*
 * Shows the photos of a product in a row, or one of two replacements when there are none.
 * photoProductOf first settles whether the model or its family supplies them, and the branches
 * then go from a photo confirmed as missing, through an empty list, to the row itself.
 */
import { useAppState } from '../../app-state/hub-scope.tsx';
import { ZvImage } from '../../design/photos/image.tsx';
import { MissingProductPhoto } from '../../design/photos/missing/missing-product-photo.tsx';
import { ZvPhotoAvailability } from '../../design/photos/missing/photo-availability.tsx';
import type { Product } from '../../domain/product.ts';
import { PageRow } from '../../toolkit/lists/page-row.tsx';
import styles from './product-gallery.module.css';

/** The photos of a product side by side, or what is known of why there are none. */
export function ProductGallery({ product: presented, parent }: { product: Product; parent: Product }) {
  const hub = useAppState();
  const product = photoProductOf(presented, parent);
  // This must come before the check for an empty list, which would otherwise offer a reload for a
  // photo that is known not to exist.
  if (product.confirmedMissingPhoto) {
    return <MissingProductPhoto productId={presented.id} requests={hub.photoCaptureRequests} />;
  }
  if (product.images.length === 0) {
    return (
      <ZvPhotoAvailability
        key={product.id}
        product={product}
        reload={() => hub.loadProduct(product.id, { allowSummary: false, forceRefresh: true })}
        reconnect={hub.reconnectRevision}
        compact={false}
        enabled
      />
    );
  }
  // The key is the owner of the photos, not the presented product: two models that both borrow
  // from family 7 share one row, which is not built anew between them.
  return (
    <PageRow key={product.id} label="عکس‌های محصول" height={300}>
      {product.images.map((image, index) => (
        <figure
          key={image.retentionKey(presented.id)}
          className={styles.photo}
          aria-label={`تصویر ${index + 1} از ${product.images.length}`}
        >
          <ZvImage
            url={image.thumbnailUrl}
            fullUrl={image.url}
            height="fill"
            radius={20}
            retentionKey={image.retentionKey(presented.id)}
            photoStage={hub.photoStage(product, image)}
            reconnect={hub.reconnectRevision}
            gallery
          />
        </figure>
      ))}
    </PageRow>
  );
}

/** Whose photos a page shows: a model without photos of its own has those of its family. */
export function photoProductOf(product: Product, parent: Product): Product {
  const { content_presentation_resolved: isResolved, photo_status: status } = product.json;
  // A model without photos borrows only while nothing is settled about its own. Once resolved, or
  // marked as missing or temporarily unavailable, it keeps its empty list, and a family without
  // photos has nothing to lend.
  const speaksForItself =
    isResolved === true ||
    product.confirmedMissingPhoto ||
    status === 'temporarily_unavailable' ||
    product.images.length > 0 ||
    parent.images.length === 0;
  return speaksForItself ? product : parent;
}
