/*
 * Maps each kind of page that the store opens to what draws it: full screens get the hub, while
 * the two sheets get the store's state and their own route.
 */
import type { AppState } from '../../app-state/app-state.ts';
import { sheetRoute } from '../../toolkit/sheet.tsx';
import { ProductScreen, StoreLinkScreen, StoreRatesScreen } from '../pages.tsx';
import { CategoriesSheet } from './catalog/categories-sheet.tsx';
import { FiltersSheet } from './catalog/filters-sheet.tsx';
import type { StorePages, StoreScreenState } from './store-screen-state.ts';

/** The pages and sheets that the store opens. */
export function storePages(hub: AppState, store: () => StoreScreenState): StorePages {
  // The store comes as a function that is called only when a sheet draws, so this table can be
  // built before the state exists.
  return {
    product: (page) => <ProductScreen state={hub} {...page} />,
    storeLink: (link) => <StoreLinkScreen state={hub} link={link} />,
    rates: () => <StoreRatesScreen state={hub} />,
    categories: () =>
      sheetRoute({
        name: '#categories',
        height: 0.8,
        leastHeight: 0.5,
        view: (route) => <CategoriesSheet store={store()} route={route} />,
      }),
    filters: () =>
      sheetRoute({
        name: '#filters',
        view: (route) => <FiltersSheet store={store()} route={route} />,
      }),
  };
}
