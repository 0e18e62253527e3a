/*
 * Tries the viewer's state without drawing anything. `open` builds it with a fake clock, a page
 * whose place on top the test can change, and a shop that answers only when told to. So a test can
 * halt between the request for a product and its arrival, and change the time or the page there.
 */
import { expect, test } from 'vitest';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../../base/json.ts';
import { ProductStory } from '../product-story.ts';
import { minute, noon, storyEntry } from './story-scene.testing.ts';
import { StoryViewerState, storyPhoto } from './story-viewer-state.ts';

/** A viewer at the first of the stories 1, 2 and 3; `more` changes the second. */
function open(more: JsonObject = {}) {
  const clock = new FakeClock(noon);
  const stories = ProductStory.fromFeed([storyEntry('1'), storyEntry('2', more), storyEntry('3')], {
    now: noon,
  });
  const page = { onTop: true, hides: Promise.resolve() };
  const shown: number[] = [];
  let answer: (isThere: boolean) => void = () => undefined;
  const state = new StoryViewerState({
    stories,
    index: 0,
    clock,
    // This and `hidden` read `page` at each call, so a test may change it after the state has been
    // built.
    mayPresent: () => page.onTop,
    hidden: () => page.hides,
    openProduct: async (id) => {
      // The request hangs until the test answers. Each new request puts its own `resolve` in
      // place, so `answer` reaches the latest one.
      const isThere = await new Promise<boolean>((resolve) => {
        answer = resolve;
      });
      if (!isThere) throw new Error('No such product');
      return () => void shown.push(id);
    },
  });
  return {
    state,
    clock,
    page,
    shown,
    /** The shop has, or has not, the product that is being opened. */
    async answer(isThere: boolean) {
      answer(isThere);
      // Lets the steps that wait for the promise run before the test looks at the state.
      await clock.advance(0);
    },
  };
}

test('turning passes over a story that has ended, and each story begins at its first photo', async () => {
  const { state, clock } = open({
    expires_at: '2026-03-21T12:10:00Z',
    photo_frames: ['https://media.zelvora.example/side.webp'],
  });
  state.move(-1);
  expect(state.story?.title).toBe('Story 1');
  state.move(1);
  state.turnPhoto(1);
  // One further photo makes the indexes 0 and 1, so this second turn is refused and the index
  // stays at 1.
  state.turnPhoto(1);
  const { story } = state;
  expect(story && storyPhoto(story, state.photoIndex).url).toBe('https://media.zelvora.example/side.webp');
  state.move(-1);
  expect(state.photoIndex).toBe(0);
  await clock.advance(10 * minute);
  state.move(1);
  expect(state.story?.title).toBe('Story 3');
  state.move(1);
  expect(state.story?.title).toBe('Story 3');
  // At 13:00 the story in view has ended too, and from an ended story `move` goes nowhere.
  await clock.advance(50 * minute);
  state.move(-1);
  expect(state.story?.title).toBe('Story 3');
});

test('a product opens once; until its page is there nothing else moves', async () => {
  const { state, page, shown, answer } = open();
  const { promise, resolve } = Promise.withResolvers<void>();
  page.hides = promise;
  void state.open();
  // Ignored, because the first call has set `isOpening` before its first wait. That is why `shown`
  // holds the product once.
  void state.open();
  state.move(1);
  expect([state.isOpening, state.story?.title]).toEqual([true, 'Story 1']);
  await answer(true);
  // Story 1 has product 2, as `storyEntry` adds one to the mark. The product is shown, but the
  // viewer stays busy until `hides` resolves.
  expect([state.isOpening, shown]).toEqual([true, [2]]);
  resolve();
  // The request was answered before, so this changes nothing there; it only gives the waiting
  // steps their turn.
  await answer(true);
  expect(state.isOpening).toBe(false);
});

test('a product that comes too late stays away', async () => {
  const { state, clock, page, shown, answer } = open();
  void state.open();
  page.onTop = false;
  await answer(true);
  page.onTop = true;
  void state.open();
  // The second request is still open when its story ends at 13:00. Being late is no failure, so no
  // error is told either.
  await clock.advance(60 * minute);
  await answer(true);
  expect([shown, state.error]).toEqual([[], undefined]);
});

test('a product that does not open is told, until the shopper tries again or goes on', async () => {
  const { state, answer } = open();
  void state.open();
  await answer(false);
  expect(state.error).toBe('باز کردن محصول ممکن نشد. دوباره تلاش کنید.');
  void state.open();
  // Looked at without waiting: `open` clears the old error before it asks for the product.
  expect(state.error).toBeUndefined();
  await answer(false);
  state.move(1);
  expect(state.error).toBeUndefined();
});
