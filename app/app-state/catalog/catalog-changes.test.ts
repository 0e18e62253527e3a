import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { sampleProduct } from '../../data/scripted-shop.testing.ts';
import { CatalogChange } from '../../domain/catalog-change.ts';
import { CatalogFeature } from '../../domain/catalog-feature.ts';
import { CatalogFilters } from '../../domain/catalog-filters.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import { Product } from '../../domain/product.ts';
import { HubScene } from '../hub-scene.testing.ts';
import { StoreTab } from '../store-tab.ts';

let scene: HubScene;
beforeEach(async () => {
  scene = new HubScene();
  await scene.start();
});
afterEach(() => scene.dispose());

const priceOf = (id: number) => scene.state.products.find((row) => row.id === id)?.price;

test('changes that come together are read together, each product once', async () => {
  scene.put(1, { prices: { price: '2000' } });
  for (let event = 0; event < 10; event++) {
    scene.hub.changes.apply(CatalogChange.event('product.updated', { product_id: 1 }));
  }
  await scene.settle(400);
  expect(scene.shop.takePaths()).toEqual(['/app-api/products/1']);
  expect(priceOf(1)).toBe(2000);
});

test('a change that comes while another one is being read has its turn after it', async () => {
  const answer = Promise.withResolvers<void>();
  scene.shop.on('/app-api/products/1', async () => {
    const body = scene.products.get(1);
    await answer.promise;
    return { body };
  });
  await scene.happen('product.updated', { product_id: 1 });
  scene.put(1, { prices: { price: '3000' } });
  await scene.happen('product.updated', { product_id: 1 });
  answer.resolve();
  await scene.settle();
  expect(priceOf(1)).toBe(3000);
});

describe('what is read again', () => {
  test.each<[string, Record<string, number>, readonly string[]]>([
    ['product.updated', { product_id: 2 }, ['/products/2']],
    ['product.updated', { product_id: 17 }, []],
    ['product.media.updated', { product_id: 2 }, ['/products/2']],
    ['search.invalidated', {}, ['/products']],
  ])('after %s %o', async (event, data, expected) => {
    await scene.happen(event, data);
    expect(scene.takeAsked()).toEqual(expected);
    expect(scene.state.catalogChangeCount.value).toBe(0);
  });

  test.each(['currency.updated', 'catalog.updated'])('after %s everything on screen', async (event) => {
    scene.put(9);
    scene.state.watchPdp({}, await scene.state.loadProduct(9));
    await scene.settle();
    scene.shop.takePaths();
    await scene.happen(event);
    expect(scene.takeAsked().sort()).toEqual(['/products', '/products/9', '/products/9/photo-preparation']);
    expect(scene.state.catalogChangeCount.value).toBe(1);
  });

  test.each<ConstructorParameters<typeof CatalogQuery>[0]>([
    { search: 'Board' },
    { inStock: true },
    { orderBy: 'price' },
  ])('the list of %o, which any product may join', async (query) => {
    await scene.state.refresh(new CatalogQuery(query));
    scene.shop.takePaths();
    await scene.happen('product.updated', { product_id: 17 });
    expect(scene.takeAsked()).toEqual(['/products']);
  });

  test('a model belongs to the page of its product, and to nothing else', async () => {
    scene.put(9, { type: 'variable', variation_count: 1 });
    scene.put(10, { type: 'variation', parent_id: 9 });
    scene.shop.on('/app-api/products/9/models', {
      body: { items: [scene.products.get(10)], total: 1, page: 1, has_more: false, complete: true },
    });
    scene.hub.memory.remember([await scene.state.loadProduct(10)]);
    scene.state.watchPdp({}, await scene.state.loadProduct(9));
    await scene.settle();
    scene.shop.takePaths();
    await scene.happen('product.stock.changed', { product_id: 10 });
    expect(scene.takeAsked()).toContain('/products/9');
  });
});

test('a list of products with photos stays when the shop can no longer judge photos', async () => {
  for (const id of [1, 2]) scene.put(id, { card_image: { src: `https://m.example/${id}.webp` } });
  const filters = CatalogFilters.none.toggle(CatalogFeature.images);
  const answer = (items: JsonObject[], coverage: string) => ({
    body: {
      items,
      pagination: { total: items.length, has_more: false },
      photo_filter: { coverage },
      revision: 'r1',
    },
  });
  const [first = {}, second = {}, third = {}] = scene.products.values();
  let coverage = 'complete';
  scene.shop.on('/app-api/products', ({ query }) => {
    if (query.has_images === undefined) return answer([first, second, third], 'complete');
    return answer(coverage === 'complete' ? [first, second] : [], coverage);
  });
  await scene.state.refresh(new CatalogQuery({ browsePhotos: true, filters }));
  expect(scene.ids).toBe('1,2');
  coverage = 'partial';
  await scene.happen('catalog.updated');
  expect(scene.ids).toBe('1,2');
  expect(scene.state).toMatchObject({ photoFallback: true, partialPhotoCoverage: true, total: undefined });
});

test('a shop that changes faster than it answers can still be looked through', async () => {
  const { clock, hub, products, shop, state } = scene;
  shop.on('/app-api/products', async ({ query }) => {
    const page = Number(query.page ?? 1);
    await new Promise<void>((answer) => clock.after(500, answer));
    const pagination = { total: 3, has_more: page < 3 };
    return { body: { items: [products.get(page) ?? {}], pagination, revision: 'r1' } };
  });
  const live = async (changes: number) => {
    for (let change = 0; change < changes; change++) {
      hub.changes.apply(CatalogChange.event('product.updated', { product_id: 1 }));
      await clock.advance(300);
    }
  };
  void state.refresh(new CatalogQuery({ search: 'Board' }));
  for (let turn = 0; turn < 5; turn++) {
    await live(4);
    void state.loadMore();
  }
  expect(scene.ids).toBe('1,2,3');
  // Another listing opens with the rows that were kept, which have no second page yet.
  void state.refresh(CatalogQuery.all);
  await live(10);
  expect([state.loadedPages, state.hasMore]).toEqual([1, true]);
});

describe('a long list', () => {
  /** Pages of two that take as long as the test says. */
  const open = async (pages: number) => {
    const { clock, products, shop, state } = scene;
    const line = { msPerPage: 0, lost: 0 };
    for (let id = 4; id <= 2 * pages + 3; id++) scene.put(id);
    shop.on('/app-api/products', async ({ query }) => {
      const page = Number(query.page ?? 1);
      const items = [...products.values()].slice(2 * page - 2, 2 * page);
      const pagination = { total: products.size, has_more: 2 * page < products.size };
      const { revision } = scene;
      if (line.msPerPage > 0) await new Promise<void>((answer) => clock.after(line.msPerPage, answer));
      if (page === line.lost) {
        line.lost = 0;
        throw new ConnectionError('Lost');
      }
      return { body: { items, pagination, revision } };
    });
    await state.refresh(new CatalogQuery({ search: 'Board' }));
    for (let page = 2; page <= pages; page++) await state.loadMore();
    shop.takePaths();
    return line;
  };
  const pagesRead = () => scene.shop.takePaths().filter((path) => path === '/app-api/products').length;

  test('hides no product when another one leaves it', async () => {
    const { products, state } = scene;
    await open(3);
    products.delete(1);
    await scene.happen('product.deleted', { product_id: 1 });
    await state.loadMore();
    expect(scene.ids).toBe('2,3,4,5,6,7,8,9');
  });

  test('is read as a whole now and then, however much happens; what is in sight is right at once', async () => {
    const line = await open(6);
    line.msPerPage = 500;
    for (let second = 1; second <= 60; second++) {
      scene.put(1, { prices: { price: String(second) } });
      scene.hub.changes.apply(CatalogChange.event('catalog.updated', {}));
      await scene.settle(1000);
      if (second % 10 === 0) expect(priceOf(1)).toBeGreaterThan(second - 3);
    }
    // Each reading is overtaken, and so the first is made twice.
    expect(pagesRead()).toBeLessThan(40);
    await scene.settle(20_000);
    expect(scene.hub.listing.isFresh).toBe(true);
  });

  test('is never made of pages from before and after a change', async () => {
    const line = await open(3);
    line.msPerPage = 500;
    await scene.happen('search.invalidated'); // the first two pages are on their way
    scene.products.delete(1);
    scene.revision = 'r2';
    await scene.settle(1000);
    expect(scene.ids).toBe('1,2,3,4,5,6');
    await scene.settle(20_000);
    expect(scene.ids).toBe('2,3,4,5,6,7');
  });

  test('shows that the shop is there, although its pages never fit together', async () => {
    await open(3);
    const { hub, shop, state } = scene;
    shop.online = false;
    expect([await state.retryConnection(), state.offline]).toEqual(['stillOffline', true]);
    shop.online = true;
    const products = hub.repository.products.bind(hub.repository);
    let revision = 0;
    vi.spyOn(hub.repository, 'products').mockImplementation(async (...asked) => {
      return { ...(await products(...asked)), revision: `r${revision++}` };
    });
    expect([await state.retryConnection(), state.offline]).toEqual(['refreshed', false]);
    expect(scene.ids).toBe('1,2,3,4,5,6');
  });

  test('asks only for the page that the line has lost', async () => {
    const { state } = scene;
    const line = await open(5);
    line.lost = 4;
    await scene.happen('catalog.updated');
    await scene.settle(2000);
    expect([pagesRead(), state.offline, scene.hub.listing.isFresh]).toEqual([6, false, true]);
    line.lost = 4;
    const outcome = state.retryConnection();
    await scene.settle(1000);
    expect(await outcome).toBe('refreshed');
  });
});

test('a list that nobody sees is not read with each sale, and is right when the shopper comes back to it', async () => {
  scene.put(4);
  await scene.state.refresh(new CatalogQuery({ search: 'Board 4', inStock: true }));
  await scene.settle();
  scene.takeAsked();
  for (let left = 9; left >= 0; left--) {
    scene.put(4, { stock_quantity: left });
    await scene.happen('product.stock.changed', { product_id: 4 });
  }
  expect(scene.takeAsked()).toEqual([]);
  scene.put(4, { name: 'Sold out' });
  scene.see(4);
  await scene.settle(1000);
  expect(scene.ids).toBe('');
});

test('a deleted product leaves every list, and stays in the cart as something that can not be bought', async () => {
  const [product] = scene.state.products;
  if (!product) throw new Error('No products');
  scene.state.setQuantity(product, 2);
  scene.products.delete(product.id);
  scene.hub.changes.apply(CatalogChange.event('product.deleted', { product_id: product.id }));
  expect([scene.ids, scene.state.productRemoved(product.id)]).toEqual(['2,3', true]);
  expect(scene.state.cartLines.get(product.id)?.product.purchasable).toBe(false);
  expect(scene.state.setQuantity(product, 3)).toBe(false);
});

test('without the network no older price comes back, nor what the shop no longer has', async () => {
  scene.state.setQuantity(new Product(scene.products.get(1) ?? {}), 1);
  scene.put(1, { prices: { price: '5' } });
  await scene.happen('product.updated', { product_id: 1 });
  scene.hub.changes.apply(CatalogChange.event('product.deleted', { product_id: 2 }));
  scene.shop.online = false;
  await scene.state.refresh();
  expect(scene.state).toMatchObject({ offline: true, loadedPages: 1 });
  expect([scene.ids, priceOf(1), scene.state.cartLines.get(1)?.product.price]).toEqual(['1,3', 5, 5]);
});

test('a thousand products that leave the shop are taken from the screen in a few steps', async () => {
  let steps = 0;
  scene.state.addListener(() => void steps++);
  const leave = (id: number) =>
    scene.hub.changes.apply(CatalogChange.event('product.deleted', { product_id: id }));
  leave(2);
  expect([steps, scene.ids]).toEqual([1, '1,3']);
  for (let id = 1000; id < 2000; id++) leave(id);
  leave(3);
  await scene.settle(200);
  expect(scene.ids).toBe('1');
  expect(steps).toBeLessThan(5);
});

test('a search that is answered on the phone brings back no older price, and the newer one where that is in doubt', async () => {
  const { hub, shop, state } = scene;
  for (let second = 0; second < 20; second++) await scene.settle(1000);
  expect(await state.repository.verifiedCatalogStatus()).toMatchObject({ products: 3 });
  scene.put(1, { prices: { price: '7' } });
  await scene.happen('product.updated', { product_id: 1 });
  hub.memory.remember([new Product({ ...scene.products.get(2), prices: { price: '8' } })]);
  hub.memory.outdate([2]);
  shop.online = false;
  await state.refresh(new CatalogQuery({ search: 'Board' }));
  expect(state.localResults).toBe(true);
  expect([priceOf(1), priceOf(2)]).toEqual([7, 1000]);
  shop.online = true;
  scene.put(2, { prices: { price: '9' } });
  await state.retryConnection();
  expect(priceOf(2)).toBe(9);
});

describe('a product that the shop offers again can be found and bought again', () => {
  test.each<[string, () => void]>([
    ['when the shop says so', () => void scene.happen('product.created', { product_id: 1 })],
    ['when nobody has heard of it', () => scene.hub.changes.suspectAll()],
    ['when a search finds it', () => void scene.state.refresh(new CatalogQuery({ search: 'Board 1' }))],
  ])('%s', async (_, learn) => {
    const kept = scene.products.get(1);
    scene.state.setQuantity(new Product({ ...kept }), 1);
    scene.products.delete(1);
    await scene.happen('product.deleted', { product_id: 1 });
    if (kept) scene.products.set(1, kept);
    learn();
    await scene.settle(10_000);
    const product = scene.state.products.find(({ id }) => id === 1);
    expect(product && scene.state.setQuantity(product, 2)).toBe(true);
    expect(scene.state.cartLines.get(1)?.product.purchasable).toBe(true);
  });

  test.each<[string, () => unknown]>([
    ['when the shop says so', () => scene.happen('product.updated', { product_id: 4 })],
    ['when nobody has heard of it', () => scene.hub.changes.suspectAll()],
  ])('%s, where it is compared while the list shows others', async (_, learn) => {
    const { state, products } = scene;
    scene.put(4);
    await state.refresh();
    scene.see(4);
    state.setQuantity(new Product({ ...products.get(4) }), 1);
    await state.refresh(new CatalogQuery({ search: 'Board 2' }));
    const kept = products.get(4) ?? {};
    products.delete(4);
    await scene.happen('product.deleted', { product_id: 4 });
    products.set(4, kept);
    await learn();
    await scene.settle(1000);
    expect(state.knownProducts.get(4)?.name).toBe('Board 4');
    expect(state.cartLines.get(4)?.product.purchasable).toBe(true);
  });

  test('in the open favourites, too', async () => {
    const { state, shop, products } = scene;
    scene.put(4);
    scene.capabilities.cloud_favorites = true;
    shop.on('/app-api/account/favorites', { body: { items: [3, 4], revision: 1 } });
    await state.refreshHome();
    await scene.signIn();
    state.selectTab(StoreTab.favorites);
    await state.refresh(new CatalogQuery({ search: 'Board 2' }));
    const names = () => state.savedProducts.map(({ name }) => name);
    const kept = products.get(4) ?? {};
    products.delete(4);
    await scene.happen('product.deleted', { product_id: 4 });
    expect(names()).toEqual(['Board 3']);
    products.set(4, kept);
    await scene.happen('product.updated', { product_id: 4 });
    expect(names()).toEqual(['Board 3', 'Board 4']);
  });
});

test('what could not be read keeps its old data, and is tried again soon and then now and then', async () => {
  const { shop } = scene;
  shop.on('/app-api/products/1', 503);
  scene.put(1, { prices: { price: '7' } });
  await scene.happen('product.updated', { product_id: 1 });
  const askedIn = async (seconds: number) => {
    for (let second = 0; second < seconds; second++) await scene.settle(1000);
    return shop.takePaths().filter((path) => path === '/app-api/products/1').length;
  };
  expect([await askedIn(0), await askedIn(1)]).toEqual([1, 1]);
  expect(await askedIn(60)).toBeLessThan(14);
  expect(priceOf(1)).toBe(1000);
  shop.on('/app-api/products/1', () => ({ body: scene.products.get(1) }));
  await askedIn(9);
  expect(priceOf(1)).toBe(7);
});

test('one lost page does not leave the shop for out of reach', async () => {
  const { shop, state } = scene;
  shop.on('/app-api/products', {
    body: { items: [...scene.products.values()], pagination: { total: 9, has_more: true }, revision: 'r1' },
  });
  await state.refresh();
  shop.lose('/app-api/products', 1);
  await state.loadMore();
  expect(state.offline).toBe(true);
  await scene.settle(2000);
  expect(state.offline).toBe(false);
});

test.each([
  ['a lost request', 0, 2000],
  ['20 s in which the shop was busy', 20_000, 10_000],
])('a search is answered by itself after %s', async (_, busyMs, patienceMs) => {
  const { shop, state, clock } = scene;
  const end = clock.monotonic() + busyMs;
  const failing = vi.spyOn(shop, 'send').mockImplementation(async () => {
    if (clock.monotonic() >= end) failing.mockRestore();
    throw new ConnectionError('Lost');
  });
  await state.refresh(new CatalogQuery({ search: 'Board 2' }));
  expect([scene.ids, state.catalogMessage]).toEqual(['', expect.stringContaining('اتصال را بررسی کنید')]);
  for (let ms = 0; ms < busyMs + patienceMs; ms += 1000) await scene.settle(1000);
  expect([scene.ids, state.catalogMessage, state.offline]).toEqual(['2', undefined, false]);
});

test('a new price list costs what is seen of it, not what it names', async () => {
  const { clock, hub, phone, shop, state } = scene;
  const ids = Array.from({ length: 2000 }, (_, place) => place + 1);
  hub.memory.remember(ids.slice(3).map((id) => new Product(sampleProduct(id))));
  const written = vi.spyOn(phone.platform.preferences, 'setString');
  let looks = 0;
  state.inSight.onScreen = (seen) => {
    looks++;
    return seen;
  };
  for (const id of [1, 2, 3]) scene.put(id, { prices: { price: '7' } });
  for (const id of ids) {
    hub.changes.apply(CatalogChange.event('product.updated', { product_id: id }));
    if (id % 100 === 0) await clock.advance(100);
  }
  await scene.settle(1000);
  await scene.settle(1000);
  expect(shop.takePaths().sort()).toEqual([1, 2, 3].map((id) => `/app-api/products/${id}`));
  expect([1, 2, 3].map(priceOf)).toEqual([7, 7, 7]);
  const notes = written.mock.calls.filter(([key]) => key === 'pdp.invalidation.v1');
  expect(notes.length).toBeLessThanOrEqual(4); // one a second
  expect(looks).toBeLessThan(30);
  // What lies beyond the screen is right when the shopper comes to it.
  scene.put(9, { prices: { price: '9' } });
  scene.see(9);
  await scene.settle(1000);
  expect(hub.memory.get(9)?.price).toBe(9);
});

test('a shop that never ends its price list does not keep the old prices on the screen', async () => {
  scene.put(1, { prices: { price: '7' } });
  for (let step = 0; step < 100; step++) {
    for (let id = 1; id <= 50; id++) {
      const product_id = step * 50 + id;
      scene.hub.memory.remember([new Product(sampleProduct(product_id + 3))]);
      scene.hub.changes.apply(CatalogChange.event('product.updated', { product_id }));
    }
    await scene.settle(100);
  }
  expect(priceOf(1)).toBe(7);
});

test('a change of what the shopper looks at does not wait until everything else has been read', async () => {
  const { clock, shop, state } = scene;
  for (let id = 100; id < 140; id++) {
    const body = sampleProduct(id, { prices: { price: '1000' }, is_purchasable: true });
    shop.on(`/app-api/products/${id}`, async () => {
      await new Promise<void>((answer) => clock.after(500, answer));
      return { body };
    });
    state.setQuantity(new Product(body), 1);
  }
  state.selectTab(StoreTab.cart);
  state.watchPdp({}, await state.loadProduct(1));
  await scene.happen('catalog.updated');
  for (const id of [1, 2]) scene.put(id, { prices: { price: '2000' } });
  await scene.happen('product.updated', { product_id: 1 });
  await scene.happen('product.updated', { product_id: 2 });
  await scene.settle(1000);
  expect([state.productDetail(1)?.price, priceOf(2)]).toEqual([2000, 2000]);
});

describe('what sells out is seen at once', () => {
  const sellOut = (id: number) => {
    scene.put(id, { is_in_stock: false, is_purchasable: false });
    scene.hub.changes.apply(CatalogChange.event('product.stock.changed', { product_id: id }));
  };

  test('in the open cart, also when more is sold before all of it has been read', async () => {
    const { clock, products, shop } = scene;
    scene.capabilities.cloud_cart = true;
    scene.restart();
    await scene.start();
    const ids = [11, 12, 13, 14, 15, 16];
    for (const id of ids) {
      scene.put(id);
      shop.on(`/app-api/products/${id}`, async () => {
        await new Promise<void>((answer) => clock.after(500, answer));
        return { body: products.get(id) ?? {} };
      });
      scene.state.setQuantity(new Product(products.get(id) ?? {}), 1);
    }
    scene.state.selectTab(StoreTab.cart);
    await scene.settle(1000);
    for (const id of ids.slice(1)) sellOut(id);
    await scene.settle(450);
    sellOut(11);
    for (let second = 0; second < 5; second++) await scene.settle(1000);
    expect([...scene.state.cartLines.values()].filter(({ product }) => product.inStock)).toEqual([]);
  });

  test('wherever it stands, also when it leaves the list of what is in stock with that', async () => {
    const { products, shop, state } = scene;
    shop.on('/app-api/products', () => {
      const items = [...products.values()].filter((product) => product.is_in_stock !== false);
      return { body: { items, pagination: { total: items.length, has_more: false }, revision: 'r1' } };
    });
    await state.refresh(new CatalogQuery({ inStock: true }));
    sellOut(1);
    await scene.settle(400);
    await scene.settle(1000);
    expect([scene.ids, state.knownProducts.get(1)?.inStock]).toEqual(['2,3', false]);
  });
});

test('everything in sight has its turn, also when the whole catalog changes every second', async () => {
  const { clock, hub, shop, state } = scene;
  const ids = [11, 12, 13, 14, 15, 16];
  const product = (id: number, price: string) =>
    sampleProduct(id, { prices: { price }, is_purchasable: true });
  for (const id of ids) {
    shop.on(`/app-api/products/${id}`, async () => {
      await new Promise<void>((answer) => clock.after(500, answer));
      return { body: product(id, '2000') };
    });
    state.setQuantity(new Product(product(id, '1000')), 1);
  }
  state.selectTab(StoreTab.cart);
  for (let second = 0; second < 20; second++) {
    hub.changes.apply(CatalogChange.event('catalog.updated', {}));
    await scene.settle(1000);
  }
  expect(ids.map((id) => state.knownProducts.get(id)?.price)).toEqual(ids.map(() => 2000));
});

test('every two minutes the whole screen is read again, unless the shop shows that nothing has changed', async () => {
  await scene.state.refresh(new CatalogQuery({ search: String(scene.products.get(1)?.name) }));
  scene.shop.takePaths();
  const readsAll = async () => {
    await scene.settle(120_000);
    await scene.settle(400);
    const asked = scene.takeAsked();
    expect(asked).toContain('/products');
    return asked.includes('/products/3');
  };
  expect([await readsAll(), await readsAll(), await readsAll()]).toEqual([false, false, false]);
  scene.revision = 'r2';
  expect([await readsAll(), await readsAll()]).toEqual([true, false]);
  // What could not be read then may have changed.
  scene.revision = 'r3';
  scene.shop.on('/app-api/products/3', 500);
  expect([await readsAll(), await readsAll()]).toEqual([true, true]);
});

describe('a change is not forgotten', () => {
  /** The next list comes only after its time, as it was when it was asked for. */
  const delayList = (ms: number) => {
    const { clock, products, shop } = scene;
    shop.on('/app-api/products', async ({ query }) => {
      const all = structuredClone([...products.values()]);
      const items = all.filter(({ name }) => String(name).includes(query.search ?? ''));
      const { revision } = scene;
      await new Promise<void>((answer) => clock.after(ms, answer));
      return { body: { items, pagination: { total: items.length, has_more: false }, revision } };
    });
  };
  const changePrice = (id: number) => {
    scene.put(id, { prices: { price: '7' } });
    scene.hub.changes.apply(CatalogChange.event('product.updated', { product_id: id }));
  };

  test('over a list that was asked for before it, on coming back', async () => {
    scene.revision = 'r2';
    delayList(2000);
    scene.state.lifecycle(false);
    scene.state.lifecycle(true);
    await scene.settle(1000);
    changePrice(1);
    await scene.settle(10_000);
    expect(priceOf(1)).toBe(7);
  });

  test.each([
    ['is read again', [3]],
    ['can be read between two changes', [1, 1, 3]],
  ])('when the shopper turns to another list before this one %s', async (_, changes) => {
    const { hub, state } = scene;
    delayList(2000);
    void state.refresh(new CatalogQuery({ search: 'Board' }));
    await scene.settle(3000);
    for (const id of changes) {
      changePrice(id);
      await scene.settle(1500);
    }
    void state.refresh(new CatalogQuery({ search: 'Board 1' }));
    await scene.settle(10_000);
    expect([scene.ids, hub.memory.get(3)?.price]).toEqual(['1', 7]);
  });
});

/** Opens a cart that the shop keeps, and that takes a second to read. Gives its rows, which may change. */
async function openCart(): Promise<JsonObject[]> {
  const { clock, shop } = scene;
  const items: JsonObject[] = [];
  shop.on('/app-api/cart', async () => {
    const body = structuredClone({ cart_token: 'token', revision: 1, items });
    await new Promise<void>((answer) => clock.after(1000, answer));
    return { body };
  });
  scene.capabilities.cloud_cart = true;
  scene.restart();
  await scene.start();
  await scene.settle(2000);
  scene.state.selectTab(StoreTab.cart);
  await scene.settle(2000);
  return items;
}

test('what another phone puts into the cart is seen in a while also where nobody tells of it', async () => {
  const items = await openCart();
  items.push({ id: 1, quantity: 2, product: scene.products.get(1) ?? {} });
  await scene.settle(122_000);
  expect(scene.state.cartLines.get(1)?.quantity).toBe(2);
});

test('of the open cart a few changed lines are read by themselves, many with the whole cart', async () => {
  const items = await openCart();
  const { hub, products, state } = scene;
  const ids = [11, 12, 13, 14, 15, 16, 17, 18, 19];
  const askedSoon = async () => {
    for (let second = 0; second < 4; second++) await scene.settle(1000);
    return scene.takeAsked();
  };
  const change = async (changed: readonly number[], price: string) => {
    for (const id of changed) {
      scene.put(id, { prices: { price } });
      hub.changes.apply(CatalogChange.event('product.updated', { product_id: id }));
    }
    items.splice(0, items.length, ...ids.map((id) => ({ id, quantity: 1, product: products.get(id) ?? {} })));
    return askedSoon();
  };
  const prices = () => ids.map((id) => state.cartLines.get(id)?.product.price);
  await change(ids, '5');
  hub.news.apply('cart.updated'); // all of them were put into it on another phone
  await askedSoon();
  expect(await change(ids, '7')).toEqual(['/cart']);
  expect(prices()).toEqual(ids.map(() => 7));
  expect((await change([11, 12], '8')).sort()).toEqual(['/products/11', '/products/12']);
  expect(prices()).toEqual([8, 8, ...ids.slice(2).map(() => 7)]);
});

test.each([2, 20])(
  'a price list that comes %i seconds before the network does is right in the open cart',
  async (seconds) => {
    const items = await openCart();
    const { hub, products, shop, state } = scene;
    const ids = [11, 12, 13, 14, 15, 16, 17];
    const price = (price: string) => {
      for (const id of ids) scene.put(id, { prices: { price } });
      items.splice(
        0,
        items.length,
        ...ids.map((id) => ({ id, quantity: 1, product: products.get(id) ?? {} })),
      );
    };
    const pass = async (seconds: number) => {
      for (let second = 0; second < seconds; second++) await scene.settle(1000);
    };
    price('5');
    hub.news.apply('cart.updated');
    await pass(4);
    price('7');
    for (const product_id of ids) hub.changes.apply(CatalogChange.event('product.updated', { product_id }));
    shop.online = false;
    await pass(seconds);
    shop.online = true;
    await pass(25);
    expect(ids.map((id) => state.cartLines.get(id)?.product.price)).toEqual(ids.map(() => 7));
  },
);

test('inside a messenger, where the shop keeps no cart, its prices are read one by one', async () => {
  await openCart();
  const { hub, shop, state } = scene;
  vi.spyOn(hub.auth, 'isMiniApp', 'get').mockReturnValue(true);
  scene.put(11);
  state.setQuantity(new Product(scene.products.get(11) ?? {}), 1);
  scene.put(11, { prices: { price: '7' } });
  const pagination = { total: 0, has_more: false };
  shop.on('/app-api/products', { body: { items: [], pagination, revision: 'r2' } });
  hub.changes.suspectAll(); // nobody has told of it
  await scene.settle(2000);
  expect(state.cartLines.get(11)?.product.price).toBe(7);
});

test('a price that changes while the shop tells of a new line of the cart is right in it', async () => {
  const { products, shop } = scene;
  const items = await openCart();
  scene.put(11);
  items.push({ id: 11, quantity: 1, product: products.get(11) ?? {} });
  scene.hub.news.apply('cart.updated'); // on another phone
  await scene.settle(500);
  scene.put(11, { prices: { price: '7' } });
  items[0] = { id: 11, quantity: 1, product: products.get(11) ?? {} };
  await scene.happen('product.updated', { product_id: 11 });
  await scene.settle(5000);
  expect(scene.state.cartLines.get(11)?.product.price).toBe(7);
  shop.takePaths();
  await scene.settle(10_000);
  expect(shop.takePaths()).toEqual([]);
});

test('a product page that was opened without the network is read when the shop is there again', async () => {
  const { shop, state } = scene;
  const [product] = state.products;
  if (!product) throw new Error('No products');
  shop.online = false;
  state.watchPdp({}, product);
  await scene.settle(5000);
  scene.put(1, { prices: { price: '7' } });
  shop.online = true;
  await state.refresh();
  await scene.settle(121_000);
  expect(state.productDetail(1)?.price).toBe(7);
});

test('nothing is read while nobody looks', async () => {
  scene.state.lifecycle(false);
  scene.shop.takePaths();
  await scene.settle(240_400);
  expect(scene.takeAsked()).not.toContain('/products');
});

describe('looking for the shop again', () => {
  test('renews what is on screen, once for everybody who asks', async () => {
    scene.shop.online = false;
    const first = scene.state.retryConnection();
    expect(scene.state.connectionRetrying).toBe(true);
    expect(await Promise.all([first, scene.state.retryConnection()])).toEqual([
      'stillOffline',
      'stillOffline',
    ]);
    expect([scene.state.offline, scene.state.connectionRetrying]).toEqual([true, false]);
    scene.shop.online = true;
    scene.put(1, { prices: { price: '5' } });
    expect(await scene.state.retryConnection()).toBe('refreshed');
    expect([scene.state.offline, priceOf(1)]).toEqual([false, 5]);
  });

  test('finds it, although the catalog changes with every answer', async () => {
    const { hub, state } = scene;
    const products = hub.repository.products.bind(hub.repository);
    vi.spyOn(hub.repository, 'products').mockImplementation(async (...asked) => {
      const page = await products(...asked);
      hub.changes.suspectAll();
      return page;
    });
    expect([await state.retryConnection(), state.offline]).toEqual(['refreshed', false]);
  });

  test('ends when the shopper has moved on', async () => {
    const outcome = scene.state.retryConnection();
    void scene.state.refresh(new CatalogQuery({ search: 'Board 2' }));
    expect(await outcome).toBe('superseded');
    await scene.settle();
    expect(scene.ids).toBe('2');
  });
});
