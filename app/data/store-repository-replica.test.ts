import { afterEach, beforeEach, expect, test } from 'vitest';
import { createTestPlatform, type TestPlatform } from '../../host/test-platform.testing.ts';
import type { JsonObject } from '../base/json.ts';
import { CatalogQuery } from '../domain/catalog-query.ts';
import { ScriptedShop, sampleProduct } from './scripted-shop.testing.ts';
import { StoreRepository } from './store-repository.ts';

const route = '/app-api/products';
const led = new CatalogQuery({ search: 'led' });

let phone: TestPlatform;
let shop: ScriptedShop;
let repository: StoreRepository;
beforeEach(() => {
  phone = createTestPlatform();
  shop = new ScriptedShop();
  repository = new StoreRepository({ ...phone.platform, http: shop });
  serve();
});
afterEach(async () => {
  repository.dispose();
  await phone.dispose();
});

function serve(more: JsonObject = {}): void {
  const items = [sampleProduct(1, { name: 'LED red' }), sampleProduct(2)];
  const pagination = { page: 1, per_page: 24, total: 2, has_more: false };
  shop.on(route, { headers: { etag: '"1"' }, body: { items, revision: 'r1', pagination, ...more } });
}

test('what was copied answers searches when the shop is out of reach', async () => {
  expect(repository.catalogReplicaOutcome).toBe('idle');
  expect(await repository.syncCatalogReplica()).toBe(true);
  expect(repository.catalogReplicaOutcome).toBe('committed');
  expect(await repository.verifiedCatalogStatus()).toMatchObject({ fresh: true, products: 2 });
  expect((await repository.portableCatalog())?.rows).toHaveLength(2);

  shop.online = false;
  const page = await repository.products(led, 1);
  expect(page).toMatchObject({ cached: true, local: true, total: 1, products: [{ id: 1 }] });
  // An empty answer of the shop from earlier gives way to what the phone knows.
  await repository.storage.write(`products:${led.key}:1`, '{"items":[],"pagination":{}}');
  expect((await repository.products(led, 1)).products).toHaveLength(1);
});

test('a copy is renewed when the catalog has changed, and watchers hear of it', async () => {
  let changes = 0;
  repository.catalogReplicaChanges.addListener(() => changes++);
  const run = repository.syncCatalogReplica();
  expect([changes, repository.catalogReplicaSyncing]).toEqual([1, true]);
  await Promise.all([run, repository.syncCatalogReplica()]);
  expect(changes).toBe(2);

  shop.takePaths();
  await repository.syncCatalogReplica();
  expect([shop.takePaths(), repository.catalogReplicaOutcome]).toEqual([[], 'fresh']);
  expect(await repository.observeFreshCatalogRevision('r1')).toBe(false);
  expect(await repository.observeFreshCatalogRevision('r2')).toBe(true);
  await repository.syncCatalogReplica();
  expect(shop.takePaths()).toEqual([route, route]);
  repository.invalidateCatalog({ replica: false });
  await repository.syncCatalogReplica();
  expect(shop.takePaths()).toEqual([]);
  repository.invalidateCatalog();
  await repository.syncCatalogReplica();
  expect(shop.takePaths()).toEqual([route, route]);
});

test('a repair reads everything afresh', async () => {
  serve({ revision: 5 });
  expect(await repository.syncCatalogReplica()).toBe(false);
  expect(repository).toMatchObject({ catalogReplicaBlocked: true, catalogReplicaCanRepair: true });
  expect(repository.catalogValidationIssue).toBe('metadata');
  serve();
  shop.takePaths();
  expect(await repository.syncCatalogReplica()).toBe(false);
  expect(shop.requests).toEqual([]);
  expect(await repository.syncCatalogReplica({ repair: true })).toBe(true);
  expect(shop.requests[0]?.headers).not.toHaveProperty('If-None-Match');
  expect(shop.requests[1]?.query).toMatchObject({ page: '1', revision: 'r1' });
});

test('while the shopper waits for an answer, no page is read for the copy', async () => {
  let answer: (() => void) | undefined;
  const page = { body: { items: [], revision: 'r1', pagination: { page: 1, total: 0, has_more: false } } };
  shop.on('/app-api/products/7', () => new Promise((resolve) => (answer = () => resolve({ status: 404 }))));
  shop.on(route, page);
  const product = repository.product(7).catch(() => undefined);
  const run = repository.syncCatalogReplica();
  await expect.poll(() => answer).toBeDefined();
  await phone.platform.preferences.setString('a while', 'passes');
  expect(shop.takePaths()).toEqual(['/app-api/products/7']);
  answer?.();
  await product;
  expect(await run).toBe(true);
});

test('nothing begins after the end', async () => {
  repository.disposeReplica();
  expect(repository).toMatchObject({ catalogReplicaCanRepair: false, replicaDisposed: true });
  expect(await repository.syncCatalogReplica()).toBe(false);
  expect(await repository.syncCatalogReplica({ repair: true })).toBe(false);
  expect(await repository.verifiedCatalogStatus()).toBeUndefined();
  expect(shop.requests).toEqual([]);
});
