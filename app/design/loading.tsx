import { classNames } from '../toolkit/class-names.ts';
import { Icon } from '../toolkit/controls/icon.tsx';
import { LinearProgress } from '../toolkit/controls/linear-progress.tsx';
import { progressRole } from '../toolkit/controls/progress-role.ts';
import styles from './loading.module.css';

const turn = 2 * Math.PI;

/** Spinner, or with `value` (0 to 1) how much is done. Name what is going on with `label`. */
export function ZvSpinner({ value, size, label }: { value?: number; size: number; label?: string }) {
  const radius = size / 2 - 2;
  const arc = (from: number, sweep: number, opacity = 1) => (
    <circle
      key={from}
      className={styles.arc}
      cx={size / 2}
      cy={size / 2}
      r={radius}
      opacity={opacity}
      strokeDasharray={`${sweep * radius} ${(turn - sweep) * radius}`}
      transform={`rotate(${(from / turn) * 360 - 90} ${size / 2} ${size / 2})`}
    />
  );
  return (
    <span className={styles.spinner} {...progressRole(label, value)}>
      {/* Turned as a whole, which costs the page nothing. */}
      <svg
        width={size}
        height={size}
        aria-hidden="true"
        className={value === undefined ? styles.turning : undefined}
      >
        <circle className={styles.track} cx={size / 2} cy={size / 2} r={radius} />
        {value === undefined ? (
          <>
            {[3, 2, 1].map((n) => arc(-n * 0.38, 0.28, (3 - n) * 0.12 + 0.1))}
            {arc(0, turn * 0.32)}
          </>
        ) : (
          value > 0 && arc(0, turn * Math.min(1, value))
        )}
      </svg>
    </span>
  );
}

/** Skeleton of a picture. With `fill` it covers its whole box, as pictures do that run to the edge. */
export function ZvImageSkeleton({ fill = false }: { fill?: boolean }) {
  return (
    <div className={styles.skeleton} aria-hidden="true">
      <div className={classNames(styles.box, fill && styles.fill)}>
        <Icon name="outlined/image" size={38} />
      </div>
    </div>
  );
}

/** Thin progress bar: how much of `value` (0 to 1) is there, or without it that something is on its way. */
export function ZvLoadingIndicator({ value }: { value?: number }) {
  return <LinearProgress value={value} height={2} />;
}
