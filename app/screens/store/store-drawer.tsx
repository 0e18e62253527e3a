import type { ReactNode } from 'react';
import { isJsonObject } from '../../base/json.ts';
import { ZvLogo } from '../../design/logo.tsx';
import { PwaRoute } from '../../navigation/pwa-route.ts';
import { Divider } from '../../toolkit/controls/divider.tsx';
import { ListTile } from '../../toolkit/controls/list-tile.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { InstalledUpdateRow } from '../../updates/installed-update-row.tsx';
import { BusinessInfoScreen, MessageCenterScreen, SettingsScreen } from '../pages.tsx';
import { openProductComparison } from '../product-actions/compare-product.ts';
import { openPrivate } from './open-private.ts';
import styles from './store-drawer.module.css';
import type { StoreScreenState } from './store-screen-state.ts';
import { storeTabLooks } from './store-tab-looks.ts';

/** Everywhere that the store leads. What was chosen is done once the drawer is closed. */
export function StoreDrawer({
  store,
  onChoose,
}: {
  store: StoreScreenState;
  onChoose: (action: () => void) => void;
}) {
  const { hub, context } = store;
  const { tab, hasMessages, business } = useListenable(hub, (state) => ({
    tab: state.tab,
    hasMessages: state.capability('native_messages'),
    business: state.bootstrap.business,
  }));
  const hasBusiness = isJsonObject(business) && Object.keys(business).length > 0;
  const open = (name: string, view: () => ReactNode) => () => void context.stack.push({ name, view });
  return (
    <nav className={styles['drawer']}>
      <div className={styles['head']}>
        <ZvLogo width={160} height={48} />
      </div>
      <InstalledUpdateRow appState={hub} inDrawer />
      <ListTile
        title="اسکن کد QR کالا"
        leading="qr_code_scanner"
        onPress={() => onChoose(() => void store.scan())}
      />
      {storeTabLooks.map((look) => (
        <ListTile
          key={look.tab}
          title={look.drawerLabel}
          leading={look.tab === tab ? look.selectedIcon : look.icon}
          selected={look.tab === tab}
          onPress={() => onChoose(() => store.selectTab(look.tab))}
        />
      ))}
      <Divider />
      <ListTile
        title="مقایسه محصولات"
        leading="compare_arrows"
        onPress={() => onChoose(() => openProductComparison(context, hub))}
      />
      <ListTile
        title="نرخ ارز فروشگاه"
        leading="currency_exchange"
        onPress={() => onChoose(() => store.openRates())}
      />
      {hasMessages && (
        <ListTile
          title="پیام‌های پشتیبانی"
          leading="forum"
          onPress={() =>
            onChoose(() => {
              const view = () => <MessageCenterScreen state={hub} />;
              void openPrivate(context, hub, { name: PwaRoute.supportPath, view });
            })
          }
        />
      )}
      <ListTile
        title="تنظیمات"
        leading="settings"
        onPress={() => onChoose(open('/settings/', () => <SettingsScreen state={hub} />))}
      />
      {hasBusiness && (
        <ListTile
          title="درباره و تماس با ما"
          leading="info"
          onPress={() =>
            onChoose(open('/about-us/', () => <BusinessInfoScreen state={hub} section="about" />))
          }
        />
      )}
    </nav>
  );
}
