/*
 * Drives SecurePhotoState through a real PhotoSecurity, with a scripted phone, a fake clock and
 * frames drawn by hand. The tests follow a lease from its request to its release, through failed,
 * missing and late answers, and between photos that share one protection.
 */
import { expect, test } from 'vitest';
import { FakeClock, settle } from '../../../base/fake-clock.testing.ts';
import { HostError } from '../../../platform/platform.ts';
import { PhotoSecurity } from './photo-security.ts';
import { SecurePhotoState } from './secure-photo-state.ts';

const inFront = { isCurrent: true, mayAnimate: true, applicationState: 'resumed' } as const;
/**
 * Both flags must be false for a photo to count as covered; with isCurrent alone false it stays.
 */
const covered = { ...inFront, isCurrent: false, mayAnimate: false };

function setUp(acquire: () => unknown = () => true) {
  const clock = new FakeClock();
  const calls: [string, unknown][] = [];
  const invoke = async (_: string, method: string, token?: unknown) => {
    calls.push([method, token]);
    return method === 'acquire' ? ((await acquire()) as boolean) : null;
  };
  let steps: (() => void)[] = [];
  const state = new SecurePhotoState(new PhotoSecurity({ invoke }, clock), (step) => steps.push(step));
  // Takes the waiting steps out first, so a step that asks for another frame has it run in the
  // next call, not in this one.
  const drawFrame = async () => {
    const due = steps;
    steps = [];
    for (const step of due) step();
    await settle();
  };
  const follow = async (enabled: boolean, place: Parameters<typeof state.update>[1]) => {
    state.update(enabled, place);
    await settle();
    return [state.token !== undefined, state.isGranted];
  };
  return { state, clock, calls, drawFrame, follow };
}

test('a photo is seen only while the phone protects it, and the lease ends after a frame without it', async () => {
  const { state, calls, drawFrame, follow } = setUp();
  expect(await follow(false, inFront)).toEqual([false, false]);
  expect(calls).toEqual([]);
  expect(await follow(true, inFront)).toEqual([true, true]);
  const { token } = state;
  expect(token).toMatch(/^[0-9a-f]{32}$/);
  // In the background it is hidden, but keeps its lease.
  expect(await follow(true, { ...inFront, applicationState: 'hidden' })).toEqual([true, false]);
  expect(await follow(true, { ...inFront, applicationState: 'paused' })).toEqual([true, false]);
  expect(await follow(true, inFront)).toEqual([true, true]);
  // Coming back to the front asks again under the same token, and going to the background released
  // nothing.
  expect(calls).toEqual([
    ['acquire', token],
    ['acquire', token],
  ]);
  // A dialog lies over the page; then another page does.
  expect(await follow(true, { ...inFront, isCurrent: false })).toEqual([true, true]);
  expect(await follow(true, covered)).toEqual([false, false]);
  await drawFrame();
  // One frame is not enough: retire waits for two before it releases.
  expect(calls).toHaveLength(2);
  await drawFrame();
  expect(calls[2]).toEqual(['release', token]);
  // Retiring dropped the old token, so a new lease gets a fresh one.
  await follow(true, inFront);
  expect(state.token).not.toBe(token);
});

test.each<[string, () => unknown]>([
  ['refuses', () => false],
  ['answers something else', () => 'true'],
  ['fails', () => Promise.reject(new HostError('failed'))],
  ['says nothing', () => new Promise(() => undefined)],
])('a phone that %s shows nothing', async (_, acquire) => {
  const { clock, follow, state } = setUp(acquire);
  expect(await follow(true, inFront)).toEqual([false, false]);
  // The limit of PhotoSecurity for an answer. A silent phone counts as a refusal only now, and no
  // timer may be left over.
  await clock.advance(5000);
  expect([state.token, state.isGranted, clock.pending]).toEqual([undefined, false, 0]);
});

test('an answer for an earlier lease comes too late', async () => {
  const answers: ((value: boolean) => void)[] = [];
  const { state, follow } = setUp(() => new Promise((resolve) => answers.push(resolve)));
  await follow(true, inFront);
  await follow(true, covered);
  await follow(true, inFront);
  // Covering the photo ended the generation of the first request, so its answer is stale although
  // it says true.
  answers[0]?.(true);
  await settle();
  expect(state.isGranted).toBe(false);
  answers[1]?.(true);
  await settle();
  expect(state.isGranted).toBe(true);
});

test('a photo beside one that is protected is seen at once, under that protection until it has its own', async () => {
  const answers: ((value: boolean) => void)[] = [];
  const calls: string[] = [];
  const invoke = async (_: string, method: string, __?: unknown) => {
    calls.push(method);
    return method === 'acquire' ? new Promise<boolean>((resolve) => answers.push(resolve)) : null;
  };
  const security = new PhotoSecurity({ invoke }, new FakeClock());
  // Steps run at once here, so retire comes to the release without any frame.
  const [first, second, third] = [0, 1, 2].map(() => new SecurePhotoState(security, (step) => step()));
  const seen = () => [first, second, third].map((state) => state?.isGranted);
  first?.update(true, inFront);
  expect(seen()).toEqual([false, false, false]);
  answers[0]?.(true);
  await settle();
  second?.update(true, inFront);
  third?.update(true, inFront);
  // There is no settle before this: update itself grants the photo when the window is already
  // protected for another.
  expect(seen()).toEqual([true, true, true]);
  first?.retire();
  await settle();
  // The release waits for the two requests that are still unanswered; otherwise the window could
  // be open while both photos are seen.
  expect(calls).not.toContain('release');
  answers[1]?.(true);
  answers[2]?.(false);
  await settle();
  // The second photo now has its own protection, the refused third is hidden, and only then does
  // the first token go back.
  expect([seen(), calls.at(-1)]).toEqual([[false, true, false], 'release']);
});
