import { expect, test } from 'vitest';
import { RootScene } from './root-scene.testing.ts';

async function tapped(id: string) {
  const scene = await new RootScene().open();
  const push = {
    openedStoryId: id as string | undefined,
    consumeOpened: () => {
      push.openedStoryId = undefined;
    },
  };
  scene.hub.storyPush = push;
  const notice = async () => {
    scene.hub.notifyListeners();
    await scene.clock.advance(0);
  };
  return { scene, push, notice };
}

test('a tapped story opens as soon as nothing is in its way, once', async () => {
  const { scene, push, notice } = await tapped('a');
  scene.stories.push('a');
  scene.hub.welcomed = false;
  scene.hub.clientSupport.set({ isHeld: true });
  await notice();
  expect(push.openedStoryId).toBe('a');
  scene.hub.clientSupport.set({ isHeld: false });
  await notice();
  expect([push.openedStoryId, scene.toast, scene.root.gates.showsStore]).toEqual([
    undefined,
    undefined,
    true,
  ]);
});

test('a story that is over is told of; one that could not be read can be tried again', async () => {
  const { scene, push, notice } = await tapped('a');
  await notice();
  expect([scene.toast, push.openedStoryId]).toEqual(['این نگاه دیگر در دسترس نیست.', undefined]);

  scene.hub.stories = async () => Promise.reject(new Error('offline'));
  push.openedStoryId = 'b';
  await notice();
  await scene.clock.advance(4000);
  expect([scene.toast, push.openedStoryId]).toEqual(['دریافت نگاه انجام نشد.', undefined]);
  scene.hub.stories = async () => [];
  scene.stories.push('b');
  const { card } = scene.toasts;
  if (card) scene.toasts.act(card);
  await notice();
  expect(scene.toast).toBeUndefined();
});

test('a story tapped while another one opens comes next', async () => {
  const { scene, push, notice } = await tapped('a');
  scene.stories.push('b');
  scene.hub.stories = async () => {
    if (push.openedStoryId === 'a') push.openedStoryId = 'b';
    return [];
  };
  await notice();
  await notice();
  expect([push.openedStoryId, scene.toast]).toEqual([undefined, undefined]);
});
