/*
 * Drives the update controller through whole updates against a scene with a simulated shop, phone
 * and network. Each test sets the conditions, acts as the shopper would, and then polls until the
 * controller reports the expected phase. Much of the work runs beside the test, so states are
 * awaited rather than read once. Each controller is disposed at the end of its test.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { noteMovement } from '../../toolkit/spare-moment.ts';
import { BackgroundUpdateController } from './background-update-controller.ts';
import { canonicalManifest, openUpdateScene } from './update-scene.testing.ts';

async function open() {
  const scene = await openUpdateScene();
  const { platform, host } = scene;
  const controller = new BackgroundUpdateController(platform);
  // Passes the simulated device's state on to the controller, so that pausing and resuming the
  // device reaches it.
  platform.device.addListener(() => controller.lifecycle(platform.device.state));
  await controller.beginVisit();
  await controller.configure(canonicalManifest);
  // Refreshes before each look, so the phase compared is a newly fetched one.
  const reach = (phase: string) =>
    expect.poll(() => controller.refresh().then(() => controller.status.phase)).toBe(phase);
  return { ...scene, host, controller, reach };
}

test('on a connection that costs money the shopper is asked; then the installer opens by itself', async () => {
  const { controller, updates, reach } = await open();
  updates.conditions.metered = true;
  await controller.check();
  await reach('awaitingMeteredConsent');
  expect(controller.status).toMatchObject({ installedVersionCode: 1, enabled: true, metered: true });
  // The argument is the shopper's consent to the metered connection, which the phase above was
  // waiting for.
  await controller.download(true);
  expect(controller.errorCode).toBeUndefined();
  // The test never calls install; reaching version 2 shows that the installer was opened without
  // it.
  await expect.poll(() => controller.refresh().then(() => controller.status.installedVersionCode)).toBe(2);
  expect(controller.installRequested).toBe(false);
  controller.dispose();
});

test('a package that was ready before the visit must be installed; a missing permission is asked for first', async () => {
  const { controller, host, updates, reach } = await open();
  await controller.check();
  await reach('ready');
  // Becoming ready during the current visit does not yet make the update mandatory.
  expect([controller.status.verifiedReady, controller.mandatoryUpdate]).toEqual([true, false]);
  // Leaving and coming back while the package lies ready is what makes it mandatory.
  await host.device.change({ state: 'paused' });
  await host.device.change({ state: 'resumed' });
  await expect.poll(() => controller.mandatoryUpdate).toBe(true);
  updates.conditions.installAllowed = false;
  // The install can't go on without the permission, yet the polls below reach version 2 without a
  // second call to install.
  expect(await controller.install()).toBe('permission_required');
  // Back from the settings the wish is still known.
  await expect.poll(() => controller.status.installedVersionCode).toBe(2);
  await expect.poll(() => controller.mandatoryUpdate).toBe(false);
  controller.dispose();
});

test('a package that was swapped while the installer lay open is not installed', async () => {
  const { controller, host, updates, reach } = await open();
  await controller.check();
  await reach('ready');
  const { onInstaller } = updates;
  // The file is overwritten before the scene's own handler runs, so the swap falls between opening
  // the installer and its outcome.
  updates.onInstaller = (isOpen) => {
    if (isOpen) writeFileSync(join(host.folder.updates, 'service/package.apk'), 'another program');
    onInstaller(isOpen);
  };
  expect(await controller.install()).toBe('installer_opened');
  await reach('error');
  // The installed version is still 1, and the error code names the refusal.
  expect(controller.status).toMatchObject({ installedVersionCode: 1, errorCode: 'update_rejected' });
  controller.dispose();
});

test('what waits for the network goes on by itself; what the shopper has stopped waits for her', async () => {
  const { controller, host, updates, reach } = await open();
  // Slow enough for the download to be still under way when the network goes.
  updates.conditions.bytesPerSecond = 100_000;
  await controller.check();
  await reach('downloading');
  host.network.online = false;
  await reach('awaitingNetwork');
  host.network.online = true;
  await reach('downloading');
  await controller.pause();
  // A new check must not restart what was paused, nor report that as an error.
  await controller.check();
  expect(controller.status).toMatchObject({ phase: 'paused', errorCode: undefined });
  const { sha256 = '' } = controller.status.candidate ?? {};
  // The download to cancel is named by the digest of its candidate package.
  await controller.cancelDownload(sha256);
  await controller.check();
  // The count is back at 0, so nothing of the cancelled download is kept as progress, even after
  // another check.
  expect(controller.status).toMatchObject({ phase: 'cancelled', downloadedBytes: 0 });
  controller.dispose();
});

test('a package that breaks off again and again goes on where it was, until it is there', async () => {
  const { controller, shop, reach } = await open();
  // Plans the cut after 200,000 bytes for 100 answers, so one lucky retry does not get the package
  // through.
  shop.faults.plan('GET /apps/zelvora/*', { kind: 'cut-body', bytes: 200_000 }, 100);
  await controller.check();
  await reach('ready');
  controller.dispose();
});

test('a question for the newest release is answered also while its package is on its way', async () => {
  const { controller, updates, reach } = await open();
  // At 1,000 bytes a second the package is still arriving when the second check is made.
  updates.conditions.bytesPerSecond = 1000;
  await controller.check();
  await reach('downloading');
  const asked = Date.now();
  await controller.check();
  await controller.refresh();
  expect(controller.status.phase).toBe('downloading');
  // A check time not earlier than the moment of asking proves that the second check was answered,
  // not just skipped because of the running download.
  expect(controller.status.checkedAt).toBeGreaterThanOrEqual(asked);
  controller.dispose();
});

test('a download is followed while the shopper moves the screen too', async () => {
  const { platform, updates } = await openUpdateScene();
  updates.conditions.bytesPerSecond = 1000;
  // Time moves only when the test advances it, so the next status question comes from the
  // controller's own timing.
  const clock = new FakeClock();
  const controller = new BackgroundUpdateController(platform, clock);
  await controller.beginVisit();
  await controller.configure(canonicalManifest);
  await controller.check();
  await expect.poll(() => controller.refresh().then(() => controller.status.phase)).toBe('downloading');
  // Set only after the download has begun, so the status calls made by the polling above don't
  // count.
  const calls = vi.spyOn(platform.channels, 'invoke');
  // Reports a movement of the screen just before time goes on; the status must still be asked for
  // within the next two seconds.
  noteMovement();
  await clock.advance(2000);
  expect(calls).toHaveBeenCalledWith('zelvora/updates', 'status');
  controller.dispose();
});
