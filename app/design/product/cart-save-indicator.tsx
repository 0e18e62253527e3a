import type { ReactNode } from 'react';
import type { CollectionSaveState } from '../../data/collections/collection-save-state.ts';
import { LinearProgress } from '../../toolkit/controls/linear-progress.tsx';
import styles from './cart-save-indicator.module.css';

/** A thin line over what was changed in the cart, until the shop knows of it. */
export function ZvCartSaveIndicator({
  saveState,
  children,
}: {
  saveState: CollectionSaveState;
  children: ReactNode;
}) {
  return (
    <div className={saveState === 'idle' ? undefined : styles.whole}>
      {children}
      {saveState !== 'idle' && (
        <>
          <LinearProgress
            height={3}
            className={styles.line}
            value={saveState === 'queued' ? 0.65 : undefined}
            color={saveState === 'saving' ? 'var(--primary)' : 'var(--on-surface-variant)'}
          />
          {/* What is saved at once is told by what was changed. */}
          <span className={styles.text} aria-live={saveState === 'saving' ? 'off' : 'polite'}>
            {saveState === 'saving' ? 'در حال ذخیره…' : 'در انتظار همگام‌سازی'}
          </span>
        </>
      )}
    </div>
  );
}
