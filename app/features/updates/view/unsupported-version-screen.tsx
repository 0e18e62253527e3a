import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { BackgroundUpdateController } from '../background-update-controller.ts';
import type { ClientSupportController } from '../client-support/client-support-controller.ts';
import type { DistributionPolicy } from '../distribution-policy.ts';
import { ClientSupportPanel } from './client-support-panel.tsx';
import styles from './unsupported-version-screen.module.css';

/**
 * Lies over the application while the shop no longer serves this version. It can't fetch
 * a newer one itself yet.
 */
export function UnsupportedVersionScreen({
  controller,
  onRetry,
}: {
  controller: ClientSupportController;
  policy: DistributionPolicy;
  updates: BackgroundUpdateController | undefined;
  /** The application knows where releases are announced. */
  hasManifest: boolean;
  onRetry: () => Promise<void>;
}) {
  return (
    <main className={styles.page}>
      <div className={styles.content}>
        <h1 className={styles.title}>به‌روزرسانی برنامه</h1>
        <Icon name="system_update_alt" size={56} className={styles.icon} />
        <h2 className={styles.heading}>این نسخه دیگر پشتیبانی نمی‌شود</h2>
        <p className={styles.text}>نسخهٔ تازه را از همان منبع نصب اولیه دریافت کنید.</p>
        <ClientSupportPanel controller={controller} onRetry={onRetry} />
      </div>
    </main>
  );
}
