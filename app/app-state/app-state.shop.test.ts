import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { shopNames } from '../../host/shop-names.ts';
import { createTestPlatform, type TestPlatform } from '../../host/test-platform.testing.ts';
import { productFiles } from '../../sample-shop/catalog/product-files.ts';
import { type SampleShop, startSampleShop } from '../../sample-shop/server.ts';
import { FakeClock } from '../base/fake-clock.testing.ts';
import { StoreRepository } from '../data/store-repository.ts';
import { CatalogQuery } from '../domain/catalog-query.ts';
import type { Product } from '../domain/product.ts';
import type { AppState } from './app-state.ts';
import { WholeAppState } from './whole-app-state.testing.ts';

const clock = new FakeClock();
const shopper = '+989120000001';
let folder: string;
let sample: SampleShop;
let phone: TestPlatform;
let repository: StoreRepository;
let hub: AppState;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'zelvora-run-'));
  sample = await startSampleShop({ products: 300, clock });
});
afterEach(async () => {
  await stop();
  await sample.close();
  rmSync(folder, { recursive: true, force: true });
});

/** The application begins on the same phone as before. */
function open({ online = true } = {}): void {
  phone = createTestPlatform({ names: shopNames(sample.port), folder });
  phone.host.network.online = online;
  repository = new StoreRepository(phone.platform, clock);
  hub = new WholeAppState(repository, { platform: phone.platform, photoExploration: true, clock });
}

async function stop(): Promise<void> {
  repository.dispose();
  await phone.dispose();
}

/** Lets the application live until something is so. */
async function until(isSo: () => boolean): Promise<void> {
  for (let turn = 0; turn < 300; turn++) {
    if (isSo()) return;
    await clock.advance(100);
  }
  throw new Error(`Never came true: ${isSo}`);
}

async function signIn(): Promise<void> {
  expect(await hub.auth.requestOtp(shopper, false)).toBe(true);
  expect(await hub.auth.verifyOtp(sample.shop.textMessages.last.get(shopper)?.code ?? '')).toBe(true);
}

function buyable(): Product {
  const product = hub.products.find((row) => row.purchasable);
  if (!product) throw new Error('Nothing can be bought');
  return product;
}

/** What the shop has in the shopper's cart. */
function ordered(productId: number): number | undefined {
  const { carts } = sample.shop;
  return carts.quantities(carts.ofAccount(hub.auth.accountId)).get(productId);
}

test('a shopper comes, looks around, signs in, loses the network and comes back', async () => {
  open();
  expect(hub.products).toEqual([]);
  await hub.initialize();
  expect(hub.products).toHaveLength(24);
  expect(hub.categories.length).toBeGreaterThan(50);
  expect(hub.featuredProducts.length).toBeGreaterThan(0);
  await clock.advance(1000); // the shop greets on its websocket, and has everything read once more
  await hub.loadMore();
  expect(hub.products.length).toBeGreaterThan(24);
  await hub.refresh(new CatalogQuery({ search: 'esp32' }));
  expect(hub).toMatchObject({ offline: false, loadedPages: 1 });
  expect(hub.products.length).toBeGreaterThan(0);
  await hub.refresh(CatalogQuery.all);

  // A guest's cart moves into the account, and the account gets a favourite.
  const product = buyable();
  expect(hub.setQuantity(product, 2)).toBe(true);
  await signIn();
  expect(hub.setFavorite(product, true)).toBe(true);
  const account = hub.auth.accountId;
  await until(() => ordered(product.id) === 2);
  await until(() => hub.favoriteSaveState(product.id) === 'idle' && hub.cartCheckoutReady);
  await until(() => phone.platform.preferences.has('device_report_sent_at'));

  // The shop changes a price: it shows in the list and in the cart.
  const price = (product.price ?? 0) + 1000;
  sample.shop.catalog.change(product.id, { price });
  await until(() => hub.products.find(({ id }) => id === product.id)?.price === price);
  expect(hub.cartLines.get(product.id)?.product.price).toBe(price);

  // The next run, without a network, shows all of it before anything was asked.
  const rows = hub.products.map(({ id }) => id);
  await stop();
  open({ online: false });
  expect(hub.products.map(({ id }) => id).slice(0, 24)).toEqual(rows.slice(0, 24));
  await hub.initialize();
  expect(hub.auth.accountId).toBe(account);
  await until(() => hub.offline && hub.loadedPages === 1);
  await hub.loadMore();
  expect(hub.products.length).toBeGreaterThan(24);
  expect(hub.savedProducts.map(({ id }) => id)).toEqual([product.id]);
  expect(hub.cartLines.get(product.id)?.quantity).toBe(2);
  expect(await hub.retryConnection()).toBe('stillOffline');

  // What is done meanwhile reaches the shop as soon as it is back.
  expect(hub.setQuantity(product, 1)).toBe(true);
  const file = sample.shop.catalog.list.flatMap(productFiles).find(({ name }) => name?.endsWith('.zip'));
  const download = await hub.transfers.enqueue('sketch.zip', file?.url ?? '');
  await hub.transfers.resume(download.id); // joins the attempt that is under way
  expect(download.status).toBe('failed');
  phone.host.network.online = true;
  expect(await hub.retryConnection()).toBe('refreshed');
  expect(hub.offline).toBe(false);
  await until(() => ordered(product.id) === 1);
  await hub.transfers.resume(download.id);
  expect(download.status).toBe('completed');
});
