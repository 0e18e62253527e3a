import type { ReactNode } from 'react';
import type { AppState } from '../../../app-state/app-state.ts';
import { useAppState, usePages } from '../../../app-state/hub-scope.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Divider } from '../../../toolkit/controls/divider.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { ListTile, SwitchTile } from '../../../toolkit/controls/list-tile.tsx';
import { Select } from '../../../toolkit/controls/select.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { OfflineCatalogStatus } from '../../offline-catalog/view/offline-catalog-status.tsx';
import { InstalledUpdateRow } from '../../updates/view/installed-update-row.tsx';
import { AppearanceOptions } from './appearance-options.tsx';
import { useSettingsCapabilities } from './settings-capabilities.tsx';
import styles from './settings-screen.module.css';

const navigationModes = [
  { value: 'full', label: 'کامل؛ آیکن و عنوان' },
  { value: 'compact', label: 'جمع‌وجور' },
  { value: 'hidden', label: 'پنهان؛ استفاده از منو' },
];

interface OfHub {
  readonly state: AppState;
}

/** The settings of what this version can do. */
export function SettingsScreen() {
  const state = useAppState();
  return (
    <div className={styles.page}>
      <AppBar title="تنظیمات" />
      <div className={styles.list}>
        <Card>
          <InstalledUpdateRow appState={state} inDrawer={false} />
        </Card>
        <Section title="ظاهر و دسترسی" icon="palette">
          <AppearanceOptions appState={state} />
          <Divider />
          <Accessibility state={state} />
        </Section>
        <OfflineCatalogStatus state={state} />
        <TouchFeedback state={state} />
        <Connection state={state} />
      </div>
    </div>
  );
}

function Section({ title, icon, children }: { title: string; icon: IconName; children: ReactNode }) {
  return (
    <section>
      <h2 className={styles.title}>
        <Icon name={icon} />
        {title}
      </h2>
      <Card className={styles.card}>{children}</Card>
    </section>
  );
}

function Accessibility({ state }: OfHub) {
  const { reducedMotion, navigationMode } = useListenable(state, ({ reducedMotion, navigationMode }) => ({
    reducedMotion,
    navigationMode,
  }));
  return (
    <>
      <SwitchTile
        title="حرکت کمتر"
        subtitle="پویانمایی‌ها و جابه‌جایی‌های آرام‌تر"
        leading="animation"
        checked={reducedMotion}
        onChange={(value) => void state.setPreference('accessibility.reduced_motion', value)}
      />
      <div className={styles.field}>
        <Select
          label="نوار راهبری پایین"
          items={navigationModes}
          value={navigationMode}
          onChange={(mode) => void state.setNavigationMode(mode)}
        />
      </div>
    </>
  );
}

function TouchFeedback({ state }: OfHub) {
  const { haptics, audio } = useSettingsCapabilities();
  const { hapticsEnabled, audioEnabled } = useListenable(state, ({ hapticsEnabled, audioEnabled }) => ({
    hapticsEnabled,
    audioEnabled,
  }));
  if (!haptics && !audio) return null;
  return (
    <Section title="بازخورد لمس" icon="touch_app">
      {haptics && (
        <SwitchTile
          title="لرزش کوتاه"
          subtitle="هنگام تغییر تعداد و انتخاب کالا"
          leading="mobile_vibrate"
          checked={hapticsEnabled}
          onChange={(value) => void state.setPreference('feedback.haptics', value)}
        />
      )}
      {audio && (
        <SwitchTile
          title="صدای لمس"
          subtitle="بازخورد صوتی مطابق صدای سیستم"
          leading="volume_up"
          checked={audioEnabled}
          onChange={(value) => void state.setPreference('feedback.audio', value)}
        />
      )}
    </Section>
  );
}

function Connection({ state }: OfHub) {
  const pages = usePages();
  const { network } = useSettingsCapabilities();
  const { hasCart, isPending, message } = useListenable(state, (hub) => ({
    hasCart: hub.capability('cloud_cart'),
    isPending: hub.cartSyncPending,
    message: hub.cartSyncMessage,
  }));
  if (!network && !hasCart) return null;
  return (
    <Section title="اتصال و فایل‌ها" icon="wifi">
      {network && (
        <ListTile
          title="اتصال مستقیم یا پروکسی"
          trailing={<Icon name="chevron_right" />}
          onPress={() => void pages.open({ kind: 'network' })}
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
          trailing={<IconButton icon="refresh" label="هماهنگ‌سازی" onClick={() => void state.syncCart()} />}
        />
      )}
    </Section>
  );
}
