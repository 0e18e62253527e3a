/*
 * Lays out the settings page: updates and appearance at once, the other sections one after another
 * in later frames. Each section decides for itself whether it has anything to show, from the
 * capabilities of the place, the hub or the distribution policy, and otherwise renders nothing.
 * The sections share no state here; they read values from the hub and hand changes to its settings
 * or to their own controllers.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { useAppState, useHub, usePages } from '../../../app-state/hub-scope.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Divider } from '../../../toolkit/controls/divider.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { ListTile, SwitchTile } from '../../../toolkit/controls/list-tile.tsx';
import { Select } from '../../../toolkit/controls/select.tsx';
import { afterFrame } from '../../../toolkit/frames.ts';
import { ZvCatalogExchange } from '../../catalog-exchange/view/catalog-exchange.tsx';
import { HomeWidgetSettings } from '../../home-widgets/view/home-widget-settings.tsx';
import { LineExchangeReceiveTile } from '../../line-exchange/view/line-exchange-receive-tile.tsx';
import { OfflineCatalogStatus } from '../../offline-catalog/view/offline-catalog-status.tsx';
import { PublicSessionTile } from '../../pairing/view/public-session-tile.tsx';
import { ProductBleReceiveTile } from '../../product-ble/view/product-ble.tsx';
import { ProductEventSettings } from '../../product-exchange/view/product-event-settings.tsx';
import { ReleasePushTile } from '../../push/view/release-push-tile.tsx';
import { StoryPushTile } from '../../push/view/story-push-tile.tsx';
import { ClientSupportPanel } from '../../updates/view/client-support-panel.tsx';
import { useDistributionPolicy } from '../../updates/view/distribution-scope.tsx';
import { InstalledUpdateRow } from '../../updates/view/installed-update-row.tsx';
import { StoreUpdateDestinations } from '../../updates/view/store-update-destinations.tsx';
import { AppearanceOptions } from './appearance-options.tsx';
import { CatalogRefresh } from './catalog-refresh.tsx';
import { LauncherBadgeDemo } from './launcher-badge-demo.tsx';
import { Privacy } from './privacy.tsx';
import { useSettingsCapabilities } from './settings-capabilities.tsx';
import styles from './settings-screen.module.css';

const navigationModes = [
  { value: 'full', label: 'کامل؛ آیکن و عنوان' },
  { value: 'compact', label: 'جمع‌وجور' },
  { value: 'hidden', label: 'پنهان؛ استفاده از منو' },
];

/** What lies below the first sight: each is built in a frame of its own, or the page would be late. */
const laterSections = [
  <DeviceFeatures key="device" />,
  <TouchFeedback key="touch" />,
  <Connection key="connection" />,
  <Account key="account" />,
  <Privacy key="privacy" />,
  <CatalogRefresh key="catalog" />,
  <Support key="support" />,
  <ReleaseNotices key="releases" />,
];

/** Everything that the shopper can set, in one place. */
export function SettingsScreen() {
  // The number of later sections on the page. Their elements are made once, outside the component,
  // so React can skip those already built when this number grows.
  const [built, setBuilt] = useState(0);
  const isWhole = built === laterSections.length;
  // Each step causes the next: a render with 0 shows none of the later sections, the frame after
  // it sets 1, and so on until all eight are there and the effect does nothing. What afterFrame
  // returns serves as the clean-up of the effect.
  useEffect(() => (isWhole ? undefined : afterFrame(() => setBuilt(built + 1))), [built, isWhole]);
  return (
    <div className={styles.page}>
      <AppBar title="تنظیمات" />
      <div className={styles.list}>
        <InstalledUpdateRow inDrawer={false} />
        <StoreUpdateDestinations policy={useDistributionPolicy()} />
        <Section title="ظاهر و دسترسی" icon="palette">
          <AppearanceOptions />
          <Divider />
          <Accessibility />
        </Section>
        {laterSections.slice(0, built)}
      </div>
    </div>
  );
}

function Section({ title, icon, children }: { title: string; icon: IconName; children: ReactNode }) {
  return (
    <section>
      <SectionTitle title={title} icon={icon} />
      <Card className={styles.card}>{children}</Card>
    </section>
  );
}

/**
 * Apart from Section, because the device features need the same heading over several cards instead
 * of one.
 */
function SectionTitle({ title, icon }: { title: string; icon: IconName }) {
  return (
    <h2 className={styles.title}>
      <Icon name={icon} />
      {title}
    </h2>
  );
}

/**
 * Shares a card with the appearance options and stays there even when those show nothing.
 */
function Accessibility() {
  const { settings } = useAppState();
  // The shown values are picked from the hub here, while `settings` above serves for writing.
  const { reducedMotion, navigationMode } = useHub(({ settings }) => ({
    reducedMotion: settings.reducedMotion,
    navigationMode: settings.navigationMode,
  }));
  return (
    <>
      <SwitchTile
        title="حرکت کمتر"
        subtitle="پویانمایی‌ها و جابه‌جایی‌های آرام‌تر"
        leading="animation"
        checked={reducedMotion}
        onChange={(value) => void settings.setPreference('accessibility.reduced_motion', value)}
      />
      <div className={styles.field}>
        <Select
          label="نوار راهبری پایین"
          prefix="view_agenda"
          items={navigationModes}
          value={navigationMode}
          onChange={(mode) => void settings.setNavigationMode(mode)}
        />
      </div>
    </>
  );
}

/**
 * A function declaration, like the other later sections, because laterSections names them while
 * the module loads. A const further down couldn't be read yet at that point.
 */
function DeviceFeatures() {
  const { deviceFeatures } = useSettingsCapabilities();
  // One check covers the whole group, so where there are no device features none of its parts is
  // mounted, and the badge test doesn't ask the phone anything.
  if (!deviceFeatures) return null;
  return (
    <section className={styles.group}>
      <SectionTitle title="اعلان و خودکارسازی" icon="notifications" />
      <StoryNotices />
      <LauncherBadgeDemo />
      <HomeWidgetSettings />
      <Card className={styles.card}>
        <ProductEventSettings />
      </Card>
      <Card className={styles.card}>
        <ProductBleReceiveTile />
      </Card>
      <Card className={styles.card}>
        <PublicSessionTile />
      </Card>
      <OfflineCatalogStatus />
      <LineExchangeReceiveTile />
      <ZvCatalogExchange />
    </section>
  );
}

function StoryNotices() {
  // Gives the push only while it is visible, so a change of visibility changes what is picked and
  // the tile comes or goes.
  const push = useHub(({ storyPush }) => (storyPush?.visible ? storyPush : undefined));
  return push ? <StoryPushTile push={push} /> : null;
}

function ReleaseNotices() {
  const { directUpdates } = useDistributionPolicy();
  // Two conditions are met here: a manifest is configured and the push is available. Both are read
  // inside the selector, so the result is either a usable push or undefined.
  const push = useHub(({ directReleasePush, directUpdateConfiguration }) =>
    directUpdateConfiguration.manifest !== undefined && directReleasePush?.available
      ? directReleasePush
      : undefined,
  );
  // The distribution policy has the last word: without direct updates there is no tile, even if
  // the push is ready. It is checked after the hooks, which must run in every render.
  return directUpdates && push ? <ReleasePushTile push={push} /> : null;
}

function TouchFeedback() {
  const { settings } = useAppState();
  const { haptics, audio } = useSettingsCapabilities();
  const { hapticsEnabled, audioEnabled } = useHub(({ settings }) => ({
    hapticsEnabled: settings.hapticsEnabled,
    audioEnabled: settings.audioEnabled,
  }));
  // Without this an empty card would stand under the heading. If only one of the two is possible,
  // the section shows just that switch.
  if (!haptics && !audio) return null;
  return (
    <Section title="بازخورد لمس" icon="touch_app">
      {haptics && (
        <SwitchTile
          title="لرزش کوتاه"
          subtitle="هنگام تغییر تعداد و انتخاب کالا"
          leading="mobile_vibrate"
          checked={hapticsEnabled}
          onChange={(value) => void settings.setPreference('feedback.haptics', value)}
        />
      )}
      {audio && (
        <SwitchTile
          title="صدای لمس"
          subtitle="بازخورد صوتی مطابق صدای سیستم"
          leading="volume_up"
          checked={audioEnabled}
          onChange={(value) => void settings.setPreference('feedback.audio', value)}
        />
      )}
    </Section>
  );
}

function Connection() {
  const hub = useAppState();
  const pages = usePages();
  const { network, transfers } = useSettingsCapabilities();
  // A message from the hub goes before the two fixed texts. With no message and changes pending,
  // the row says that they wait for a connection; with neither, that the cart is kept in step with
  // the account. The icon depends on isPending alone.
  const { hasCart, isPending, message } = useHub((hub) => ({
    hasCart: hub.capability('cloud_cart'),
    isPending: hub.cartSyncPending,
    message: hub.cartSyncMessage,
  }));
  // The section appears as soon as one of its three rows has a reason. With only a cloud cart, for
  // example, it holds the cart row and no way to the proxy or the transfers.
  if (!network && !transfers && !hasCart) return null;
  return (
    <Section title="اتصال و فایل‌ها" icon="wifi">
      {network && (
        <ListTile
          title="اتصال مستقیم یا پروکسی"
          leading="public"
          trailing={<Icon name="chevron_right" />}
          onPress={() => void pages.open({ kind: 'network' })}
        />
      )}
      {transfers && (
        <ListTile
          title="انتقال فایل‌ها"
          subtitle="پیشرفت، توقف و ادامه دانلودها"
          leading="download"
          trailing={<Icon name="chevron_right" />}
          onPress={() => void pages.open({ kind: 'transfers' })}
        />
      )}
      {hasCart && (
        <ListTile
          title="هماهنگی سبد خرید"
          subtitle={
            message ??
            (isPending ? 'تغییرات در انتظار اتصال هستند.' : 'سبد خرید با حساب فروشگاه هماهنگ می‌شود.')
          }
          leading={isPending ? 'cloud_upload' : 'cloud_done'}
          trailing={<IconButton icon="refresh" label="هماهنگ‌سازی" onClick={() => void hub.syncCart()} />}
        />
      )}
    </Section>
  );
}

function Account() {
  const pages = usePages();
  // Having an account isn't enough: the private context must be allowed too, or the ways to the
  // profile and the sessions stay hidden.
  const isSignedIn = useHub(({ auth }) => auth.hasAccount && auth.privateContextAllowed);
  if (!isSignedIn) return null;
  return (
    <Section title="حساب و امنیت" icon="verified_user">
      <ListTile
        title="مشخصات و نشانی‌ها"
        trailing={<Icon name="chevron_right" />}
        onPress={() => void pages.open({ kind: 'profile' })}
      />
      <ListTile
        title="دستگاه‌ها و نشست‌های ورود"
        trailing={<Icon name="chevron_right" />}
        onPress={() => void pages.open({ kind: 'sessions' })}
      />
    </Section>
  );
}

function Support() {
  const { clientSupport, recovery } = useAppState();
  // Runs whether or not the panel is shown, since the effect stands before the check of `enabled`.
  // What `keep` returns goes to React as the clean-up, which runs when the section leaves or
  // either object is replaced.
  useEffect(() => recovery.keep(clientSupport), [recovery, clientSupport]);
  return clientSupport.enabled ? <ClientSupportPanel controller={clientSupport} /> : null;
}
