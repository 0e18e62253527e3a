import { LinearProgress } from '../toolkit/controls/linear-progress.tsx';
import styles from './page-progress.module.css';

/** A bar that tells of loading. It has its room also before and after, so that what lies below keeps its place. */
export function PageProgress({ busy, value, label }: { busy: boolean; value?: number; label: string }) {
  return (
    <div className={styles.progress}>{busy && <LinearProgress value={value} height={2} label={label} />}</div>
  );
}
