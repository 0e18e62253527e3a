import { type ReactNode, useState } from 'react';
import { createPortal } from 'react-dom';
import type { Product } from '../../domain/product.ts';
import { LazyScroller } from '../../toolkit/lists/lazy-scroller.tsx';
import styles from './product-panes.module.css';
import { mediaList, type ProductScreenState, readingList } from './product-screen-state.ts';

/** Photos and texts below each other, or side by side and each scrolling for itself. */
export function ProductPanes({
  screen,
  seed,
  wide,
  gallery,
  children,
}: {
  screen: ProductScreenState;
  /** Where its page was left is remembered by it. */
  seed: Product;
  wide: boolean;
  gallery: ReactNode;
  children: ReactNode;
}) {
  // The photos move from one arrangement to the other as they are, with the one in view.
  const [{ photos, hold }] = useState(() => {
    const photos = document.createElement('div');
    return { photos, hold: (place: HTMLElement | null) => place?.append(photos) };
  });
  const place = <div ref={hold} />;
  const reading = screen.list(readingList(seed));
  return (
    <>
      {wide ? (
        <div className={styles.panes}>
          <div className={styles.media}>
            <LazyScroller position={screen.list(mediaList(seed))}>
              <div className={styles.photos}>{place}</div>
            </LazyScroller>
          </div>
          <div className={styles.reading} data-key="product-reading-pane">
            <LazyScroller position={reading}>
              <div className={styles.card}>{children}</div>
            </LazyScroller>
          </div>
        </div>
      ) : (
        <LazyScroller position={reading}>
          <div className={styles.column}>
            {place}
            <div className={styles.texts}>{children}</div>
          </div>
        </LazyScroller>
      )}
      {/* Last, so that the photos are in their place when they ask how much room there is. */}
      {createPortal(gallery, photos)}
    </>
  );
}
