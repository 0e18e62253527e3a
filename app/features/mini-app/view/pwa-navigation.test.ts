/*
 * Drives the navigation with a small hub and a real page stack, and reads back the address it
 * works out. A tab's address changes when the hub notifies, a page's comes and goes with the stack
 * that the navigation observes. The dialog for a missing place is tried last, with a promise that
 * must be resolved.
 */
import { expect, test } from 'vitest';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { deferred } from '../../../base/deferred.ts';
import { CatalogQuery } from '../../../domain/catalog-query.ts';
import { Category } from '../../../domain/category.ts';
import { Product } from '../../../domain/product.ts';
import { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { PwaRoute } from '../../links/pwa-route.ts';
import { PwaNavigation } from './pwa-navigation.ts';

/**
 * Has just the members that the navigation reads. A new `tab` or `query` takes effect only after
 * `notifyListeners`.
 */
class Hub extends ChangeNotifier {
  tab: StoreTab = StoreTab.home;
  query = CatalogQuery.all;
  readonly categories = [new Category({ id: 5, slug: 'sensors' })];
}

/**
 * The constructor registers the navigation with both hub and stack, so these have to exist first.
 * Nothing has notified yet, so the address starts at `/`.
 */
function open() {
  const hub = new Hub();
  const stack = new PageStackController({ name: '/', view: () => null });
  return { hub, stack, navigation: new PwaNavigation(hub, stack) };
}

test('every tab has its address, the product list also its category and search', () => {
  const { hub, navigation } = open();
  const addresses = Object.values(StoreTab).map((tab) => {
    hub.tab = tab;
    hub.notifyListeners();
    return navigation.location;
  });
  expect(addresses).toEqual(['/', '/shop/', '/favorites/', '/cart/', '/my-account/']);
  hub.tab = StoreTab.products;
  hub.query = new CatalogQuery({ category: 5, search: 'dht 22' });
  hub.notifyListeners();
  // Category 5 is found by its id and gives its slug; the space in the search becomes a plus.
  expect(navigation.location).toBe('/product-category/sensors/?s=dht+22');
});

test('a page has its address as long as it is there, and a new one when it turns to another product', () => {
  const { stack, navigation } = open();
  const page = stack.open({ name: '/product/id/7/', view: () => null });
  expect(navigation.location).toBe('/product/id/7/');
  // A name that starts with `#` is appended to the address shown at that moment, in place of any
  // older fragment.
  stack.open({ name: '#gallery', view: () => null });
  expect(navigation.location).toBe('/product/id/7/#gallery');
  stack.pop();
  navigation.replaceProduct(page, new Product({ id: 8 }));
  expect(navigation.location).toBe('/product/id/8/');
  // The topmost page that has an address counts, so the product below still decides.
  stack.open({ view: () => null }); // has none of its own
  expect(navigation.location).toBe('/product/id/8/');
  stack.popToFirst();
  expect(navigation.location).toBe('/');
});

test('what can be seen at last ends the dialog that said it was missing', async () => {
  const { hub, navigation } = open();
  const route = PwaRoute.parse('/');
  if (!route) throw new Error('No such place');
  const done = deferred<void>();
  navigation.pendingDialog = { route, done };
  // The route `/` has no fragment, so a call for `gallery` does not match and the dialog stays.
  navigation.dismissUnavailableDialog('gallery');
  expect(navigation.pendingDialog).toBeDefined();
  PwaNavigation.of(hub)?.dismissUnavailableDialog();
  expect(navigation.pendingDialog).toBeUndefined();
  // Would wait until the test times out if the dialog were cleared without resolving its promise.
  await done.promise;
  expect(PwaNavigation.of(new Hub())).toBeUndefined();
});
