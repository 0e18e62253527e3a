/*
 * Starts the root screen with each of three answers from the phone about lost storage and checks
 * which toast, if any, the shopper sees.
 */
import { expect, test } from 'vitest';
import { RootScene } from './root-scene.testing.ts';

test.each([
  [true, expect.stringContaining('ذخیره نماند')],
  ['secrets' as const, expect.stringContaining('دوباره وارد حساب شوید')],
  [false, undefined],
])('who has lost something that the phone had kept is told so: %s', async (loss, toast) => {
  const scene = new RootScene();
  scene.answers.takeStorageLoss = () => loss;
  await scene.open();
  expect(scene.toast).toEqual(toast);
});
