import { useEffect, useRef } from 'react';
import type { AppState } from '../../../app-state/app-state.ts';
import { MissingProductPhoto } from '../../../design/photos/missing/missing-product-photo.tsx';
import type { PhotoRequests } from '../../../design/photos/missing/photo-request-state.ts';
import { ZvProductCardImage } from '../../../design/photos/product-card-image.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import type { Product } from '../../../domain/product.ts';
import { classNames } from '../../../toolkit/class-names.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { Ink } from '../../../toolkit/controls/ink.tsx';
import { useScaledText } from '../../../toolkit/device.tsx';
import { objectArea, objectButton } from '../../../toolkit/gestures/object-press.ts';
import { Shelf } from '../../../toolkit/lists/shelf.tsx';
import { useSeen } from '../../../toolkit/use-seen.tsx';
import styles from './recent-products-shelf.module.css';

const title = 'آخرین بازدیدها';

/** The products that the shopper has looked at, in the order given. */
export function RecentProductsShelf({
  products,
  hasMore,
  onEnd,
  onOpen,
  photoStage,
  requests,
}: {
  products: readonly Product[];
  hasMore: boolean;
  /** The shopper sees where more belongs. */
  onEnd: () => void;
  onOpen: (product: Product, products: readonly Product[]) => void;
  photoStage: AppState['photoStage'];
  requests: PhotoRequests;
}) {
  const isLarge = useScaledText(15) > 21;
  const hasPhotos = products.some((product) => !product.confirmedMissingPhoto);
  return (
    <section>
      <h2 className={styles.heading}>
        <Icon name="history" />
        {title}
      </h2>
      <Shelf label={title} className={styles.shelf}>
        {products.map((product) => (
          <div
            key={product.id}
            className={styles.item}
            style={{ inlineSize: isLarge ? 184 : 144 }}
            {...objectArea(() => onOpen(product, products))}
          >
            {product.confirmedMissingPhoto ? (
              <div style={{ blockSize: hasPhotos ? 86 : 48 }}>
                <MissingProductPhoto
                  productId={product.id}
                  productName={product.name}
                  requests={requests}
                  allowed={product.parentId === 0}
                  compact={!hasPhotos}
                />
              </div>
            ) : (
              <ZvProductCardImage
                product={product}
                photoStage={photoStage}
                maxHeight={86}
                radius={0}
                // A photo that the shop can't show now leaves its sign.
                cover={!product.cardImage}
              />
            )}
            <Ink {...objectButton} className={styles.name}>
              <ZvProductName text={product.name} maxLines={2} />
            </Ink>
          </div>
        ))}
        {hasMore && <Awaited key={`after-${products.length}`} width={isLarge ? 184 : 144} onSeen={onEnd} />}
      </Shelf>
    </section>
  );
}

/** Keeps the place of the next product until it has come. */
function Awaited({ width, onSeen }: { width: number; onSeen: () => void }) {
  const place = useRef<HTMLDivElement>(null);
  const isSeen = useSeen(place);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each place
  useEffect(() => {
    if (isSeen) onSeen();
  }, [isSeen]);
  return (
    <div ref={place} className={classNames(styles.item, styles.awaited)} style={{ inlineSize: width }} />
  );
}
