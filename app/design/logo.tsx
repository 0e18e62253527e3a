import styles from './logo.module.css';

/** The shop's name, or with `mark` its sign alone. */
export function ZvLogo({ width, mark = false }: { width: number; mark?: boolean }) {
  return (
    <div
      role="img"
      aria-label="زلورا"
      className={styles[mark ? 'mark' : 'logo']}
      style={{ inlineSize: width }}
    />
  );
}
