/*
 * Runs the cache of product documents on a test phone with a fake clock, and checks what `load`
 * returns, when it asks its loader and what gets written. Writes may land after `load` has ended,
 * so expectations on storage and preferences poll. Loaders answer at once (`answers`, `fails`) or
 * are settled by hand (`slowShop`); one that fails with 'not asked' stands where no fetch is
 * expected. A restart is a second `ProductDetails` over the same storage and preferences.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createTestPlatform, type TestPlatform } from '../../host/test-platform.testing.ts';
import { ConnectionError } from '../base/errors.ts';
import { FakeClock } from '../base/fake-clock.testing.ts';
import type { JsonObject } from '../base/json.ts';
import { createCatalogStorage } from './catalog-storage.ts';
import { ProductDetails } from './product-details.ts';
import { StoreException } from './store-exception.ts';

const key = ProductDetails.productKey(5);
/**
 * The document lies under this one name in both the preferences and the catalog storage, so tests
 * look it up in either.
 */
const stored = `pdp.v1:${key}`;
const minutes = 60_000;
const opened: TestPlatform[] = [];

afterEach(async () => {
  // `splice(0)` empties the list while handing it over, so the next test does not dispose of these
  // phones again.
  for (const each of opened.splice(0)) await each.dispose();
});

function setUp() {
  const phone = createTestPlatform();
  opened.push(phone);
  const clock = new FakeClock();
  const { preferences, databases } = phone.platform;
  const storage = createCatalogStorage(preferences, databases, clock);
  const start = () => new ProductDetails(preferences, storage, clock);
  return { clock, preferences, storage, start, details: start() };
}

/** A shop that answers by hand, in the order in which it was asked. */
function slowShop() {
  // Holds one entry for each call of the loader, so its length counts the fetches and `asked[1]`
  // settles the second.
  const asked: PromiseWithResolvers<JsonObject>[] = [];
  const loader = () => {
    const answer = Promise.withResolvers<JsonObject>();
    asked.push(answer);
    return answer.promise;
  };
  return { asked, loader };
}

const answers = (value: JsonObject) => vi.fn(async () => value);
/**
 * The rejected promise is made when the loader is called, so a loader that is not used leaves no
 * unhandled rejection behind.
 */
const fails = (error: unknown) => vi.fn(() => Promise.reject(error));

test('a document is fresh for five minutes, and never when the clock went back', async () => {
  const { clock, details } = setUp();
  const first = await details.load(key, answers({ n: 1 }));
  // 299,999 ms after the load the document is still fresh; one more millisecond makes it 300,000,
  // and the loader is asked.
  clock.setWallClock(clock.now() + 5 * minutes - 1);
  expect(await details.load(key, fails('not asked'))).toBe(first);
  expect(details.isFreshValue(key, first)).toBe(true);
  // Freshness belongs to the very object that was loaded; a copy with equal content does not have
  // it.
  expect(details.isFreshValue(key, { ...first })).toBe(false);
  clock.setWallClock(clock.now() + 1);
  expect(await details.load(key, answers({ n: 2 }))).toEqual({ n: 2 });
  // Now the document seems to come from one millisecond in the future, which counts as old, not as
  // very fresh.
  clock.setWallClock(clock.now() - 1);
  expect(await details.load(key, answers({ n: 3 }))).toEqual({ n: 3 });
});

test('callers share one fetch; of any number of changes on its way, one more is asked for after it', async () => {
  const { details, storage } = setUp();
  const { asked, loader } = slowShop();
  const early = [details.load(key, loader), details.load(key, loader)];
  await expect.poll(() => asked).toHaveLength(1);
  // The open fetch may have read the shop before these changes, so its answer must not satisfy the
  // callers who came after them. The three share one further fetch.
  const late = [1, 2, 3].map(() => {
    details.invalidate([key]);
    return details.load(key, loader);
  });
  asked[0]?.resolve({ n: 'old' });
  expect(await Promise.all(early)).toEqual([{ n: 'old' }, { n: 'old' }]);
  // The overtaken answer is still good enough to show, but it is not called fresh.
  expect(details.value(key)).toEqual({ n: 'old' });
  expect(details.isFreshValue(key, details.value(key) ?? {})).toBe(false);
  await expect.poll(() => asked).toHaveLength(2);
  asked[1]?.resolve({ n: 'new' });
  expect(await Promise.all(late)).toEqual(Array(3).fill({ n: 'new' }));
  await expect.poll(() => storage.read(stored)).toContain('"new"');
  expect(asked).toHaveLength(2);
});

test('a document that was forgotten while it was on its way is asked for again', async () => {
  const { details } = setUp();
  const { asked, loader } = slowShop();
  const load = details.load(key, loader);
  await expect.poll(() => asked).toHaveLength(1);
  // The answer on its way is dropped, and the same `load` asks a second time on its own; its
  // caller sees the outcome of that second fetch.
  details.remove(key);
  asked[0]?.resolve({ n: 'gone' });
  await expect.poll(() => asked).toHaveLength(2);
  expect(details.value(key)).toBeUndefined();
  asked[1]?.reject(new StoreException(404));
  await expect(load).rejects.toEqual(new StoreException(404));
});

test('what the shop no longer has is forgotten everywhere, for every caller', async () => {
  const { clock, details, preferences, storage, start } = setUp();
  await details.load(key, answers({ n: 1 }));
  await expect.poll(() => preferences.has(stored)).toBe(true);
  // Six minutes is past the five of freshness, so the next load has to ask.
  clock.setWallClock(clock.now() + 6 * minutes);
  const { asked, loader } = slowShop();
  const loads = Promise.allSettled([details.load(key, loader), details.load(key, loader)]);
  await expect.poll(() => asked).toHaveLength(1);
  asked[0]?.reject(new StoreException(404));
  // A 404 does not let the old document stand in. Both callers get the error from the one fetch,
  // and the lines below check that memory, storage, preferences and a restarted cache have all let
  // go.
  expect(await loads).toEqual(Array(2).fill({ status: 'rejected', reason: new StoreException(404) }));
  expect(asked).toHaveLength(1);
  expect(details.value(key)).toBeUndefined();
  expect(await details.restore(key)).toBeUndefined();
  await expect.poll(() => storage.read(stored)).toBeUndefined();
  expect(preferences.has(stored)).toBe(false);
  expect(await start().restore(key)).toBeUndefined();
});

test('a thousand products that leave the shop are forgotten with a few writes, except for one that comes back', async () => {
  const { clock, details, storage, preferences } = setUp();
  const keys = Array.from({ length: 3000 }, (_, id) => `product:${id}`);
  await details.load(key, answers({ n: 1 }));
  await details.load('product:7', answers({ n: 1 }));
  await expect.poll(() => preferences.has('pdp.v1:product:7')).toBe(true);
  // The spies start after the set-up, so they count the calls that the 3,000 removals cause and
  // nothing before.
  const remove = vi.spyOn(storage, 'remove');
  const forget = vi.spyOn(preferences, 'remove');
  for (const gone of keys) details.remove(gone);
  // Comes straight after the removals, while their writing may still be due; a late removal must
  // not take this new document with it.
  await details.load(key, answers({ n: 'back' }));
  // Lets work that waits on the clock run. At most two calls for 3,000 keys means that the
  // removals are gathered.
  await clock.advance(1000);
  await expect.poll(() => storage.read('pdp.v1:product:7')).toBeUndefined();
  await expect.poll(() => storage.read(stored)).toContain('back');
  expect(remove.mock.calls.length).toBeLessThanOrEqual(2);
  expect(forget.mock.calls.length).toBeLessThanOrEqual(2);
});

// The failures marked true may pass by themselves, so the old document is returned; the others
// reach the caller.
test.each<[unknown, boolean]>([
  [new StoreException(503), true],
  [new StoreException(408), true],
  [new StoreException(409), true],
  [new StoreException(429), true],
  [new ConnectionError('offline'), true],
  [new StoreException(400), false],
  [new StoreException(401), false],
  [new StoreException(422), false],
])('after "%s" the old document stands in: %s', async (error, standsIn) => {
  const { details } = setUp();
  const old = await details.load(key, answers({ n: 1 }));
  // Marks all documents as old. Without it the one just loaded would still be fresh and the
  // failing loader would not be asked.
  details.invalidate(undefined);
  const load = details.load(key, fails(error));
  if (standsIn) expect(await load).toBe(old);
  else await expect(load).rejects.toBe(error);
  // The error is kept in both cases, so a caller who was given the old document can still learn
  // that the reading failed. The next success clears it.
  expect(details.readError(key)).toBe(error);
  await details.load(key, answers({ n: 2 }));
  expect(details.readError(key)).toBeUndefined();
  // With no earlier document to stand in, even a passing failure rejects.
  await expect(details.load('pinout:5', fails(error))).rejects.toBe(error);
});

test('documents and their invalidation outlive a restart', async () => {
  const { clock, details, preferences, storage, start } = setUp();
  const other = ProductDetails.modelsKey(5);
  await details.load(key, answers({ n: 1 }));
  await details.load(other, answers({ n: 2 }));
  await expect.poll(() => preferences.has(`pdp.v1:${other}`)).toBe(true);
  details.invalidate([key]);
  const marked = clock.now();
  await expect.poll(() => preferences.getString('pdp.invalidation.v1')).toBe(`{"${key}":${marked}}`);

  const next = start();
  expect(await next.load(other, fails('not asked'))).toEqual({ n: 2 });
  // Restoring hands out the document although it is marked old. The load after it does ask, which
  // shows that the mark outlived the restart, and the 500 lets the old document stand in.
  expect(await next.restore(key)).toEqual({ n: 1 });
  expect(await next.load(key, fails(new StoreException(500)))).toEqual({ n: 1 });
  expect(next.readError(key)).toEqual(new StoreException(500));

  // A copy with an empty value, and then one whose JSON lacks its last brace, both restore as
  // nothing instead of failing.
  await storage.write(stored, '{"value":{},"at":5}');
  expect(await start().restore(key)).toBeUndefined();
  await storage.write(stored, '{"value":{"n":1}');
  expect(await start().restore(key)).toBeUndefined();
});

test('what the shop says again is not written again, except now and then', async () => {
  const { clock, details, storage, start } = setUp();
  // The time inside the stored copy tells when it was last written, so an unchanged `at` means
  // that no write took place.
  const writtenAt = async () => JSON.parse((await storage.read(stored)) ?? '{}').at;
  /** The shop is asked, and all that comes of it is written. */
  const read = async (from: ProductDetails, value: JsonObject) => {
    clock.setWallClock(clock.now() + 6 * minutes);
    await from.load(key, answers(value));
    // A second document whose content differs in each round, so it does get written. Once it is in
    // storage, a write of the first one would be expected there too.
    await from.load('pinout:1', answers({ at: clock.now() }));
    await expect.poll(() => storage.read('pdp.v1:pinout:1')).toContain(`"at":${clock.now()}`);
    return clock.now();
  };
  const first = await read(details, { n: 1 });
  await read(details, { n: 1 });
  expect(await writtenAt()).toBe(first);
  const next = start();
  // After a restart the comparison still works, so it does not depend on what the earlier instance
  // had in memory.
  await read(next, { n: 1 });
  expect(await writtenAt()).toBe(first);
  const changed = await read(next, { n: 2 });
  expect(await writtenAt()).toBe(changed);
  // With the six minutes that `read` adds, 66 have passed since the last write, and the same
  // content is written anew. Twelve minutes after the first write it was not.
  clock.setWallClock(clock.now() + 60 * minutes);
  const renewed = await read(next, { n: 2 });
  expect(await writtenAt()).toBe(renewed);
});

test('too many single invalidations become one for everything, also after a restart', async () => {
  const { clock, details, preferences, start } = setUp();
  await details.load(key, answers({ n: 1 }));
  await expect.poll(() => preferences.has(stored)).toBe(true);
  // 256 marks are still kept one by one, so the document stays fresh. The next one turns them into
  // a single `*`, which makes this document old as well.
  details.invalidate(Array.from({ length: 256 }, (_, at) => `pinout:${at}`));
  expect(await details.load(key, fails('not asked'))).toEqual({ n: 1 });
  details.invalidate(['pinout:256']);
  await clock.advance(1000); // marks that follow one another are written together
  const marks = () => preferences.getString('pdp.invalidation.v1') ?? '';
  await expect.poll(() => marks()).toMatch(/^\{"\*":\d+\}$/);
  for (const each of [details, start()]) expect(await each.load(key, answers({ n: 2 }))).toEqual({ n: 2 });
});

test('in a storm of changes only its own one makes a document old', async () => {
  const { details, start } = setUp();
  const storm = () => {
    // A thousand marks, far beyond the 256 that are kept singly, and none of them names the
    // document under test.
    for (let id = 1000; id < 2000; id++) details.invalidate([ProductDetails.productKey(id)]);
  };
  storm();
  const { asked, loader } = slowShop();
  const load = details.load(key, loader);
  await expect.poll(() => asked).toHaveLength(1);
  // Comes while the fetch is open. The answer must still count as fresh afterwards, or a busy shop
  // would have every document fetched over and over.
  storm();
  asked[0]?.resolve({ n: 1 });
  await load;
  expect(await details.load(key, fails('not asked'))).toEqual({ n: 1 });
  details.invalidate([key]);
  // The document's own mark must not get lost among the thousand that follow it.
  storm();
  expect(await details.load(key, answers({ n: 2 }))).toEqual({ n: 2 });
  expect(await start().load(key, answers({ n: 3 }))).toEqual({ n: 3 }); // nothing older counts after a restart
});

test('answers of the offline catalog are shown but neither kept nor called fresh', async () => {
  const { details, preferences } = setUp();
  await details.load(key, answers({ n: 1, catalog_replica_cached: true }));
  // Asked again although no time has passed, since the first answer was not taken as fresh.
  expect(await details.load(key, answers({ n: 2, catalog_replica_cached: true }))).toMatchObject({ n: 2 });
  await details.load('pinout:1', answers({ n: 3 }));
  // Waits for an ordinary document to be copied, so that the missing copy of the first one is not
  // merely a write that is still to come.
  await expect.poll(() => preferences.has('pdp.v1:pinout:1')).toBe(true);
  expect(preferences.has(stored)).toBe(false);
});

test('only the 32 newest documents are copied, and none that is too long', async () => {
  const { clock, details, preferences } = setUp();
  const copies = () => preferences.keys().filter((name) => name.startsWith('pdp.v1:'));
  // A copy from long ago, which must be the first to go once there are too many.
  await preferences.setString('pdp.v1:product:99', '{"value":{},"at":1}');
  // The length of a stored copy around an empty text. Filling the text with `length - frame`
  // letters makes the whole copy exactly `length` long, provided the clock stands still meanwhile.
  const frame = JSON.stringify({ value: { t: '' }, catalog_mark: 0, key_mark: 0, at: clock.now() }).length;
  const long = (length: number) => answers({ t: 'x'.repeat(length - frame) });
  await details.load('models:1', long(1_572_864));
  await details.load('models:2', long(1_572_865));
  await details.load('product:1', long(393_217));
  await details.load('product:2', long(393_216));
  // The limit is inclusive and depends on the kind of document: 1,572,864 for models and 393,216
  // for a product. One character more and there is no copy.
  await expect.poll(() => copies()).toEqual(['pdp.v1:product:99', 'pdp.v1:models:1', 'pdp.v1:product:2']);
  // These 31 documents join the three copies above, which makes 34, so two have to leave. The
  // clock moves between them to give each its own age.
  for (let id = 3; id <= 33; id++) {
    clock.setWallClock(clock.now() + 1);
    await details.load(`pinout:${id}`, answers({ id }));
  }
  await expect.poll(() => copies()).toContain('pdp.v1:pinout:33');
  await expect.poll(() => copies()).toHaveLength(32);
  expect(copies()).not.toContain('pdp.v1:product:99');
  expect(details.value('models:1')).toBeUndefined();
  expect(details.value('pinout:3')).toBeDefined();
});
