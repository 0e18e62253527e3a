import { type ReactNode, useRef } from 'react';
import type { CollectionSaveState } from '../../data/collections/collection-save-state.ts';
import { LinearProgress } from '../../toolkit/controls/linear-progress.tsx';
import styles from './cart-save-indicator.module.css';

/** Progress line over a change in the cart, until the shop has confirmed it. */
export function ZvCartSaveIndicator({
  saveState,
  isTold = false,
  children,
}: {
  saveState: CollectionSaveState;
  /** Something else says what becomes of the change. */
  isTold?: boolean;
  children: ReactNode;
}) {
  const isNews = useNews(saveState, isTold);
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
          <span className={styles.text} aria-live={isNews ? 'polite' : 'off'}>
            {saveState === 'saving' ? 'در حال ذخیره…' : 'در انتظار همگام‌سازی'}
          </span>
        </>
      )}
    </div>
  );
}

/**
 * What is saved at once is told by what was changed. That a change has to wait is said once, however often the shop is
 * tried again meanwhile.
 */
function useNews(saveState: CollectionSaveState, isTold: boolean): boolean {
  const last = useRef({ saveState, isNews: false, isSaid: saveState !== 'idle' });
  if (last.current.saveState !== saveState) {
    const isSaid = saveState !== 'idle' && (last.current.isSaid || last.current.isNews || isTold);
    last.current = { saveState, isNews: saveState === 'queued' && !isSaid, isSaid };
  }
  return last.current.isNews;
}
