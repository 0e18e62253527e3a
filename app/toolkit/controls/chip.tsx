import type { ReactNode } from 'react';
import { classNames } from '../class-names.ts';
import styles from './chip.module.css';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-names.ts';

export interface ChipProps {
  readonly children: ReactNode;
  readonly icon?: IconName;
  readonly onPress?: () => void;
  /** For a chip that is on or off. */
  readonly selected?: boolean;
  /** Shows a cross that takes the chip away. */
  readonly onRemove?: () => void;
  /** What the cross does, for screen readers. */
  readonly removeLabel?: string;
  readonly disabled?: boolean;
}

/** A small choice, filter, action or entry; plain text when nothing can be done with it. */
export function Chip({
  children,
  icon,
  onPress,
  selected,
  onRemove,
  removeLabel = 'حذف',
  disabled,
}: ChipProps) {
  const content = (
    <>
      {icon && <Icon name={icon} className={styles.icon} />}
      <span className={styles.label}>{children}</span>
    </>
  );
  return (
    <span className={classNames(styles.chip, selected && styles.selected)}>
      {onPress ? (
        <button
          type="button"
          className={styles.main}
          aria-pressed={selected}
          disabled={disabled}
          onClick={onPress}
        >
          {content}
        </button>
      ) : (
        <span className={styles.main}>{content}</span>
      )}
      {onRemove && (
        <button
          type="button"
          className={styles.remove}
          aria-label={removeLabel}
          disabled={disabled}
          onClick={onRemove}
        >
          <Icon name="close" />
        </button>
      )}
    </span>
  );
}
