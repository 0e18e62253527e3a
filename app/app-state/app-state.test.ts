import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Product } from '../domain/product.ts';
import { HubScene } from './hub-scene.testing.ts';

let scene: HubScene;
beforeEach(() => {
  scene = new HubScene();
});
afterEach(() => scene.dispose());

const json = (id: number) => ({ ...scene.products.get(id) });

describe('what the last run left', () => {
  test('is there before the shop has answered', async () => {
    const { preferences } = scene.phone.platform;
    await preferences.setStringList('catalog.comparison', ['7', 'x', '0', '9', '12', '15', '21']);
    await preferences.setBool('grid', false);
    await preferences.setString(
      'bootstrap',
      JSON.stringify({ capabilities: { catalog: true, sse: 'true' } }),
    );
    await preferences.setString(
      'cart',
      JSON.stringify([
        { product: json(1), quantity: '3' },
        { product: { id: 0 }, quantity: 1 },
        { product: json(2), quantity: 0 },
        'x',
      ]),
    );
    const state = scene.restart();
    expect(state.comparisonIds).toEqual([7, 9, 12, 15]);
    expect([state.grid, state.bootstrapKnown]).toEqual([false, true]);
    expect([state.capability('catalog'), state.capability('sse')]).toEqual([true, false]);
    expect([...state.cartLines].map(([id, { quantity }]) => [id, quantity])).toEqual([[1, 3]]);
  });

  test('does no harm when it can not be read', async () => {
    const { preferences } = scene.phone.platform;
    for (const key of ['bootstrap', 'cart', 'savedProducts']) await preferences.setString(key, '{"a":');
    const state = scene.restart();
    expect([state.bootstrap, state.cartCount, state.knownProducts.size]).toEqual([{}, 0, 0]);
    await scene.start();
    expect(scene.ids).toBe('1,2,3');
  });

  test('makes room for the cart that follows the account', async () => {
    const { preferences } = scene.phone.platform;
    await preferences.setString('cart', JSON.stringify([{ product: json(1), quantity: 2 }]));
    scene.restart();
    await scene.start();
    expect(preferences.has('cart')).toBe(false);
    expect(scene.restart().cartCount).toBe(0);
    await scene.start();
    expect(scene.state.cartCount).toBe(2);
  });
});

describe('starting', () => {
  test('happens once, and shows categories and products', async () => {
    expect(scene.state.initialize()).toBe(scene.state.initialize());
    await scene.settle();
    const asked = scene.shop.takePaths();
    expect(asked.filter((path) => path === '/app-api/bootstrap')).toHaveLength(1);
    expect(scene.state.categories.map(({ name }) => name)).toEqual(['Boards']);
    expect(scene.state).toMatchObject({ loading: false, offline: false, total: 3 });
  });

  test('takes up the cart of the account at once, without opening one for a guest', async () => {
    scene.capabilities.cloud_cart = true;
    scene.shop.on('/app-api/cart', { body: { items: [], revision: 1, cart_token: 'token' } });
    await scene.signIn();
    await scene.start();
    scene.restart();
    scene.shop.takePaths();
    const started = scene.state.initialize();
    await scene.settle(1000);
    await started;
    const carts = scene.shop.takePaths().filter((path) => path.startsWith('/app-api/cart'));
    expect([carts, scene.hub.cart.owner]).toEqual([['/app-api/cart'], '7']);
  });

  test('offline shows the products of the last run', async () => {
    await scene.start();
    await scene.settle();
    scene.restart();
    expect(scene.ids).toBe('1,2,3');
    scene.shop.online = false;
    await scene.start();
    expect(scene.state).toMatchObject({ offline: true, catalogMessage: undefined });
    expect([scene.ids, scene.state.categories.length]).toEqual(['1,2,3', 1]);
  });

  test('without a network for the very first time, it is made up for as soon as there is one', async () => {
    scene.shop.online = false;
    await scene.start();
    await scene.settle(60_000);
    scene.shop.online = true;
    await scene.settle(10_000);
    await scene.settle(400);
    expect([scene.ids, scene.state.offline]).toEqual(['1,2,3', false]);
    expect([scene.state.categories.length, scene.state.capability('catalog')]).toEqual([1, true]);
  });

  test('fails when a part does, and everything else works', async () => {
    scene.hub.transfers.initialize = () => Promise.reject(new Error('disk'));
    const started = scene.state.initialize();
    started.catch(() => undefined);
    await scene.settle();
    await expect(started).rejects.toThrow('disk');
    expect(scene.ids).toBe('1,2,3');
  });

  test('without categories in its description the shop is asked for them', async () => {
    scene.bootstrap.categories = [];
    scene.shop.on('/app-api/categories', { body: [{ id: 8, name: 'Tools' }] });
    await scene.start();
    expect(scene.state.categories.map(({ id }) => id)).toEqual([8]);
  });
});

test('stories that were read while the shop described itself are the newer ones', async () => {
  const answer = Promise.withResolvers<void>();
  await scene.start();
  scene.shop.on('/app-api/bootstrap', async ({ headers }) => {
    const isFeed = 'Cache-Control' in headers;
    if (!isFeed) await answer.promise;
    return { body: { capabilities: { story_notifications: true }, carousels: [isFeed ? 'new' : 'old'] } };
  });
  const loaded = scene.state.refreshHome();
  expect(await scene.state.readPublishedStories()).toEqual(['new']);
  answer.resolve();
  await loaded;
  expect(scene.state.bootstrap.carousels).toEqual(['new']);
});

test('what the shop said of itself last counts, in whatever order its answers come', async () => {
  await scene.start();
  const answers: ((version: string) => void)[] = [];
  scene.shop.on('/app-api/bootstrap', async () => {
    const version = await new Promise<string>((resolve) => answers.push(resolve));
    return { body: { capabilities: {}, carousels: [version], version } };
  });
  const loads = [scene.state.refreshHome(), scene.state.refreshHome()];
  await scene.settle();
  answers[1]?.('new');
  await scene.settle();
  answers[0]?.('old');
  await Promise.all(loads);
  expect(scene.state.bootstrap).toMatchObject({ version: 'new', carousels: ['new'] });
});

test('a shop that is found only at the second try opens every way to sign in', async () => {
  scene.capabilities.android_sms_retriever = true;
  scene.shop.online = false;
  await scene.start();
  expect([scene.state.catalogMessage !== undefined, scene.state.categories]).toEqual([true, []]);
  scene.shop.online = true;
  expect(await scene.state.retryConnection()).toBe('refreshed');
  expect([scene.ids, scene.state.categories.length]).toEqual(['1,2,3', 1]);
  expect(scene.state.auth.androidSmsRetriever).toBe(true);
});

test('another shopper begins with a clean slate; more news of the same one change nothing', async () => {
  Object.assign(scene.capabilities, { account_notifications: true, cloud_favorites: true });
  await scene.signIn();
  await scene.start();
  const [favorite] = scene.state.products;
  if (favorite) scene.state.setFavorite(favorite, true);
  expect(scene.state.favoriteIds.size).toBe(1);
  scene.hub.pushes.receive({ eventId: 'a', kind: 'order.updated', opened: true });
  expect(scene.state.accountEventRevision).toBe(1);
  const generation = scene.hub.marks.generation;
  scene.state.auth.notifyListeners();
  expect([scene.state.accountEventRevision, scene.hub.marks.generation]).toEqual([1, generation]);
  // When a view first sees the other favourites, nothing else of the shopper before is left either.
  const eventsBesideOtherFavorites: number[] = [];
  scene.state.addListener(() => {
    if (scene.state.favoriteIds.size === 0) eventsBesideOtherFavorites.push(scene.state.accountEventRevision);
  });
  await scene.signIn(8, 'session-two');
  expect(eventsBesideOtherFavorites[0]).toBe(0);
  expect([scene.state.accountEventRevision, scene.state.takeOpenedPush()]).toEqual([0, undefined]);
  expect(scene.hub.marks.generation).toBeGreaterThan(generation);
  // The other account has heard nothing yet.
  scene.hub.pushes.receive({ eventId: 'a', kind: 'order.updated', opened: false });
  expect(scene.state.accountEventRevision).toBe(1);
});

test('the offline catalog leaves the line to whoever buys something', async () => {
  await scene.start();
  const freeLine = scene.state.holdBackgroundTraffic();
  const pass = async () => {
    for (let second = 0; second < 20; second++) await scene.settle(1000);
    return (await scene.state.repository.verifiedCatalogStatus())?.products;
  };
  expect([await pass(), scene.takeAsked()]).toEqual([undefined, []]);
  freeLine();
  expect(await pass()).toBe(3);
});

test('a notice after which nothing has changed hands out the very same objects', async () => {
  scene.bootstrap.featured = [json(3)];
  await scene.start();
  scene.state.setQuantity(new Product(json(1)), 1);
  scene.state.watchPdp({}, await scene.state.loadProduct(2));
  await scene.settle();
  const { state } = scene;
  const handedOut = () => [
    state.products,
    state.visibleCatalogProducts,
    state.featuredProducts,
    state.savedProducts,
    state.recentlyViewedProducts,
    state.cartLines,
    state.favoriteIds,
    state.comparisonIds,
    state.categories,
    state.bootstrap,
    state.productDetail(2),
  ];
  const before = handedOut();
  let notices = 0;
  state.addListener(() => notices++);
  state.lifecycle(false);
  state.lifecycle(true);
  await scene.settle(400);
  await state.refreshHome();
  expect(notices).toBeGreaterThan(3);
  for (const [index, value] of handedOut().entries()) expect(value, `value ${index}`).toBe(before[index]);
});
