/*
 * Draws one button for each destination and marks the one whose value equals `selected`. It keeps
 * no state: a press hands the value to `onSelect`, and the mark moves once the caller passes a new
 * `selected`.
 */
import { classNames } from '../class-names.ts';
import { Badge } from './badge.tsx';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-names.ts';
import styles from './navigation-bar.module.css';

export interface Destination<T> {
  /**
   * Compared with `===`, so an object has to be the same instance as `selected`.
   */
  readonly value: T;
  /**
   * Also the React key, hence unique within the bar.
   */
  readonly label: string;
  readonly icon: IconName;
  readonly selectedIcon?: IconName;
  /**
   * Read out after the label: "Cart" with "3" becomes "Cart، 3".
   */
  readonly badge?: string;
}

/** The bottom navigation bar, with the main places of the application. */
export function NavigationBar<T>({
  destinations,
  selected,
  onSelect,
  labels = true,
}: {
  destinations: readonly Destination<T>[];
  selected: T;
  onSelect: (value: T) => void;
  /** Whether the names stand below the icons. */
  labels?: boolean;
}) {
  return (
    <nav className={styles.bar} aria-keyshortcuts="F6">
      {destinations.map(({ value, label, icon, selectedIcon = icon, badge }) => (
        <button
          key={label}
          type="button"
          data-tooltip={labels ? undefined : label}
          aria-label={badge === undefined ? label : `${label}، ${badge}`}
          className={classNames(styles.destination, labels && styles.labelled)}
          aria-current={value === selected ? 'page' : undefined}
          onClick={() => onSelect(value)}
        >
          <span className={styles.icon}>
            <Badge mark={badge}>
              <Icon name={value === selected ? selectedIcon : icon} />
            </Badge>
          </span>
          {labels && <span className={styles.label}>{label}</span>}
        </button>
      ))}
    </nav>
  );
}
