/*
 * Holds the store's tabs in one page and shows the one that the hub names, while the others stay
 * offstage. The current tab lives in the hub, so the step back works by changing the hub alone.
 * What the tabs share beyond that is one StoreScreenState, made here and handed down through
 * StoreContext. The tabs other than home are loaded on demand, and once the hub is whole their
 * code is fetched ahead in idle time.
 */
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { useAppState, useHub } from '../../app-state/hub-scope.tsx';
import { StoreTab } from '../../app-state/store-tab.ts';
import { usePageContext } from '../../app-state/use-page-context.tsx';
import type { ValueNotifier } from '../../base/change-notifier.ts';
import { DrawerContext } from '../../design/drawer-button.tsx';
import { whenIdle } from '../../toolkit/frames.ts';
import { showSheet } from '../../toolkit/overlays/show.tsx';
import { lazyScreen } from '../../toolkit/pages/lazy-screen.tsx';
import { useBackGuard } from '../../toolkit/pages/page-stack-view.tsx';
import { PlaceScope } from '../../toolkit/pages/place.tsx';
import { HomeTab } from './home/home-tab.tsx';
import { StoreContext } from './store-context.tsx';
import { StoreNavigation } from './store-navigation.tsx';
import styles from './store-screen.module.css';
import { StoreScreenState } from './store-screen-state.ts';
import { ProductRow } from './tiles/product-tile.tsx';

const ProductsTab = lazyScreen(async () => (await import('./catalog/products-tab.tsx')).ProductsTab);
const FavoritesTab = lazyScreen(async () => (await import('./favorites/favorites-tab.tsx')).FavoritesTab);
const CartScreen = lazyScreen(
  async () => (await import('../../features/cart/view/cart-screen.tsx')).CartScreen,
);
const AccountScreen = lazyScreen(
  async () => (await import('../../features/account/view/account-screen.tsx')).AccountScreen,
);
const BarLink = lazyScreen(async () => (await import('./bar-link.tsx')).BarLink);
const MergeNotice = lazyScreen(async () => (await import('./merge-notice.tsx')).MergeNotice);
const StoreDrawer = lazyScreen(async () => (await import('./store-drawer.tsx')).StoreDrawer);

interface StoreScreenProps {
  /** A dialog that somebody wishes to see in the store. */
  readonly catalogDialog: ValueNotifier<string | undefined>;
}

/** The application's main page: the store's tabs and the way between them. */
export function StoreScreen({ catalogDialog }: StoreScreenProps) {
  const hub = useAppState();
  const store = useStoreScreenState(catalogDialog);
  const tab = useHub((hub) => hub.tab);
  // A tab is built when it is first seen, and stays as it was left.
  const [seen] = useState(() => new Set<StoreTab>());
  // Changing the set while drawing needs no state update: the new tab has already caused this
  // drawing, and adding it twice changes nothing.
  seen.add(tab);
  // True means that the step back has been used up here. On the home tab false leaves it to
  // whoever handles it next.
  useBackGuard(() => {
    if (hub.tab === StoreTab.home) return false;
    hub.backToPreviousTab();
    return true;
  });
  const needsRecovery = useHub((hub) => hub.mergeNeedsRecovery);
  const isWhole = useHub((hub) => hub.isWhole);
  // What fetchNextViews() returns is the effect's cleanup, run when the page goes or isWhole
  // changes.
  useEffect(() => (isWhole ? fetchNextViews() : undefined), [isWhole]);

  // The place in this list is the StoreTab value, so the order must stay home, products,
  // favourites, cart, account. The entries are functions so that a tab not yet seen builds no
  // elements.
  const tabs: readonly (() => ReactNode)[] = [
    () => <HomeTab />,
    () => <ProductsTab />,
    () => <FavoritesTab />,
    () => <Cart store={store} catalogDialog={catalogDialog} />,
    () => <AccountScreen />,
  ];
  return (
    <StoreContext value={store}>
      <DrawerContext value={() => void openDrawer(store)}>
        <div className={styles.screen}>
          {isWhole && <BarLink />}
          {needsRecovery && <MergeNotice />}
          <div className={styles.tabs}>
            {tabs.map((draw, place) => (
              <PlaceScope
                // biome-ignore lint/suspicious/noArrayIndexKey: the tabs are known by their places
                key={place}
                offstage={place !== tab}
                className={styles.tab ?? ''}
              >
                {seen.has(place as StoreTab) && draw()}
              </PlaceScope>
            ))}
          </div>
          <StoreNavigation />
        </div>
      </DrawerContext>
    </StoreContext>
  );
}

/**
 * The sheet closes with the chosen action as its result, and the action runs here only after
 * showSheet() has settled. Without a choice there is no action, and nothing runs.
 */
async function openDrawer(store: StoreScreenState): Promise<void> {
  const act = await showSheet<() => void>(store.context.stack, {
    edge: 'start',
    label: 'منوی فروشگاه',
    view: (route) => <StoreDrawer store={store} onChoose={(action) => route.close(action)} />,
  });
  act?.();
}

/** Prefetches the code of what shoppers open next, once there is time for it, so that it never opens empty. */
function fetchNextViews(): () => void {
  // What fails is asked for again by the view itself.
  return whenIdle(async () => {
    // allSettled() does not reject when a download fails, so the second group is fetched in any
    // case. It waits until the first group is through.
    await Promise.allSettled([
      import('../product/product-screen.tsx'),
      import('../../toolkit/overlays/menu.tsx'),
      import('../../toolkit/overlays/sheet.tsx'),
      ProductsTab.fetch(),
      ProductRow.fetch(),
    ]);
    await Promise.allSettled(
      [CartScreen, FavoritesTab, AccountScreen, StoreDrawer].map((view) => view.fetch()),
    );
  });
}

function useStoreScreenState(catalogDialog: ValueNotifier<string | undefined>): StoreScreenState {
  const hub = useAppState();
  const context = usePageContext();
  // A change of hub, dialog or page context makes a new state. The effect below then runs the
  // cleanup that attach() returned for the old one before it attaches the new.
  const store = useMemo(
    () =>
      new StoreScreenState({
        hub,
        catalogDialog,
        context,
        scanProductQr: async () => {
          const scanner = await import('../../features/qr-codes/view/product-qr-scanner.tsx');
          return scanner.scanProductQr(context, hub.platform.channels);
        },
      }),
    [hub, catalogDialog, context],
  );
  useEffect(() => store.attach(), [store]);
  return store;
}

/**
 * The cart's products are read from the hub at the moment one is opened, so the list handed to
 * openProduct() is that of the current lines and not of the last drawing.
 */
function Cart({
  store,
  catalogDialog,
}: { store: StoreScreenState } & Pick<StoreScreenProps, 'catalogDialog'>) {
  const hub = useAppState();
  const { context } = store;
  return (
    <CartScreen
      dialogRequest={catalogDialog}
      onOpenProduct={(product) =>
        store.openProduct(
          product,
          [...hub.cartLines.values()].map((line) => line.product),
        )
      }
      onBrowse={() => store.selectTab(StoreTab.products)}
      onCheckout={() => void context.pages.open({ kind: 'checkout' })}
    />
  );
}
