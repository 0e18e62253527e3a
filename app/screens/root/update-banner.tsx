import { Button } from '../../toolkit/controls/button.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { type DirectUpdates, updateBanner } from './direct-updates.ts';
import styles from './update-banner.module.css';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/** Tells of a newer version, above the pages. */
export function UpdateBanner({ root, updates }: { root: ZelvoraAppState; updates: DirectUpdates }) {
  const mayShow = useListenable(
    root.gates,
    (gates) => gates.showsStore && gates.isClear && gates.support === undefined,
  );
  const banner = useListenable(updates.service, ({ status }) => updateBanner(status, root.clock.now()));
  if (!mayShow || !banner) return null;
  return (
    <div className={styles.banner} data-urgent={banner.isUrgent || undefined} data-banner>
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
