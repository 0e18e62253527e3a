/*
 * Runs the offer state against a real page stack and test preferences, with a bare notifier in the
 * controller's place. `open` stores an earlier offer, attaches the state and waits until a dialog
 * could have appeared. A case then looks whether the first page is still on top, or answers,
 * notifies or changes the settings and settles again. Time stands still, so the day's limit can be
 * tested to the millisecond.
 */
import { expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../../../host/test-platform.testing.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import type { BackgroundUpdateController } from '../background-update-controller.ts';
import { BackgroundUpdateStatus, type UpdateCandidate } from '../background-update-status.ts';
import { DirectUpdateOfferState } from './direct-offer.ts';

const day = 86_400_000;
/**
 * A hundred days from zero, so that a day can be taken off and the moment stays well above 0;
 * below 1 it would count as undated.
 */
const now = 100 * day;
const keys = ['app.direct.last_foreground_offer', 'app.direct.last_foreground_offer_at'] as const;

function release(versionCode: number): UpdateCandidate {
  // The digest follows from the version, so two calls with 120 describe the same release: 61 zeros
  // and then 120.
  const sha256 = String(versionCode).padStart(64, '0');
  return {
    versionCode,
    versionName: `${versionCode}`,
    minSdk: 1,
    bytes: 1,
    sha256,
    apkUrl: '',
    deltas: [],
    releaseNotes: undefined,
  };
}

async function open(
  offers: { version?: number; at?: number } = {},
  phase: 'available' | 'downloading' = 'available',
) {
  const { platform, dispose } = createTestPlatform();
  const { preferences } = platform;
  if (offers.version !== undefined) await preferences.setInt(keys[0], offers.version);
  if (offers.at !== undefined) await preferences.setInt(keys[1], offers.at);
  const candidate = release(120);
  // Carries just what the cases need. Fields such as `busy` or `mandatoryUpdate` are absent and
  // read as false, an absent `errorCode` as no error. Both moments are `now`, so the age of an
  // offer is simply `now - at`.
  const controller = Object.assign(new ChangeNotifier(), {
    status: new BackgroundUpdateStatus({ phase, candidate, installedVersionCode: 100, enabled: true }),
    visitStartedAt: now,
    offerTime: now,
    installAfterActiveDownload: vi.fn(async () => undefined),
  });
  const stack = new PageStackController({ view: () => null });
  const onDownload = vi.fn(async () => undefined);
  const settings = {
    enabled: true,
    preferences,
    controller: controller as unknown as BackgroundUpdateController,
    onDownload,
  };
  // The dialog is an empty page on the same stack, so an offer shows in that the top is no longer
  // the first page.
  const offer = new DirectUpdateOfferState(settings, stack, { applicationState: 'resumed' }, () =>
    stack.open<boolean>({ kind: 'dialog', view: () => null }),
  );
  const stop = offer.attach();
  // A look comes one frame after it was asked for, and a dismissal takes a frame too; three leave
  // room for the promises in between.
  const settle = async () => {
    for (let turn = 0; turn < 3; turn++) await new Promise<void>(afterFrame);
  };
  await settle();
  const end = async () => {
    stop();
    await dispose();
  };
  return { controller, stack, onDownload, preferences, offer, settings, settle, end };
}

// Each row holds a stored offer and whether 120 is offered now. Rows two and three differ by one
// millisecond: an age of exactly `day` is due, `day - 1` is not.
test.each<[string, { version?: number; at?: number }, boolean]>([
  ['a release never offered', {}, true],
  ['one offered 24 hours before the visit', { version: 120, at: now - day }, true],
  ['one offered later than that', { version: 120, at: now - day + 1 }, false],
  ['one older than the last offer', { version: 121, at: 1 }, false],
  ['one newer than the last offer', { version: 119, at: now }, true],
  ['one offered in the future', { version: 120, at: now + 1 }, false],
])('%s', async (_, offers, isOffered) => {
  const { stack, preferences, end } = await open(offers);
  expect(stack.top.isFirst).toBe(!isOffered);
  // What was offered, or can't be dated, is dated now.
  if (isOffered || (offers.at ?? 0) > now) expect(preferences.getInt(keys[1])).toBe(now);
  await end();
});

test('what the shopper accepts is downloaded, or installed after the running download; once in a visit', async () => {
  const first = await open();
  first.stack.pop(true);
  await first.settle();
  expect(first.onDownload.mock.calls).toEqual([[release(120).sha256]]);
  // The same version in the same visit: the state still remembers both, so another notice opens
  // nothing.
  first.controller.notifyListeners();
  await first.settle();
  expect(first.stack.top.isFirst).toBe(true);
  await first.end();
  // A download that already runs needs no word to begin, so the same yes asks for the installation
  // after it.
  const second = await open({}, 'downloading');
  second.stack.pop(true);
  await second.settle();
  expect(second.controller.installAfterActiveDownload).toHaveBeenCalledOnce();
  expect(second.onDownload).not.toHaveBeenCalled();
  await second.end();
});

test('an offer goes when the shopper may no longer be asked', async () => {
  const { stack, offer, settings, onDownload, settle, end } = await open();
  expect(stack.top.isFirst).toBe(false);
  // This dialog does not watch the offer itself, so it is the state that has to close it, a frame
  // later.
  offer.update({ ...settings, enabled: false });
  await settle();
  expect([stack.top.isFirst, onDownload.mock.calls.length]).toEqual([true, 0]);
  await end();
});
