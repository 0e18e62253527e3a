import type { ReactNode } from 'react';
import { Icon } from '../toolkit/controls/icon.tsx';
import styles from './fold.module.css';

/** Disclosure: a long text that few want to read opens below its title. */
export function ZvFold({ title, children }: { title: string; children: ReactNode }) {
  return (
    <details className={styles.fold}>
      <summary data-repeats>
        {title}
        <Icon name="keyboard_arrow_down" />
      </summary>
      <p>{children}</p>
    </details>
  );
}
