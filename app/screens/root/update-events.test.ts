/*
 * Checks when the launch event is told and how consent and availability behave, using a real root
 * scene and a fake sync that counts launches. The tests change the hub, the gates or the update
 * service directly and then call UpdateEvents themselves. Most of what they guard is timing: what
 * must hold before a promise settles, and what must not happen twice.
 */
import { expect, test } from 'vitest';
import { deferred } from '../../base/deferred.ts';
import { settle } from '../../base/fake-clock.testing.ts';
import type { UpdateEventSync } from '../../features/updates/update-event-sync.ts';
import { RootScene } from './root-scene.testing.ts';
import { UpdateEvents } from './update-events.ts';

/** What the bootstrap says where the shop takes events. */
const admitted = {
  capabilities: { app_update_events: true },
  update_telemetry: { schema_version: 1, platforms: ['flutter_android'] },
};

/** Takes events as soon as it is told to. */
class Sync {
  enabled = false;
  readonly disposed = false;
  launches = 0;
  /**
   * Left open until a test resolves it, which stands for a phone that is slow to store the launch.
   */
  readonly written = deferred<boolean>();
  async configure(enabled: boolean) {
    this.enabled = enabled;
  }
  async wake() {}
  usableLaunch() {
    this.launches++;
    return this.written.promise;
  }
}

test('a launch is told once, in a frame in which the application can be used', async () => {
  const scene = await new RootScene().open();
  const sync = new Sync();
  const events = new UpdateEvents(scene.root, scene.preferences, sync as unknown as UpdateEventSync);
  // Set directly because configure is not called here, and tellLaunch does nothing while the sync
  // is disabled.
  sync.enabled = true;
  scene.hub.clientSupport.set({ isHeld: true });
  events.tellLaunch();
  await settle();
  expect(sync.launches).toBe(0);
  scene.hub.clientSupport.set({ isHeld: false });
  // Whoever was here lately sees the store at once, though an update may still come first.
  scene.hub.clientSupport.showPendingVisit = false;
  Object.assign(scene.root.updateService ?? {}, { visitPending: true });
  events.tellLaunch();
  await settle();
  expect(sync.launches).toBe(0);
  Object.assign(scene.root.updateService ?? {}, { visitPending: false });
  // The first notice claims the telling. The second comes while the write is open and the third
  // before its answer has been taken in, so both are turned away and the count stays at 1.
  for (let notice = 0; notice < 3; notice++) {
    events.tellLaunch();
    await settle();
    // The phone is slow to write it down.
    if (notice === 1) sync.written.resolve(true);
  }
  expect(sync.launches).toBe(1);
});

test('no launch is recorded while an update comes first', async () => {
  const { root, hub, preferences } = await new RootScene().open();
  const events = new UpdateEvents(root, preferences, new Sync() as unknown as UpdateEventSync);
  // Availability is read from the bootstrap on each call, so admission given after construction
  // counts. The sync may stay disabled, as mayRecordLaunch does not ask it.
  Object.assign(hub.bootstrap, admitted);
  expect(events.mayRecordLaunch).toBe(true);
  Object.assign(root.updateService ?? {}, { mandatoryUpdate: true });
  // Brings the gates up to date after the assignment, since the lock is read from them.
  root.gates.sync();
  expect(events.mayRecordLaunch).toBe(false);
});

test('a refusal holds before it is stored, and at the next start', async () => {
  const { root, preferences } = await new RootScene().open();
  const sync = new Sync();
  const events = new UpdateEvents(root, preferences, sync as unknown as UpdateEventSync);
  sync.enabled = true;
  // Not awaited yet: the next line must already see the refusal, which setConsent applies before
  // its first wait.
  const saved = events.setConsent(false);
  expect([events.consent, sync.enabled]).toEqual([false, false]);
  await saved;
  // A new instance reads the stored preference in its constructor, as the next start would.
  expect(new UpdateEvents(root, preferences, sync as unknown as UpdateEventSync).consent).toBe(false);
});

test('the choice is offered as soon as the shop takes events, also to whoever refused them', async () => {
  const { root, hub, preferences } = await new RootScene().open();
  await preferences.setBool('privacy.update_events', false);
  const events = new UpdateEvents(root, preferences, new Sync() as unknown as UpdateEventSync);
  const told: boolean[] = [];
  events.addListener(() => told.push(events.isAvailable));
  Object.assign(hub.bootstrap, admitted);
  await events.configure();
  // The second call finds availability unchanged and must not notify again, so the list holds a
  // single true.
  await events.configure();
  expect(told).toEqual([true]);
});
