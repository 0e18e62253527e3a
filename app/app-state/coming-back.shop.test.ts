/*
 * Runs the whole application state against a sample shop on a real port and checks how much it
 * asks, and what it then knows, when a shopper signs in or comes back. Requests of the repository
 * pass through `send`, which notes their paths in `asked` and counts the unanswered ones in
 * `underWay`. The helpers `live`, `until` and `rest` use both to decide when the fake clock may
 * move on. A test therefore signs in first, empties `asked` just before the step that it measures,
 * and rests before it counts.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { shopNames } from '../../host/shop-names.ts';
import { createTestPlatform, type TestPlatform } from '../../host/test-platform.testing.ts';
import { isStranger } from '../../sample-shop/http/stranger.ts';
import { type SampleShop, startSampleShop } from '../../sample-shop/server.ts';
import type { ShopEvent } from '../../sample-shop/state/shop-events.ts';
import { FakeClock } from '../base/fake-clock.testing.ts';
import { StoreRepository } from '../data/store-repository.ts';
import type { HttpRequest, HttpResponse } from '../platform/platform.ts';
import { ViewPlace } from '../toolkit/pages/view-place.ts';
import type { AppState } from './app-state.ts';
import { StoreTab } from './store-tab.ts';
import { WholeAppState } from './whole-app-state.testing.ts';

const shopper = '+989120000001';
const account = 101;

let clock: FakeClock;
let sample: SampleShop;
let phone: TestPlatform;
let repository: StoreRepository;
let state: AppState;
/** What the application has asked of the shop, without the offline catalog, which is renewed when it likes. */
let asked: string[];
/**
 * Requests whose answer has not been read to its end; the endless event streams are left out, or
 * the application would never seem to rest.
 */
let underWay: number;
/** Both are products that can be bought, the favourites from the end of the catalog. */
let favorites: readonly number[];
let lines: readonly number[];

// The shop and the application share one fake clock, so both agree on how long somebody was away.
// The account is filled before the application starts, and the last `rest` lets the requests of
// the start end before a test begins.
beforeEach(async () => {
  clock = new FakeClock();
  sample = await startSampleShop({ products: 200, clock });
  collect();
  phone = createTestPlatform({ names: shopNames(sample.port) });
  asked = [];
  underWay = 0;
  repository = new StoreRepository({ ...phone.platform, http: { ...phone.platform.http, send } }, clock);
  state = new WholeAppState(repository, { platform: phone.platform, photoExploration: true, clock });
  await state.initialize();
  await rest();
});
afterEach(async () => {
  repository.dispose();
  await phone.dispose();
  await sample.close();
});

/** The shopper has collected a lot on another phone. */
function collect(): void {
  const { catalog, carts, database } = sample.shop;
  // Products with models are left out, as are those without a price or with fewer than two in
  // stock. The cart gets the first 40 and the favourites the last 50, so the two lists share
  // nothing as long as at least 90 products qualify.
  const ids = catalog.list
    .filter(({ stock, price, models }) => stock > 1 && price && models.length === 0)
    .map(({ id }) => id);
  favorites = ids.slice(-50);
  lines = ids.slice(0, 40);
  const changes = lines.map((id) => ({ id, quantity: 1, baseQuantity: 0 }));
  carts.change(carts.ofAccount(account), randomUUID(), changes);
  // Goes straight into the table, in one row for the account with the ids as JSON; a row that is
  // already there is replaced.
  database.run(
    'INSERT OR REPLACE INTO favorites (account, items, revision) VALUES (?, ?, 1)',
    account,
    JSON.stringify(favorites),
  );
}

/** Notes what is asked, and whether all of it has been answered. */
async function send(request: HttpRequest): Promise<HttpResponse> {
  const isOffline = /taxonomy_snapshot|\/models|catalog\/transport/.test(request.url);
  // Only the path is kept, without its query and its prefix: "/app-api/products/5?x=1" is noted as
  // "/products/5".
  if (!isOffline) asked.push(new URL(request.url).pathname.replace(/^\/(app-)?api/, ''));
  if (/events/.test(request.url)) return phone.platform.http.send(request); // has no end
  underWay++;
  try {
    const response = await phone.platform.http.send(request);
    // The body is read to its end before the answer is handed on, so that `underWay` falls only
    // when all of it has arrived. The chunks are then played back as a new stream, because the
    // original one is used up.
    const chunks: Uint8Array[] = [];
    for await (const chunk of response.body) chunks.push(chunk);
    const body = (async function* () {
      yield* chunks;
    })();
    return { ...response, body };
  } finally {
    // Also after a failure, as when the network is off; otherwise `live` would wait for that
    // request for ever and the clock would stand still.
    underWay--;
  }
}

/** A moment in the life of the application, in which no time passes while the shop has something to answer. */
async function live(): Promise<void> {
  // The sample shop answers in real time, so a real timer gives it 2 ms. Only with nothing under
  // way does the fake clock go on, by 100 ms, so a slow machine can't make the application's own
  // timeouts run out.
  if (underWay > 0) await new Promise((next) => setTimeout(next, 2));
  else await clock.advance(100);
}

/** Lets the application live until something is so; every two minutes it looks at everything. */
async function until(isSo: () => boolean): Promise<void> {
  // The limit of 130 s on the fake clock leaves ten seconds beyond those two minutes, about 1300
  // steps of `live`. The condition is looked at before the first step, so what is already so costs
  // no time.
  for (const end = clock.monotonic() + 130_000; !isSo(); await live()) {
    if (clock.monotonic() > end) throw new Error(`Never came true: ${isSo}`);
  }
}

/** Lets the application live until it has asked for nothing more for a second. */
async function rest(): Promise<void> {
  // The -1 can't be a length, so the first round always notes the present moment. If the fifth
  // request is noted at 300 ms and answered at once, `quietSince` stays 300 and the loop ends at
  // 1300; a sixth one meanwhile starts the second anew.
  let [before, quietSince] = [-1, 0];
  while (underWay > 0 || asked.length !== before || clock.monotonic() - quietSince < 1000) {
    if (underWay > 0 || asked.length !== before) [before, quietSince] = [asked.length, clock.monotonic()];
    await live();
  }
}

async function signIn(): Promise<void> {
  await state.auth.requestOtp(shopper, false);
  await rest();
  // The requests for the code are forgotten here, so that `asked` afterwards holds what the
  // sign-in itself caused.
  asked = [];
  expect(await state.auth.verifyOtp(sample.shop.textMessages.last.get(shopper)?.code ?? '')).toBe(true);
  await until(() => state.favoriteIds.size > 0 && state.cartLines.size === lines.length);
  await rest();
}

async function openFavorites(): Promise<void> {
  state.selectTab(StoreTab.favorites);
  await until(() => state.savedProducts.length > 0);
  await rest();
}

/**
 * She is away for at least a second longer than `awayMs`, since `rest` needs a quiet second after
 * `meanwhile`. What was asked in the background is dropped before the return, so `asked` then
 * holds only what the return caused.
 */
async function comeBack(meanwhile: () => void = () => undefined, awayMs = 2000): Promise<void> {
  state.lifecycle(false);
  await clock.advance(awayMs);
  meanwhile();
  await rest();
  asked = [];
  state.lifecycle(true);
  await rest();
}

const priceOf = (id: number) => state.knownProducts.get(id)?.price;

test('whoever signs in has what belongs to her read once, whoever comes back asks little', async () => {
  await signIn();
  expect(asked.filter((path) => /^\/(account\/(profile|fav|rec)|cart)/.test(path)).sort()).toEqual([
    '/account/favorites',
    '/account/profile',
    '/account/recently-viewed',
    // The guest's, which moves into that of the account.
    '/cart',
    '/cart',
    '/cart/claim',
  ]);
  expect(asked.filter((path) => /^\/products\//.test(path))).toEqual([]);
  await comeBack();
  expect(asked.length).toBeLessThanOrEqual(8);
  expect(asked.filter((path) => /^\/products\//.test(path))).toEqual([]);
});

test('whoever comes back without her connection has everything read once, not again with the new one', async () => {
  await signIn();
  state.selectTab(StoreTab.cart);
  await rest();
  await clock.advance(60_000);
  state.lifecycle(false);
  phone.host.network.online = false;
  await clock.advance(5000);
  sample.shop.catalog.change(lines[3] ?? 0, { price: 7000 });
  asked = [];
  phone.host.network.online = true;
  state.lifecycle(true);
  await until(() => priceOf(lines[3] ?? 0) === 7000);
  // Leaves time for a second reading that the new connection might cause, which the comparison
  // with the set below would show as a repeated path.
  await clock.advance(8000);
  await rest();
  expect(asked.length).toBeLessThanOrEqual(10);
  const own = asked.filter((path) => /^\/(account\/(profile|fav|rec)|cart)/.test(path));
  expect(own.length).toBe(new Set(own).size);
});

test('a price that changed while nobody listened is soon right wherever it is seen', async () => {
  await signIn();
  await openFavorites();
  const [line = 0] = lines;
  const [seen = 0, hidden = 0, opened = 0] = favorites;
  const tab = new ViewPlace({ offstage: true });
  state.inSight.show(seen, new ViewPlace());
  state.inSight.show(hidden, tab);
  state.watchPdp({}, await state.loadProduct(opened));
  const before = state.cartTotal;
  // The network is off while the prices change, so the news can't reach the phone as they happen.
  await comeBack(() => {
    phone.host.network.online = false;
    for (const id of [line, seen, hidden, opened]) sample.shop.catalog.change(id, { price: 7000 });
    phone.host.network.online = true;
  });
  await until(() => [line, seen, opened].every((id) => priceOf(id) === 7000));
  expect(state.cartLines.get(line)?.product.price).toBe(7000);
  expect(state.cartTotal).not.toBe(before);
  expect(state.productDetail(opened)?.price).toBe(7000);
  // The others wait until somebody looks.
  expect(priceOf(hidden)).not.toBe(7000);
  // Four products changed, so one reading for each is the limit, with no second one for those that
  // are seen in two places.
  expect(asked.filter((path) => /^\/products\/\d+$/.test(path)).length).toBeLessThanOrEqual(4);
  tab.set({ offstage: false, still: false });
  await until(() => priceOf(hidden) === 7000);
});

test('of a list in sight only what the shop has sold meanwhile is read, and soon also what it did not tell', async () => {
  await signIn();
  await openFavorites();
  const [sold = 0, untold = 0] = favorites;
  for (const id of favorites.slice(0, 10)) state.inSight.show(id, new ViewPlace());
  await rest();
  const { catalog } = sample.shop;
  await comeBack(() => catalog.change(sold, { price: 7000 }));
  expect(asked.filter((path) => /^\/products\/\d+$/.test(path))).toEqual([`/products/${sold}`]);
  expect(priceOf(sold)).toBe(7000);

  // Gives a function for `comeBack` that changes the price while `publish` does nothing, so the
  // shop has no event to tell of it. The spy is taken away at once, and later changes are told as
  // usual.
  const changeSilently = (price: number) => () => {
    const publish = vi.spyOn(sample.shop.events, 'publish').mockReturnValue({} as ShopEvent);
    catalog.change(untold, { price });
    publish.mockRestore();
  };
  await comeBack(changeSilently(8000));
  // After a short absence only a later look at everything can find this price, so the test has to
  // let time pass; after 40 s away the return itself must bring it.
  await until(() => priceOf(untold) === 8000);
  // Who was away for longer does not wait for that.
  await comeBack(changeSilently(9000), 40_000);
  expect(priceOf(untold)).toBe(9000);
});

test.skipIf(isStranger)(
  'of a great many favourites the first are there at once, the others as the list nears its end',
  async () => {
    await signIn();
    // Who goes on looking does not wait until the phone has stored what is there.
    const { secureStore } = phone.platform;
    // Holds back the writing of the favourite products until the test resolves it. More of them
    // have to appear while `more` is still pending, which shows that the list doesn't wait for the
    // storage.
    const stored = Promise.withResolvers<void>();
    const write = secureStore.write.bind(secureStore);
    vi.spyOn(secureStore, 'write').mockImplementation(async (key, text) => {
      if (key.startsWith('zelvora.favorite-products')) await stored.promise;
      await write(key, text);
    });
    await openFavorites();
    const first = state.savedProducts.length;
    expect(first).toBeLessThan(20);
    const more = state.loadMoreFavorites();
    await until(() => state.savedProducts.length > first);
    stored.resolve();
    await more;
    // The offline catalog knows them all, also without the shop.
    let isSynced = false;
    // Not awaited directly, because the clock moves on only while `until` runs.
    void repository.syncCatalogReplica().then((outcome) => {
      isSynced = outcome;
    });
    await until(() => isSynced);
    phone.host.network.online = false;
    await state.loadMoreFavorites();
    // All fifty, in the order of the account, although the last of them were loaded without a
    // network.
    expect(state.savedProducts.map(({ id }) => id)).toEqual(favorites);
  },
);
