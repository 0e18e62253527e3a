import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type MergeScene, nima, openMergeScene, sara } from '../merge-scene.testing.ts';

let scene: MergeScene;
beforeEach(async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => undefined);
  scene = await openMergeScene();
});
afterEach(() => scene.close());

test('two accounts become one, with everything that was in both', async () => {
  const { shop, secureStore } = scene;
  const draft = { owner: nima, pending: null, working: { city: 'رشت' }, server: {} };
  await secureStore.write(`zelvora.address-draft.${nima}.billing`, JSON.stringify(draft));
  const merge = scene.open();
  await merge.initialize();
  expect(merge.model).toMatchObject({ phase: 'proofRequired', googleProven: true, phoneProven: false });

  await scene.provePhone();
  await merge.refresh();
  expect(merge.model).toMatchObject({
    phase: 'review',
    emailMasked: 'n***@mail.example',
    stagedDrafts: 1,
    message: undefined,
  });
  expect(merge.model.ready(Date.now())).toBe(true);

  await merge.confirm();
  expect(merge.model).toMatchObject({ phase: 'completed', busy: false, message: undefined });
  expect(scene.completions).toBe(1);
  expect(scene.auth).toMatchObject({ accountId: sara, signedIn: true, mergeNeedsRecovery: false });
  expect(shop.accounts.byGoogle('nima@mail.example')).toBe(sara);
  const moved = await secureStore.read(`zelvora.address-draft.${sara}.billing`);
  expect(JSON.parse(moved ?? '')).toEqual({ ...draft, owner: sara });

  await scene.restart();
  expect(scene.auth).toMatchObject({ accountId: sara, signedIn: true, mergeNeedsRecovery: false });
  await scene.auth.saveProfile({ first_name: 'سارا' });
});
