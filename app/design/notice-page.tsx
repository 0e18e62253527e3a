import type { ComponentProps, ReactNode } from 'react';
import { AppBar } from '../toolkit/controls/app-bar.tsx';
import { ZvEmpty } from './empty.tsx';
import styles from './page.module.css';

/** Full-page message, in place of what the shopper came for. */
export function ZvNoticePage({
  barTitle,
  ...notice
}: { barTitle?: ReactNode } & ComponentProps<typeof ZvEmpty>) {
  return (
    <div className={styles.scrolling}>
      <AppBar title={barTitle} />
      <ZvEmpty {...notice} />
    </div>
  );
}
