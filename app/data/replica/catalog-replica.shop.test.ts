/*
 * These tests copy the catalog of a running sample shop once, then let later copies fail in
 * different ways and check that the first one can still be read offline. The shop, the platform
 * and the repository are shared by all cases, so a case that damaged the stored catalog would show
 * in those after it. Before each case the faults, the page hook and the network are put back.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { shopNames } from '../../../host/shop-names.ts';
import { createTestPlatform, type TestPlatform } from '../../../host/test-platform.testing.ts';
import { type SampleShop, startSampleShop } from '../../../sample-shop/server.ts';
import type { Fault } from '../../../sample-shop/state/faults.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import type { HttpClient } from '../../platform/platform.ts';
import { StoreRepository } from '../store-repository.ts';

const clock = new FakeClock();
const listing = '/app-api/products';
let sample: SampleShop;
let phone: TestPlatform;
let repository: StoreRepository;
/** Runs before the request for this page of the catalog. */
let onPage: ((page: string) => void) | undefined;

beforeAll(async () => {
  sample = await startSampleShop({ products: 100, clock });
  phone = createTestPlatform({ names: shopNames(sample.port) });
  const { http } = phone.platform;
  // Everything but `send` is inherited from the real client, and `send` passes each request on
  // after the hook has run.
  const watched: HttpClient = Object.assign(Object.create(http), {
    send(request: Parameters<HttpClient['send']>[0]) {
      onPage?.(/[?&]page=([0-9]+)/.exec(request.url)?.[1] ?? '');
      return http.send(request);
    },
  });
  repository = new StoreRepository({ ...phone.platform, http: watched }, clock);
  // This is the good copy of 100 products that the cases below measure against.
  expect(await repository.syncCatalogReplica()).toBe(true);
});
afterAll(async () => {
  repository.dispose();
  await phone.dispose();
  await sample.close();
});
beforeEach(() => {
  // Planned faults never run out by themselves, and each case ends with the network off.
  sample.shop.faults.clear();
  onPage = undefined;
  phone.host.network.online = true;
});

/**
 * Gives back a function because the table is built before `beforeAll` has started the shop.
 * Without a limit on the number of times, a repeated request meets the fault too.
 */
const fault = (planned: Fault) => () => sample.shop.faults.plan(listing, planned, Infinity);

test.each<[string, () => void, string, string?]>([
  ['a cut answer', fault({ kind: 'cut-body', bytes: 900 }), 'transientFailure'],
  ['a broken connection', fault({ kind: 'break' }), 'transientFailure'],
  ['a busy shop', fault({ kind: 'refuse', status: 503 }), 'transientFailure'],
  [
    'a shop that says nothing',
    () => {
      // Long enough for the request to be on its way.
      onPage = () => void setTimeout(() => void clock.advance(20_000), 50);
      // The answer is due after 600 seconds, while the hook moves the clock only 20 seconds for
      // each request, so waiting ends long before it comes.
      sample.shop.faults.plan(listing, { kind: 'delay', ms: 600_000 }, Infinity);
    },
    'transientFailure',
  ],
  [
    'an endless answer',
    fault({ kind: 'refuse', status: 200, body: { items: ['x'.repeat(5e6)] } }),
    'invalidResponse',
    'payload',
  ],
  [
    'an answer without products',
    fault({ kind: 'refuse', status: 200, body: { items: 7 } }),
    'invalidResponse',
    'payload',
  ],
  [
    'a catalog that changes on the way',
    () => {
      // Pages before the fourth belong to the old state by then. Each request for page 4 changes
      // the catalog again, so starting over does not help.
      onPage = (page) => {
        if (page === '4') sample.shop.catalog.touch();
      };
    },
    'transientFailure',
  ],
])('%s leaves the offline catalog as it was', async (_, plan, outcome, issue) => {
  repository.invalidateCatalog();
  plan();
  expect(await repository.syncCatalogReplica()).toBe(false);
  // An issue is named only for an invalid response; for a passing failure it must be undefined.
  expect([repository.catalogReplicaOutcome, repository.catalogValidationIssue]).toEqual([outcome, issue]);

  // With the network off, the page below can only come from the stored catalog.
  phone.host.network.online = false;
  const page = await repository.products(new CatalogQuery({ orderBy: 'title', order: 'asc' }), 5);
  expect(page).toMatchObject({ local: true, total: 100, hasMore: false });
  // Page 5 is the last one: four full pages of 24 hold 96 products, which leaves 4 of the 100.
  expect(page.products).toHaveLength(4);
});
