/*
 * Puts the home tab together from the shared catalogue parts: a header, a search entrance, the
 * shelves, and then the recommended products. One `view`, taken from the hub in its home form,
 * goes to the tab, the heading and the results, so the three agree on what is listed. Refreshing
 * goes through `refreshHome`.
 */
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { DrawerButton } from '../../../design/drawer-button.tsx';
import { ZvLogo } from '../../../design/logo.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { CatalogHeading } from '../catalog/catalog-heading.tsx';
import { CatalogResults } from '../catalog/catalog-results.tsx';
import { SearchEntrance } from '../catalog/catalog-search-field.tsx';
import { CatalogTab } from '../catalog/catalog-tab.tsx';
import { viewCatalog } from '../catalog/catalog-view.ts';
import { ConnectionButton } from '../connection-button.tsx';
import { HeaderMenu } from '../header-menu.tsx';
import { useStore } from '../store-context.tsx';
import { HomeShelves } from './home-shelves.tsx';

/** The store's front page: its shelves, and below them what it recommends. */
export function HomeTab() {
  const hub = useAppState();
  // Both come from the store's context and are held outside this component: `homeList` is the
  // position given to the tab, `homeReturn` the anchor given to the results.
  const { homeList, homeReturn } = useStore();
  const view = useHub((hub) => viewCatalog(hub, { home: true }));
  return (
    <CatalogTab
      tab={StoreTab.home}
      view={view}
      header={<Header />}
      search={<SearchEntrance />}
      position={homeList}
      onRefresh={() => hub.refreshHome()}
    >
      <HomeShelves />
      <CatalogHeading home view={view} />
      <CatalogResults view={view} anchor={homeReturn} label="پیشنهادهای فروشگاه" />
    </CatalogTab>
  );
}

/**
 * Kept apart from `HomeTab`, so a change of the catalogue view does not involve its contents. The
 * search button and the search entrance in the page are two separate ways to searching.
 */
function Header() {
  const store = useStore();
  return (
    <AppBar
      leading={<DrawerButton />}
      title={<ZvLogo width={142} height={36} />}
      actions={
        <>
          <ConnectionButton />
          <IconButton icon="search" label="جستجو" onClick={() => store.openSearch()} />
          <HeaderMenu />
        </>
      }
    />
  );
}
