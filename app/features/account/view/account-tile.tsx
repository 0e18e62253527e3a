import type { ReactNode } from 'react';
import { classNames } from '../../../toolkit/class-names.ts';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import styles from './account-tile.module.css';

/** A row that leads on from the account tab. */
export function AccountTile({
  icon,
  title,
  subtitle,
  onTap,
}: {
  icon: IconName;
  title: string;
  subtitle: ReactNode;
  onTap: () => void;
}) {
  return (
    <ListTile
      leading={<Icon name={icon} className={styles.icon ?? ''} />}
      title={<span className={styles.title}>{title}</span>}
      subtitle={subtitle}
      trailing={<Icon name="chevron_right" size={20} />}
      onPress={onTap}
    />
  );
}

/** Rows that belong together, with a line between them if they are `divided`. */
export function AccountTiles({ divided = false, children }: { divided?: boolean; children: ReactNode }) {
  return <Card className={classNames(divided && styles.divided)}>{children}</Card>;
}
