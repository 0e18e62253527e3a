import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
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
const folder = mkdtempSync(join(tmpdir(), 'zelvora-run-'));
const shopper = '+989120000001';
let sample: SampleShop;
let phone: TestPlatform;
let repository: StoreRepository;
let state: AppState;

beforeAll(async () => {
  sample = await startSampleShop({ products: 300, clock });
});
afterAll(async () => {
  await stop();
  await sample.close();
  rmSync(folder, { recursive: true, force: true });
});

/** The application begins on the same phone as before. */
function open({ online = true } = {}): void {
  phone = createTestPlatform({ names: shopNames(sample.port), folder });
  phone.host.network.online = online;
  repository = new StoreRepository(phone.platform, clock);
  state = new WholeAppState(repository, { platform: phone.platform, photoExploration: true, clock });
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
  expect(await state.auth.requestOtp(shopper, false)).toBe(true);
  expect(await state.auth.verifyOtp(sample.shop.textMessages.last.get(shopper)?.code ?? '')).toBe(true);
}

function buyable(): Product {
  const product = state.products.find((row) => row.purchasable);
  if (!product) throw new Error('Nothing can be bought');
  return product;
}

/** What the shop has in the shopper's cart. */
function ordered(productId: number): number | undefined {
  const { carts } = sample.shop;
  return carts.quantities(carts.ofAccount(state.auth.accountId)).get(productId);
}

test('a shopper comes, looks around, signs in, loses the network and comes back', async () => {
  open();
  expect(state.products).toEqual([]);
  await state.initialize();
  expect(state.products).toHaveLength(24);
  expect(state.categories.length).toBeGreaterThan(50);
  expect(state.featuredProducts.length).toBeGreaterThan(0);
  await clock.advance(1000); // the shop greets on its websocket, and has everything read once more
  await state.loadMore();
  expect(state.products.length).toBeGreaterThan(24);
  await state.refresh(new CatalogQuery({ search: 'esp32' }));
  expect(state).toMatchObject({ offline: false, loadedPages: 1 });
  expect(state.products.length).toBeGreaterThan(0);
  await state.refresh(CatalogQuery.all);

  // A guest's cart moves into the account, and the account gets a favourite.
  const product = buyable();
  expect(state.setQuantity(product, 2)).toBe(true);
  await signIn();
  expect(state.setFavorite(product, true)).toBe(true);
  const account = state.auth.accountId;
  await until(() => ordered(product.id) === 2);
  await until(() => state.favoriteSaveState(product.id) === 'idle' && state.cartCheckoutReady);
  await until(() => phone.platform.preferences.has('device_report_sent_at'));

  // The shop changes a price: it shows in the list and in the cart.
  const price = (product.price ?? 0) + 1000;
  sample.shop.catalog.change(product.id, { price });
  await until(() => state.products.find(({ id }) => id === product.id)?.price === price);
  expect(state.cartLines.get(product.id)?.product.price).toBe(price);

  // The next run, without a network, shows all of it before anything was asked.
  const rows = state.products.map(({ id }) => id);
  await stop();
  open({ online: false });
  expect(state.products.map(({ id }) => id).slice(0, 24)).toEqual(rows.slice(0, 24));
  await state.initialize();
  expect(state.auth.accountId).toBe(account);
  await until(() => state.offline && state.loadedPages === 1);
  await state.loadMore();
  expect(state.products.length).toBeGreaterThan(24);
  expect(state.savedProducts.map(({ id }) => id)).toEqual([product.id]);
  expect(state.cartLines.get(product.id)?.quantity).toBe(2);
  expect(await state.retryConnection()).toBe('stillOffline');

  // What is done meanwhile reaches the shop as soon as it is back.
  expect(state.setQuantity(product, 1)).toBe(true);
  const file = sample.shop.catalog.list.flatMap(productFiles).find(({ name }) => name?.endsWith('.zip'));
  const download = await state.transfers.enqueue('sketch.zip', file?.url ?? '');
  await expect.poll(() => download.status).toBe('failed');
  phone.host.network.online = true;
  expect(await state.retryConnection()).toBe('refreshed');
  expect(state.offline).toBe(false);
  await until(() => ordered(product.id) === 1);
  await state.transfers.resume(download.id);
  expect(download.status).toBe('completed');
});
