import type { ReactNode } from 'react';
import styles from './status-label.module.css';

/** Tinted status label. It can't be pressed. */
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
