/*
 * Draws a shelf of product stories and opens them in a full-screen viewer. There are two ways in:
 * a press on the shelf, and `openPublished`, which finds a story in the raw feed by the id from a
 * notice. Both hand a list and a position to `open`, which checks the time once more before it
 * shows the dialog. The clock is a parameter throughout, so that a test can decide what is
 * visible.
 */
import type { Listenable } from '../base/change-notifier.ts';
import type { Clock } from '../base/clock.ts';
import { systemClock } from '../base/clock.ts';
import { ZvImage } from '../design/photos/image.tsx';
import { ZvProductName } from '../design/product/product-name.tsx';
import { Ink } from '../toolkit/controls/ink.tsx';
import { useScaledText } from '../toolkit/device.tsx';
import { showDialog } from '../toolkit/dialog.tsx';
import { objectArea, objectButton } from '../toolkit/object-press.ts';
import type { PageStackController } from '../toolkit/page-stack.ts';
import { usePageStack } from '../toolkit/page-stack-view.tsx';
import { Shelf } from '../toolkit/shelf.tsx';
import styles from './product-stories.module.css';
import { ProductStory } from './product-story.ts';
import { StoryViewer } from './story-viewer.tsx';
import type { ProductOpener } from './story-viewer-state.ts';
import { useVisibleStories } from './use-visible-stories.tsx';

const title = 'نگاه نزدیک';

/** The shelf of the stories that may be seen at this moment; nothing when there are none. */
export function ZvProductStories({
  stories,
  onOpen,
  reconnect,
  clock = systemClock,
}: {
  stories: readonly ProductStory[];
  onOpen: ProductOpener;
  /** Gives notice when the network is back. */
  reconnect?: Listenable;
  clock?: Clock;
}) {
  const stack = usePageStack();
  // Asks what a text of 14 becomes on this device. With a plain factor of 1.5 it is 21, which
  // still gives stories 112 wide; only above that do they become 154.
  const isLarge = useScaledText(14) > 21;
  const visible = useVisibleStories(stories, clock);
  if (visible.length === 0) return null;
  return (
    <section>
      <h2 className={styles['heading']}>{title}</h2>
      <Shelf label={title} className={styles['shelf']}>
        {visible.map((story, index) => (
          <div
            key={story.id ?? stories.indexOf(story)}
            className={styles['story']}
            style={{ inlineSize: isLarge ? 154 : 112 }}
            {...objectArea(() => open(stack, { stories: visible, index, onOpen, clock }))}
          >
            <div className={styles['ring']}>
              <ZvImage
                url={story.image.thumbnailUrl}
                width={76}
                height={76}
                reconnect={reconnect}
                compactFeedback
              />
            </div>
            <Ink {...objectButton} className={styles['title']} aria-label={`داستان محصول ${story.title}`}>
              <ZvProductName text={story.title} maxLines={2} />
            </Ink>
          </div>
        ))}
      </Shelf>
    </section>
  );
}

/** Opens the story that a notice names, among those of the feed; false when it can't be seen now. */
ZvProductStories.openPublished = (
  stack: PageStackController,
  feed: unknown,
  onOpen: ProductOpener,
  id: string,
  clock: Clock = systemClock,
): boolean => {
  // One reading for the search and the shelf, so that a story cannot expire between the two.
  const now = clock.now();
  const story = ProductStory.allFromFeed(feed, now).find((other) => other.canOpenFromAlert(id, now));
  if (!story) return false;
  const shelf = ProductStory.fromFeed(feed, { now });
  // The shelf may have had no room for it.
  const stories = shelf.some((other) => other.id === id) ? shelf : [...shelf, story];
  // Looked up by id, since its place depends on whether it was in the shelf or added at the end.
  // Were it not found, the index would be -1 and `open` would answer false.
  return open(stack, { stories, index: stories.findIndex((other) => other.id === id), onOpen, clock });
};

interface Opening {
  readonly stories: readonly ProductStory[];
  readonly index: number;
  readonly onOpen: ProductOpener;
  readonly clock: Clock;
}

/**
 * `onOpen` is taken out because the viewer knows it as `openProduct`; the rest goes to the viewer
 * as it is.
 */
function open(stack: PageStackController, { onOpen, ...shown }: Opening): boolean {
  const { stories, index, clock } = shown;
  // The time is read anew: a story may have run out between the drawing of the shelf and the
  // press. An index outside the list gives undefined and so ends here as well.
  if (!stack.isShown || !stories[index]?.visibleAt(clock.now())) return false;
  // Not awaited, so true means that the dialog was asked for, not that it has been closed.
  void showDialog(stack, {
    fullScreen: true,
    label: title,
    view: (route) => <StoryViewer {...shown} openProduct={onOpen} onClose={() => route.close()} />,
  });
  return true;
}
