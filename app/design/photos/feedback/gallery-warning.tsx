import styles from './gallery-warning.module.css';

const triangle =
  'M9.83 5.2Q12 1.65 14.17 5.2L20.95 16.65Q22.95 20 19.1 20L4.9 20Q1.05 20 3.05 16.65ZM10.2 12.95a1.8 1.8 0 1 0 3.6 0a1.8 1.8 0 1 0-3.6 0Z';

/** The small badge beside what went wrong with a photo. */
export function GalleryWarning() {
  return (
    <span className={styles.badge} aria-hidden="true">
      <svg viewBox="0 0 24 24" width={18} height={18} aria-hidden="true">
        <path d={triangle} fillRule="evenodd" />
      </svg>
    </span>
  );
}
