/*
 * Gives each tab its Persian names and icons and says which tabs stand on the bar in each
 * navigation mode: the full bar has the values of StoreTab, the compact one leaves out favourites
 * and account, the hidden one has none. The looks stand in the order home, products, favourites,
 * cart, account, which must be kept where they are looked up by place.
 */
import type { NavigationMode } from '../../app-state/application/shopper-preferences.ts';
import { StoreTab } from '../../app-state/store-tab.ts';
import type { IconName } from '../../toolkit/controls/icon-names.ts';

interface StoreTabLook {
  readonly tab: StoreTab;
  /** On the bar at the bottom. */
  readonly label: string;
  /**
   * Longer than the bar's label for the products and the favourites, the same for the rest.
   */
  readonly drawerLabel: string;
  readonly icon: IconName;
  readonly selectedIcon: IconName;
}

/** The store's tabs as the shopper sees them, by their places. */
export const storeTabLooks: readonly StoreTabLook[] = [
  { tab: StoreTab.home, label: 'خانه', drawerLabel: 'خانه', icon: 'home', selectedIcon: 'home-fill' },
  {
    tab: StoreTab.products,
    label: 'جستجو',
    drawerLabel: 'جستجوی محصولات',
    icon: 'search',
    selectedIcon: 'search',
  },
  {
    tab: StoreTab.favorites,
    label: 'علاقه‌ها',
    drawerLabel: 'علاقه‌های من',
    icon: 'favorite',
    selectedIcon: 'favorite-fill',
  },
  {
    tab: StoreTab.cart,
    label: 'سبد خرید',
    drawerLabel: 'سبد خرید',
    icon: 'shopping_bag',
    selectedIcon: 'shopping_bag-fill',
  },
  {
    tab: StoreTab.account,
    label: 'حساب من',
    drawerLabel: 'حساب من',
    icon: 'person',
    selectedIcon: 'person-fill',
  },
];

/** Which tabs stand on the bar. */
export const barTabs: Readonly<Record<NavigationMode, readonly StoreTab[]>> = {
  full: Object.values(StoreTab),
  compact: [StoreTab.home, StoreTab.products, StoreTab.cart],
  hidden: [],
};
