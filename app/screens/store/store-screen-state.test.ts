/*
 * Tests the store's view model over a real hub with a fake shop, a hand-driven clock and a page
 * stack whose pages draw as their own descriptions. The scene class builds these parts and
 * attaches the store before each test. Tests then call the store or change the hub, let the clock
 * or a frame pass, and look at the query, the requests, the top page or the last toast.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HubScene } from '../../app-state/hub-scene.testing.ts';
import type { Page, PageOf } from '../../app-state/page.ts';
import type { PageContext } from '../../app-state/page-context.ts';
import { Pages } from '../../app-state/pages.ts';
import { buildSettings } from '../../base/build-settings.ts';
import { ValueNotifier } from '../../base/change-notifier.ts';
import { objectMap, textForm } from '../../base/json.ts';
import { ZvNativeFeedback } from '../../design/native-feedback.ts';
import { plainLook } from '../../design/theme/plain-look.testing.ts';
import { ToastPresenter } from '../../design/toasts/toast-presenter.ts';
import { CatalogFeature } from '../../domain/catalog-feature.ts';
import { CatalogFilters } from '../../domain/catalog-filters.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import { Category } from '../../domain/category.ts';
import { Product } from '../../domain/product.ts';
import { StoreLink } from '../../domain/store-link.ts';
import type { Channels } from '../../platform/platform.ts';
import { afterFrame } from '../../toolkit/frames.ts';
import { PageStackController } from '../../toolkit/pages/page-stack.ts';
import { StoreScreenState } from './store-screen-state.ts';

/**
 * Resolves after the next frame. The store puts off opening wished dialogs and focusing the search
 * field in the same way, so tests must wait for it.
 */
const frame = () => new Promise<void>((resolve) => afterFrame(resolve));
const boards = new Category({ id: 5, name: 'Boards', slug: 'boards', count: 3 });
const product = (id: number) => new Product({ id, name: `Product ${id}` });

/** The store's state over a real hub, without a screen. */
class StoreScene extends HubScene {
  readonly catalogDialog = new ValueNotifier<string | undefined>(undefined);
  readonly stack = new PageStackController({ view: () => 'store' });
  /** The message that the phone shows. */
  message: string | undefined;
  /**
   * Toasts go to the fake phone below, which keeps their text in message.
   */
  readonly toasts = new ToastPresenter(
    new ZvNativeFeedback(this._phoneWithToasts(), () => plainLook),
    undefined,
    this.clock,
  );
  /** What the camera reads, when it reads. */
  scanned: Promise<StoreLink | undefined> = Promise.resolve(undefined);
  /**
   * Read through the context's getters, so a test can change it midway and the store sees the page
   * as gone.
   */
  mounted = true;
  focused = 0;
  /**
   * Field initialisers run from top to bottom, and open() reads the stack, the toasts and the
   * dialog notifier. This field must therefore stay below them.
   */
  store = this.open();
  /**
   * Does nothing until begin() has attached the store, so dispose() also works when the start has
   * failed.
   */
  private _detach = () => {};

  open(): StoreScreenState {
    const { stack, toasts } = this;
    const [home] = stack.routes;
    const isMounted = () => this.mounted;
    // Getters and not plain values, because the store asks again after waiting, when the page may
    // have been covered or unmounted.
    const context: PageContext = {
      get mounted() {
        return isMounted();
      },
      get isCurrent() {
        return isMounted() && home?.isCurrent === true;
      },
      get root() {
        return context;
      },
      stack,
      toasts,
      device: undefined,
      pages: new Pages(stack, (page) => ({ view: () => page })),
    };
    const store = new StoreScreenState({
      hub: this.state,
      catalogDialog: this.catalogDialog,
      clock: this.clock,
      context,
      scanProductQr: () => this.scanned,
    });
    // Stands in for the real search field and counts how often it is given the focus.
    store.search.input = { focus: () => this.focused++, blur: () => undefined };
    return store;
  }

  private _phoneWithToasts(): Channels {
    return {
      handle: () => () => undefined,
      listen: () => () => undefined,
      // Any call other than "toast" clears the message, so an undefined message can show that the
      // toast was dismissed.
      invoke: async (...[, method, argument]) => {
        this.message = method === 'toast' ? textForm(objectMap(argument).message) : undefined;
        return true;
      },
    };
  }

  /**
   * The hub starts first, so the store begins to follow it only once it is ready.
   */
  async begin(): Promise<void> {
    await this.start();
    this._detach = this.store.attach();
  }

  /** The description by which the page on top was opened. */
  get page(): Page {
    // Works only for pages opened through Pages, whose view returns the description. Views pushed
    // by hand draw plain strings.
    return this.stack.top.draw() as Page;
  }

  get productPage(): PageOf<'product'> {
    const { page } = this;
    if (page.kind !== 'product') throw new Error(`No product page: ${page.kind}`);
    return page;
  }

  override async dispose(): Promise<void> {
    this._detach();
    this.toasts.attach()();
    await super.dispose();
  }
}

let scene: StoreScene;
beforeEach(async () => {
  scene = new StoreScene();
  await scene.begin();
});
afterEach(() => scene.dispose());

test('the shop is asked once the shopper pauses, and for nothing but another search', async () => {
  const { state, store } = scene;
  const query = new CatalogQuery({ category: 5, orderBy: 'price', order: 'asc', inStock: true });
  await state.refresh(query);
  // Discards the requests of the refresh above, so that only those caused by typing are counted.
  scene.shop.takePaths();
  store.selection.add([1, 2]);
  // Each letter comes 349 ms after the one before and starts the wait again. Over a second passes
  // in all without a request, and the single millisecond added further down completes 350 after
  // the last letter.
  for (const text of ['e', 'es', 'esp']) {
    store.search.type(text);
    await scene.clock.advance(349);
  }
  await frame();
  expect([store.search.text, store.search.awaited.value, store.selection.size]).toEqual(['esp', 'esp', 0]);
  expect(scene.shop.requests).toEqual([]);
  await scene.settle(1);
  expect(scene.takeAsked()).toEqual(['/products']);
  // Typing changes the search alone: category, order and stock filter stay.
  expect(state.query.key).toBe(query.copyWith({ search: 'esp' }).key);
  expect(store.search.awaited.value).toBeUndefined();

  // Clearing and submitting both change the query at once, without the pause.
  store.search.clear();
  expect([store.search.text, state.query.search]).toEqual(['', '']);
  store.search.type('uno');
  store.search.submit();
  expect(state.query.search).toBe('uno');

  // The search button asks again what failed.
  scene.shop.on('/app-api/products', 503);
  store.search.type('nano');
  store.search.submit();
  await scene.settle(5000);
  expect(state.catalogMessage).toBeDefined();
  scene.takeAsked();
  // The text has not changed since the failure, yet submitting it must still ask the shop again.
  store.search.submit();
  await scene.settle();
  expect(scene.takeAsked()).toContain('/products');
});

test('filters are chosen for what was just typed, and show their products from every tab', async () => {
  const { state, store } = scene;
  store.search.type('uno');
  // Opening the filters asks for the typed word at once, so the query copied on the next line
  // already contains "uno" though no time has passed.
  store.openFilters();
  const chosen = state.query.copyWith({ inStock: true });
  // Moves away from the products tab, number 1, to show that applying filters leads back to it.
  state.selectTab(0);
  store.showFiltered(chosen);
  await scene.settle(1000);
  expect([state.tab, store.search.text, state.query.key]).toEqual([1, 'uno', chosen.key]);
  expect(chosen.search).toBe('uno');
});

// Each row gives a name, a preparation and the text expected in the field. The preparations are
// functions because the table is built before beforeEach has made a scene.
test.each([
  ['an idle field follows', () => {}, 'link'],
  ['a word that is being put together stays', () => (scene.store.search.isComposing = true), 'old'],
  ['what was typed and not asked yet stays', () => scene.store.search.type('typed'), 'typed'],
  ['a focused field that shows the last search follows', () => (scene.store.search.isFocused = true), 'link'],
])('another search begins elsewhere: %s', async (_case, prepare, shown) => {
  const { state, store } = scene;
  await state.refresh(new CatalogQuery({ search: 'old' }));
  store.selection.add([1]);
  prepare();
  await state.refresh(new CatalogQuery({ search: 'link' }));
  // The selection is emptied in each case, even where the field keeps its own text.
  expect([store.search.text, store.selection.size]).toEqual([shown, 0]);
});

test('browsing starts anew from elsewhere, and keeps sort and filters on the products tab', async () => {
  const { state, store } = scene;
  const query = new CatalogQuery({
    search: 'esp',
    orderBy: 'price',
    inStock: true,
    filters: new CatalogFilters([CatalogFeature.pinout]),
  });
  await state.refresh(query);
  // From another tab, browsing builds a new query, so only category 5 is left of it.
  state.selectTab(2);
  store.browse({ category: boards });
  expect([state.tab, state.query.key]).toEqual([1, new CatalogQuery({ category: 5 }).key]);

  await state.refresh(query);
  // Now the products tab is already showing, so the query is copied: order, stock and features
  // stay, while category and search are replaced.
  store.browse({ category: boards, term: 'uno' });
  expect(state.query.key).toBe(query.copyWith({ category: 5, search: 'uno' }).key);
  expect(store.search.text).toBe('uno');
  // Without a category the earlier one is cleared too, not kept from the last query.
  store.browse();
  expect(state.query.key).toBe(query.copyWith({ search: '' }).key);
});

test('the product page gets the whole list, and tells the list where the shopper is', async () => {
  const { store, stack } = scene;
  const cards = [1, 2, 3].map(product);
  const [first, , third] = cards;
  const model = product(20);
  if (!first || !third) return;
  // Model 20 takes the place of card 2. The page shows 1, 20, 3 and starts at index 1, but the
  // list must be told card ids, since it has no card 20.
  store.openProduct(model, [first, model, third], { origin: store.productsReturn, sourceCards: cards });
  const page = scene.productPage;
  expect([page.initialIndex, page.products.map(({ id }) => id)]).toEqual([1, [1, 20, 3]]);
  const followed: number[] = [];
  store.productsReturn.follow = (id) => void followed.push(id);
  // Indexes 2 and 1 lead to cards 3 and 2. Index 7 lies past the end and is ignored.
  for (const index of [2, 1, 7]) page.follow?.(index);
  expect(followed).toEqual([3, 2]);
  stack.pop();

  // A product that has left the list meanwhile: the page begins at the first one, or shows it alone.
  store.openProduct(model, cards, { dialog: 'models' });
  // The product is not found, so its index of -1 is raised to 0. Without an origin there is no
  // list to follow.
  expect(scene.productPage).toMatchObject({ initialIndex: 0, initialSection: 'models', follow: undefined });
  store.openProduct(model, []);
  expect(scene.productPage.products).toEqual([model]);
});

test('the store takes its own wishes for dialogs at once, and acts only while it is on top', async () => {
  const { catalogDialog, stack } = scene;
  for (const wish of ['categories', 'filters']) {
    catalogDialog.value = wish;
    // The wish is cleared in the same step that sets it, while its page opens a frame later.
    expect(catalogDialog.value).toBeUndefined();
    await frame();
    expect(scene.page.kind).toBe(wish);
    stack.pop();
  }
  catalogDialog.value = 'focus-search';
  // Two frames are needed: one until the wish is acted on, and another until openSearch gives the
  // focus.
  await frame();
  await frame();
  expect([scene.state.tab, scene.focused]).toEqual([1, 1]);

  // With another page on top the wish is still taken and cleared, but nothing comes of it, even
  // after that page has closed.
  void stack.push({ view: () => 'another page' });
  catalogDialog.value = 'focus-search';
  expect(catalogDialog.value).toBeUndefined();
  await frame();
  stack.pop();
  await frame();
  expect(scene.focused).toBe(1);

  // Not one of the store's own wishes, so it stays for whoever handles it.
  catalogDialog.value = 'cart-status';
  await frame();
  expect(catalogDialog.value).toBe('cart-status');
});

test('a search field that comes after the wish to search gets the focus, once', async () => {
  const { search } = scene.store;
  const field = search.input;
  // With no field present the request for focus is kept until one arrives.
  search.input = null;
  scene.store.openSearch();
  await frame();
  expect(scene.focused).toBe(0);
  search.input = field;
  // Taking the field away and bringing it back must not focus it again, since the request was used
  // up.
  search.input = null;
  search.input = field;
  expect(scene.focused).toBe(1);
});

test('one scan at a time; what it reads opens unless the shopper has gone on', async () => {
  const { store, stack } = scene;
  const link = StoreLink.parse(`https://${buildSettings.storeHost}/product/esp32/`);
  const reading = Promise.withResolvers<StoreLink | undefined>();
  scene.scanned = reading.promise;
  // The second call returns at once because a scan is running. The first ends only when the page
  // it opened is closed, which is why the test awaits the second here and the first after the pop.
  const scans = [store.scan(), store.scan()];
  reading.resolve(link);
  await scans[1];
  await frame();
  // Two routes are the store and one link page, so the code was opened only once.
  expect([stack.routes.length, scene.page]).toEqual([2, { kind: 'storeLink', link }]);

  stack.pop();
  await scans[0];
  scene.scanned = Promise.resolve(link);
  // The store is no longer the current page, so the link that was read is dropped.
  void stack.push({ view: () => 'another page' });
  await store.scan();
  expect(stack.top.draw()).toBe('another page');
  scene.scanned = Promise.reject(new Error('No camera'));
  // The error reaches the caller, but the scanning flag is still reset; otherwise the store would
  // ignore later scans.
  await expect(store.scan()).rejects.toThrow('No camera');
  scene.scanned = Promise.resolve(undefined);
  await store.scan();
});

test('one retry and one message, which tells how it went', async () => {
  const { store, state } = scene;
  const answer = Promise.withResolvers<void>();
  const retry = state.retryConnection.bind(state);
  // Holds back the first retry until the test resolves the promise, then runs the real one. Later
  // retries are not held.
  vi.spyOn(state, 'retryConnection').mockImplementationOnce(() => answer.promise.then(retry));
  const retries = [store.retryConnection(), store.retryConnection()];
  // Both callers get the very same promise, so there is one attempt and one toast.
  expect(retries[0]).toBe(retries[1]);
  await scene.clock.advance(200);
  expect(scene.message).toBe('در حال بررسی اتصال و تازه‌سازی این صفحه…');
  answer.resolve();
  await scene.settle();
  await retries[0];
  expect(scene.message).toBe('اطلاعات این صفحه تازه شد.');

  scene.shop.online = false;
  const offline = store.retryConnection();
  await scene.settle();
  await offline;
  expect(scene.message).toBe('بازخوانی این صفحه کامل نشد. اطلاعات قبلی همچنان در دسترس است.');

  const late = store.retryConnection();
  // The page goes away during the retry, so the toast is dismissed instead of telling the outcome.
  scene.mounted = false;
  await scene.settle();
  await late;
  expect(scene.message).toBeUndefined();
});
