/*
 * Draws the choices as native radio inputs inside labels, so the browser handles the arrow keys.
 * The caller holds the value and gets each new one through `onChange`.
 */
import { useId } from 'react';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-names.ts';
import styles from './segmented-button.module.css';

export interface Segment<T> {
  readonly value: T;
  readonly label: string;
  readonly icon?: IconName;
}

/** Two to four choices side by side. */
export function SegmentedButton<T>({
  label,
  segments,
  value,
  onChange,
  disabled,
}: {
  /** The question, for screen readers. */
  label: string;
  /**
   * `NoInfer` leaves `T` to be inferred from the other props, so a segment with a foreign value is
   * a type error instead of widening `T`.
   */
  segments: readonly Segment<NoInfer<T>>[];
  value: T;
  onChange: (value: T) => void;
  disabled?: boolean;
}) {
  // Unique to each instance, so two groups on a page do not uncheck each other.
  const name = useId();
  return (
    <div role="radiogroup" aria-label={label} className={styles.group}>
      {segments.map((segment) => (
        <label key={segment.label} className={styles.segment}>
          <input
            type="radio"
            name={name}
            className={styles.radio}
            checked={segment.value === value}
            disabled={disabled}
            onChange={() => onChange(segment.value)}
          />
          {segment.icon && <Icon name={segment.icon} />}
          {segment.label}
        </label>
      ))}
    </div>
  );
}
