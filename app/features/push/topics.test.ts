/*
 * Checks the push topics for stories, releases and the catalog, and the worker that renews the
 * catalog, without a real phone. `Phone` plays both the transport and the platform channels: tests
 * change its fields between steps, and the code under test reads them at its next call. Calls
 * worth checking are written to `asked` in their order. A fake clock and deferred promises let a
 * test stop work halfway and decide what happens next.
 */
import { expect, test } from 'vitest';
import { Broadcast } from '../../base/broadcast.ts';
import { type Deferred, deferred } from '../../base/deferred.ts';
import { FakeClock, settle } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import type { Channels, HostValue } from '../../platform/platform.ts';
import { CatalogRefreshWorker } from './catalog-refresh-worker.ts';
import { CatalogSubscription } from './catalog-subscription.ts';
import { DirectReleasePush } from './direct-release-push.ts';
import type { FirebasePushTransport } from './firebase-push-transport.ts';
import { StoryPush } from './story-push.ts';

/** A transport and a phone that do as the test says. */
class Phone {
  readonly clock = new FakeClock();
  readonly asked: string[] = [];
  readonly storyChanges = new Broadcast();
  readonly releaseChanges = new Broadcast();
  story: JsonObject = { available: true, topic: 'zelvora_stories', channel_enabled: true };
  release: JsonObject = { available: true, topic: 'zelvora_direct_releases', requested: false };
  catalog: JsonObject = { available: true, topic: 'zelvora_catalog_refresh', requested: false };
  opened: string | undefined;
  starts = async () => true;
  authorized: (day: HostValue) => HostValue = () => true;
  readonly channels = {
    handle: () => () => undefined,
    // A choice set here shows up in the next `status` answer, as on a phone that remembers it.
    // `authorized` is left to the test, and other methods simply succeed.
    invoke: async (_channel: string, method: string, argument: HostValue) => {
      this.asked.push(method);
      if (method === 'setRequested') this.catalog = { ...this.catalog, requested: argument === true };
      if (method === 'status') return this.catalog;
      return method === 'authorized' ? this.authorized(argument) : true;
    },
  } as unknown as Channels;
  readonly transport = {
    channels: this.channels,
    storyChanges: this.storyChanges,
    releaseChanges: this.releaseChanges,
    // Looks up `starts` at each call, so a test can replace it after the transport has been handed
    // over.
    initialize: () => this.starts(),
    permission: async () => true,
    storyStatus: async () => this.story,
    storyConfigure: async ({ requested, discovery }: { requested?: boolean; discovery?: boolean }) => {
      // An undefined `requested` means no new choice and keeps the earlier one. Only with that yes
      // and a discovery of true does the story become `active`, which `StoryPush` needs before it
      // connects.
      const next = { ...this.story, ...(requested !== undefined && { requested }) };
      this.story = { ...next, active: next.requested === true && discovery === true };
      return true;
    },
    storyTopicEnabled: async (enabled: boolean) => void this.asked.push(`stories ${enabled}`),
    takeStoryOpened: async () => this.opened,
    releaseStatus: async () => this.release,
    releaseConsent: async (requested: boolean) => void (this.release = { ...this.release, requested }),
    followReleases: async () => void this.asked.push('follow'),
    leaveReleases: async () => void this.asked.push('leave'),
    releaseRetired: async () => void this.asked.push('retired'),
    catalogTopicEnabled: async (enabled: boolean) => void this.asked.push(`catalog ${enabled}`),
  } as unknown as FirebasePushTransport;
}

test('the newest choice about stories wins, and a no forgets the story that was tapped', async () => {
  const phone = new Phone();
  const stories = new StoryPush(phone.transport, phone.clock);
  stories.sync(true);
  await settle();
  expect([stories.visible, stories.enabled]).toEqual([true, false]);
  // This is not a digest, so the tap is ignored although switching on succeeds.
  phone.opened = 'no story';
  await stories.setEnabled(true);
  expect([stories.enabled, stories.openedStoryId]).toEqual([true, undefined]);
  phone.opened = 'f'.repeat(64);
  phone.storyChanges.add();
  await settle();
  expect(stories.openedStoryId).toBe(phone.opened);

  // Holds the second yes inside `initialize`, so that the no arrives while that run is unfinished.
  const start = deferred<boolean>();
  phone.starts = () => start.promise;
  const yes = stories.setEnabled(true);
  await settle();
  // A no does not wait for `canEnable`, so it gets through while the yes is busy. It starts a
  // newer run; when `start` resolves, the older one finds itself stale and returns without
  // changing the state.
  await stories.setEnabled(false);
  start.resolve(true);
  await yes;
  expect([stories.requested, stories.busy, stories.openedStoryId]).toEqual([false, false, undefined]);
});

test('a failure to connect is said, and tried again when the shopper wants', async () => {
  const phone = new Phone();
  const stories = new StoryPush(phone.transport, phone.clock);
  stories.sync(true);
  await settle();
  phone.starts = async () => false;
  await stories.setEnabled(true);
  expect(stories.message).toBe('ارتباط با سرویس اعلان برقرار نشد. دوباره تلاش کنید.');
  phone.starts = async () => true;
  // The retry brings no new choice. The phone still holds the yes from the failed attempt, so its
  // status is active and the connection is tried again.
  stories.retry();
  await settle();
  expect(stories.enabled).toBe(true);
});

test('notices of versions are connected four more times, later and later', async () => {
  const phone = new Phone();
  const releases = new DirectReleasePush(phone.transport, phone.clock);
  let starts = 0;
  phone.starts = async () => {
    starts++;
    return false;
  };
  await releases.sync({ enable: true });
  expect(releases.phase).toBe('unavailable');
  // The waits double, and each is tested on both sides: nothing at 14,999 ms, one more start at
  // 15,000 ms. The first attempt and four repeats make five, and the hour that follows must add
  // none.
  for (const seconds of [15, 30, 60, 120]) {
    const before = starts;
    await phone.clock.advance(seconds * 1000 - 1);
    expect(starts).toBe(before);
    await phone.clock.advance(1);
    expect(starts).toBe(before + 1);
  }
  await phone.clock.advance(3_600_000);
  expect(starts).toBe(5);
  phone.starts = async () => true;
  await releases.sync({ enable: true });
  expect(releases.phase).toBe('ready');

  // The reports arrive in this order on one connected instance. The last one names version 4, yet
  // 5 must remain.
  for (const [version, receivedAt] of [
    [5, 0],
    [2_100_000_001, 1],
    [5, 1],
    [4, 1],
  ]) {
    // Each row holds two numbers; the fallbacks are there for the type of a destructured array
    // element, which may include undefined.
    phone.release = { ...phone.release, last_version: version ?? 0, received_at: receivedAt ?? 0 };
    phone.releaseChanges.add();
    await settle();
  }
  expect(releases.lastVersion).toBe(5);
  // The phone reports a withdrawal still to be finished. A sync without a choice must complete it,
  // leaving first and reporting it retired afterwards.
  phone.release = { ...phone.release, requested: false, retiring: true };
  await releases.sync();
  expect([releases.phase, phone.asked.slice(-2)]).toEqual(['off', ['leave', 'retired']]);
});

test('the daily renewal can be chosen where the shop or the phone offers it', async () => {
  const phone = new Phone();
  let capability: boolean | undefined;
  // The capability is passed as a function, so the test can change it under the same subscription.
  const subscription = new CatalogSubscription(phone.transport, () => capability);
  await subscription.sync({ enable: true });
  // While the capability is unknown, even an explicit yes must not reach the phone.
  expect(phone.asked).toEqual([]);
  capability = false;
  expect([subscription.qualify(true), subscription.trial, subscription.trialReady]).toEqual([
    true,
    true,
    false,
  ]);
  await subscription.sync({ enable: true });
  expect([subscription.trialReady, phone.asked.at(-1)]).toEqual([true, 'catalog true']);
  // No sync follows this change: the trial has to end as soon as the capability reads true.
  capability = true;
  expect([subscription.trial, subscription.trialStatus.dark, subscription.qualify(true)]).toEqual([
    false,
    false,
    false,
  ]);
});

test('the phone can end a renewal at any moment, and begins only one at a time', async () => {
  const phone = new Phone();
  const syncs: Deferred<boolean>[] = [];
  let disposed = 0;
  const repository = {
    syncCatalogReplica: () => {
      const sync = deferred<boolean>();
      syncs.push(sync);
      return sync.promise;
    },
    dispose: () => disposed++,
  } as unknown as StoreRepository;
  const worker = new CatalogRefreshWorker({
    channels: phone.channels,
    subscription: undefined,
    repositoryFactory: async () => repository,
    ownsRepository: true,
  });
  const day = '2026-12-30';
  // None of these may start work: the first day lacks its leading zeros, the second is missing,
  // and the other methods are called on a worker without a subscription.
  for (const [method, argument] of [
    ['refresh', '2026-5-1'],
    ['refresh', null],
    ['trialRefresh', day],
    ['qualify', true],
    ['trialReady', null],
    ['trialStatus', null],
  ] as const) {
    expect(await worker.handle(method, argument)).toBe(false);
  }
  const first = worker.handle('refresh', day);
  // Lets the first refresh reach its pending sync, so the next call meets one that is really
  // running.
  await settle();
  expect(await worker.handle('refresh', day)).toBe(false);
  // Cancelling another day is answered with true but leaves the running refresh alone. Only the
  // matching day disposes the repository, and it does so before the sync has ended.
  expect([await worker.handle('cancel', '2026-12-29'), disposed]).toEqual([true, 0]);
  expect([await worker.handle('cancel', day), disposed]).toEqual([true, 1]);
  const second = worker.handle('refresh', day);
  await settle();
  // The cancelled sync succeeds late, while the second refresh is running. The first must still
  // report false, and must not dispose anything again.
  syncs[0]?.resolve(true);
  expect(await first).toBe(false);
  expect(disposed).toBe(1);
  syncs[1]?.resolve(true);
  expect([await second, disposed]).toEqual([true, 2]);
  phone.authorized = () => false;
  // The count stays at two: without authorization the refresh ends before a sync begins.
  expect([await worker.handle('refresh', day), syncs.length]).toEqual([false, 2]);
});
