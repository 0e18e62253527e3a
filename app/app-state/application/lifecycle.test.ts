/*
 * Exercises the app state through a whole scene with a simulated shop, phone and clock: settings,
 * the way back through tabs, touch feedback, the device report, returning to the foreground and
 * preparing an account merge. Each test gets its own started scene. Most checks compare the paths
 * the shop was asked for, so earlier requests are taken off the record before the step under test.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { HostError } from '../../platform/platform.ts';
import { HubScene } from '../hub-scene.testing.ts';

let scene: HubScene;
beforeEach(async () => {
  scene = new HubScene();
  await scene.start();
});
afterEach(() => scene.dispose());

test('settings are kept; what is no setting is ignored', async () => {
  const { state } = scene;
  const { settings } = state;
  const all = () => [
    settings.audioEnabled,
    settings.hapticsEnabled,
    settings.reducedMotion,
    settings.navigationMode,
  ];
  expect(all()).toEqual([false, true, false, 'full']);
  await settings.setPreference('feedback.audio', true);
  await settings.setPreference('feedback.haptics', false);
  await settings.setPreference('accessibility.reduced_motion', true);
  // The cast gets a name past the type check that is no setting; welcomed must still be false
  // below.
  await settings.setPreference('welcomed' as never, true);
  await settings.setNavigationMode('compact');
  // An unknown mode is ignored, so 'compact' from the line before stays.
  await settings.setNavigationMode('tabs');
  expect([all(), settings.welcomed]).toEqual([[true, false, true, 'compact'], false]);
  await settings.finishWelcome();
  expect(scene.restart().settings.welcomed).toBe(true);
});

test('tabs lead back the way they came', () => {
  const { state } = scene;
  const visit = (...tabs: (0 | 1 | 2 | 3 | 4 | 'back')[]) =>
    tabs.map((tab) => {
      if (tab === 'back') state.backToPreviousTab();
      else state.selectTab(tab);
      return state.tab;
    });
  // The way back from 3 leads over 2 to the starting tab 0, where a further step stays put.
  expect(visit(2, 3, 'back', 'back', 'back')).toEqual([2, 3, 2, 0, 0]);
  // Returning to 1 drops its earlier place on the way: back leads to 2 and then straight to 0, not
  // to 1 again.
  expect(visit(1, 2, 1, 'back', 'back')).toEqual([1, 2, 1, 2, 0]);
  // Choosing 0 ends the way, so back does not lead to 4.
  expect(visit(4, 0, 'back')).toEqual([4, 0, 0]);
});

test.each<[string, () => boolean, readonly string[]]>([
  ['plays its own cue', () => true, []],
  ['has no cues', () => false, ['light']],
  [
    'refuses',
    () => {
      throw new HostError('busy');
    },
    [],
  ],
])('a phone that %s', async (_, answer, expected) => {
  const played: string[] = [];
  // Records only the plain fallback. The list stays empty both when the phone plays its own cue
  // and when it refuses; 'light' is the strength for 'add'.
  scene.hub.platform.device.haptic = (strength) => played.push(strength);
  scene.phone.host.channels.answer('zelvora/platform', { interactionFeedback: answer });
  scene.state.feedback('add');
  await scene.settle();
  expect(played).toEqual(expected);
});

describe('the report about the phone', () => {
  const day = 86_400_000;
  // Taking the requests also empties the record, so each count covers the time since the one
  // before.
  const reports = () => scene.takeAsked().filter((path) => path === '/account/device-report').length;
  const comeBack = async () => {
    scene.state.lifecycle(true);
    await scene.settle();
    return reports();
  };
  beforeEach(async () => {
    scene.capabilities.telemetry = true;
    // Accepts a report only with exactly seven members, which also guards against extra ones.
    scene.shop.on('/app-api/account/device-report', ({ body }) => ({
      body: { accepted: Object.keys(JSON.parse(body)).length === 7 },
    }));
    // The capability takes effect only once the bootstrap has been read again.
    await scene.state.refreshHome();
    scene.takeAsked();
  });

  test('goes out once a day for an account', async () => {
    // Without an account the call ends before it counts as a try, so the sign-in right after can
    // report at once.
    expect(await comeBack()).toBe(0);
    await scene.signIn();
    expect(reports()).toBe(1);
    scene.clock.setWallClock(scene.clock.now() + day - 1000);
    // The restart drops the time of the last try, which leaves the stored time of the last report
    // as the only thing holding back.
    scene.restart();
    await scene.start();
    expect(await comeBack()).toBe(0);
    // Completes the day. Being turned away one second earlier did not count as a try, so no
    // quarter of an hour has to pass.
    await scene.settle(1000);
    expect(await comeBack()).toBe(1);
  });

  test('does not wait for the day on which a wrong clock sent the last one', async () => {
    scene.clock.setWallClock(scene.clock.now() + 400 * day);
    await scene.signIn();
    expect(reports()).toBe(1);
    // The stored time now lies 400 days ahead. Its distance exceeds a day, so the report is due; a
    // signed difference would block it for over a year.
    scene.clock.setWallClock(scene.clock.now() - 400 * day);
    scene.restart();
    await scene.signIn();
    expect(reports()).toBe(1);
  });

  test('waits a quarter of an hour when the phone does not tell everything', async () => {
    // One member of seven is not enough: nothing is posted, yet the try counts and starts the
    // wait.
    scene.phone.host.channels.answer('zelvora/platform', { deviceReport: () => ({ abi: 'arm64-v8a' }) });
    await scene.signIn();
    expect(reports()).toBe(0);
    scene.phone.host.channels.answer('zelvora/platform', {
      deviceReport: () =>
        Object.fromEntries(
          ['version_code', 'sdk_int', 'manufacturer', 'model', 'abi', 'ram_class', 'form_factor'].map(
            (name) => [name, 1],
          ),
        ),
    });
    await scene.settle(800_000);
    expect(await comeBack()).toBe(0);
    // Together with the 800,000 ms before, this reaches the limit of 900,000 ms, at which the next
    // try is allowed.
    await scene.settle(100_000);
    expect(await comeBack()).toBe(1);
  });
});

test('coming back renews the screen and the account', async () => {
  await scene.signIn();
  scene.state.lifecycle(false);
  await scene.settle(1000);
  scene.takeAsked();
  scene.state.lifecycle(true);
  await scene.settle(400);
  // Sorted, because the order in which the requests leave is not part of the promise.
  expect(scene.takeAsked().sort()).toEqual(['/account/profile', '/bootstrap', '/products']);
});

test('coming back to a phone whose clock was set back asks the shop as ever', async () => {
  scene.bootstrap.carousels = [];
  await scene.state.refreshHome();
  scene.clock.setWallClock(scene.clock.now() - 86_400_000);
  scene.state.lifecycle(false);
  // An hour away after setting the clock back a day leaves it about 23 hours behind the last
  // reading, and the bootstrap must be asked for even so.
  await scene.settle(3_600_000);
  scene.takeAsked();
  scene.state.lifecycle(true);
  await scene.settle();
  expect(scene.takeAsked()).toContain('/bootstrap');
});

test('accounts are merged only when the shop knows everything', async () => {
  // Gives the status of the refusal, or undefined when the merge may go ahead.
  const failure = () => scene.state.prepareAccountMerge().catch((error: { status: number }) => error.status);
  expect(await failure()).toBe(401);
  Object.assign(scene.capabilities, { cloud_cart: true, cloud_favorites: true });
  scene.shop.on('/app-api/account/favorites', { body: { items: [], revision: 1 } });
  scene.shop.on('/app-api/cart', { body: { items: [], revision: 1, cart_token: 'token' } });
  await scene.state.refreshHome();
  await scene.signIn();
  expect(await failure()).toBeUndefined();
  // The cart can no longer be stored, so the quantity set below stays unknown to the shop and the
  // merge is refused with 409.
  scene.shop.on('/app-api/cart', 503);
  const [product] = scene.state.products;
  if (product) scene.state.setQuantity(product, 1);
  expect(await failure()).toBe(409);
});
