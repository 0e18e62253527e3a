import { ProductStory } from './product-story.ts';

/** The story that a notice names, among those that can be looked through with it; nothing when it can't be seen now. */
export function publishedStory(
  feed: unknown,
  id: string,
  now: number,
): { readonly stories: readonly ProductStory[]; readonly index: number } | undefined {
  const story = ProductStory.allFromFeed(feed, now).find((other) => other.canOpenFromAlert(id, now));
  if (!story) return undefined;
  const shelf = ProductStory.fromFeed(feed, { now });
  // The shelf may have had no room for it.
  const stories = shelf.some((other) => other.id === id) ? shelf : [...shelf, story];
  const index = stories.findIndex((other) => other.id === id);
  return stories[index]?.visibleAt(now) ? { stories, index } : undefined;
}
