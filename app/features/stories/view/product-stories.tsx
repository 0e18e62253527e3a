/*
 * Draws a row of story tiles and opens the viewer at the one that is pressed. The stories are
 * filtered by the clock at each drawing, and the hook redraws the shelf when one of them ends. The
 * same clock goes on to the viewer, so that both judge the end of a story alike.
 */
import { usePages } from '../../../app-state/hub-scope.tsx';
import type { Clock } from '../../../base/clock.ts';
import { systemClock } from '../../../base/clock.ts';
import { ZvImage } from '../../../design/photos/image.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { Ink } from '../../../toolkit/controls/ink.tsx';
import { useScaledText } from '../../../toolkit/device.tsx';
import { objectArea, objectButton } from '../../../toolkit/gestures/object-press.ts';
import { Shelf } from '../../../toolkit/lists/shelf.tsx';
import type { ProductOpener, ProductStory } from '../product-story.ts';
import styles from './product-stories.module.css';
import { useVisibleStories } from './use-visible-stories.tsx';

const title = 'نگاه نزدیک';

/** The shelf of the stories that may be seen at this moment; nothing when there are none. */
export function ZvProductStories({
  stories,
  onOpen,
  clock = systemClock,
}: {
  stories: readonly ProductStory[];
  onOpen: ProductOpener;
  clock?: Clock;
}) {
  const pages = usePages();
  // Text of 14 that is scaled beyond 21, over one and a half times its size, gets tiles of 154
  // instead of 112. At exactly 21 they stay narrow.
  const isLarge = useScaledText(14) > 21;
  const visible = useVisibleStories(stories, clock);
  if (visible.length === 0) return null;
  return (
    <section>
      <h2 className={styles.heading}>{title}</h2>
      <Shelf label={title} className={styles.shelf}>
        {visible.map((story, index) => (
          <div
            key={story.id ?? stories.indexOf(story)}
            className={styles.story}
            style={{ inlineSize: isLarge ? 154 : 112 }}
            {...objectArea(() => {
              // Its time may have run out since it was drawn.
              if (!story.visibleAt(clock.now())) return;
              // `index` counts in `visible`, so that list has to go with it. When the first of
              // three stories has ended, the third has index 1 here but 2 in `stories`.
              pages.open({ kind: 'stories', stories: visible, index, openProduct: onOpen, clock });
            })}
          >
            <div className={styles.ring}>
              <ZvImage url={story.image.thumbnailUrl} width={76} height={76} compactFeedback />
            </div>
            <Ink {...objectButton} className={styles.title} aria-label={`داستان محصول ${story.title}`}>
              <ZvProductName text={story.title} maxLines={2} />
            </Ink>
          </div>
        ))}
      </Shelf>
    </section>
  );
}
