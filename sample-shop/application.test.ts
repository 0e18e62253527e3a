/*
 * Runs the application's store and transfers against a sample shop served on this machine, and
 * compares what they deliver with the shop's own data. Shop, platform and store are started once
 * and shared, so the order of the tests matters: the first one copies the catalog that the search
 * test needs once the network is off. The download tests make their own transfer manager but use
 * the same platform, and their faults and switches are set on the shared shop.
 */
import { readFileSync } from 'node:fs';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { systemClock } from '../app/base/clock.ts';
import { StoreRepository } from '../app/data/store-repository.ts';
import { BoardPinout } from '../app/domain/board-pinout.ts';
import { CatalogQuery } from '../app/domain/catalog-query.ts';
import { TransferManager } from '../app/features/transfers/transfer-manager.ts';
import { shopNames } from '../host/shop-names.ts';
import { createTestPlatform, type TestPlatform } from '../host/test-platform.testing.ts';
import { breakingFile, folder, largeFile, productFiles } from './catalog/product-files.ts';
import { type SampleShop, startSampleShop } from './server.ts';
import { ask } from './test-client.testing.ts';

let shop: SampleShop;
let phone: TestPlatform;
let store: StoreRepository;
// The order is fixed: the platform needs the port of the running shop, and the store needs the
// platform. `afterAll` takes them down in reverse.
beforeAll(async () => {
  shop = await startSampleShop({ products: 500 });
  phone = createTestPlatform({ names: shopNames(shop.port) });
  store = new StoreRepository(phone.platform);
  await store.bootstrap();
});
afterAll(async () => {
  store.dispose();
  await phone.dispose();
  await shop.close();
});

it('the application copies the whole catalog for offline use and finds no fault in it', async () => {
  expect(await store.syncCatalogReplica()).toBe(true);
  // Counted from the shop's own data, so the expectation follows the catalog when it changes.
  const models = [...shop.shop.catalog.models.keys()].length;
  expect(await store.verifiedCatalogStatus()).toMatchObject({ fresh: true, products: 500, models });
});

it('a search finds the same products in the same order without the network', async () => {
  const codes = [...shop.shop.catalog.models.values()].slice(0, 3).map(({ model }) => model.sku);
  // Covers Persian digits, an Arabic letter form in place of the Persian one, mixed scripts,
  // lower-case part numbers and three real codes, since both searches must normalize all of them
  // alike.
  const searches = ['رله ۵ ولت', 'سنسور', 'آردوينو', 'esp32 برد', '10k', 'uno اصل', 'hc-sr04', ...codes];
  const find = async (search: string, inStock: boolean) => {
    const query = new CatalogQuery({ search, inStock });
    // Asks that the online answer isn't kept, as the offline search could otherwise merely repeat
    // it.
    const { products, total, local } = await store.products(query, 1, { cacheResult: false });
    return { local, total, found: products.map(({ id, matchedVariationId: model }) => [id, model]) };
  };
  for (const search of searches) {
    for (const inStock of [false, true]) {
      const online = await find(search, inStock);
      phone.host.network.online = false;
      // `local` is the one field that may differ, so it is overridden. The search word stands on
      // both sides to name the failing case in the report.
      expect([search, await find(search, inStock)]).toEqual([search, { ...online, local: true }]);
      phone.host.network.online = true;
    }
    // Two empty results would agree as well, so this makes sure that there was something to
    // compare.
    expect((await find(search, false)).total).toBeGreaterThan(0);
  }
});

it('the application reads every kind of product and the documents beside them', async () => {
  for (const id of Object.values(shop.examples)) expect((await store.product(id)).id).toBe(id);
  expect((await store.product(shop.examples.noPhoto)).confirmedMissingPhoto).toBe(true);
  expect((await store.categories()).length).toBeGreaterThan(90);
  expect((await store.storeRates())?.rates).toHaveLength(2);
  expect((await store.productPhotoActivities(shop.examples.preparingPhoto))?.size).toBeGreaterThan(0);
  const { pinout, ordinary } = shop.examples;
  // Nothing is compared here: both documents just have to be read without an exception.
  for (const id of [pinout, ordinary]) BoardPinout.fromJson(await store.productPinout(id), id);
  expect((await store.writeViewerPresence(ordinary, 'tab', true)).counts).toMatchObject({ total: 1 });
  await store.photoCaptureRequests.request(shop.examples.noPhoto);
});

it('the application downloads a data sheet over a broken connection, and the new edition when there is one', async () => {
  const [sheet] = shop.shop.catalog.list.flatMap(productFiles);
  const { url = '', name = '' } = sheet ?? {};
  const transfers = new TransferManager(phone.platform, systemClock);
  // One plan serves one attempt: it is renewed before the second, and the last `resume` completes
  // without a new one.
  const breakOff = () => shop.shop.faults.plan(`${folder}*`, { kind: 'cut-body', bytes: 2000 });
  breakOff();
  const task = await transfers.enqueue(name, url);
  await expect.poll(() => task.status).toBe('failed');
  await transfers.pause(task.id); // until the list is stored
  breakOff();
  await transfers.resume(task.id);
  expect(task).toMatchObject({ status: 'failed', restartRequired: false });
  // Switched while part of the old edition is already stored, so resuming must not join the rest
  // of the new one to it.
  shop.shop.switches.set('files_new_edition');
  await transfers.resume(task.id);
  expect(task).toMatchObject({ status: 'completed', mimeType: 'application/pdf' });
  // Compares every byte with what the shop serves now; a mixture of two editions would fail here
  // even with a status of `completed`.
  expect(readFileSync(task.localPath ?? '').equals((await ask(shop, url)).body)).toBe(true);
});

it('a file that breaks off arrives in as many pieces as it takes, a long one at once', async () => {
  const product = shop.shop.catalog.product(shop.examples.downloads);
  const files = product ? productFiles(product) : [];
  const transfers = new TransferManager(phone.platform, systemClock);
  // Awaits `resume` after `enqueue`, so the returned task has a settled status that can be checked
  // without polling.
  const begin = async (ending: string) => {
    const { name = '', url = '' } = files.find((file) => file.name?.endsWith(ending)) ?? {};
    const task = await transfers.enqueue(name, url);
    await transfers.resume(task.id);
    return task;
  };
  const broken = await begin(breakingFile);
  expect(broken).toMatchObject({ status: 'failed', restartRequired: false });
  // The last bytes before a break may be lost with it.
  for (let times = 0; times < 10 && broken.status === 'failed'; times++) await transfers.resume(broken.id);
  // Exactly 3,145,728 bytes: pieces fetched again after a break must not be counted twice.
  expect(broken).toMatchObject({ status: 'completed', received: 3 * 2 ** 20 });
  const long = await begin(largeFile);
  // No loop here: the one `resume` inside `begin` has to bring all of its 20,971,520 or more
  // bytes.
  expect(long.status).toBe('completed');
  expect(long.received).toBeGreaterThanOrEqual(20 * 2 ** 20);
});
