import { expect, test } from 'vitest';
import { RootScene } from './root-scene.testing.ts';

test('who has lost something that the phone had kept is told so', async () => {
  const scene = new RootScene();
  scene.answers.takeStorageLoss = () => true;
  await scene.open();
  expect(scene.toast).toContain('ذخیره نماند');

  const intact = await new RootScene().open();
  expect(intact.toast).toBeUndefined();
});
