/*
 * Checks the words, icon and action of the offline catalog card against a replica held in plain
 * fields and a clock moved by hand. A scene attaches the card and lets its first reading finish;
 * `change` then sets new fields, gives notice and lets the card read again. What is told thus
 * depends on three things: the replica's fields, the last reading that still counted, and the
 * time.
 */
import { afterEach, expect, test } from 'vitest';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import type { VerifiedCatalogStatus } from '../../../data/replica/catalog-replica.ts';
import type { CatalogReplicaOutcome, CatalogValidationIssue } from '../../../data/replica/replica-outcome.ts';
import { OfflineCatalogState } from './offline-catalog-state.ts';

const minute = 60_000;

class Replica {
  replicaDisposed = false;
  catalogReplicaCanRepair = true;
  catalogReplicaEligible = true;
  catalogReplicaSyncing = false;
  catalogReplicaManualRetryAfter: number | undefined;
  /**
   * 'idle' stands for no problem, so by default the card speaks only of what is stored.
   */
  catalogReplicaOutcome: CatalogReplicaOutcome = 'idle';
  catalogValidationIssue: CatalogValidationIssue | undefined;
  readonly catalogReplicaChanges = new ChangeNotifier();
  stored: () => Promise<VerifiedCatalogStatus | undefined> = async () => undefined;
  /**
   * Looks up `stored` at each call, so a function put in its place by `change` serves the next
   * reading, while a reading already begun keeps its old promise.
   */
  verifiedCatalogStatus = () => this.stored();
}

let stop: (() => void) | undefined;
// The first test makes no scene and leaves `stop` undefined. Later the card is detached after its
// test, which also cancels its timer.
afterEach(() => stop?.());

/** The card over a replica; `change` gives it new values and lets the card look at them. */
async function scene(values: Partial<Replica> = {}) {
  const clock = new FakeClock();
  const replica = Object.assign(new Replica(), values);
  const card = new OfflineCatalogState(replica, clock);
  stop = card.attach();
  // Attaching only starts the reading, which waits for a task before it asks the replica. Without
  // this step the card would still say that it is checking.
  await clock.advance(0);
  return {
    clock,
    card,
    async change(next: Partial<Replica>) {
      Object.assign(replica, next);
      // Assigning fields tells nobody; the card looks again only when its listener is called.
      replica.catalogReplicaChanges.notifyListeners();
      await clock.advance(0);
    },
  };
}

const saved = (savedAt: number, fresh = true) => ({
  stored: async () => ({ fresh, products: 9, models: 3, savedAt }),
});

test('nothing is told or offered before the first reading, when the card is drawn already', () => {
  // Never attached, as in the first frame of the view: that alone counts as checking, which also
  // holds back the action.
  const card = new OfflineCatalogState(new Replica(), new FakeClock());
  expect([card.message, card.action]).toEqual(['در حال بررسی فهرست ذخیره‌شده…', undefined]);
});

test('a stored catalog grows old before the shopper’s eyes', async () => {
  const { clock, card, change } = await scene();
  expect([card.message, card.icon]).toEqual([
    'فهرست کامل برای استفادهٔ آفلاین در دسترس نیست.',
    'cloud_download',
  ]);
  expect(card.action).toEqual({ label: 'دریافت فهرست' });

  // At 359 minutes the catalog is still fresh, with a timer set for the rest of its term plus a
  // margin of 50 ms. One minute and 50 ms later that timer has rung. The higher revision shows
  // that the card gave notice although the replica said nothing.
  await change(saved(clock.now() - 359 * minute));
  expect([card.message, card.icon, card.action]).toEqual(['فهرست به‌روز است', 'offline_pin', undefined]);
  const notices = card.revision;
  await clock.advance(minute + 50);
  expect(card.revision).toBeGreaterThan(notices);
  expect(card.message).toBe('فهرست ذخیره‌شده به‌روزرسانی می‌خواهد.');
  expect(card.action).toEqual({ label: 'به‌روزرسانی فهرست' });

  // Saved one minute in the future, the catalog has an age of -60,000 ms. A negative age is not up
  // to date, even with `fresh` set.
  await change(saved(clock.now() + minute));
  expect(card.message).toBe('فهرست ذخیره‌شده به‌روزرسانی می‌خواهد.');
});

// The first three rows fail by outcome, where an issue, if there is one, picks a more exact text.
// The last has no bad outcome: the reading itself throws.
test.each<[Partial<Replica>, string]>([
  [{ catalogReplicaOutcome: 'transientFailure' }, 'دریافت فهرست کامل نشد.'],
  [{ catalogReplicaOutcome: 'invalidResponse' }, 'دریافت فهرست از سرور ممکن نشد.'],
  [
    { catalogReplicaOutcome: 'invalidResponse', catalogValidationIssue: 'modelIdentity' },
    'اطلاعات مدل‌ها با فهرست کالاها هم‌خوانی نداشت.',
  ],
  [{ stored: () => Promise.reject(new Error('The disk is broken')) }, 'خواندن فهرست ذخیره‌شده ممکن نشد.'],
])('a failure is told and can be tried again: %o', async (values, message) => {
  const { card } = await scene(values);
  expect(card.message).toBe(message);
  expect(card.action).toEqual({ label: 'تلاش دوباره' });
});

test('a wait for the next try shows its end, and ends by itself', async () => {
  const { clock, card, change } = await scene();
  // The replica gives a length of time and the card turns it into a moment: now plus 600,000 ms.
  // At 0 there is no wait left, and the label comes back.
  await change({ catalogReplicaOutcome: 'transientFailure', catalogReplicaManualRetryAfter: 10 * minute });
  expect(card.action).toEqual({ possibleAt: clock.now() + 10 * minute });
  await change({ catalogReplicaManualRetryAfter: 0 });
  expect(card.action).toEqual({ label: 'تلاش دوباره' });
});

test.each([{ replicaDisposed: true }, { catalogReplicaEligible: false }, { catalogReplicaCanRepair: false }])(
  'nothing is offered that is not possible: %o',
  async (values) => {
    const { card } = await scene(values);
    expect(card.action).toBeUndefined();
  },
);

test('while the catalog is renewed the last counts stay; what was read before a change counts no more', async () => {
  const { clock, card, change } = await scene(saved(0));
  // While syncing, the card skips the reading and keeps the old status, hence still 9 products and
  // no checking.
  await change({ catalogReplicaSyncing: true });
  expect([card.message, card.icon]).toEqual(['در حال همگام‌سازی فهرست…', 'sync']);
  expect([card.stored?.products, card.isChecking, card.action]).toEqual([9, false, undefined]);
  await change({ catalogReplicaOutcome: 'paused' });
  expect(card.message).toBe('همگام‌سازی موقتاً متوقف است');

  // Hands the promise's resolver to the test, which can so let a reading end after a newer change
  // has come.
  let finish: (status: VerifiedCatalogStatus) => void = () => undefined;
  const slow = new Promise<VerifiedCatalogStatus>((resolve) => {
    finish = resolve;
  });
  await change({ catalogReplicaSyncing: false, catalogReplicaOutcome: 'committed', stored: () => slow });
  expect([card.message, card.isChecking]).toEqual(['در حال بررسی فهرست ذخیره‌شده…', true]);
  // Comes while the slow reading is pending, so no second one starts beside it. When the slow one
  // ends with 1 product, its change number is out of date: the result is dropped and the loop
  // reads again, finding 9.
  await change(saved(clock.now()));
  finish({ fresh: false, products: 1, models: 1, savedAt: 1 });
  await clock.advance(0);
  await clock.advance(0);
  expect([card.message, card.stored?.products]).toEqual(['فهرست به‌روز است', 9]);
});
