import type { ReactNode } from 'react';
import styles from './category-rail.module.css';

/** A row that scrolls sideways, from one edge of the screen to the other. */
export function CategoryRail({ label, children }: { label: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: the items are no list items
    <div className={styles['rail']} role="group" aria-label={label}>
      {children}
    </div>
  );
}
