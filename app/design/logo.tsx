import styles from './logo.module.css';

/** The shop's name, or with `mark` its sign alone. With a `height` it is drawn as large as fits. */
export function ZvLogo({ width, height, mark = false }: { width: number; height?: number; mark?: boolean }) {
  return (
    <div
      role="img"
      aria-label="زلورا"
      className={styles[mark ? 'mark' : 'logo']}
      style={{ inlineSize: width, blockSize: height }}
    />
  );
}
