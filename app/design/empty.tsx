import type { CSSProperties } from 'react';
import { Button } from '../toolkit/controls/button.tsx';
import { Icon } from '../toolkit/controls/icon.tsx';
import type { IconName } from '../toolkit/controls/icon-names.ts';
import styles from './empty.module.css';
import { zvSentence } from './text/sentence.tsx';

/** Empty state: why there is nothing here, and what one can do. */
export function ZvEmpty({
  icon,
  title,
  message,
  actionLabel,
  onAction,
  messageLines = 0,
  actionWidth,
}: {
  icon: IconName;
  title: string;
  message?: string;
  actionLabel?: string;
  onAction?: () => void;
  /** Room for so many lines, so that a changing message moves nothing. */
  messageLines?: number;
  /** The least width of the button, in points. */
  actionWidth?: number;
}) {
  return (
    <div className={styles.empty}>
      <div className={styles.icon}>
        <Icon name={icon} size={40} />
      </div>
      <h2 className={styles.title}>{title}</h2>
      {message !== undefined && (
        <p className={styles.message} style={{ '--lines': messageLines } as CSSProperties}>
          {zvSentence(message)}
        </p>
      )}
      {actionLabel && onAction && (
        <Button className={styles.action} style={{ minInlineSize: actionWidth }} onClick={onAction}>
          {actionLabel}
        </Button>
      )}
    </div>
  );
}
