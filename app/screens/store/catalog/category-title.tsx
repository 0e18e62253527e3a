import type { CSSProperties } from 'react';
import { widthOfLabel } from '../tiles/width-of-label.ts';
import styles from './category-title.module.css';

/** The name of a category in the bar above its products: as large as there is room for, on two lines if need be. */
export function CategoryTitle({ name }: { name: string }) {
  return (
    <span className={styles.room}>
      <span className={styles.name} style={{ '--width': widthOfLabel(name) } as CSSProperties}>
        {name}
      </span>
    </span>
  );
}
