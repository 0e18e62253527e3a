/*
 * Checks viewCatalog as a pure function from a hub's state and the typed text to a view. A table
 * covers the products tab, one row for each situation, and a separate test covers the home tab.
 * The helper builds a quiet hub, and each case sets only the fields that matter to it.
 */
import { expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { CatalogQuery } from '../../../domain/catalog-query.ts';
import { Product } from '../../../domain/product.ts';
import { viewCatalog } from './catalog-view.ts';

const products = [1, 2].map((id) => new Product({ id, name: `Product ${id}` }));
const one = products.slice(0, 1);

/**
 * Products follow the visible ones unless a case sets them. The page count is left undefined,
 * which is not 0, so a list counts as unread only where a case says loadedPages: 0. A missing
 * total is taken as 1 by the spotlight rule.
 */
function hub(state: Partial<AppState>): AppState {
  return {
    query: new CatalogQuery(),
    products: state.visibleCatalogProducts ?? [],
    visibleCatalogProducts: [],
    featuredProducts: [],
    loading: false,
    loadingMore: false,
    hasMore: false,
    hasCurrentListing: false,
    ...state,
  } as AppState;
}
const search = new CatalogQuery({ search: 'esp' });

// Each row gives a name, the hub's state, the typed text and the expected part of the view. For
// example, a typed ' ' trims to nothing, so searchMode is false; typing still makes it load, and
// the body is 'products' with an empty list. A search with loadedPages: 0 counts as still being
// read, hence 'searching' and not 'empty'.
test.each<[string, Partial<AppState>, string | undefined, object]>([
  [
    'typing another search hides the old results',
    { visibleCatalogProducts: products, hasCurrentListing: true },
    'es',
    { body: 'searching', shownText: 'es', products: [] },
  ],
  [
    'an emptied field shows loading tiles',
    { query: search, visibleCatalogProducts: products },
    ' ',
    { body: 'products', loading: true, searchMode: false, products: [] },
  ],
  ['a search under way', { query: search, loading: true }, undefined, { body: 'searching' }],
  [
    'a search that is renewed keeps its results',
    { query: search, loading: true, hasCurrentListing: true, visibleCatalogProducts: products },
    undefined,
    { body: 'products', loading: true, products },
  ],
  [
    'the only result stands on its own',
    { query: search, visibleCatalogProducts: one, total: 1 },
    undefined,
    { spotlight: true, offersMore: false },
  ],
  [
    'the only result so far is one of many',
    { query: search, visibleCatalogProducts: one, hasMore: true },
    undefined,
    { spotlight: false, offersMore: true },
  ],
  ['nothing found', { query: search, loadedPages: 1 }, undefined, { body: 'empty' }],
  [
    'a search whose reading was given up',
    { query: search, loadedPages: 0 },
    undefined,
    { body: 'searching' },
  ],
  ['a list that nobody has read yet', { loadedPages: 0 }, undefined, { body: 'products', loading: true }],
  ['a failure with nothing to show', { catalogMessage: 'آفلاین' }, undefined, { body: 'failed' }],
  [
    'a failure never hides products',
    { catalogMessage: 'آفلاین', visibleCatalogProducts: products },
    undefined,
    { body: 'products' },
  ],
])('%s', (_case, state, typed, view) => {
  // Only the fields named in the row are compared, but a products array must match in length too.
  expect(viewCatalog(hub(state), { typed })).toMatchObject(view);
});

test('the home page keeps to the products that the shop recommends, whatever the list does', () => {
  // The state would mean a running search on the products tab. With home set, the typed text and
  // the query are ignored for the mode, and having featured products switches off loading and the
  // offer of more.
  const state = hub({ query: search, loading: true, hasMore: true, featuredProducts: products });
  expect(viewCatalog(state, { home: true, typed: 'typed' })).toMatchObject({
    body: 'products',
    products,
    featured: true,
    loading: false,
    offersMore: false,
    spotlight: false,
  });
});
