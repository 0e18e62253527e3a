import { beforeEach, expect, test } from 'vitest';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { Bootstrap } from '../application/bootstrap.ts';
import { CatalogMarks } from './catalog-marks.ts';
import { ProductMemory } from './product-memory.ts';
import { ReplicaSchedule } from './replica-schedule.ts';

let clock: FakeClock;
let runs: string[];
let hub: ReturnType<typeof newHub>;
let schedule: ReplicaSchedule;
/**
 * Shared by all tests and never reset, so its generation carries over. Tests take their moments
 * from it afresh.
 */
const memory = new ProductMemory({ invalidateProducts: () => undefined });

function newHub() {
  return {
    clock,
    foreground: true,
    bootstrap: { capability: () => true } as unknown as Bootstrap,
    repository: {
      succeeds: true,
      isBehind: true,
      catalogReplicaBlocked: false,
      catalogReplicaCanRepair: true,
      catalogReplicaEligible: true,
      catalogReplicaManualRetryAfter: undefined as number | undefined,
      catalogReplicaRetryAfter: undefined as number | undefined,
      catalogReplicaSyncing: false,
      replicaDisposed: false,
      async observeFreshCatalogRevision(): Promise<boolean> {
        return this.isBehind;
      },
      async syncCatalogReplica({ repair = false } = {}): Promise<boolean> {
        // Fails by answering false, not by throwing, which is what leads the schedule to its
        // retry.
        runs.push(repair ? 'repair' : 'sync');
        return this.succeeds;
      },
      async verifiedCatalogStatus(): Promise<undefined> {
        runs.push('check');
      },
    },
  };
}

beforeEach(() => {
  clock = new FakeClock();
  runs = [];
  // Has to follow the new clock, because the hub takes hold of whichever clock is there when it is
  // made.
  hub = newHub();
  schedule = new ReplicaSchedule(hub);
});

async function runsAfter(ms: number): Promise<string[]> {
  await clock.advance(ms);
  // Empties the list as it returns it, so two calls in one expectation cover separate stretches of
  // time.
  return runs.splice(0);
}

test('the newest appointment counts, and never comes before the one that the catalog itself asks for', async () => {
  schedule.schedule(3000);
  schedule.schedule();
  expect([await runsAfter(9999), await runsAfter(1)]).toEqual([[], ['sync']]);
  hub.repository.catalogReplicaRetryAfter = 20_000;
  schedule.schedule(3000);
  expect([await runsAfter(19_999), await runsAfter(1)]).toEqual([[], ['sync']]);
});

test('a shop in which something changes every few seconds puts it off for a while, not for ever', async () => {
  for (let change = 0; change < 4; change++) {
    schedule.schedule();
    expect(await runsAfter(5000)).toEqual([]);
  }
  // At 20,000 ms the first request is exactly as old as the longest delay, so the wait drops from
  // 10,000 to 0.
  schedule.schedule();
  expect(await runsAfter(0)).toEqual(['sync']);
  schedule.schedule();
  hub.foreground = false;
  // In the background this cancels the timer and forgets since when it was put off. Otherwise the
  // 60 seconds that follow would make the next appointment due at once.
  schedule.schedule();
  await runsAfter(60_000);
  hub.foreground = true;
  schedule.schedule();
  expect([await runsAfter(9999), await runsAfter(1)]).toEqual([[], ['sync']]);
});

test('a failed run is repeated when the catalog says so, and not in the background', async () => {
  hub.repository.succeeds = false;
  schedule.schedule(0);
  // Without a back-off time from the catalog, a failed run sets no new appointment.
  expect(await runsAfter(60_000)).toEqual(['sync']);
  hub.repository.catalogReplicaRetryAfter = 30_000;
  schedule.schedule(0);
  expect([await runsAfter(30_000), await runsAfter(30_000)]).toEqual([['sync'], ['sync']]);
  hub.foreground = false;
  // The retry set before the move to the background still comes due, but stops before it syncs and
  // sets no other.
  expect(await runsAfter(90_000)).toEqual([]);
  schedule.schedule(0);
  expect(await runsAfter(90_000)).toEqual([]);
});

test('a catalog that was closed after a failure is not tried again and again', async () => {
  hub.repository.succeeds = false;
  hub.repository.catalogReplicaRetryAfter = 1;
  hub.repository.replicaDisposed = true;
  schedule.schedule(0);
  // The back-off of 1 ms would allow further runs within these 10 ms, but a disposed catalog gets
  // no retry.
  expect(await runsAfter(10)).toEqual(['sync']);
});

test('a repair starts only when one is possible', async () => {
  hub.repository.catalogReplicaManualRetryAfter = 5000;
  await schedule.repair();
  hub.repository.catalogReplicaManualRetryAfter = undefined;
  hub.repository.catalogReplicaSyncing = true;
  await schedule.repair();
  expect(runs).toEqual([]);
  hub.repository.catalogReplicaSyncing = false;
  schedule.schedule();
  // Cancels the pending appointment, so the 60 seconds that follow show the repair alone.
  await schedule.repair();
  expect(await runsAfter(60_000)).toEqual(['repair']);
  // The appointment that it took the place of is forgotten.
  schedule.schedule();
  expect([await runsAfter(9999), await runsAfter(1)]).toEqual([[], ['sync']]);
});

test('a revision that the offline catalog lacks has it renewed, unless the question is old by now', async () => {
  const marks = new CatalogMarks({ sessionIdentity: undefined }, memory);
  const moment = marks.now();
  schedule.observe('r2', moment);
  expect(await runsAfter(10_000)).toEqual(['sync']);
  memory.outdate();
  // The catalog still counts as behind during this call, so only the outdated moment keeps it from
  // making an appointment. The next call has a current moment, but a catalog that is up to date.
  schedule.observe('r3', moment);
  hub.repository.isBehind = false;
  schedule.observe('r3', marks.now());
  expect(await runsAfter(10_000)).toEqual([]);
});

test('as soon as the shop is out of reach the offline catalog is made ready for searches', async () => {
  const marks = new CatalogMarks({ sessionIdentity: undefined }, memory);
  hub.repository.isBehind = false;
  schedule.observe('r2', marks.now());
  expect(await runsAfter(0)).toEqual([]);
  schedule.observe(undefined, marks.now());
  // A missing revision leads to the check at once, without the usual delay, and no sync goes with
  // it as the catalog is not behind.
  expect(await runsAfter(0)).toEqual(['check']);
});
