/*
 * Drives the path from a tapped story notice to its page through a whole root scene with a fake
 * push and a fake clock. Each test puts a story id into the push, decides what the shelf gives,
 * and sends a notice that makes the root check for it. The results are read from the open page,
 * the toast and whether the push still holds the id.
 */
import { expect, test } from 'vitest';
import { noon, storyEntry, storyId } from '../../features/stories/view/story-scene.testing.ts';
import { RootScene } from './root-scene.testing.ts';

const [a, b] = ['a', 'b'].map(storyId) as [string, string];

async function tapped(id: string) {
  const scene = await new RootScene().open();
  scene.clock.setWallClock(noon);
  const push = {
    active: true,
    openedStoryId: id as string | undefined,
    // Clearing the id is the trace that the tests look for: it shows that the tap has been dealt
    // with.
    consumeOpened: () => {
      push.openedStoryId = undefined;
    },
  };
  scene.hub.storyPush = push;
  const notice = async () => {
    scene.hub.notifyListeners();
    await scene.clock.advance(0);
  };
  const publish = (...marks: string[]) => {
    scene.hub.stories = async () => marks.map((mark) => storyEntry(mark));
  };
  /** The story that lies open. */
  const shown = () => {
    const [page] = scene.pages;
    return page?.kind === 'stories' ? page.stories[page.index]?.id : page?.kind;
  };
  return { scene, push, notice, publish, shown };
}

test('a tapped story opens as soon as nothing is in its way, once', async () => {
  const { scene, push, notice, publish, shown } = await tapped(a);
  publish('a', 'b');
  scene.hub.settings.welcomed = false;
  scene.hub.clientSupport.set({ isHeld: true });
  await notice();
  // While the hold lasts, check returns before it schedules anything, so the id has to stay in the
  // push for a later notice.
  expect([push.openedStoryId, shown()]).toEqual([a, undefined]);
  scene.hub.clientSupport.set({ isHeld: false });
  await notice();
  expect([push.openedStoryId, scene.toast, scene.root.gates.showsStore]).toEqual([
    undefined,
    undefined,
    true,
  ]);
  // A further notice finds no id in the push, so the page count must stay at 1.
  await notice();
  expect([scene.pages.length, shown()]).toEqual([1, a]);
});

test('a story that was tapped while the page of updates lay open comes right after it', async () => {
  const { scene, notice, publish, shown } = await tapped(a);
  publish('a');
  scene.root.gates.isUpdateOpen = true;
  await notice();
  expect(shown()).toBeUndefined();
  scene.root.gates.isUpdateOpen = false;
  // No notice is sent here: closing the page of updates must be enough to have the story checked
  // again.
  await scene.clock.advance(0);
  expect(shown()).toBe(a);
});

test('a story that the shelf does not show is told of; one that could not be read can be tried again', async () => {
  const { scene, push, notice, publish, shown } = await tapped(a);
  // Spreading the string gives seven entries with the tapped story last.
  publish(...'123456a');
  await notice();
  expect([scene.toast, push.openedStoryId]).toEqual(['این نگاه دیگر در دسترس نیست.', undefined]);

  scene.hub.stories = async () => Promise.reject(new Error('offline'));
  push.openedStoryId = b;
  await notice();
  await scene.clock.advance(4000);
  expect([scene.toast, push.openedStoryId]).toEqual(['دریافت نگاه انجام نشد.', undefined]);
  // The failed attempt has already consumed the tap, so b can now open only through the action of
  // the toast.
  publish('b');
  const { card } = scene.toasts;
  if (card) scene.toasts.act(card);
  await notice();
  expect([scene.toast, shown()]).toEqual([undefined, b]);
});

test('a story tapped while another one opens comes next', async () => {
  const { scene, push, notice, shown } = await tapped(a);
  scene.hub.stories = async () => {
    // The tap changes while the shelf is being read, so the attempt for a ends without a page or a
    // toast, and b stays in the push for the next one.
    if (push.openedStoryId === a) push.openedStoryId = b;
    return [storyEntry('b')];
  };
  await notice();
  await notice();
  expect([push.openedStoryId, scene.toast, shown()]).toEqual([undefined, undefined, b]);
});
