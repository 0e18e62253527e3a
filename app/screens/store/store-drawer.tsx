/*
 * Lists the ways out of the store's main view: scanning, the tabs, comparison, rates, messages,
 * settings and contact. The hub decides which tab is marked and whether the messages and contact
 * entries appear. A press does not act directly: it wraps its action in a function and gives that
 * to onChoose, whose owner decides when to run it. The actions then go through the store's state
 * or its page context.
 */
import { useHub } from '../../app-state/hub-scope.tsx';
import type { Page } from '../../app-state/page.ts';
import { isFilledObject } from '../../base/json.ts';
import { ZvLogo } from '../../design/logo.tsx';
import { openProductComparison } from '../../features/product-actions/view/compare-product.ts';
import { InstalledUpdateRow } from '../../features/updates/view/installed-update-row.tsx';
import { Divider } from '../../toolkit/controls/divider.tsx';
import { ListTile } from '../../toolkit/controls/list-tile.tsx';
import styles from './store-drawer.module.css';
import type { StoreScreenState } from './store-screen-state.ts';
import { storeTabLooks } from './store-tab-looks.ts';

/** Navigation drawer. What was chosen there is done once it is closed. */
export function StoreDrawer({
  store,
  onChoose,
}: {
  store: StoreScreenState;
  /**
   * Receives the action without running it. An entry that called the store itself would act while
   * the drawer is still open.
   */
  onChoose: (action: () => void) => void;
}) {
  const { context } = store;
  // Picks just the values that the drawer draws from. An empty or absent business object counts as
  // unknown and hides the contact entry.
  const { tab, hasMessages, isBusinessKnown } = useHub((hub) => ({
    tab: hub.tab,
    hasMessages: hub.capability('native_messages'),
    isBusinessKnown: isFilledObject(hub.bootstrap.business),
  }));
  // Returns a press handler, so calling it while rendering opens nothing. The page opens when
  // onChoose runs the inner function.
  const open = (page: Page) => () => onChoose(() => void context.pages.open(page));
  return (
    <nav className={styles.drawer}>
      <div className={styles.head}>
        <ZvLogo width={160} height={48} />
      </div>
      <InstalledUpdateRow inDrawer onChoose={onChoose} />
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
          selected={look.tab === tab && 'page'}
          onPress={() => onChoose(() => store.selectTab(look.tab))}
        />
      ))}
      <Divider />
      <ListTile
        title="مقایسه محصولات"
        leading="compare_arrows"
        onPress={() => onChoose(() => openProductComparison(context))}
      />
      <ListTile title="نرخ ارز فروشگاه" leading="currency_exchange" onPress={open({ kind: 'rates' })} />
      {hasMessages && (
        <ListTile
          title="پیام‌های پشتیبانی"
          leading="forum"
          onPress={() => onChoose(() => store.openPrivate({ kind: 'messages' }))}
        />
      )}
      <ListTile title="تنظیمات" leading="settings" onPress={open({ kind: 'settings' })} />
      {isBusinessKnown && (
        <ListTile
          title="درباره و تماس با ما"
          leading="info"
          onPress={open({ kind: 'businessInfo', section: 'about' })}
        />
      )}
    </nav>
  );
}
