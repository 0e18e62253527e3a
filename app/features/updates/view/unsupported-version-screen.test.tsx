/*
 * Renders the lock screen for version 1 and checks when a found package turns it into the update
 * screen. show() joins a scripted phone to a real update controller, while the support controller
 * is a plain notifier with fixed fields whose projection is parsed from the shop's answer. The
 * tests press the check button and take the download button as the sign of a way out.
 */
import { expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { JsonObject } from '../../../base/json.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { BackgroundUpdateController } from '../background-update-controller.ts';
import type { ClientSupportController } from '../client-support/client-support-controller.ts';
import { ClientSupportProjection } from '../client-support/client-support-projection.ts';
import { DistributionPolicy } from '../distribution-policy.ts';
import { UnsupportedVersionScreen } from './unsupported-version-screen.tsx';
import { ScriptedPhone } from './update-screen-scene.testing.tsx';

/**
 * The installed version 1 lies below the minimum of 2, and 2 is also the latest, so version 2 is
 * the one that can end the lock.
 */
const locked: JsonObject = {
  schema: 1,
  distribution: 'direct',
  installed_version_code: 1,
  latest_version_code: 2,
  minimum_supported_version_code: 2,
  status: 'unsupported_version',
  update_source: 'direct',
};

/** Version 1, which the shop no longer serves; `answer` is its last word, if it could be asked. */
async function show(status: JsonObject, answer?: JsonObject, hasManifest = true) {
  const phone = new ScriptedPhone(status);
  const { channels, device } = phone;
  const updates = new BackgroundUpdateController(phone);
  // The fields sit on a real notifier because the screen subscribes to it. requiresUpdate is
  // fixed, so the cases differ only in what the phone and the shop say.
  const controller = Object.assign(new ChangeNotifier(), {
    projection: ClientSupportProjection.parse(answer, 1, 1000),
    failure: answer ? undefined : 'connection',
    loading: false,
    installed: undefined,
    requiresUpdate: true,
  }) as unknown as ClientSupportController;
  // Only the channels and the device are filled in; a component that reads more of the
  // application's state here would find it undefined.
  const hub = { platform: { channels, device } } as unknown as AppState;
  const { screen } = await renderPage(
    <UnsupportedVersionScreen
      controller={controller}
      policy={new DistributionPolicy({ distribution: 'direct', directUpdates: true, verified: true })}
      updates={updates}
      hasManifest={hasManifest}
      onRetry={async () => undefined}
    />,
    device,
    (pages) => <TestHub hub={hub}>{pages}</TestHub>,
  );
  return { screen, phone, updates };
}

// show() parses the shop's answer with 1000, and checked_at is set against that: a check at 1000
// counts, one at 999 came too early. The third case has the right time but a service that is
// switched off.
test.each([
  ['as the shop names it', locked, { checked_at: 1000 }, true],
  ['which was found before the shop answered', locked, { checked_at: 999 }, false],
  ['by a service that is off', locked, { checked_at: 1000, enabled: false }, false],
])('a package is found, %s', async (_, answer, status, isWayOut) => {
  const { screen, phone } = await show(status, answer);
  const check = screen.getByRole('button', { name: 'بررسی فایل به‌روزرسانی' });
  await check.click();
  // The click starts the check without waiting for it, so the test polls until the phone has
  // received the call.
  await expect.poll(() => phone.methods).toContain('check');
  const download = screen.getByRole('button', { name: 'دریافت نسخهٔ تازه' });
  await (isWayOut ? expect.element(download).toBeVisible() : expect.element(check).toBeEnabled());
  // elements() counts at once without waiting, so it has to follow the line that waits for the
  // page to settle.
  expect(download.elements().length).toBe(isWayOut ? 1 : 0);
});

test('without a place where releases are announced there is nothing to check', async () => {
  // No check is ever made here: the missing manifest alone disables the button and brings up the
  // failure text.
  const { screen } = await show({}, locked, false);
  await expect.element(screen.getByRole('button', { name: 'بررسی فایل به‌روزرسانی' })).toBeDisabled();
  await expect
    .element(screen.getByText('بررسی فایل کامل نشد. اتصال را بررسی کنید و دوباره تلاش کنید.'))
    .toBeVisible();
});
