/*
 * Fills the page with one notice and a button for checking again. The screen doesn't start the
 * check itself: it hands the press to `onRetry`, and draws what the controller tells about the
 * progress and the outcome.
 */
import { ZvEmpty } from '../design/layout.tsx';
import { useListenable } from '../toolkit/use-listenable.tsx';
import type { BackgroundUpdateController } from './background-update-controller.ts';
import type { ClientSupportController } from './client-support-controller.ts';
import type { DistributionPolicy } from './distribution-policy.ts';
import styles from './unsupported-version-screen.module.css';

/** Lies over the application while the shop no longer serves this version. It can't lead to an update yet. */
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
  // The object is new at each reading but is compared member by member, so a notice that leaves
  // both values alone causes no redraw.
  const { loading, failure } = useListenable(controller, (support) => ({
    loading: support.loading,
    failure: support.failure,
  }));
  // A failure changes only the message; the title and the button stay, so the shopper can try
  // again.
  return (
    <main className={styles['page']}>
      <ZvEmpty
        icon="system_update_alt"
        title="این نسخه دیگر پشتیبانی نمی‌شود"
        message={
          failure
            ? 'بررسی دوبارهٔ نسخه انجام نشد. اتصال را بررسی کنید و دوباره تلاش کنید.'
            : 'برای ادامه، برنامه را به‌روز کنید.'
        }
        messageLines={2}
        actionLabel={loading ? 'در حال بررسی…' : 'بررسی دوباره'}
        onAction={() => {
          // A press during a running check is passed over. The promise is not awaited here, so
          // whoever supplies `onRetry` has to deal with its failure.
          if (!loading) void onRetry();
        }}
      />
    </main>
  );
}
