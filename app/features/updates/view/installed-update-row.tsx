/*
 * Draws a row with the installed version, whose title and icon change when a newer one is
 * available, and opens the page that leads to it. The distribution policy parts two ways: a store
 * installation is compared with the market and leads to the store destinations, another one is
 * compared with what the update service has and leads to the update page.
 * `InstalledVersionBuilder` hands over the installed version, from which the row's words follow.
 */
import { useAppState, useHub, usePages } from '../../../app-state/hub-scope.tsx';
import { persianDigits } from '../../../base/digits.ts';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { DistributionPolicy } from '../distribution-policy.ts';
import type { InstalledAppVersion } from '../installed-app-version.ts';
import { useBackgroundUpdates } from './background-update-scope.tsx';
import { useDistributionPolicy } from './distribution-scope.tsx';
import { isNewerAtHand, isNewerInMarket } from './installed-update.ts';
import styles from './installed-update-row.module.css';
import { InstalledVersionBuilder } from './installed-version-builder.tsx';
import { StoreUpdateDestinations } from './store-update-destinations.tsx';

/** Tells which version of the application is installed, and leads to a newer one. */
export function InstalledUpdateRow({
  inDrawer,
  onChoose = (open) => open(),
}: {
  /**
   * Matters to a store installation alone: in the drawer its row can be pressed, elsewhere it only
   * informs.
   */
  inDrawer: boolean;
  /** Closes what the row stands in before it opens a page. */
  onChoose?: (open: () => void) => void;
}) {
  const policy = useDistributionPolicy();
  const support = useListenable(useAppState().clientSupport);
  const manifestUri = useHub((hub) => hub.directUpdateConfiguration.manifest);
  const scoped = useBackgroundUpdates();
  const pages = usePages();
  const stack = usePageStack();
  // Stands below the hooks, which have to run in the same order at each render.
  if (!policy.verified) return null;
  const isStore = policy.distribution === 'store';
  // A store installation leaves the update service aside even where a scope provides one.
  const updates = isStore ? undefined : scoped;
  // The policy of the scope and the one in force must both allow it, and a manifest must be
  // configured. Otherwise a row outside the store distribution still names the version but leads
  // nowhere.
  const isDirect =
    policy.directUpdates && DistributionPolicy.current.directUpdates && manifestUri !== undefined;
  const isStoreDrawer = isStore && inDrawer;
  // Without an update service nothing counts as newer, yet a direct row can still be pressed and
  // opens its page with no controller.
  const isAvailable = (installed: InstalledAppVersion) =>
    isStore
      ? isNewerInMarket(installed, policy, support)
      : isDirect && updates !== undefined && isNewerAtHand(installed, updates);
  const open = () => {
    if (isStore) stack.open({ view: () => <StoreUpdatePage policy={policy} /> });
    else void pages.open({ kind: 'update', manifestUri, controller: updates });
  };
  // A store row outside the drawer may say that an update is available and still have neither
  // arrow nor press.
  const leads = isDirect || isStoreDrawer;
  const plainTitle = isDirect ? 'به‌روزرسانی برنامه' : isStoreDrawer ? 'به‌روزرسانی از فروشگاه' : 'نسخهٔ نصب‌شده';
  return (
    <InstalledVersionBuilder
      installed={support.installed}
      status={updates?.status}
      builder={(installed) => {
        // An unknown version is not called newer, as there is nothing to compare. When false, the
        // `data-newer` attribute is left out altogether.
        const isNewer = installed !== undefined && isAvailable(installed);
        return (
          <Card className={styles.row} data-key="installed-update-row" data-newer={isNewer || undefined}>
            <ListTile
              title={<span className={styles.title}>{isNewer ? 'به‌روزرسانی در دسترس است' : plainTitle}</span>}
              subtitle={<Version installed={installed} />}
              leading={
                <span className={styles.icon}>
                  <Icon name={isNewer ? 'system_update_alt' : 'mobile'} />
                </span>
              }
              trailing={leads && <Icon name="chevron_right" />}
              {...(leads && { onPress: () => onChoose(open) })}
            />
          </Card>
        );
      }}
    />
  );
}

function Version({ installed }: { installed: InstalledAppVersion | undefined }) {
  // Name 1.4 with code 140 shows the name as it stands and the build in Persian digits; without a
  // name the build stands alone.
  if (!installed) return 'اطلاعات نصب در دسترس نیست';
  return (
    <>
      {installed.versionName && <bdi dir="ltr">{installed.versionName}</bdi>} ساخت{' '}
      {persianDigits(String(installed.versionCode))}
    </>
  );
}

/**
 * Takes the policy from the row, so both go by the same one whatever scope the page is drawn in.
 */
function StoreUpdatePage({ policy }: { policy: DistributionPolicy }) {
  return (
    <div className={styles.page}>
      <AppBar title="به‌روزرسانی از فروشگاه" />
      <ZvReadableColumn>
        <div className={styles.destinations}>
          <StoreUpdateDestinations policy={policy} />
        </div>
      </ZvReadableColumn>
    </div>
  );
}
