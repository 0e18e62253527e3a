/*
 * Lays out one place for each viewed id, in the order of `ids`, whether or not its product is
 * known. A known product becomes a card with its photo or a sign that the photo is missing; an
 * unknown one becomes an empty place that reports when it comes into sight. The caller can then
 * load that product and pass it in `products`, and the card takes over the place with the same
 * key. Products out of sight are thus not asked for.
 */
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
  ids,
  products,
  onAwaited,
  onOpen,
  photoStage,
  requests,
}: {
  /**
   * Sets the order and the number of places. The ids serve as keys, so they must not repeat.
   */
  ids: readonly number[];
  /** Those of which something is known. */
  products: readonly Product[];
  /** The shopper sees the place of another one. */
  onAwaited: (id: number) => void;
  /**
   * Gets the known products in the order of `products`, which need not be that of `ids`; places
   * still awaited are not among them.
   */
  onOpen: (product: Product, products: readonly Product[]) => void;
  photoStage: AppState['photoStage'];
  requests: PhotoRequests;
}) {
  // Text of 15 that has grown beyond 21, about 1.4 times, gets wider cards so that names keep
  // their room.
  const width = useScaledText(15) > 21 ? 184 : 144;
  // One product that may have a photo is enough to give the missing ones the full height of 86,
  // which keeps the names in line. When all are confirmed missing, the places shrink to 48 and use
  // the compact form.
  const hasPhotos = products.some((product) => !product.confirmedMissingPhoto);
  // Looked up by id, as `products` may hold fewer entries than `ids`.
  const known = new Map(products.map((product) => [product.id, product]));
  const place = (id: number) => {
    const product = known.get(id);
    if (!product) return <Awaited key={id} width={width} onSeen={() => onAwaited(id)} />;
    return (
      <div
        key={id}
        className={styles.item}
        style={{ inlineSize: width }}
        {...objectArea(() => onOpen(product, products))}
      >
        {product.confirmedMissingPhoto ? (
          <div style={{ blockSize: hasPhotos ? 86 : 48 }}>
            <MissingProductPhoto
              productId={id}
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
    );
  };
  return (
    <section>
      <h2 className={styles.heading}>
        <Icon name="history" />
        {title}
      </h2>
      <Shelf label={title} className={styles.shelf}>
        {ids.map(place)}
      </Shelf>
    </section>
  );
}

/** Skeleton of a product of which nothing is known yet, so that nothing moves when it comes. */
function Awaited({ width, onSeen }: { width: number; onSeen: () => void }) {
  // Gives `useSeen` the element to watch.
  const place = useRef<HTMLDivElement>(null);
  const isSeen = useSeen(place);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once is enough
  useEffect(() => {
    // `onSeen` is a new function at each render of the shelf. As a dependency it would ask for the
    // product again each time while the place is in sight; with `isSeen` alone, the effect asks
    // when the place comes into view.
    if (isSeen) onSeen();
  }, [isSeen]);
  return (
    <div ref={place} className={classNames(styles.item, styles.awaited)} style={{ inlineSize: width }} />
  );
}
