/*
 * Builds the bar from the tabs that the navigation mode allows, and passes a choice on to the
 * store's state.
 */
import { useHub } from '../../app-state/hub-scope.tsx';
import { StoreTab } from '../../app-state/store-tab.ts';
import { NavigationBar } from '../../toolkit/controls/navigation-bar.tsx';
import { useStore } from './store-context.tsx';
import { barTabs, storeTabLooks } from './store-tab-looks.ts';

/** Bottom navigation with the store's tabs, as many of them as the shopper wants. */
export function StoreNavigation() {
  const store = useStore();
  const { tab, mode, cartCount } = useHub((hub) => ({
    tab: hub.tab,
    mode: hub.settings.navigationMode,
    cartCount: hub.cartCount,
  }));
  const tabs = barTabs[mode];
  const [first] = tabs;
  // A mode without tabs shows no bar; past this point there is a first tab to fall back on.
  if (first === undefined) return null;
  const destinations = storeTabLooks
    .filter((look) => tabs.includes(look.tab))
    .map((look) => ({
      ...look,
      value: look.tab,
      ...(look.tab === StoreTab.cart && cartCount > 0 && { badge: String(cartCount) }),
    }));
  // The current tab may be missing from this mode's bar, and then the first one is marked instead.
  return (
    <NavigationBar
      destinations={destinations}
      selected={tabs.includes(tab) ? tab : first}
      labels={mode === 'full'}
      onSelect={(chosen) => {
        // Ticked products are dropped even when the chosen tab is already the current one.
        store.selection.clear();
        store.selectTab(chosen);
      }}
    />
  );
}
