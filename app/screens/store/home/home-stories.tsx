import { useMemo } from 'react';
import { useHub } from '../../../app-state/hub-scope.tsx';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { systemClock } from '../../../base/clock.ts';
import { ProductStory } from '../../../features/stories/product-story.ts';
import { ZvProductStories } from '../../../features/stories/view/product-stories.tsx';
import { storyProductOpener } from '../../../features/stories/view/story-product-opener.ts';
import { useStore } from '../store-context.tsx';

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
  const onOpen = useMemo(() => {
    const { hub, context } = store;
    // Only while the shopper is still on the home tab.
    return storyProductOpener(hub, (product) => {
      if (context.mounted && hub.tab === StoreTab.home) store.openProduct(product, [product]);
    });
  }, [store]);
  return <ZvProductStories stories={stories} onOpen={onOpen} clock={clock} />;
}
