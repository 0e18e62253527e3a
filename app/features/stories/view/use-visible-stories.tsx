import { useEffect, useReducer } from 'react';
import type { Clock } from '../../../base/clock.ts';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import type { ProductStory } from '../product-story.ts';

/** Those that may be seen at this moment. The view is redrawn when one of them has ended. */
export function useVisibleStories(stories: readonly ProductStory[], clock: Clock): readonly ProductStory[] {
  const [checks, check] = useReducer((count: number) => count + 1, 0);
  const applicationState = usePlace((place) => place.applicationState);
  const now = clock.now();
  const visible = stories.filter((story) => story.visibleAt(now));
  const end = Math.min(...visible.map(({ expiresAt }) => expiresAt ?? Number.POSITIVE_INFINITY));
  // A clock that was set back rings too early, and timers may stand still while the phone sleeps.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is set anew after each of these
  useEffect(() => {
    if (end === Number.POSITIVE_INFINITY) return;
    const timer = clock.after(end - clock.now(), check);
    return () => timer.cancel();
  }, [clock, end, checks, applicationState]);
  return visible;
}
