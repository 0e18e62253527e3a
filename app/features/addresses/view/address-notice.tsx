import type { ReactNode } from 'react';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import styles from './address-notice.module.css';

/** Notice about the page's addresses, with its actions. The page reads it out when it comes. */
export function AddressNotice({
  icon,
  title,
  actions,
  children,
}: {
  icon: IconName;
  title: string;
  actions?: ReactNode;
  children: ReactNode;
}) {
  return (
    <Card className={styles.notice}>
      <Icon name={icon} />
      <h3>{title}</h3>
      <p>{children}</p>
      {actions && <div className={styles.actions}>{actions}</div>}
    </Card>
  );
}
