/*
 * Plays the phone with plain functions on one channel of a test platform and checks how their
 * answers, errors and reports come out of `ZvNativeFeedback`. `connect` builds both ends for a
 * test and leaves the platform in `phone`, where the hook after each test finds it to dispose of
 * it. The look is a constant dark one, so that the colours sent can be compared as plain numbers.
 */
import { afterEach, expect, test } from 'vitest';
import { createTestPlatform, type TestPlatform } from '../../host/test-platform.testing.ts';
import { HostError, type HostValue } from '../platform/platform.ts';
import { ZvNativeFeedback } from './native-feedback.ts';
import type { PageLook } from './theme/page-look.ts';
import type { ViewContext } from './view-context.ts';

const channel = 'zelvora/native_feedback';
const look: PageLook = {
  brightness: 'dark',
  surface: 0xff151d2d,
  onSurface: 0xfff5f5f7,
  primary: 0xff82b4ff,
  onPrimary: 0xff141925,
  reducedMotion: true,
};
const inSight: ViewContext = { mounted: true, isCurrent: true, toasts: undefined, device: undefined };

let phone: TestPlatform | undefined;
afterEach(() => phone?.dispose());

/**
 * A method left out of `methods` is one that nobody answers: `toast` then gives false and
 * `confirm` undefined.
 */
function connect(methods: Record<string, (argument: HostValue) => HostValue> = {}) {
  phone = createTestPlatform({ channels: { [channel]: methods } });
  return { feedback: new ZvNativeFeedback(phone.platform.channels, () => look), host: phone.host };
}

const question = {
  title: ' حذف؟ ',
  message: 'فایل پاک می‌شود.',
  confirmLabel: 'حذف',
  icon: 'question',
} as const;

test('a toast travels trimmed, in the colours of the page', async () => {
  const sent: HostValue[] = [];
  // `push` gives the new length, so the first toast is answered with 1 > 0, the plain true that
  // `toast` needs.
  const { feedback } = connect({ toast: (argument) => sent.push(argument) > 0 });
  expect(await feedback.toast({ message: '  ذخیره شد \n', icon: 'copy', token: 7 })).toBe(true);
  expect(sent).toEqual([
    {
      icon: 'copy',
      dark: true,
      surface: 0xff151d2d,
      ink: 0xfff5f5f7,
      primary: 0xff82b4ff,
      onPrimary: 0xff141925,
      success: 0xff69db9f,
      message: 'ذخیره شد',
      token: 7,
      action: null,
      progress: null,
      reduced: true,
    },
  ]);
});

test('only a plain yes means that the phone shows something', async () => {
  const refuses = () => {
    throw new HostError('busy');
  };
  // Three ways to a no: `toast` has no handler here, 'yes' is truthy but not true, and the last
  // one throws a `HostError`.
  const { feedback } = connect({ dismissToast: () => 'yes', closeProgress: refuses });
  expect(await feedback.toast({ message: 'متن', icon: 'info', token: 1 })).toBe(false);
  expect([await feedback.dismiss(1), await feedback.closeProgress(1)]).toEqual([false, false]);
});

// An expected undefined leaves the asking to the caller, while false counts as a refusal.
test.each<[string, (() => HostValue) | undefined, boolean | undefined]>([
  ['confirmed', () => true, true],
  ['declined', () => false, false],
  ['no answer', () => null, undefined],
  ['nobody there', undefined, undefined],
  [
    'no way to ask',
    () => {
      throw new HostError('feedback_unavailable');
    },
    undefined,
  ],
  [
    'another fault',
    () => {
      throw new HostError('broken');
    },
    false,
  ],
])('a question: %s', async (_case, answer, expected) => {
  const { feedback } = connect(answer ? { confirm: answer } : {});
  expect(await feedback.confirm(inSight, question)).toBe(expected);
});

test('a view that is covered asks nothing, and one that was covered meanwhile got no consent', async () => {
  let asked = 0;
  const { feedback } = connect({ confirm: () => ++asked > 0 });
  expect(await feedback.confirm({ ...inSight, isCurrent: false }, question)).toBe(false);
  expect(asked).toBe(0);
  const view = { ...inSight };
  // `confirm` runs as far as its call to the phone before it returns, so its first look at
  // `isCurrent` still passes. The phone says yes, and the second look turns that into false.
  const answer = feedback.confirm(view, question);
  view.isCurrent = false;
  expect(await answer).toBe(false);
});

test('what the phone reports reaches the panel or the one who listens, and nobody after that', async () => {
  const { feedback, host } = connect();
  const heard: unknown[] = [];
  const listener = (...report: unknown[]) => void heard.push(report);
  const earlier = () => void heard.push('earlier');
  const tell = (method: string, argument: HostValue) => host.channels.invoke(channel, method, argument);
  feedback.listen(earlier);
  feedback.listen(listener);
  // The second `listen` has already replaced `earlier`, so this must leave `listener` in place.
  feedback.detach(earlier);
  await tell('dismiss', 'seven');
  // No `progressHandler` is set yet: the report is dropped rather than given to `listener`, and
  // `heard` has no entry for it.
  await tell('cancelProgress', 3);
  feedback.progressHandler = (...report) => void heard.push(['panel', ...report]);
  await tell('cancelProgress', 3);
  // Without a token it cannot be matched to a panel, so it goes to `listener` although a
  // `progressHandler` is set.
  await tell('hideProgress', null);
  expect(heard).toEqual([
    ['dismiss', undefined],
    ['panel', 'cancelProgress', 3],
    ['hideProgress', undefined],
  ]);
  feedback.detach(listener);
  await expect(tell('dismiss', 1)).rejects.toThrow();
  expect(heard).toHaveLength(3);
});
