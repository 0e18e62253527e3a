/*
 * Tests afterFrame with stubbed globals, so that the test itself decides when a frame comes. The
 * stub keeps the callback in `frame`; calling it stands for the browser being about to draw, and
 * waiting for nextTask lets the steps run that drawFrame has put into a timer.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { afterFrame } from './frames.ts';

const nextTask = () => new Promise((resolve) => setTimeout(resolve, 0));

let frame: () => void = () => undefined;
afterEach(() => {
  frame(); // whoever still waits for it would keep the next test waiting
  vi.unstubAllGlobals();
});

test('steps wait for a frame to be drawn; those called off stay away, and new ones get a frame of their own', async () => {
  vi.stubGlobal('document', { hidden: false, addEventListener: vi.fn(), removeEventListener: vi.fn() });
  vi.stubGlobal('cancelAnimationFrame', vi.fn());
  vi.stubGlobal('requestAnimationFrame', (drawn: () => void) => {
    frame = drawn;
  });
  const ran: string[] = [];
  afterFrame(() => {
    ran.push('first');
    // Calls off a step of the same batch while that batch is running; it stays away because
    // `action` is read only when its turn comes.
    callOff();
  });
  const callOff = afterFrame(() => ran.push('called off'));
  await nextTask();
  expect(ran).toEqual([]);
  frame();
  // The frame is about to be drawn: this one came too late for it.
  afterFrame(() => ran.push('second'));
  await nextTask();
  expect(ran).toEqual(['first']);
  frame();
  await nextTask();
  expect(ran).toEqual(['first', 'second']);
});

test('where no frames are drawn, steps run all the same', async () => {
  const hidden = { hidden: true, addEventListener: vi.fn(), removeEventListener: vi.fn() };
  // The first round adds no stubs. In the second, requestAnimationFrame never calls back, so only
  // the timer for hidden pages can run the step.
  for (const globals of [
    {},
    { document: hidden, requestAnimationFrame: vi.fn(), cancelAnimationFrame: vi.fn() },
  ]) {
    for (const [name, value] of Object.entries(globals)) vi.stubGlobal(name, value);
    const step = vi.fn();
    afterFrame(step);
    await expect.poll(() => step).toHaveBeenCalledOnce();
  }
});
