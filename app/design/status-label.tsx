import type { ReactNode } from 'react';
import styles from './status-label.module.css';

/** How far something has come, as a tinted label: nothing that could be pressed. */
export function ZvStatusLabel({
  tint,
  children,
}: {
  tint?: 'primary' | 'error' | undefined;
  children: ReactNode;
}) {
  return (
    <span className={styles.status} data-tint={tint}>
      {children}
    </span>
  );
}
