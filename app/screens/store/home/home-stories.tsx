import { useMemo } from 'react';
import { useHub } from '../../../app-state/hub-scope.tsx';
import { systemClock } from '../../../base/clock.ts';
import { ProductStory } from '../../../features/stories/product-story.ts';
import { ZvProductStories } from '../../../features/stories/view/product-stories.tsx';
import { useStore } from '../store-context.tsx';
import { storyProductOpener } from './story-product.ts';

const minute = 60_000;

/** The shop's stories, a close look at one product each. */
export function HomeStories() {
  const clock = useHub((hub) => (hub.isWhole ? hub.auth.shopClock : systemClock));
  const store = useStore();
  // A story whose time has come appears with the next news of the hub.
  const feed = useHub((hub) => ({
    carousels: hub.bootstrap.carousels,
    minutes: Math.floor(clock.now() / minute),
  }));
  const stories = useMemo(() => ProductStory.fromFeed(feed.carousels, { now: clock.now() }), [clock, feed]);
  const onOpen = useMemo(() => storyProductOpener(store), [store]);
  return <ZvProductStories stories={stories} onOpen={onOpen} clock={clock} />;
}
