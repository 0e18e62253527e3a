import type { ReactNode } from 'react';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import type { CatalogReturn } from './catalog-return.ts';
import styles from './use-return-light.module.css';

/** Lights up a product tile, which fills its place in the list, when the shopper comes back to it. Draw it over the tile. */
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
