import type { CSSProperties } from 'react';
import styles from './barcode-icon.module.css';

const bars = <path d="M2 4h2v16H2zM6 4h1v16H6zM9 4h3v16H9zM14 4h1v16h-1zM17 4h2v16h-2zM21 4h1v16h-1z" />;

/** Stands before item codes. Size and colour come from what it stands in, unless they are given. */
export function ZvBarcodeIcon({ size, color }: { size?: number; color?: string }) {
  return (
    <svg
      viewBox="0 0 24 24"
      aria-hidden="true"
      className={styles.icon}
      style={{ '--icon-size': size && `${size}px`, color } as CSSProperties}
    >
      {bars}
    </svg>
  );
}
