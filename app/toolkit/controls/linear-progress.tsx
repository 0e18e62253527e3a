import type { CSSProperties } from 'react';
import { classNames } from '../class-names.ts';
import styles from './linear-progress.module.css';
import { progressRole } from './progress-role.ts';

export interface LinearProgressProps {
  /** From 0 to 1; without it the end cannot be foreseen. */
  readonly value?: number;
  /** In points. */
  readonly height?: number;
  readonly color?: string;
  /** What is going on; a bar without it is hidden from screen readers. */
  readonly label?: string;
  readonly className?: string;
}

export function LinearProgress({ value, height = 4, color, label, className }: LinearProgressProps) {
  const share = value === undefined ? undefined : Math.min(1, Math.max(0, value));
  return (
    <span
      {...progressRole(label, value)}
      className={classNames(styles.track, className)}
      style={{ '--bar': color ?? 'var(--primary)', blockSize: height } as CSSProperties}
    >
      <span
        className={classNames(styles.bar, share === undefined && styles.running)}
        style={share === undefined ? undefined : { transform: `scaleX(${share})` }}
      />
    </span>
  );
}
