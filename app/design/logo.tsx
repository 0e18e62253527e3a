import styles from './logo.module.css';

const name = 'زلورا';

/** The shop's name, or with `mark` its sign alone. With a `height` it is drawn as large as fits. */
export function ZvLogo({ width, height, mark = false }: { width: number; height?: number; mark?: boolean }) {
  const size = { inlineSize: width, blockSize: height };
  if (mark) return <div role="img" aria-label={name} className={styles.mark} style={size} />;
  return (
    <svg
      role="img"
      aria-label={name}
      className={styles.logo}
      viewBox="0 0 242 100"
      preserveAspectRatio="xMaxYMid"
      style={size}
    >
      {/* The drawing stands in the page. */}
      <use href="#zelvora" />
    </svg>
  );
}
