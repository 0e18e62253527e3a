import type { ReactNode } from 'react';
import { AppBar } from '../toolkit/controls/app-bar.tsx';
import type { IconName } from '../toolkit/controls/icon-names.ts';
import styles from './collection.module.css';
import { DrawerButton } from './drawer-button.tsx';
import { ZvEmpty } from './empty.tsx';

/** The head of a page that holds what the shopper has gathered. Put it first in the page. */
export function StoreCollectionHeader({ title, actions }: { title: string; actions?: ReactNode }) {
  return <AppBar title={title} leading={<DrawerButton />} actions={actions} />;
}

/** Empty state of such a page. */
export function StoreCollectionEmpty(props: {
  icon: IconName;
  title: string;
  message: string;
  onAction: () => void;
  actionLabel: string;
}) {
  return (
    <div className={styles.empty}>
      <ZvEmpty {...props} messageLines={2} actionWidth={180} />
    </div>
  );
}
