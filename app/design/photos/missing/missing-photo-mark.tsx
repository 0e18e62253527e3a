import styles from './missing-photo-mark.module.css';

/** The shop's sign, cut out of one colour. */
const sign =
  'M33 8h34a22 22 0 0 1 22 22v40a22 22 0 0 1-22 22H33a22 22 0 0 1-22-22V30A22 22 0 0 1 33 8ZM42.7 79C46.9 78.2 50.6 76.7 53.8 74.6C57 72.5 59.5 69.8 61.2 66.4C63 63 63.9 58.9 63.9 54.1C63.9 51.5 63.7 48.7 63.2 45.8C62.7 43 62.1 40.3 61.2 37.8L51.8 40.9C52.5 43 53.2 45.4 53.9 48C54.6 50.6 54.9 52.9 54.9 55C54.9 58.1 54.2 60.6 52.9 62.5C51.7 64.4 49.8 65.9 47.5 67C45.1 68.1 42.3 69 39.1 69.7ZM55.9 21L49.7 27.2L55.9 33.3L62.1 27.2Z';
const pins = 'M3 31h6M3 50h6M3 69h6M91 31h6M91 50h6M91 69h6';

/** Stands where a photo is missing, as a watermark does. */
export function ZvMissingPhotoMark({ size }: { size: number }) {
  return (
    <svg aria-hidden="true" className={styles.mark} viewBox="0 0 100 100" width={size} height={size}>
      <path d={sign} fillRule="evenodd" />
      <path d={pins} className={styles.pins} />
    </svg>
  );
}
