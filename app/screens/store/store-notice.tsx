import type { ReactNode } from 'react';
import { Button } from '../../toolkit/controls/button.tsx';
import { Icon } from '../../toolkit/controls/icon.tsx';
import type { IconName } from '../../toolkit/controls/icon-names.ts';
import styles from './store-notice.module.css';

/** Banner above the page, about something in the shopper's account that waits for her. */
export function StoreNotice({
  icon,
  actionLabel,
  onAction,
  children,
}: {
  icon: IconName;
  actionLabel: string;
  /** Without it the button rests. */
  onAction: (() => void) | undefined;
  children: ReactNode;
}) {
  return (
    <div className={styles.notice} role="status">
      <Icon name={icon} />
      <span className={styles.text}>{children}</span>
      <Button variant="text" className={styles.action} disabled={!onAction} onClick={onAction}>
        {actionLabel}
      </Button>
    </div>
  );
}
