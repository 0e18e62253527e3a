/*
 * Runs the app state against a scripted shop and a clock that moves when a test calls `settle`,
 * and checks what a product page, its models, its photos and the viewing history show afterwards.
 * A test first scripts answers by path, then acts through `scene.state`, lets time pass and reads
 * the state back. Order matters: an answer has to be scripted before the step that asks for it,
 * and scripting a path again changes what later requests get. `restart` stands for a new run of
 * the app on the same phone, so what was kept before it can still be found.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { instantText } from '../../base/instant.ts';
import type { JsonObject } from '../../base/json.ts';
import { sampleProduct } from '../../data/scripted-shop.testing.ts';
import { CatalogChange } from '../../domain/catalog-change.ts';
import { Product } from '../../domain/product.ts';
import { HubScene } from '../hub-scene.testing.ts';

let scene: HubScene;
beforeEach(async () => {
  scene = new HubScene();
  await scene.start();
});
afterEach(() => scene.dispose());

/**
 * The same id stands in the preparation and in the image of the product further down; the two are
 * matched by it.
 */
const photo = 'a'.repeat(24);
const preparation = (state: string) => ({
  body: {
    preparation: {
      schema: 'zelvora.product-photo-preparation',
      owner: { woocommerce_id: 1 },
      freshness: 'current',
      state: 'active',
      revision: 'b'.repeat(64),
      photos: [{ photo_id: photo, source_revision: 'c'.repeat(64), state }],
    },
  },
});

/**
 * Gives the copy that the catalog list holds, not a loaded detail, and throws at once when the
 * list lacks it, so a broken setup does not look like a failed expectation.
 */
function row(id: number): Product {
  const product = scene.state.products.find((other) => other.id === id);
  if (!product) throw new Error(`No product ${id}`);
  return product;
}

describe('loading a product', () => {
  // With a 503 the listed copy is good enough if a summary is allowed, hence the name 'Board 1';
  // otherwise the load rejects. A 403 or 404 rejects even then, and of the four cases only the 404
  // takes product 1 out of the list.
  test.each([
    ['a busy shop', 503, true, 'Board 1'],
    ['a busy shop, details wanted', 503, false, 'StoreException'],
    ['a refusal', 403, true, 'StoreException'],
    ['no such product', 404, true, 'StoreException'],
  ])('%s', async (_, status, allowSummary, expected) => {
    // Both addresses get the same status, so neither can stand in for the other.
    scene.shop.on('/app-api/products/1', status);
    scene.shop.on('/wp-json/wc/store/v1/products/1', status);
    const outcome = await scene.state.loadProduct(1, { allowSummary }).then(
      (product) => product.name,
      (error: Error) => error.name,
    );
    expect(outcome).toBe(expected);
    expect([scene.state.productRemoved(1), scene.ids]).toEqual(
      status === 404 ? [true, '2,3'] : [false, '1,2,3'],
    );
  });

  test('a product that is back leaves the removed ones', async () => {
    const kept = scene.products.get(1);
    scene.products.delete(1);
    // This load is meant to fail: the shop has no product 1 at this moment, which puts it among
    // the removed ones.
    await scene.state.loadProduct(1).catch(() => undefined);
    if (kept) scene.products.set(1, kept);
    expect((await scene.state.loadProduct(1)).description).toBe('About 1');
    expect(scene.state.productRemoved(1)).toBe(false);
  });
});

describe('the page on screen', () => {
  const model = { type: 'variation', parent_id: 9 };
  const onlyModel = {
    body: {
      parent_id: 9,
      revision: 'r1',
      items: [sampleProduct(10, model)],
      pagination: { page: 1, per_page: 24, total: 1, total_pages: 1 },
    },
  };

  test('shows what an earlier run has read before the shop answers', async () => {
    await scene.state.loadProduct(1);
    await scene.settle();
    scene.restart();
    // With the line down, the description can only come from what was kept before the restart.
    scene.shop.online = false;
    scene.state.watchPdp({}, row(1));
    await scene.settle();
    expect(scene.state.productDetail(1)?.description).toBe('About 1');
    expect(scene.state.modelsFailed(1)).toBe(false);
  });

  test('an answer that was cut off is asked for again', async () => {
    scene.shop.on('/app-api/products/1', 503);
    scene.shop.on('/wp-json/wc/store/v1/products/1', 503);
    scene.state.watchPdp({}, row(1));
    await scene.settle();
    // Nobody opens the page again here. The 503 left it cut off, so `refreshWithRetry` has asked
    // for another reading, and one second is enough for that to come.
    scene.shop.on('/app-api/products/1', { body: sampleProduct(1, { description: 'About 1' }) });
    await scene.settle(1000);
    expect(scene.state.productDetail(1)?.description).toBe('About 1');
  });

  test.each(['simple', 'variable'])('a %s product that changes faster than it is read', async (type) => {
    const readingMs = 400;
    const clock = scene.clock;
    // The body is made when the request arrives and handed over 400 ms later, so each answer
    // carries the price from the start of its reading and may be outdated on arrival.
    const slowly = (body: () => JsonObject) => async () => {
      const answer = { body: body() };
      await new Promise<void>((resolve) => void clock.after(readingMs, resolve));
      return answer;
    };
    let price = 1000;
    const prices = () => ({ prices: { price: String(price), currency_code: 'IRT' } });
    scene.put(9, { type, variation_count: 1 });
    scene.shop.on(
      '/app-api/products/9',
      slowly(() => ({ ...scene.products.get(9), ...prices() })),
    );
    scene.shop.on(
      '/app-api/products/9/models',
      slowly(() => ({ ...onlyModel.body, items: [sampleProduct(10, { ...model, ...prices() })] })),
    );
    // A variable product is judged by the price of its first model, which comes from the models
    // document; a simple one by its own detail.
    const shown = () =>
      (type === 'variable' ? scene.state.modelsFor(9)?.[0] : scene.state.productDetail(9))?.price;
    scene.state.watchPdp({}, new Product(scene.products.get(9) ?? {}));
    await scene.settle(5000);
    expect(shown()).toBe(1000);

    // Empties the log, so that the count at the end leaves out the readings from opening the page.
    scene.shop.takePaths();
    const seen: (number | undefined)[] = [];
    // Fifty rounds of 400 ms, each as long as one reading, raise the price from 1000 to 1050. A
    // page that dropped every answer overtaken by a change would never get past 1000.
    for (let passed = 0; passed < 20_000; passed += 400) {
      price++;
      scene.hub.changes.apply(CatalogChange.event('product.updated', { product_id: 9 }));
      await scene.settle(400);
      seen.push(shown());
    }
    expect(seen[4]).toBeGreaterThan(1000); // two seconds after the first change
    // Without a comparator `toSorted` compares as text. That equals the order by number here
    // because all prices have four digits.
    expect(seen).toEqual(seen.toSorted()); // an older answer never takes the place of a newer one
    await scene.settle(3000);
    expect(shown()).toBe(price);
    const readings = scene.shop.takePaths().filter((path) => path === '/app-api/products/9');
    // 23,000 ms divided by 400 gives 57.5, so 57 readings at most. The path is compared in full,
    // which keeps the readings of the models out of the count.
    expect(readings.length).toBeLessThanOrEqual((20_000 + 3000) / readingMs); // one at a time
  });

  test('a failure is over as soon as the page is read again', async () => {
    scene.shop.on('/app-api/products/1', 403);
    scene.shop.on('/wp-json/wc/store/v1/products/1', 403);
    const page = {};
    scene.state.watchPdp(page, row(1));
    await scene.settle();
    expect(scene.state.modelsFailed(1)).toBe(true);
    // The failure is forgotten before the new reading starts, so the next line must check it
    // without waiting; after `settle` the 403 has marked it again.
    scene.state.retryPdp();
    expect(scene.state.modelsFailed(1)).toBe(false);
    await scene.settle();
    expect(scene.state.modelsFailed(1)).toBe(true);
    scene.state.unwatchPdp(page);
    // Another object stands for another page, even with the same product, so `watch` forgets the
    // old failure.
    scene.state.watchPdp({}, row(1));
    expect(scene.state.modelsFailed(1)).toBe(false);
  });

  test('a model brings its whole family, and a failed reading can be repeated', async () => {
    scene.put(9, { type: 'variable', variation_count: 1 });
    scene.put(10, model);
    scene.shop.on('/app-api/products/9/models', 500);
    scene.state.watchPdp({}, new Product(scene.products.get(10) ?? {}));
    await scene.settle();
    expect(scene.state.productDetail(9)?.description).toBe('About 9');
    // Models that were never read are undefined, not an empty list; an empty list would say that
    // the product has none.
    expect([scene.state.modelsFailed(9), scene.state.modelsFor(9)]).toEqual([true, undefined]);
    scene.shop.on('/app-api/products/9/models', onlyModel);
    scene.state.retryPdp();
    await scene.settle();
    expect(scene.state.modelsFailed(9)).toBe(false);
    expect(scene.state.modelsFor(9)?.map(({ id }) => id)).toEqual([10]);
    // The same array has to come back while nothing changed, so that a comparison by identity sees
    // no news.
    expect(scene.state.modelsFor(9)).toBe(scene.state.modelsFor(9));
  });

  test('a model that the shop no longer has leaves the page to its family', async () => {
    scene.put(9, { type: 'variable', variation_count: 1 });
    scene.shop.on('/app-api/products/9/models', onlyModel);
    // Product 11 is never put into the shop. Its load fails, it counts as removed, and `_load`
    // goes on with family 9, which is why no failure is marked.
    scene.state.watchPdp({}, new Product(sampleProduct(11, model)));
    await scene.settle();
    expect(scene.state.productRemoved(11)).toBe(true);
    expect(scene.state.productDetail(9)?.description).toBe('About 9');
    expect(scene.state.modelsFor(9)?.map(({ id }) => id)).toEqual([10]);
    expect(scene.state.modelsFailed(9)).toBe(false);
  });

  test('has a model back that was gone for a while, also when nobody has heard of it', async () => {
    scene.put(9, { type: 'variable', variation_count: 1 });
    scene.shop.on('/app-api/products/9/models', onlyModel);
    scene.state.watchPdp({}, new Product(scene.products.get(9) ?? {}));
    await scene.happen('product.deleted', { product_id: 10 });
    // Empty, not undefined: the models document is still there, and only the removed model is
    // filtered out of it.
    expect(scene.state.modelsFor(9)).toEqual([]);
    scene.put(10, model);
    // No event tells of the return, so the wait goes just past the five-minute refresh.
    await scene.settle(301_000);
    expect(scene.state.modelsFor(9)?.map(({ id }) => id)).toEqual([10]);
  });

  test('keeps its models, however many other products are read meanwhile', async () => {
    scene.put(9, { type: 'variable', variation_count: 1 });
    scene.shop.on('/app-api/products/9/models', onlyModel);
    scene.state.watchPdp({}, await scene.state.loadProduct(9));
    await scene.settle();
    for (let id = 100; id < 140; id++) {
      scene.shop.on(`/app-api/products/${id}`, { body: sampleProduct(id) });
      await scene.state.loadProduct(id);
    }
    expect(scene.state.productDetail(9)?.description).toBe('About 9');
    expect(scene.state.modelsFor(9)?.map(({ id }) => id)).toEqual([10]);
  });

  test('is read again every five minutes while the shopper is there, until it is left', async () => {
    const [first, second] = [{}, {}];
    scene.state.watchPdp(first, row(1));
    await scene.settle();
    scene.state.watchPdp(second, row(2));
    // The second page has already taken over, so leaving the first must neither clear the view nor
    // stop the timer.
    scene.state.unwatchPdp(first);
    await scene.settle();
    scene.takeAsked();
    await scene.settle(300_000);
    expect(scene.takeAsked()).toContain('/products/2');
    scene.state.lifecycle(false);
    // Two periods pass in the background. The timer still runs, but its callback reads nothing
    // until the app is in the foreground.
    await scene.settle(600_000);
    expect(scene.takeAsked()).toEqual([]);
    scene.state.lifecycle(true);
    await scene.settle(1000);
    expect(scene.takeAsked()).toContain('/products/2');
    scene.state.unwatchPdp(second);
    expect(scene.state.watchedPage).toBeUndefined();
    await scene.settle(300_000);
    expect(scene.takeAsked()).not.toContain('/products/2');
  });
});

test('the newest word on a photo in preparation counts', async () => {
  const image = { src: 'https://m.example/1.webp', source_product_id: 1, file_identity: { photo_id: photo } };
  const product = new Product({ ...scene.products.get(1), images: [image] });
  const older = Promise.withResolvers<void>();
  const path = '/app-api/products/1/photo-preparation';
  // Holds the first answer back until `older` is resolved. The later 'publishing' thus arrives
  // first and the outdated 'queued' last, and it must not win.
  scene.shop.on(path, async () => {
    await older.promise;
    return preparation('queued');
  });
  scene.state.watchPdp({}, product);
  await scene.settle();
  const news = scene.state.photoNews(1);
  scene.shop.on(path, preparation('publishing'));
  await scene.happen('media.preparation.changed', { product_id: 1 });
  older.resolve();
  await scene.settle();
  expect(scene.state.photoStage(product, product.images[0])?.name).toBe('publishing');
  // Which is how tiles hear of it.
  expect(scene.state.photoNews(1)).not.toBe(news);
});

test('what is looked at last comes first, also when the phone is set back five hours meanwhile', async () => {
  scene.capabilities.recently_viewed = true;
  const now = scene.clock.now();
  const headers = { date: new Date(now).toUTCString() };
  scene.shop.on('/app-api/account/recently-viewed', ({ body }) => ({
    headers,
    body: { items: body ? JSON.parse(body).views : [] },
  }));
  await scene.signIn();
  scene.restart();
  await scene.start();
  scene.state.recordProductView(row(3));
  await scene.settle(500);
  // By the phone's own clock product 2 would now be viewed five hours before product 3 and come
  // second.
  scene.clock.setWallClock(now - 5 * 3_600_000);
  scene.state.recordProductView(row(2));
  expect(scene.state.recentlyViewedProducts.map(({ id }) => id)).toEqual([2, 3]);
});

test('what was looked at on another phone is read when the shopper comes to it, also after a lost line', async () => {
  const { shop } = scene;
  scene.capabilities.recently_viewed = true;
  const ids = [11, 12, 13, 14, 15, 16];
  for (const id of ids.slice(1)) scene.put(id); // the shop no longer has the first
  const now = scene.clock.now();
  // Each view is one millisecond older than the one before it, so the order of `ids` is also
  // newest first.
  const items = ids.map((id, place) => ({ product_id: id, viewed_at: instantText(now - place) }));
  shop.on('/app-api/account/recently-viewed', { body: { items } });
  shop.on('/app-api/products', { body: { items: [], pagination: { total: 0 }, revision: 'r1' } });
  await scene.signIn();
  scene.restart();
  await scene.start();
  await scene.settle(5000);
  // Signing in and starting must not fetch these products; until someone comes to their place,
  // only their numbers are known.
  expect(scene.takeAsked().filter((path) => /products\/1\d/.test(path))).toEqual([]);
  const { state } = scene;
  const shown = () => state.recentlyViewedProducts.map(({ id }) => id);
  expect([shown(), state.recentlyViewedIds]).toEqual([[], ids]);
  shop.online = false;
  // Both loads begin without a line and must outlast it. They are awaited only once the shop is
  // back, as they could not finish before.
  const coming = Promise.all([11, 13].map((id) => state.loadViewedProduct(id)));
  await scene.settle(2000);
  shop.online = true;
  await scene.settle(60_000);
  await coming;
  // Product 13 is asked for exactly once, and its neighbours not at all because nobody came to
  // them. The pattern leaves out 11, which the shop does not have.
  expect(scene.takeAsked().filter((path) => /products\/1[2-6]/.test(path))).toEqual(['/products/13']);
  // Each stays in its place; what the shop no longer has leaves the list.
  expect([shown(), state.recentlyViewedIds]).toEqual([[13], ids.slice(1)]);
});

test('a view that comes before the sign-in is known belongs to the shopper who is then signed in', async () => {
  scene.capabilities.recently_viewed = true;
  let views: unknown = [];
  scene.shop.on('/app-api/account/recently-viewed', ({ body }) => {
    if (body) views = JSON.parse(body).views;
    return { body: { items: views } };
  });
  await scene.signIn();
  scene.restart();
  // Deliberately not awaited: the view has to be recorded while the sign-in is still being
  // restored.
  const started = scene.state.initialize();
  scene.state.recordProductView(row(2));
  await scene.settle(500);
  await started;
  expect(scene.state.auth.hasAccount).toBe(true);
  expect(scene.state.recentlyViewedProducts.map(({ id }) => id)).toEqual([2]);
});
