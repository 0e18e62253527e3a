/*
 * Decides what a shopper sees while this version is no longer served. If the update service holds
 * a package that fits the shop's answer, the full update screen takes over. Otherwise a page
 * explains the lock and offers a check for the direct package, or the panel of the market, or
 * neither. It listens to both controllers, so a finished check or a new answer leads to a fresh
 * decision.
 */
import { silence } from '../../../base/change-notifier.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { usePageName } from '../../../toolkit/pages/use-page-name.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { BackgroundUpdateController } from '../background-update-controller.ts';
import type { ClientSupportController } from '../client-support/client-support-controller.ts';
import type { ClientSupportProjection } from '../client-support/client-support-projection.ts';
import type { DistributionPolicy } from '../distribution-policy.ts';
import { ClientSupportPanel } from './client-support-panel.tsx';
import { StoreMarketUpdatePanel } from './store-market-update-panel.tsx';
import styles from './unsupported-version-screen.module.css';
import { UpdateScreen } from './update-screen.tsx';

/** Lies over the application while the shop no longer serves this version, and leads to one that it serves. */
export function UnsupportedVersionScreen({
  controller,
  policy,
  updates,
  hasManifest,
  onRetry,
}: {
  controller: ClientSupportController;
  policy: DistributionPolicy;
  /**
   * Without it neither the update screen nor the check button can appear.
   */
  updates: Readonly<BackgroundUpdateController> | undefined;
  /** The application knows where releases are announced. */
  hasManifest: boolean;
  onRetry: () => Promise<void>;
}) {
  const title = usePageName();
  useListenable(controller);
  // A hook has to run in every render, so a missing controller is replaced by a silent one instead
  // of skipping the call.
  useListenable(updates ?? silence);
  const { projection } = controller;
  // Both sides have to agree: the policy permits direct updates and the shop's answer names the
  // direct channel. Without an answer this is false.
  const isDirect = policy.directUpdates && projection?.distribution === 'direct';
  // isDirect comes first because it proves that there is a projection, which isWayOut() needs.
  if (isDirect && hasManifest && updates && controller.requiresUpdate && isWayOut(projection, updates)) {
    // The hash in the key gives each package its own screen: when the candidate changes, a new one
    // is mounted and nothing is left of the former one's local state.
    return <UpdateScreen key={`supported-target-${updates.status.candidate?.sha256}`} controller={updates} />;
  }
  const { requestedMarket } = policy;
  // The market that the policy requests must be the very one that the shop names. If they differ,
  // no market panel is offered and only the general support panel remains.
  const isFromMarket = policy.verified && requestedMarket && requestedMarket === projection?.distribution;
  // The direct way goes before the market. Without a manifest its button is disabled and the
  // failure text stands there from the start, before any check.
  return (
    <div className={styles.page}>
      <div className={styles.content}>
        <h1 ref={title} className={styles.title}>
          به‌روزرسانی برنامه
        </h1>
        <Icon name="system_update_alt" size={56} className={styles.icon} />
        <h2 className={styles.heading}>این نسخه دیگر پشتیبانی نمی‌شود</h2>
        <p className={styles.text}>برای ادامه، برنامه را از مسیر زیر به‌روز کنید.</p>
        <ClientSupportPanel controller={controller} onRetry={onRetry} />
        {isDirect && updates ? (
          <div className={styles.way}>
            <Button
              wide
              icon="system_update_alt"
              busy={updates.busy}
              disabled={!hasManifest}
              onClick={() => void updates.check()}
            >
              بررسی فایل به‌روزرسانی
            </Button>
            <p>پس از تأیید نسخه و فایل، گزینه‌های دریافت نمایش داده می‌شود.</p>
            {(updates.errorCode !== undefined || !hasManifest) && (
              <p className={styles.failure} role="alert">
                بررسی فایل کامل نشد. اتصال را بررسی کنید و دوباره تلاش کنید.
              </p>
            )}
          </div>
        ) : (
          isFromMarket && (
            <div className={styles.way}>
              <StoreMarketUpdatePanel market={requestedMarket} enabled />
            </div>
          )
        )}
      </div>
    </div>
  );
}

/** The update service holds the one package that ends the lock. */
function isWayOut(
  projection: ClientSupportProjection,
  { status, errorCode }: Readonly<BackgroundUpdateController>,
): boolean {
  // A candidate alone is not enough: the service must be on, free of errors and speaking of the
  // same installed version as the shop. Only then does the projection compare the package, the
  // time of the check and the latest release.
  const { enabled, installedVersionCode, candidate, checkedAt, latest } = status;
  return (
    enabled &&
    errorCode === undefined &&
    installedVersionCode === projection.installedVersionCode &&
    projection.matchesDirectOffer(candidate, checkedAt, latest)
  );
}
