import { expect, test, vi } from 'vitest';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { ZvNativeFeedback } from '../../../design/native-feedback.ts';
import { plainLook } from '../../../design/theme/plain-look.testing.ts';
import { BackgroundUpdateController } from '../background-update-controller.ts';
import { canonicalManifest, openUpdateScene } from '../update-scene.testing.ts';
import { UpdateService } from '../update-service.ts';
import { TransferRate } from './transfer-rate.ts';
import { UpdateScreenState } from './update-screen-state.ts';

/** The screen of a phone that has found version 2, on a connection that costs money. */
async function open() {
  const scene = await openUpdateScene({ bytes: 3_000_000 });
  const { platform } = scene;
  scene.updates.conditions.metered = true;
  const controller = new BackgroundUpdateController(platform);
  await controller.beginVisit();
  await controller.configure(canonicalManifest);
  const questions: string[] = [];
  const context = { mounted: true, isCurrent: true, toasts: undefined, device: platform.device };
  const state = new UpdateScreenState(
    {
      manifestUri: canonicalManifest,
      controller,
      ownsController: true,
      mandatory: false,
      selectedSha: undefined,
    },
    {
      context,
      place: { mayAnimate: true, applicationState: 'resumed' },
      feedback: new ZvNativeFeedback(undefined, () => plainLook),
      clock: new FakeClock(),
      createService: () => new UpdateService(platform),
      events: () => undefined,
      askConnection: async ({ size }) => {
        questions.push(size);
        return true;
      },
      askDiscard: async (fileName) => {
        questions.push(fileName);
        return true;
      },
    },
  );
  await state.check();
  await expect.poll(() => controller.refresh().then(() => state.candidate?.versionCode)).toBe(2);
  /** Pauses the application's own download as soon as something has arrived. */
  const pauseMidway = async () => {
    const stop = () => {
      if (state.manualActive && (state.manualProgress?.progress ?? 0) > 0) state.pause();
    };
    state.addListener(stop);
    await state.prepareManually();
    state.removeListener(stop);
  };
  return { ...scene, state, controller, questions, pauseMidway };
}

test('what the application fetches itself can be paused, goes on from there and ends with the installer', async () => {
  const { state, controller, questions, pauseMidway } = await open();
  await pauseMidway();
  expect([state.manualActive, state.resumesManual, state.errorText]).toEqual([false, true, undefined]);
  const arrived = state.manualProgress?.progress ?? 0;
  const seen: number[] = [];
  state.addListener(() => {
    if (state.manualProgress?.phase === 'downloading') seen.push(state.manualProgress.progress);
  });
  await state.prepareManually();
  expect(seen[0]).toBeGreaterThanOrEqual(arrived);
  expect([state.info, state.errorText]).toEqual(['فایل بررسی شد و برای نصب آماده است.', undefined]);
  expect(questions).toEqual(['۲٫۹ مگابایت', '۲٫۹ مگابایت']);
  await expect.poll(() => controller.refresh().then(() => controller.status.installedVersionCode)).toBe(2);
  expect(state.info, 'nothing waits for its installation any more').toBeUndefined();
  state.dispose();
});

test('a download that was given up leaves nothing behind, and none is given up unseen', async () => {
  const { state, controller, questions, pauseMidway } = await open();
  await pauseMidway();
  const refresh = vi.spyOn(controller, 'refresh').mockResolvedValue();
  await state.discard();
  expect(state.errorText).toBe('دریافت فایل قطع شد. بخش دریافت‌شده حفظ می‌شود؛ دوباره تلاش کنید.');
  refresh.mockRestore();
  await state.discard();
  expect(questions.at(-1)).toBe('zelvora-1-2.zvl.gz'); // the patch is what was coming
  expect([state.status.phase, state.manualCandidate, state.errorText]).toEqual([
    'cancelled',
    undefined,
    undefined,
  ]);
  expect(state.info).toBe('دریافت لغو شد. هر زمان خواستید می‌توانید از ابتدا دریافت کنید.');
  state.dispose();
});

test('two taps in a row ask one question and begin one download', async () => {
  const { state, controller, questions } = await open();
  const install = vi.spyOn(controller, 'install');
  await Promise.all([state.download(), state.download(), state.prepareManually()]);
  expect([questions, state.errorText]).toEqual([['۲٫۹ مگابایت'], undefined]);
  await Promise.all([state.install(), state.install()]);
  expect(install).toHaveBeenCalledTimes(1);
  state.dispose();
});

test('one more tap while the installer opens does not say that it failed', async () => {
  const { state, controller, updates } = await open();
  updates.conditions.installerMs = 60_000;
  updates.conditions.metered = false;
  await expect.poll(() => controller.refresh().then(() => state.ready)).toBe(true);
  await state.install();
  const { info } = state;
  expect(info).toContain('نصب را در پنجرهٔ Android تأیید کنید.');
  await state.install();
  expect(state.info).toBe(info);
  state.dispose();
});

test('the rate is measured over half a second at least, and forgotten after five without news', async () => {
  const clock = new FakeClock();
  const expired = vi.fn();
  const rate = new TransferRate(clock, expired);
  const event = (progress: number, total = 10_000) => ({
    phase: 'downloading' as const,
    progress,
    total,
    wroteBytes: true,
  });
  rate.observe(event(0), undefined);
  await clock.advance(499);
  rate.observe(event(400), event(0));
  expect(rate.value).toBeUndefined();
  await clock.advance(501);
  rate.observe(event(2000), event(400));
  expect(rate.value).toBe(2000);
  await clock.advance(5000);
  expect([rate.value, expired.mock.calls.length]).toEqual([undefined, 1]);
  rate.observe(event(10, 50), event(2000));
  await clock.advance(600);
  rate.observe(event(5, 50), event(10, 50));
  expect(rate.value).toBeUndefined();
});
