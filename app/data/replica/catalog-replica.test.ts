/*
 * Drives a catalog replica against a sample shop and a clock that is set by hand, and pins down
 * when it reads, waits, blocks, pauses and calls its stored snapshot fresh. `setUp` builds a scene
 * for a test; `spoilPage` then changes or refuses single pages, while `reads` lists the page
 * numbers that the shop was asked for. Time matters only through `setWallClock` and `advance`, so
 * waits of minutes pass at once. The tests look at the answer of `synchronize` together with
 * `outcome`, `blocked` and `retryAfter`, as a plain false can mean a failure, a wait or a run that
 * was overtaken.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import { settle } from '../../base/fake-clock.testing.ts';
import type { CatalogPage } from '../../domain/catalog-page.ts';
import { dirtyMarkKey } from '../catalog-storage.ts';
import { StoreException } from '../store-exception.ts';
import type { CatalogReplica } from './catalog-replica.ts';
import { createReplicaScene } from './replica-scene.testing.ts';
import { SampleCatalog } from './sample-catalog.testing.ts';

const second = 1000;
const ends: (() => Promise<void>)[] = [];
afterEach(async () => {
  // `splice(0)` empties the list as it hands it over, so the scenes of one test are not ended
  // again after the next.
  for (const end of ends.splice(0)) await end();
});

function setUp(count = 3) {
  const shop = new SampleCatalog(count);
  const scene = createReplicaScene(shop);
  ends.push(scene.end);
  const { clock, replica } = scene;
  const busy = () => {
    shop.spoilPage = () => Promise.reject(new StoreException(503));
  };
  const well = () => {
    shop.spoilPage = (page) => page;
  };
  /** Fails until nothing more happens by itself. */
  const exhaust = async () => {
    busy();
    // Four runs use up the tries: the first one and those after 60, 300 and 900 seconds. The clock
    // jumps by `retryAfter` before each, since a run that comes too early would read nothing and
    // not count.
    for (let run = 0; run < 4; run++) {
      clock.setWallClock(clock.now() + (replica.retryAfter ?? 0));
      await replica.synchronize();
    }
  };
  return { ...scene, shop, busy, well, exhaust };
}

test('a busy shop is tried again after 1, 5 and 15 minutes, then no more', async () => {
  const { replica, clock, busy, shop } = setUp();
  busy();
  for (const wait of [60, 300, 900]) {
    expect(await replica.synchronize()).toBe(false);
    expect([replica.outcome, replica.retryAfter]).toEqual(['transientFailure', wait * second]);
    // One millisecond before the wait is over a run must still be turned away without a read; the
    // last millisecond, added below, lets the next round really fail again.
    clock.setWallClock(clock.now() + wait * second - 1);
    const reads = shop.reads.length;
    expect(await replica.synchronize()).toBe(false);
    expect(shop.reads).toHaveLength(reads);
    clock.setWallClock(clock.now() + 1);
  }
  expect(await replica.synchronize()).toBe(false);
  expect([replica.outcome, replica.blocked, replica.retryAfter]).toEqual(['retryExhausted', true, undefined]);
});

test('a page that the shop can not give is not asked for again for ever, nor those around it', async () => {
  const { replica, clock, shop } = setUp(480);
  // At 24 products a page this catalog has 20 pages, and page 5 alone fails. The pages that do
  // arrive must not count as progress, or the waits would begin at 60 seconds each time and the
  // block would never come.
  shop.spoilPage = (page, number) => (number === 5 ? Promise.reject(new StoreException(500)) : page);
  for (const wait of [60, 300, 900]) {
    await replica.synchronize();
    expect(replica.retryAfter).toBe(wait * second);
    clock.setWallClock(clock.now() + wait * second);
  }
  await replica.synchronize();
  expect(replica.blocked).toBe(true);
});

test('a clock that was set back keeps nobody from trying again', async () => {
  const { replica, clock, busy, well } = setUp();
  busy();
  await replica.synchronize();
  // Measured against the old time the next try would now be a day and a minute away. The wait has
  // to fall to 0 instead.
  clock.setWallClock(clock.now() - 86_400 * second);
  expect(replica.retryAfter).toBe(0);
  well();
  expect(await replica.synchronize()).toBe(true);
});

test('the shopper may try after that, at growing distances', async () => {
  const { replica, clock, exhaust, well } = setUp();
  await exhaust();
  // One failure after a repair leads straight back to `retryExhausted`, without the three tries in
  // between. The distance grows with each repair that fails and stays at 900 seconds from the
  // third on.
  for (const wait of [60, 300, 900, 900]) {
    expect(replica.beginManualRepair()).toBe(true);
    expect([replica.outcome, replica.blocked]).toEqual(['idle', false]);
    expect(await replica.synchronize()).toBe(false);
    expect([replica.outcome, replica.manualRetryAfter]).toEqual(['retryExhausted', wait * second]);
    expect(replica.beginManualRepair()).toBe(false);
    clock.setWallClock(clock.now() + wait * second);
  }
  well();
  expect(replica.beginManualRepair()).toBe(true);
  expect(await replica.synchronize()).toBe(true);
  expect(replica.manualRetryAfter).toBeUndefined();
});

test('what a repair can lift: broken answers at once, a catalog too large never', async () => {
  const { replica, shop, well } = setUp();
  const spoil = (change: Partial<CatalogPage>) => {
    shop.spoilPage = (page) => ({ ...page, ...change });
  };
  // Three products fit on one page, so a promise of more contradicts the total. Such an answer
  // blocks at the first failure, with no waits before it.
  spoil({ hasMore: true });
  await replica.synchronize();
  expect([replica.blocked, replica.validation, replica.repairable]).toEqual([true, 'pagination', true]);
  // In the background the repair is refused before the calendar is asked, so the refusal uses
  // nothing up and the same call succeeds once the application is back.
  replica.eligible = false;
  expect(replica.beginManualRepair()).toBe(false);
  replica.eligible = true;
  expect(replica.beginManualRepair()).toBe(true);
  spoil({ total: 50_000 });
  await replica.synchronize();
  expect([replica.outcome, replica.repairable, replica.beginManualRepair()]).toEqual([
    'capacityExceeded',
    false,
    false,
  ]);
  // A shop that answers well again is not enough, because the block keeps the run from reading at
  // all. Only the news of a change, which resets the calendar, lets it through.
  well();
  expect(await replica.synchronize()).toBe(false);
  replica.invalidate();
  expect(await replica.synchronize()).toBe(true);
});

test('a new revision seen elsewhere makes the stored catalog stale once', async () => {
  const { replica, storage, clock, exhaust } = setUp();
  // Gives two answers: whether a synchronisation is worthwhile, and whether the stored mark was
  // rewritten. The second must be true only at the first sight of a revision, otherwise each
  // answer of the shop would make the snapshot stale anew.
  const observe = async (revision: string | undefined) => {
    await clock.advance(5 * second);
    const before = await storage.read(dirtyMarkKey);
    const worthwhile = await replica.observeFreshRevision(revision);
    await settle();
    return [worthwhile, (await storage.read(dirtyMarkKey)) !== before];
  };
  await replica.synchronize();
  expect(await observe('r1')).toEqual([false, false]);
  expect(await observe('r2')).toEqual([true, true]);
  expect(await observe('r2')).toEqual([true, false]);
  // All revisions that can't be read count as one doubt: the first renews the mark, and
  // `undefined` after it finds that already done.
  expect(await observe('not valid')).toEqual([true, true]);
  expect(await observe(undefined)).toEqual([true, false]);

  // A shop that answers again is worth another try, once for each revision.
  await exhaust();
  // The failed runs have left the snapshot at `r1`, so nothing is behind here. The answer is true
  // because the sighting lifts the block, and the mark stays as it was.
  expect(await observe('r1')).toEqual([true, false]);
  expect([replica.blocked, replica.outcome]).toEqual([false, 'idle']);
  await exhaust();
  expect(await observe('r1')).toEqual([false, false]);
  expect(replica.blocked).toBe(true);
});

test('a shop that sells all day has little written, and nothing is forgotten when the application may end', async () => {
  const { replica, storage, clock, start } = setUp();
  await replica.synchronize();
  const write = vi.spyOn(storage, 'write');
  // 200 changes at 50 milliseconds each make ten seconds, in which the mark may be written three
  // times at most.
  for (let sold = 0; sold < 200; sold++) {
    replica.invalidate();
    await clock.advance(50);
  }
  expect(write.mock.calls.length).toBeLessThanOrEqual(3);
  expect(await start().verifiedStatus()).toMatchObject({ fresh: false });
  expect(await replica.synchronize(undefined, true)).toBe(true);
  replica.invalidate();
  replica.invalidate();
  // Going to the background hurries the writing of the mark, but a setter can't be awaited; hence
  // the polling below.
  replica.eligible = false;
  await expect.poll(() => start().verifiedStatus()).toMatchObject({ fresh: false });
});

test('a revision that only a failed run has seen is known to be missing here', async () => {
  const { replica, shop, clock } = setUp(30);
  await replica.synchronize();
  shop.revision = 'r2'; // a change of which nobody has told
  // The run meets `r2` on the first page and then fails, since a total of 31 does not agree with
  // that page. It has noted the revision without renewing the mark, which is why the old snapshot
  // still passes for fresh until `r2` is observed once more.
  shop.spoilPage = (page, number) => (number === 2 ? { ...page, total: 31 } : page);
  expect(await replica.synchronize(undefined, true)).toBe(false);
  expect(await replica.verifiedStatus()).toMatchObject({ fresh: true });
  expect(await replica.observeFreshRevision('r2')).toBe(true);
  expect(await replica.verifiedStatus()).toMatchObject({ fresh: false });
  clock.setWallClock(clock.now() + 60 * second);
  shop.spoilPage = (page) => page;
  expect(await replica.synchronize()).toBe(true);
  expect(replica.outcome).toBe('committed');
});

describe('a run for which nobody asks', () => {
  const minute = 60 * second;

  test.each([
    [100, 30],
    [2880, 40],
  ])('leaves a changed catalog of %i products alone for %i minutes', async (count, minutes) => {
    const { replica, shop, clock } = setUp(count);
    await replica.synchronize();
    // Sets the clock to a moment counted from `savedAt`, not from the last call, and counts what a
    // sparing run reads there. The invalidation makes sure that only the age of the snapshot can
    // hold the run back.
    const readsAt = async (minutes: number) => {
      clock.setWallClock(savedAt + minutes * minute + second);
      replica.invalidate();
      shop.reads.length = 0;
      await replica.synchronize(undefined, false, true);
      return shop.reads.length;
    };
    const savedAt = clock.now();
    expect([await readsAt(1), await readsAt(minutes - 1)]).toEqual([0, 0]);
    expect(replica.retryAfter).toBeLessThan(minute);
    // 100 products are five pages, and 2880 are 120. The one read more is the first page, which a
    // full run asks for again at the end.
    expect(await readsAt(minutes + 1)).toBe(Math.ceil(count / 24) + 1);
    // Whoever asks is not kept waiting.
    replica.invalidate();
    expect(await replica.synchronize(undefined, true)).toBe(true);
  });

  test('needs one page to see that nothing has changed, or that something has', async () => {
    const { replica, shop, clock } = setUp(100);
    await replica.synchronize();
    for (const [revision, isFresh] of [
      ['r1', true],
      ['r2', false],
    ] as const) {
      shop.revision = revision;
      shop.reads.length = 0;
      clock.setWallClock(clock.now() + second);
      // A doubt, unlike an invalidation, lets even a sparing run look at page 1 of a young
      // snapshot. With `r1` that page settles the matter; with `r2` the run stops there and leaves
      // the rest until the snapshot is old enough.
      replica.doubt();
      expect(await replica.synchronize(undefined, false, true)).toBe(isFresh);
      expect(shop.reads).toEqual([1]);
    }
    expect(replica.retryAfter).toBeGreaterThan(29 * minute);
  });

  test.each([
    ['told', (replica: CatalogReplica) => replica.invalidate()],
    ['unseen', () => undefined],
    [
      'refused',
      () => {
        throw new StoreException(409);
      },
    ],
  ])('waits for a quiet hour when the shop changes faster than it is read: %s', async (_, change) => {
    const { replica, shop, clock } = setUp(300);
    await replica.synchronize();
    const status = await replica.verifiedStatus();
    clock.setWallClock(clock.now() + 31 * minute);
    shop.revision = 'r2';
    replica.invalidate();
    // 300 products make 13 pages, so the change falls in the middle of each run. The revision is
    // taken from the clock and differs every time, and no run can finish with the one it began
    // with.
    shop.spoilPage = (page, number) => {
      if (number !== 9) return page;
      shop.revision = `r${clock.now()}`;
      change(replica);
      return { ...page, revision: shop.revision };
    };
    for (const wait of [60, 300, 900, 900, 900]) {
      expect(await replica.synchronize(undefined, false, true)).toBe(false);
      clock.setWallClock(clock.now() + second);
      // A new revision resets the calendar, yet the wait must outlast it: of 60 seconds 59 are
      // left. Otherwise each sale would start another run that is bound to be overtaken.
      await replica.observeFreshRevision(`later-${clock.now()}`);
      expect([replica.blocked, replica.retryAfter]).toEqual([false, (wait - 1) * second]);
      clock.setWallClock(clock.now() + wait * second);
    }
    expect(await replica.verifiedStatus()).toEqual({ ...status, fresh: false });
    shop.spoilPage = (page) => page;
    expect(await replica.synchronize(undefined, false, true)).toBe(true);
    expect(await replica.verifiedStatus()).toMatchObject({ fresh: true, products: 300 });
  });

  test('begins again at once after a mere doubt', async () => {
    const { replica, shop } = setUp(100);
    shop.spoilPage = (page, number) => {
      // The run ends because work begun before a doubt is stale. As no change is known, it is not
      // counted as overtaken and no wait follows.
      if (number === 5) replica.doubt();
      return page;
    };
    expect(await replica.synchronize(undefined, false, true)).toBe(false);
    expect([replica.outcome, replica.retryAfter]).toEqual(['superseded', undefined]);
    shop.spoilPage = (page) => page;
    expect(await replica.synchronize(undefined, false, true)).toBe(true);
  });
});

test('a run waits while the application is in the background', async () => {
  const { replica, shop } = setUp(30);
  shop.spoilPage = (page, number) => {
    // The count of reads confines this to the first read of page 1; the closing read of the same
    // page would otherwise send the run to sleep again.
    if (number === 1 && shop.reads.length === 1) replica.eligible = false;
    return page;
  };
  const first = replica.synchronize();
  const second = replica.synchronize();
  await expect.poll(() => replica.paused).toBe(true);
  expect(shop.reads).toEqual([1]);
  replica.eligible = true;
  expect(await Promise.all([first, second])).toEqual([true, true]);
  expect(shop.reads).toEqual([1, 2, 1]);

  replica.eligible = false;
  const waiting = replica.synchronize(undefined, true);
  await expect.poll(() => replica.paused).toBe(true);
  // Disposing has to wake the sleeping run, or its promise would never end.
  replica.dispose();
  expect(await waiting).toBe(false);
  expect([replica.paused, replica.outcome, await replica.verifiedStatus()]).toEqual([
    false,
    'superseded',
    undefined,
  ]);
});

test('leaving the application ends a read under way, but not the run', async () => {
  const { replica, shop } = setUp(30);
  shop.spoilPage = (page, number) => {
    // The second read is the first one of page 2, and it alone is lost. The repeated one is the
    // third and passes, so the list becomes 1, 2, 2, 1.
    if (number !== 2 || shop.reads.length > 2) return page;
    replica.eligible = false;
    throw new ConnectionError('Connection lost');
  };
  const run = replica.synchronize();
  await expect.poll(() => replica.paused).toBe(true);
  replica.eligible = true;
  expect(await run).toBe(true);
  expect(shop.reads).toEqual([1, 2, 2, 1]);
});

test('a run that has failed waits for nothing and reads nothing more', async () => {
  const { replica, shop } = setUp(100);
  shop.spoilPage = (page) => {
    // The application leaves just as a broken page arrives. The run must end by its failure, and
    // the pages asked for ahead must neither keep it paused nor be read when the application
    // returns.
    replica.eligible = false;
    return { ...page, hasMore: false };
  };
  expect(await replica.synchronize()).toBe(false);
  await settle();
  expect([replica.outcome, replica.paused]).toEqual(['invalidResponse', false]);
  replica.eligible = true;
  await settle();
  expect(shop.reads).toEqual([1]);
});

test('with a permission the run asks that alone, and stops when it is withdrawn', async () => {
  const { replica, shop } = setUp(100);
  replica.eligible = false;
  // The permission takes the place of `eligible`, so the run reads in the background until three
  // reads are made. How many follow exactly is left open; the last of the five pages must not be
  // among them.
  expect(await replica.synchronize(() => shop.reads.length < 3)).toBe(false);
  expect(replica.outcome).toBe('superseded');
  expect(shop.reads).not.toContain(5);
  expect(await replica.synchronize(() => true)).toBe(true);
});
