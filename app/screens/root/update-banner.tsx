/*
 * Shows a bar with the update news while the shopper is in the store, and nothing otherwise. The
 * gates say whether the store is in view, the service's status supplies the text, and the button
 * installs a ready update or opens the page of updates.
 */
import { useRef } from 'react';
import { Button } from '../../toolkit/controls/button.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { type DirectUpdates, updateBanner } from './direct-updates.ts';
import styles from './update-banner.module.css';
import { useQuietChange, useRoomAbove } from './use-quiet-change.tsx';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/** Tells of a newer version, above the pages. */
export function UpdateBanner({ root, updates }: { root: ZelvoraAppState; updates: DirectUpdates }) {
  const { isInStore, isLocked, isUpdateOpen } = useListenable(
    root.gates,
    ({ showsStore, support, isLocked, isUpdateOpen }) => ({
      isInStore: showsStore && support === undefined,
      isLocked,
      isUpdateOpen,
    }),
  );
  const news = useListenable(updates.service, ({ status }) => updateBanner(status, root.clock.now()));
  // The open page of updates is left out of this condition: it hides the bar below without
  // withdrawing the news from the hook.
  const banner = useQuietChange(root, isInStore && !isLocked ? news : undefined);
  const bar = useRef<HTMLDivElement>(null);
  // Above the page to which it leads, its button would do nothing.
  const isThere = isInStore && !isUpdateOpen && banner !== undefined;
  // Stands before the early return because React needs the same hooks in each render.
  useRoomAbove(bar, isThere);
  if (!isThere) return null;
  return (
    <div ref={bar} className={styles.banner} data-urgent={banner.isUrgent || undefined} data-banner>
      <span className={styles.text}>{banner.text}</span>
      <Button
        variant="text"
        className={styles.action}
        onClick={() => void (banner.isReady ? updates.service.install() : updates.open())}
      >
        {banner.isReady ? 'نصب' : 'به‌روزرسانی'}
      </Button>
    </div>
  );
}
