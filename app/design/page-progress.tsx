import { LinearProgress } from '../toolkit/controls/linear-progress.tsx';
import styles from './page-progress.module.css';

/** Progress bar of a page that loads. Put it below the page's bar: it takes no room there, and moves nothing. */
export function PageProgress({ busy, value, label }: { busy: boolean; value?: number; label: string }) {
  return (
    <div className={styles.progress}>{busy && <LinearProgress value={value} height={2} label={label} />}</div>
  );
}
