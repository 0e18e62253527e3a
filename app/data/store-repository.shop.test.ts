/*
 * Runs StoreRepository against a sample shop of 400 products, reached through a test platform
 * whose names lead to the shop's port. Shop and repository share one fake clock, so the tests move
 * time forward themselves. A new shop, platform and repository are set up for each test, and the
 * bootstrap is read before the test begins. The listing tests use the shop's faults and switches
 * to close one way of reading and show that the page came by the other, and the last test takes
 * the network away altogether.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { shopNames } from '../../host/shop-names.ts';
import { createTestPlatform, type TestPlatform } from '../../host/test-platform.testing.ts';
import { isStranger } from '../../sample-shop/http/stranger.ts';
import { type SampleShop, startSampleShop } from '../../sample-shop/server.ts';
import { FakeClock } from '../base/fake-clock.testing.ts';
import { BoardPinout } from '../domain/board-pinout.ts';
import { CatalogFeature } from '../domain/catalog-feature.ts';
import { CatalogFilters } from '../domain/catalog-filters.ts';
import { CatalogQuery } from '../domain/catalog-query.ts';
import { StoreLink } from '../domain/store-link.ts';
import { StoreRepository } from './store-repository.ts';

const clock = new FakeClock();
const listing = '/api/products';
let sample: SampleShop;
let phone: TestPlatform;
let repository: StoreRepository;

// The shop has to run first because the platform's names need its port.
beforeEach(async () => {
  sample = await startSampleShop({ products: 400, clock });
  phone = createTestPlatform({ names: shopNames(sample.port) });
  repository = new StoreRepository(phone.platform, clock);
  await repository.bootstrap();
});
afterEach(async () => {
  repository.dispose();
  await phone.dispose();
  await sample.close();
});

/** A listing that nobody has read before, so that no copy can stand in for it. */
let searches = 0;
const somethingNew = () => new CatalogQuery({ search: `led ${searches++}` });

describe('listings', () => {
  // A switch that was set drops out of this list once the shop has used it up, so an empty list
  // shows that the repository really met it.
  const switchesOn = () => sample.shop.switches.all.filter(({ left }) => left > 0);
  // While the listing route refuses with 500, a page that still arrives cannot have come over
  // HTTP.
  const refuseHttp = () => sample.shop.faults.plan(listing, { kind: 'refuse', status: 500 }, 100);

  test('come over the websocket, and unchanged ones once', async () => {
    expect(repository.apiRoutes.prefix).toBe('/api');
    refuseHttp();
    const first = await repository.products(CatalogQuery.all, 1);
    expect(first).toMatchObject({ cached: false, hasMore: true, total: 400 });
    expect(first.products).toHaveLength(24);
    // The images are compared by identity below, so a body that was equal but parsed anew would
    // fail.
    const again = await repository.products(CatalogQuery.all, 1);
    expect(again.cached).toBe(false);
    // "Not modified": the very body that came first.
    expect(again.products[0]?.json.images).toBe(first.products[0]?.json.images);
  });

  test.each([0.5, -5])('come over the websocket too when the phone is %d hours ahead', async (hours) => {
    // A platform of its own keeps this repository from finding anything that the one from the
    // setup has stored.
    const other = createTestPlatform({ names: shopNames(sample.port) });
    // Only the phone's clock is wrong, since the shop keeps the shared one: 0.5 puts the phone
    // 1,800,000 ms ahead, and -5 puts it 18,000,000 ms behind.
    const wrong = new FakeClock(clock.now() + hours * 3_600_000);
    const its = new StoreRepository(other.platform, wrong);
    await its.bootstrap();
    refuseHttp();
    expect((await its.products(CatalogQuery.all, 1)).total).toBe(400);
    its.dispose();
    await other.dispose();
  });

  test('come over HTTP when the websocket is silent, refuses or is not wanted', async () => {
    sample.shop.switches.set('catalog_silent', 1);
    // Not awaited here, because the answer comes only after the clock has been moved below.
    const waiting = repository.products(somethingNew(), 1);
    // Time may pass only after the silent switch is used up. Moved earlier, the clock could run on
    // before the repository had begun to wait.
    await expect.poll(() => switchesOn()).toEqual([]);
    await clock.advance(1500);
    expect((await waiting).cached).toBe(false);

    await clock.advance(2250);
    sample.shop.switches.set('catalog_context_changed', 1);
    expect((await repository.products(somethingNew(), 1)).cached).toBe(false);
    // Without this check the test would also pass if the websocket had not been tried again after
    // its silence.
    expect(switchesOn()).toEqual([]);

    repository.catalogQueryTransport.setActive(false);
    expect((await repository.products(somethingNew(), 1)).cached).toBe(false);
  });

  test.each([
    new CatalogFilters([CatalogFeature.images]),
    new CatalogFilters([CatalogFeature.pinout, CatalogFeature.description]),
    new CatalogFilters([CatalogFeature.models], 10_000, 5_000_000),
  ])('prove their filters', async (filters) => {
    const page = await repository.products(new CatalogQuery({ filters }), 1);
    expect(page.products.length).toBeGreaterThan(0);
  });
});

test('products, models, categories and everything beside them can be read', async () => {
  const { examples } = sample;
  const product = await repository.product(examples.variable);
  // The models are read once with their route and once without it, and both ways must give the
  // complete set.
  const models = await repository.productModels(product, true);
  expect(models).toMatchObject({ complete: true, total: product.variationCount });
  expect(await repository.productModels(product, false)).toMatchObject({ complete: true });
  await expect(repository.product(999_999)).rejects.toMatchObject({ statusCode: 404 });
  expect((await repository.categories()).length).toBeGreaterThan(5);
  const pinout = await repository.productPinout(examples.pinout);
  expect(BoardPinout.fromJson(pinout, examples.pinout).sections.length).toBeGreaterThan(0);
  expect((await repository.productPhotoActivities(examples.preparingPhoto))?.size).toBeGreaterThan(0);
  expect((await repository.storeRates())?.rates).toHaveLength(2);
  expect(await repository.publishedStoryFeed()).toHaveProperty('carousels');
  const link = StoreLink.parse(product.link);
  const target = link && (await repository.resolveLink(link));
  // The id may come as text or as a number, so it is converted before it is compared.
  expect([target?.type, Number(target?.id)]).toEqual(['product', product.id]);
  const presence = await repository.writeViewerPresence(product.id, 'tab', true);
  expect(presence.counts).toMatchObject({ productId: product.id, appViewers: 1 });
  expect((await repository.clientSupport('direct', 1)).statusCode).toBe(200);
  await repository.photoCaptureRequests.request(examples.noPhoto);
  expect(repository.photoCaptureRequests.alreadyRequested(examples.noPhoto)).toBe(true);
});

test.skipIf(isStranger)('the whole catalog is there with the network off', async () => {
  const { examples } = sample;
  expect(await repository.syncCatalogReplica()).toBe(true);
  // Read while the network is still on, because its SKU is the search text for the offline
  // listing.
  const product = await repository.product(examples.variable);
  phone.host.network.online = false;
  expect(await repository.verifiedCatalogStatus()).toMatchObject({ fresh: true, products: 400 });
  const found = await repository.products(new CatalogQuery({ search: product.sku }), 1);
  expect(found).toMatchObject({ local: true, cached: true });
  expect(found.products.map(({ id }) => id)).toContain(product.id);
  expect(await repository.productModels(product, true)).toMatchObject({ catalog_replica_cached: true });
});
