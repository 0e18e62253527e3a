import type { ReactNode } from 'react';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import type { CatalogReturn } from './catalog-return.ts';
import styles from './use-return-light.module.css';

/** Highlights a product tile when the shopper comes back to it. Draw it over the tile, which fills its place. */
export function useReturnLight({ highlight }: CatalogReturn, productId: number): ReactNode {
  const isLit = useListenable(highlight, ({ value }) => value === productId);
  return (
    isLit && (
      <div
        className={styles.pulse}
        onAnimationEnd={() => {
          if (highlight.value === productId) highlight.value = undefined;
        }}
      />
    )
  );
}
