import type { ReactNode } from 'react';
import { classNames } from '../class-names.ts';
import styles from './badge.module.css';

/** A small mark on the corner of an icon: a short text, or a dot for `true`. Nothing for the rest. */
export function Badge({ mark, children }: { mark: string | boolean | undefined; children: ReactNode }) {
  return (
    <span className={styles.holder}>
      {children}
      {mark && (
        <span className={classNames(styles.badge, mark === true && styles.dot)}>
          {mark === true ? null : mark}
        </span>
      )}
    </span>
  );
}
