/*
 * Drives `PhotoAvailabilityState` without a view, through a fake clock, a device whose state can
 * be changed, and a `reload` whose answers each test chooses. Together the tests cover the growing
 * waits, the answers that end the waiting, the conditions under which nobody is asked, and the
 * limits that all states share. The set of products being read is static, so it outlives a single
 * test. A test that holds back an answer must therefore deliver it in the end, or its id would
 * block later tests.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../../base/json.ts';
import { nextTask } from '../../../base/next-task.ts';
import { StoreException } from '../../../data/store-exception.ts';
import { Product } from '../../../domain/product.ts';
import { ViewPlace } from '../../../toolkit/pages/view-place.ts';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { PhotoAvailabilityState } from './photo-availability-state.ts';

const waiting = (json: JsonObject = {}) =>
  new Product({ id: 5, photo_status: 'temporarily_unavailable', ...json });
const photo = { src: 'https://x.example/a.jpg' };

/**
 * The state gets its inputs here, so a countdown of 5 seconds already runs when this returns. By
 * default the shop answers with the same product, still without a photo, and the waiting goes on.
 */
function setUp(clock = new FakeClock(), product = waiting()) {
  const state = new PhotoAvailabilityState(clock);
  const device = new TestDevice();
  const reconnect = new ValueNotifier(0);
  const reload = vi.fn<() => Promise<Product>>(async () => product);
  const view = { isInView: true };
  const inputs = {
    product,
    reload,
    reconnect,
    enabled: true,
    place: new ViewPlace({ application: device }),
    isInView: () => view.isInView,
  };
  state.update(inputs);
  return { clock, state, device, reconnect, reload, view, inputs };
}

test('the shop is asked after 5, 10, 20, 40 and 60 seconds, after 25 times only every 20 minutes', async () => {
  // A clock whose countdown the test runs down at once.
  let wait = 0;
  let tick: () => void = () => undefined;
  // Serves as both `every` and `after`. It keeps just the callback armed last, and the test calls
  // that by hand.
  const arm = (ms: number, action: () => void) => {
    wait = ms;
    tick = action;
    return { cancel: () => undefined, active: true };
  };
  const clock = Object.assign(new FakeClock(), { every: arm, after: arm });
  const { state, reload } = setUp(clock);
  const waits: number[] = [];
  for (let check = 1; check <= 25; check++) {
    waits.push(state.remaining);
    // The tick that reaches 0 starts the reading. `nextTask` then lets the answer arrive, which
    // arms the next countdown.
    while (state.remaining > 0) tick();
    await nextTask();
    expect(reload).toHaveBeenCalledTimes(check);
  }
  // The wait is 5 seconds doubled per attempt, up to 60: the fifth would be 5 * 16 = 80 and is cut
  // to 60. Four growing waits and 21 of 60 make 25.
  expect(waits).toEqual([5, 10, 20, 40, ...Array(21).fill(60)]);
  // From now on a single timer runs, with no countdown to show.
  expect([state.remaining, wait]).toEqual([0, 1_200_000]);
  tick();
  await nextTask();
  // The long wait ends in `checkNow`, which sets the attempts to 1, so the next wait is 5 * 2 = 10
  // seconds and not 5.
  expect([reload.mock.calls.length, state.remaining]).toEqual([26, 10]);
});

// The two flags are the expected `isResolved` and `isRefused`. A photo counts only if both the id
// and the parent id match, and 404 is final where 503 is not.
test.each<[string, () => Promise<Product>, boolean, boolean]>([
  ['a photo', async () => waiting({ images: [photo] }), true, false],
  ['a card photo', async () => waiting({ card_image: photo }), true, false],
  ['that there is none', async () => new Product({ id: 5, photo_status: 'none' }), true, false],
  ['a photo of another product', async () => waiting({ id: 6, images: [photo] }), false, false],
  ['a photo of another family', async () => waiting({ parent_id: 6, images: [photo] }), false, false],
  ['a refusal', () => Promise.reject(new StoreException(404)), false, true],
  ['an overloaded shop', () => Promise.reject(new StoreException(503)), false, false],
  ['a lost connection', () => Promise.reject(new Error()), false, false],
])('the wait ends, or goes on, after %s', async (_, answer, isResolved, isRefused) => {
  const { clock, state, reload } = setUp();
  reload.mockImplementation(answer);
  await clock.advance(5000);
  expect([state.isResolved, state.isRefused]).toEqual([isResolved, isRefused]);
  expect(state.remaining).toBe(isResolved || isRefused ? 0 : 10);
  state.checkNow();
  // `checkNow` reaches `reload` before its first await, so the call can be counted at once. A
  // state that is resolved or refused does not ask again.
  expect(reload).toHaveBeenCalledTimes(isResolved || isRefused ? 1 : 2);
  // Lets a second answer arrive, so that id 5 leaves the shared set before the next test.
  await clock.advance(0);
});

test('nobody asks for what nobody sees', async () => {
  const { clock, state, device, reload, view, reconnect } = setUp();
  await clock.advance(2000);
  device.state = 'paused';
  expect(state.remaining).toBe(0);
  // The notice of a live connection does not get past a paused application.
  reconnect.value++;
  await clock.advance(60_000);
  device.state = 'resumed';
  // The countdown begins anew at 5; the 2 seconds that passed before the pause are not credited.
  expect(state.remaining).toBe(5);
  view.isInView = false;
  await clock.advance(12_000);
  // Out of view, a countdown that runs out asks nobody and starts again at 5, since no attempt was
  // counted. After 12 seconds two have run out and the third stands at 3.
  expect([state.remaining, reload.mock.calls.length]).toEqual([3, 0]);
  view.isInView = true;
  reconnect.value++;
  await clock.advance(0);
  expect([state.remaining, reload.mock.calls.length]).toEqual([10, 1]);
  state.release();
  expect(clock.pending).toBe(0);
});

test('three products at a time, each once', async () => {
  const clock = new FakeClock();
  const answers: (() => void)[] = [];
  // `splice` empties the list, so no answer is given twice.
  const answerAll = () => {
    for (const answer of answers.splice(0)) answer();
  };
  // Runs even when an expectation fails, and frees the ids for the tests that follow.
  onTestFinished(answerAll);
  const views = [1, 1, 2, 3, 4].map((id) => {
    const view = setUp(clock, waiting({ id }));
    view.reload.mockImplementation(
      () => new Promise((resolve) => answers.push(() => resolve(view.inputs.product))),
    );
    return view;
  });
  const asked = () => views.map(({ reload }) => reload.mock.calls.length);
  await clock.advance(5000);
  // The second view of product 1 finds its id taken, and product 4 finds three readings under way.
  // Both start a new countdown of 5 seconds.
  expect(asked()).toEqual([1, 0, 1, 1, 0]);
  answerAll();
  await clock.advance(5000);
  // The two that had to wait now get their turn, while the other three are only halfway through
  // their 10 seconds.
  expect(asked()).toEqual([1, 1, 1, 1, 1]);
  answerAll();
  await clock.advance(0);
  for (const { state } of views) state.release();
});

test('an answer about the product before comes too late', async () => {
  const { clock, state, reload, inputs } = setUp();
  let answer: (product: Product) => void = () => undefined;
  reload.mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  onTestFinished(() => answer(waiting()));
  await clock.advance(5000);
  expect(state.isChecking).toBe(true);
  // The new product ends the generation that the open reading joined and starts its own countdown
  // at once.
  state.update({ ...inputs, product: waiting({ id: 6 }) });
  answer(waiting({ images: [photo] }));
  await clock.advance(0);
  // `_read` compares the answer with the product it asked about, so only the `stale` check keeps
  // this photo from resolving the wait for product 6.
  expect([state.isResolved, state.isChecking, state.remaining]).toEqual([false, false, 5]);
  state.release();
});
