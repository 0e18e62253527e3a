import { useCallback } from 'react';
import { LazyScroller } from '../../../toolkit/lazy-scroller.tsx';
import { PullToRefresh } from '../../../toolkit/pull-to-refresh.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { HomeShelves } from '../home/home-shelves.tsx';
import { SelectionBar } from '../product-list/selection-bar.tsx';
import { useHub, useStore } from '../store-context.tsx';
import { ActiveFilters } from './active-filters.tsx';
import { HomeHeader, ProductsHeader } from './catalog-header.tsx';
import { CatalogHeading } from './catalog-heading.tsx';
import { CatalogResults } from './catalog-results.tsx';
import { CatalogSearchField, SearchEntrance } from './catalog-search-field.tsx';
import styles from './catalog-tab.module.css';
import { viewCatalog } from './catalog-view.ts';
import { CategoryRail } from './category-rail.tsx';

/** The store's front page: its shelves, and below them what it recommends. */
export function HomeTab() {
  const { hub, homeList, homeReturn } = useStore();
  const view = useHub((state) => viewCatalog(state, true, undefined));
  return (
    <div className={styles['tab']}>
      <HomeHeader />
      <PullToRefresh
        position={homeList}
        onRefresh={() => hub.refreshHome()}
        className={styles['middle'] ?? ''}
      >
        <LazyScroller position={homeList} className={styles['list'] ?? ''}>
          <div className={styles['search']}>
            <SearchEntrance />
          </div>
          {!view.featured && <LocalResultsNote />}
          <HomeShelves />
          <CatalogHeading home view={view} />
          <CatalogResults home view={view} anchor={homeReturn} />
        </LazyScroller>
      </PullToRefresh>
      <SelectionBar tab={0} products={view.products} />
    </div>
  );
}

/** All products, searched, sorted and filtered. */
export function ProductsTab() {
  const store = useStore();
  const { hub, search, productsList, productsReturn } = store;
  const typed = useListenable(search.awaited, ({ value }) => value);
  const view = useHub((state) => viewCatalog(state, false, typed));
  // What goes with a search comes and goes with its first letter, not once it is asked.
  const asked = useHub(({ query }) => query);
  const query = view.typing ? asked.copyWith({ search: view.shownText }) : asked;
  const loadMore = useCallback(() => {
    if (search.awaited.value === undefined) void hub.loadMore();
  }, [hub, search]);
  return (
    <div className={styles['tab']}>
      <ProductsHeader />
      <PullToRefresh
        position={productsList}
        onRefresh={() => hub.refresh()}
        className={styles['middle'] ?? ''}
      >
        <LazyScroller position={productsList} className={styles['list'] ?? ''} onNearEnd={loadMore}>
          <div className={styles['search']}>
            <CatalogSearchField />
          </div>
          {!view.typing && <LocalResultsNote />}
          <CategoryRail query={query} />
          <CatalogHeading view={view}>
            <ActiveFilters query={query} />
          </CatalogHeading>
          <CatalogResults view={view} anchor={productsReturn} />
        </LazyScroller>
      </PullToRefresh>
      <SelectionBar tab={1} products={view.products} />
    </div>
  );
}

function LocalResultsNote() {
  const isLocal = useHub((hub) => hub.localResults);
  return (
    isLocal && <p className={styles['note']}>نتایج ذخیره‌شده؛ ترتیب نمایش با جستجوی آنلاین متفاوت است.</p>
  );
}
