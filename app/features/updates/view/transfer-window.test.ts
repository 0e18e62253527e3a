/*
 * Tests the native progress window, and the file name and time texts, against a hand-made screen
 * and feedback. open() builds both and records the panels sent and the tokens closed. A test
 * states its wish with want(), then draw() syncs the window and waits for the frame in which it
 * updates. The last cases call the text functions directly, without a window.
 */
import { expect, test, vi } from 'vitest';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import type { ZvNativeFeedback } from '../../../design/native-feedback.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { BackgroundUpdateStatus, type UpdateCandidate } from '../background-update-status.ts';
import { UpdateDelta } from '../update-delta.ts';
import { TransferRate } from './transfer-rate.ts';
import { fileNameOf, timeLeftText } from './transfer-view.ts';
import { TransferWindow } from './transfer-window.ts';
import type { UpdateScreenState } from './update-screen-state.ts';

const sha256 = 'a'.repeat(64);
const candidate: UpdateCandidate = {
  versionCode: 2,
  versionName: '2',
  minSdk: 1,
  bytes: 2000,
  sha256,
  apkUrl: 'https://zelvora.example/apps/zelvora-2.apk',
  deltas: [],
  releaseNotes: undefined,
};

function open({ isShown = true } = {}) {
  const sent: { readonly token: number; readonly caption: string; readonly detail: string }[] = [];
  const closed: number[] = [];
  // Raised before it is handed out, so the first window gets 7 and 6 can serve as the token of an
  // older one.
  let token = 6;
  const feedback = {
    progressHandler: undefined as ZvNativeFeedback['progressHandler'],
    nextToken: () => ++token,
    progress: async (panel: (typeof sent)[number]) => {
      sent.push(panel);
      return isShown;
    },
    // push() returns the new length, so recording the token also makes the answer true.
    closeProgress: async (closing: number) => closed.push(closing) > 0,
  };
  // 500 of 2000 bytes make the 25% expected below. No manual transfer runs, so speed and time are
  // taken from the status as they stand.
  const screen = {
    status: new BackgroundUpdateStatus({
      phase: 'downloading',
      candidate,
      downloadedBytes: 500,
      totalBytes: 2000,
      bytesPerSecond: 100,
      etaSeconds: 15,
    }),
    candidate,
    transferring: true,
    ready: false,
    discarding: false,
    isMounted: true,
    isTopmost: true,
    isInForeground: true,
    manualRate: new TransferRate(new FakeClock(), () => undefined),
    // want() calls this, but nothing is redrawn here, so each test has to call draw() itself.
    notifyListeners: () => undefined,
    discard: vi.fn(async () => undefined),
  };
  // Both objects hold just a part of the real interfaces, hence the casts. A member that
  // TransferWindow starts to read must be added above, as the compiler will not ask for it.
  const window = new TransferWindow(
    screen as unknown as UpdateScreenState,
    feedback as unknown as ZvNativeFeedback,
  );
  // sync() puts the update off until after a frame, so this waits for one too; the extra turn lets
  // the window handle the answer of progress().
  const draw = async () => {
    window.sync();
    await new Promise<void>(afterFrame);
    await Promise.resolve();
  };
  return { window, screen, feedback, sent, closed, draw };
}

test('the window tells how far the download is, and its cancel button asks for the download to be given up', async () => {
  const { window, screen, feedback, sent, closed, draw } = open();
  window.want(sha256);
  await draw();
  expect(sent).toMatchObject([
    {
      token: 7,
      title: 'دریافت به‌روزرسانی',
      file: 'zelvora-2.apk',
      caption: '۲۵٪  ·  ۵۰۰ بایت از ۲٫۰ کیلوبایت',
      detail: '۱۰۰ بایت بر ثانیه   ·   حدود ۱۵ ثانیه مانده',
    },
  ]);
  feedback.progressHandler?.('cancelProgress', 6); // an older window
  expect([screen.discard.mock.calls.length, closed]).toEqual([0, []]);
  // The token fits, the page is on top and the same package is still in transfer, so the window
  // closes and the download is discarded once.
  feedback.progressHandler?.('cancelProgress', 7);
  expect([screen.discard.mock.calls.length, closed]).toEqual([1, [7]]);
  expect(feedback.progressHandler).toBeUndefined();
});

test('it closes when the shopper looks at something else, and is not offered where the phone has none', async () => {
  const seen = open();
  seen.window.want(sha256);
  await seen.draw();
  // The package is still wanted, so sync() schedules an update as before; that update finds the
  // page covered and closes the window instead of sending a second panel.
  seen.screen.isTopmost = false;
  await seen.draw();
  expect([seen.closed, seen.sent.length]).toEqual([[7], 1]);
  // progress() answers false here, which the window takes as a phone that cannot show it.
  const missing = open({ isShown: false });
  missing.window.want(sha256);
  await missing.draw();
  expect(missing.window.isUnavailable).toBe(true);
});

// A total of 2000 equals the package's size and names the package. A total of 30 points to a
// patch, which has a name only if no second one has that size.
test.each([
  ['the package', 2000, 1, 'zelvora-2.apk'],
  ['the patch that comes', 30, 1, 'one.zvl.gz'],
  ['one of two patches of the same size', 30, 2, 'بستهٔ کم‌حجم'],
])('the file is %s', (_, total, patches, expected) => {
  const delta = new UpdateDelta({
    fromVersionCode: 1,
    fromSha256: sha256,
    sha256,
    bytes: 30,
    url: 'https://zelvora.example/apps/one.zvl.gz',
  });
  // The copies are the same patch repeated, so only their number decides between the file name and
  // the general words.
  const manualCandidate = { ...candidate, deltas: Array.from({ length: patches }, () => delta) };
  const state = {
    status: new BackgroundUpdateStatus({ installedVersionCode: 1 }),
    manualActive: true,
    resumesManual: false,
    manualCandidate,
    manualProgress: { phase: 'downloading' as const, progress: 1, total, wroteBytes: true },
    manualRate: new TransferRate(new FakeClock(), () => undefined),
  };
  expect(fileNameOf(state, candidate)).toBe(expected);
});

test('from a minute on, the time left is told in minutes', () => {
  expect([59, 60, 61].map(timeLeftText)).toEqual(['۵۹ ثانیه', '۱ دقیقه', '۲ دقیقه']);
});
