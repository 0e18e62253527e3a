/*
 * Tests the path of an update event from the rules for its JSON, through the journal and the sync,
 * to the shop's answer. One test runs a whole update in a prepared scene and compares what the
 * shop has answered with what leaves the journal. The tests of timing and consent replace journal
 * and gateway with scripted ones and use a fake clock, so pauses pass only when a test advances
 * it. Even there, proofs and receipts go through the real parsers.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { FakeClock, settle } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { BoundedHttp } from '../../data/bounded-http.ts';
import { shopOrigin } from '../../data/shop-address.ts';
import { StoreApiRoutes } from '../../data/store-api-routes.ts';
import { AndroidBackgroundUpdateBridge } from './android-background-update-bridge.ts';
import { BackgroundUpdateController } from './background-update-controller.ts';
import { UpdateEventApi, UpdateEventFailure, type UpdateEventGateway } from './update-event-api.ts';
import { AndroidUpdateEventJournal, type UpdateEventJournal } from './update-event-journal.ts';
import { UpdateEventBody, UpdateEventProof, UpdateEventReceipt } from './update-event-records.ts';
import { UpdateEventSync, updateEventsAdmitted } from './update-event-sync.ts';
import { canonicalManifest, openUpdateScene } from './update-scene.testing.ts';

/**
 * Has the form of a digest and nothing more; it also stands in for receipt ids and for the second
 * half of a token.
 */
const digest = 'a'.repeat(64);
const time = '2026-05-01T10:00:00.123456Z';

/**
 * A valid event unless `change` breaks it. The change is spread last and so overrides the
 * defaults, and each call draws new ids, which keeps several events distinct.
 */
function eventJson(change: JsonObject = {}): JsonObject {
  return {
    schema_version: 1,
    intent_id: randomUUID(),
    cycle_id: randomUUID(),
    platform: 'flutter_android',
    channel: 'stable',
    event: 'offer_displayed',
    outcome: 'observed',
    attempt: 0,
    observed_at: time,
    from: null,
    target: { version_code: 2, sha256: digest },
    ...change,
  };
}

test('an event is taken only when it follows every rule', () => {
  // Not valid by itself: a failed download also needs a stage and a reason, which the cases below
  // add.
  const failed = { event: 'download_failed', outcome: 'failed', attempt: 1 };
  const good: JsonObject[] = [
    {},
    { ...failed, stage: 'transport', reason: 'size' },
    { event: 'download_progress', attempt: 10_000, progress_checkpoint: 75 },
    { event: 'update_checked', outcome: 'succeeded', from: { version_code: 1 } },
  ];
  // Each change must survive parsing and come out of `toJson` again.
  for (const change of good)
    expect(UpdateEventBody.fromJson(eventJson(change)).toJson()).toMatchObject(change);
  // Each case departs from the valid event so as to reach the message beside it. The checks run in
  // a fixed order, so a case that broke an earlier rule as well would show that rule's message.
  const bad: [JsonObject, string][] = [
    [{ more: 1 }, 'Invalid immutable update event'],
    [{ platform: 'flutter_web' }, 'Invalid immutable update event'],
    [{ event: 'constructor' }, 'Invalid immutable update event'],
    [{ event: 'update_checked', outcome: 'succeeded' }, 'Invalid Android update observation'],
    [{ attempt: 1 }, 'Invalid update event episode'],
    [{ event: 'download_started' }, 'Invalid update event episode'],
    [{ event: 'download_progress', attempt: 1, progress_checkpoint: 100 }, 'Invalid update event episode'],
    [{ event: 'download_progress', attempt: 1, progress_checkpoint: '25' }, 'Invalid update event episode'],
    [
      { ...failed, stage: 'installer', reason: 'installer_unavailable' },
      'Invalid update event failure dimension',
    ],
    [{ observed_at: '2026-02-30T10:00:00Z' }, 'Invalid update event timestamp'],
    [{ target: { version_code: 2 } }, 'Invalid update event release identity'],
  ];
  // The change is passed as a label, so a failing case can be told from the others.
  for (const [change, message] of bad)
    expect(() => UpdateEventBody.fromJson(eventJson(change)), JSON.stringify(change)).toThrow(message);
});

test('the shop takes events only when it says so in full', () => {
  const telemetry = { schema_version: 1, platforms: ['flutter_android'] };
  const admitted = { capabilities: { app_update_events: true }, update_telemetry: telemetry };
  expect(updateEventsAdmitted(admitted)).toBe(true);
  // An empty list, another platform, a name listed twice and a bare text are all refused. The last
  // would slip through a plain `includes`, which also works on strings.
  for (const platforms of [[], ['flutter_web'], ['flutter_android', 'flutter_android'], 'flutter_android'])
    expect(updateEventsAdmitted({ ...admitted, update_telemetry: { ...telemetry, platforms } })).toBe(false);
});

test('what happens during an update reaches the shop, and leaves the journal', async () => {
  const { platform, updates, shop } = await openUpdateScene();
  const controller = new BackgroundUpdateController(platform);
  const journal = new AndroidUpdateEventJournal(new AndroidBackgroundUpdateBridge(platform.channels));
  const api = new UpdateEventApi(new StoreApiRoutes(), shopOrigin.toString(), new BoundedHttp(platform.http));
  const clock = new FakeClock();
  const always = () => true;
  const sync = new UpdateEventSync(api, always, always, { journal, clock });
  await sync.configure(true);
  await controller.configure(canonicalManifest);
  await controller.check();
  // The update goes on after `check` returns, so the journal is not read until the phase says that
  // the package is ready.
  await expect.poll(async () => (await updates.status()).phase).toBe('ready');
  expect(await sync.offerDisplayed(digest.toUpperCase())).toBe(false);
  const sent: string[] = [];
  // Eight events are expected and at most four are read at a time, so six rounds leave room to
  // spare.
  for (let batch = 0; batch < 6; batch++) {
    // Read before waking, because events that the shop has answered leave the journal. The filter
    // below then keeps those that were answered in this round; one that still waits is counted
    // later, not twice.
    const { events } = await journal.pending(undefined);
    await sync.wake();
    sent.push(
      ...events
        .filter(({ intentId }) => shop.answered.find('update-events', intentId))
        .map(({ event }) => event),
    );
    // Lets the pause between two batches pass; without it the next wake would send nothing.
    await clock.advance(15_000);
  }
  // Order matters here. The three progress events fit the three checkpoints that an event can
  // name.
  expect(sent).toEqual([
    'update_checked',
    'update_attempted',
    'download_started',
    'download_progress',
    'download_progress',
    'download_progress',
    'download_received',
    'artifact_verified',
  ]);
  // Empty only if each event was acknowledged as well as sent.
  expect((await journal.pending(undefined)).events).toEqual([]);
  controller.dispose();
});

/**
 * A journal in memory that writes down the settings and cursors it was given.
 */
class ScriptedJournal implements UpdateEventJournal {
  events: UpdateEventBody[] = [];
  readonly settings: boolean[] = [];
  readonly cursors: (string | undefined)[] = [];
  async configure(enabled: boolean) {
    this.settings.push(enabled);
  }
  async pending(after: string | undefined) {
    this.cursors.push(after);
    // `findIndex` gives -1 for an undefined or unknown id, so the page starts at 0. After the
    // fourth of six events it starts at 4 and holds the last two.
    const from = this.events.findIndex(({ intentId }) => intentId === after) + 1;
    const events = this.events.slice(from, from + 4);
    return { events, unreadable: false, overflow: 0, coverageUnknown: 0 };
  }
  /**
   * Agrees but removes nothing, so a test with this journal gets ahead only by its cursor.
   */
  async acknowledge() {
    return true;
  }
  async recordUsableLaunch() {}
  async recordOfferDisplayed() {}
}

/**
 * Builds a sync around a gateway whose proof request fails whenever `answer` returns a failure.
 */
function open(answer: (event: UpdateEventBody) => UpdateEventFailure | undefined) {
  const clock = new FakeClock();
  const journal = new ScriptedJournal();
  const asked: string[] = [];
  const api: UpdateEventGateway = {
    async proof(event) {
      // Noted before the answer is known, so failed requests count too.
      asked.push(event.intentId);
      const failure = answer(event);
      if (failure) throw failure;
      // The proof lives for exactly fifteen minutes, the longest that the parser accepts.
      const proof = { token: `a.${digest}`, server_time: time, expires_at: '2026-05-01T10:15:00.123456Z' };
      return UpdateEventProof.fromJson({ schema_version: 1, payload_hash: event.payloadHash, proof }, event);
    },
    async send(event) {
      const { intentId: intent_id, payloadHash: payload_hash } = event;
      const receipt = { schema_version: 1, intent_id, payload_hash, receipt_id: digest, received_at: time };
      const state = { admission_state: 'committed', disposition: 'admitted', target: event.target.toJson() };
      return UpdateEventReceipt.fromJson({ ...receipt, ...state }, event, 201);
    },
  };
  const always = () => true;
  // A constant jitter makes the length of the pauses predictable.
  const sync = new UpdateEventSync(api, always, always, { journal, clock, jitter: () => 0.5 });
  return { clock, journal, sync, asked };
}

test('events go four at a time; one whose release the shop does not know waits alone', async () => {
  let unknown: string | undefined;
  const { clock, journal, sync, asked } = open(({ intentId }) =>
    intentId === unknown ? new UpdateEventFailure('update_target_unavailable', 409) : undefined,
  );
  journal.events = Array.from({ length: 6 }, () => UpdateEventBody.fromJson(eventJson()));
  const ids = journal.events.map(({ intentId }) => intentId);
  // Set only now, since the ids are random; the callback above reads the variable when it is
  // asked.
  unknown = ids[1];
  await sync.configure(true);
  // Two wakes at once and a third right after them must lead to one batch of four, without any
  // event asked for twice.
  await Promise.all([sync.wake(), sync.wake()]);
  await sync.wake();
  // The second event fails, yet the third and fourth are still asked for.
  expect(asked).toEqual(ids.slice(0, 4));
  clock.setWallClock(0); // which makes the pause no longer
  await clock.advance(15_000);
  await sync.wake();
  // The journal was read just twice, the second time from the fourth id on, so the event that
  // failed did not hold up the rest.
  expect([asked, journal.cursors]).toEqual([ids, [undefined, ids[3]]]);
});

test('after a failure it is quiet for longer and longer, or as long as the shop asks', async () => {
  let retryAfter: number | undefined = 600_000;
  const { clock, journal, sync, asked } = open(
    () => new UpdateEventFailure('update_rate_limited', 429, { retryAfter }),
  );
  // Ignores the cursor and returns a new event each time, so there is something to report at every
  // wake.
  journal.pending = async () => ({
    events: [UpdateEventBody.fromJson(eventJson())],
    unreadable: false,
    overflow: 0,
    coverageUnknown: 0,
  });
  await sync.configure(true);
  // The first pause is the ten minutes that the shop asks for. From the second round on it asks
  // for two days, and the expected pauses are the sync's own instead: they double from 30 seconds
  // and stay at 300.
  for (const seconds of [600, 30, 60, 120, 240, 300, 300]) {
    await sync.wake();
    const before = asked.length;
    // Stops one millisecond short of the pause, where a wake must not yet ask; the last
    // millisecond follows below.
    await clock.advance(seconds * 1000 - 1);
    await sync.wake();
    expect(asked.length, `${seconds}`).toBe(before);
    await clock.advance(1);
    retryAfter = 2 * 86_400_000;
  }
});

test('a refusal overtakes a consent, and reaches the phone even when the application ends', async () => {
  const { journal, sync } = open(() => undefined);
  // Neither call is awaited, so the refusal arrives while the consent is still under way.
  void sync.configure(true);
  void sync.configure(false);
  sync.dispose();
  await settle();
  // The phone hears only the refusal: the consent was overtaken before it reached the journal, and
  // `dispose` did not stop the refusal.
  expect([journal.settings, sync.enabled]).toEqual([[false], false]);
});
