/*
 * Puts the products tab together from the header, the search field, the category rail, the heading
 * with its filters and the results. The hub holds the query and the products as asked, while the
 * store's `search.awaited` holds typed text that still waits; `viewCatalog` joins them into one
 * view that the parts share. Coming near the end of the list loads more, except while a search
 * waits. The header names the chosen category and offers a way out of it.
 */
import tune from '@material-symbols/svg-400/rounded/tune.svg?raw';
import { useCallback } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { DrawerButton } from '../../../design/drawer-button.tsx';
import { ZvCatalogSearch } from '../../../design/searching-picture.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { bringIcons } from '../../../toolkit/controls/icon-paths.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { ConnectionButton } from '../connection-button.tsx';
import { HeaderMenu } from '../header-menu.tsx';
import { useStore } from '../store-context.tsx';
import { ActiveFilters } from './active-filters.tsx';
import { CatalogHeading } from './catalog-heading.tsx';
import { CatalogResults } from './catalog-results.tsx';
import { CatalogSearchField } from './catalog-search-field.tsx';
import { CatalogTab } from './catalog-tab.tsx';
import { viewCatalog } from './catalog-view.ts';
import { CategoryRail } from './category-rail.tsx';
import { FilterWarning } from './filter-warning.tsx';
import { SearchOutcome } from './search-outcome.tsx';

// Runs once when the module is loaded, ahead of any render of the tab.
bringIcons({ tune });

// Drawn by themselves: the list below is drawn anew with every page of products.
const header = <Header />;
/**
 * Made once, the element is identical on each render of the tab, and React passes over an
 * identical element unless its own state or context has changed.
 */
const searchField = <CatalogSearchField />;

/** Products tab: the whole catalog, searched, sorted and filtered. */
export function ProductsTab() {
  const hub = useAppState();
  const { search, productsList, productsReturn } = useStore();
  const typed = useListenable(search.awaited, ({ value }) => value);
  const view = useHub((hub) => viewCatalog(hub, { typed }));
  // What goes with a search comes and goes with its first letter, not once it is asked.
  const asked = useHub(({ query }) => query);
  // A copy for the parts below; the hub's query stays as asked. With a shown text of "e" the copy
  // searches for "e", and the rail hides although the hub has not been asked yet.
  const query = view.typing ? asked.copyWith({ search: view.shownText }) : asked;
  const loadMore = useCallback(() => {
    // More products would extend a list that the waiting search is about to replace. The value is
    // read at the time of the call, and the comparison with undefined lets an emptied search count
    // as waiting too.
    if (search.awaited.value === undefined) void hub.loadMore();
  }, [hub, search]);
  return (
    <CatalogTab
      tab={StoreTab.products}
      view={view}
      header={header}
      search={searchField}
      position={productsList}
      onRefresh={() => hub.refresh()}
      onNearEnd={loadMore}
    >
      <CategoryRail query={query} />
      <CatalogHeading view={view}>
        <ActiveFilters query={query} />
        <FilterWarning view={view} />
      </CatalogHeading>
      <SearchOutcome view={view} />
      <CatalogResults
        view={view}
        anchor={productsReturn}
        label="محصولات"
        searching={<ZvCatalogSearch text={view.shownText} />}
      />
    </CatalogTab>
  );
}

function Header() {
  const store = useStore();
  // Undefined means that no category is chosen. A chosen one that is not in the list gets a
  // general title instead, so the button that leaves it is still shown.
  const category = useHub(({ query, categories }) =>
    query.category === undefined
      ? undefined
      : (categories.find(({ id }) => id === query.category)?.name ?? 'محصولات'),
  );
  return (
    <AppBar
      leading={<DrawerButton />}
      title={category ?? 'جستجوی محصولات'}
      actions={
        <>
          <ConnectionButton />
          {category !== undefined && (
            <IconButton icon="close" label="همه دسته‌ها" onClick={() => store.browse()} />
          )}
          <HeaderMenu />
        </>
      }
    />
  );
}
