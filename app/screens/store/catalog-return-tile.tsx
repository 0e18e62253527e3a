import type { ReactNode } from 'react';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import type { CatalogReturn } from './catalog-return.ts';
import styles from './catalog-return-tile.module.css';

/** Around every product tile, which fills its place in the list: it lights up when the shopper comes back to it. */
export function CatalogReturnTile({
  origin,
  productId,
  children,
}: {
  origin: CatalogReturn;
  productId: number;
  children: ReactNode;
}) {
  const { highlight } = origin;
  const isLit = useListenable(highlight, ({ value }) => value === productId);
  return (
    <>
      {children}
      {isLit && (
        <div
          className={styles.pulse}
          onAnimationEnd={() => {
            if (highlight.value === productId) highlight.value = undefined;
          }}
        />
      )}
    </>
  );
}
