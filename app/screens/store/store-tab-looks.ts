import type { NavigationMode } from '../../app-state/application/shopper-preferences.ts';
import type { StoreTab } from '../../app-state/application/store-tabs.ts';
import type { IconName } from '../../toolkit/controls/icon-names.ts';

interface StoreTabLook {
  readonly tab: StoreTab;
  /** On the bar at the bottom. */
  readonly label: string;
  readonly drawerLabel: string;
  readonly icon: IconName;
  readonly selectedIcon: IconName;
}

/** The store's tabs as the shopper sees them, by their places. */
export const storeTabLooks: readonly StoreTabLook[] = [
  { tab: 0, label: 'خانه', drawerLabel: 'خانه', icon: 'home', selectedIcon: 'home-fill' },
  { tab: 1, label: 'جستجو', drawerLabel: 'جستجوی محصولات', icon: 'search', selectedIcon: 'search' },
  {
    tab: 2,
    label: 'علاقه‌ها',
    drawerLabel: 'علاقه‌های من',
    icon: 'favorite',
    selectedIcon: 'favorite-fill',
  },
  {
    tab: 3,
    label: 'سبد خرید',
    drawerLabel: 'سبد خرید',
    icon: 'shopping_bag',
    selectedIcon: 'shopping_bag-fill',
  },
  { tab: 4, label: 'حساب من', drawerLabel: 'حساب من', icon: 'person', selectedIcon: 'person-fill' },
];

/** Which tabs stand on the bar. */
export const barTabs: Readonly<Record<NavigationMode, readonly StoreTab[]>> = {
  full: [0, 1, 2, 3, 4],
  compact: [0, 1, 3],
  hidden: [],
};
