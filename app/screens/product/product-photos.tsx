import { useAppState } from '../../app-state/hub-scope.tsx';
import { ZvImage } from '../../design/photos/image.tsx';
import { MissingProductPhoto } from '../../design/photos/missing/missing-product-photo.tsx';
import { ZvPhotoAvailability } from '../../design/photos/missing/photo-availability.tsx';
import type { Product } from '../../domain/product.ts';
import { PageRow } from '../../toolkit/lists/page-row.tsx';
import styles from './product-photos.module.css';

/** The photos of a product side by side, or what is known of why there are none. */
export function ProductPhotos({ product }: { product: Product }) {
  const hub = useAppState();
  if (product.confirmedMissingPhoto) {
    return (
      <div className={styles.missing}>
        <MissingProductPhoto productId={product.id} requests={hub.photoCaptureRequests} />
      </div>
    );
  }
  if (product.images.length === 0) {
    return (
      <div className={styles.missing}>
        <ZvPhotoAvailability
          key={product.id}
          product={product}
          reload={() => hub.loadProduct(product.id, { allowSummary: false, forceRefresh: true })}
          reconnect={hub.reconnectRevision}
          compact={false}
          enabled
        />
      </div>
    );
  }
  return (
    <PageRow key={product.id} label="عکس‌های محصول" height={300}>
      {product.images.map((image, index) => (
        <figure
          key={image.retentionKey(product.id)}
          className={styles.photo}
          aria-label={`تصویر ${index + 1} از ${product.images.length}`}
        >
          <ZvImage
            url={image.thumbnailUrl}
            fullUrl={image.url}
            height="fill"
            radius={20}
            retentionKey={image.retentionKey(product.id)}
            photoStage={hub.photoStage(product, image)}
            reconnect={hub.reconnectRevision}
            gallery
          />
        </figure>
      ))}
    </PageRow>
  );
}
