/*
 * Shows one story on a full page, with its photos, the way to its product and the buttons to its
 * neighbours. Buttons and arrow keys call a `StoryViewerState`, which decides whether a step is
 * allowed and notifies the parts that listen to it. The clock has a say as well:
 * `useVisibleStories` redraws the page when a story ends, and if that is the one in view, a notice
 * takes the place of everything else.
 */
import { type CSSProperties, use, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { Listenable } from '../../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../../base/clock.ts';
import { ZvSpinner } from '../../../design/loading.tsx';
import { ZvImage } from '../../../design/photos/image.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { textDirection } from '../../../design/text/text-direction.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { AlertDialog } from '../../../toolkit/overlays/dialog.tsx';
import { PlaceContext } from '../../../toolkit/pages/place.tsx';
import type { Place } from '../../../toolkit/pages/view-place.ts';
import { say } from '../../../toolkit/say.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { ProductStory } from '../product-story.ts';
import styles from './story-viewer.module.css';
import { type StoryViewerParts, StoryViewerState, storyPhoto } from './story-viewer-state.ts';
import { useVisibleStories } from './use-visible-stories.tsx';

/** The full-screen viewer of stories, one at a time. */
export function StoryViewer({
  onClose,
  clock = systemClock,
  ...shown
}: Omit<StoryViewerParts, 'mayPresent' | 'hidden' | 'clock'> & {
  clock?: Clock | undefined;
  onClose: () => void;
}) {
  const parts = { ...shown, clock };
  const place = use(PlaceContext);
  // Built once, at the first drawing. Stories, index, clock or opener that come with later props
  // don't reach this state.
  const [state] = useState(
    () =>
      new StoryViewerState({
        ...parts,
        // Asked when the product has arrived, not when the button is pressed, so it has to read
        // `place` afresh: by then the shopper may have left the page or the application.
        mayPresent: () => place.isCurrent && place.applicationState === 'resumed',
        hidden: () => hidden(place),
      }),
  );
  // The listener sits on the whole document and hears keys while another page lies on top, so only
  // the current page may act on them.
  useArrowKeys((step) => place.isCurrent && state.move(step));
  const story = useListenable(state, (shown) => shown.story);
  const visible = useVisibleStories(parts.stories, parts.clock);
  // The state counts in the full list, the shopper only among the stories still visible. With the
  // second of three ended, the third has index 2 in the state but position 1 here, and is told as
  // 2 of 2. An ended story is not found and gives -1, which brings up the notice.
  const position = story ? visible.indexOf(story) : -1;
  if (!story || position < 0) return <Ended onClose={onClose} />;

  return (
    <div className={styles.page}>
      <div className={styles.viewer}>
        <div className={styles.head}>
          <span className={styles.place} aria-live="polite">
            نگاه نزدیک · {position + 1} از {visible.length}
          </span>
          <IconButton icon="close" label="بستن داستان" onClick={onClose} />
        </div>
        <div className={styles.progress} aria-hidden="true">
          {visible.map((other, index) => (
            <span key={parts.stories.indexOf(other)} data-seen={index <= position || undefined} />
          ))}
        </div>
        <Content key={parts.stories.indexOf(story)} state={state} story={story} />
        <Actions state={state} story={story} position={position} count={visible.length} />
      </div>
    </div>
  );
}

/**
 * Keeps the state busy after the product's page has been presented, so that the viewer's buttons
 * don't come back to life while that page is still arriving.
 */
function hidden(place: Place & Listenable): Promise<void> {
  return new Promise((resolve) => {
    const follow = () => {
      // Not current but still on stage means that the new page is on its way over the viewer: go
      // on waiting. Offstage, the viewer is covered; current, the other page has gone or never
      // came.
      if (!place.offstage && !place.isCurrent) return;
      place.removeListener(follow);
      resolve();
    };
    // Added before the first look, because `follow` may finish at once and then takes the listener
    // off. The other way round it would stay on the place for good.
    place.addListener(follow);
    follow();
  });
}

/** They work wherever the focus is: a button that is no longer of use gives it up. */
function useArrowKeys(move: (step: 1 | -1) => void): void {
  // Lets the listener, which is set only once, call the `move` of the latest drawing.
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return;
    // Forward follows the reading direction, asked at each key press: in a page from right to left
    // ArrowLeft gives 1 and ArrowRight gives -1.
    const forward =
      getComputedStyle(document.documentElement).direction === 'rtl' ? 'ArrowLeft' : 'ArrowRight';
    move(event.key === forward ? 1 : -1);
  });
  useEffect(() => {
    // Adding and removing need the very same function, so it is kept in a constant.
    const listener = (event: KeyboardEvent) => onKey(event);
    document.addEventListener('keydown', listener);
    return () => document.removeEventListener('keydown', listener);
  }, []);
}

/** The story's time ran out before the shopper's eyes. */
function Ended({ onClose }: { onClose: () => void }) {
  return (
    <div className={styles.ended}>
      <AlertDialog
        title="زمان نمایش این نگاه به پایان رسیده است."
        actions={
          <Button variant="text" onClick={onClose}>
            بستن
          </Button>
        }
      />
    </div>
  );
}

interface OfStory {
  readonly state: StoryViewerState;
  readonly story: ProductStory;
}

/**
 * The viewer keys this by the story's place in the full list, so each story gets a fresh instance:
 * its title is spoken anew and nothing drawn for the last story is carried over. Turning photos
 * keeps the instance.
 */
function Content({ state, story }: OfStory) {
  useEffect(() => say(story.title), [story]);
  const { photoIndex, isOpening, error } = useListenable(state, (shown) => ({
    photoIndex: shown.photoIndex,
    isOpening: shown.isOpening,
    error: shown.error,
  }));
  const failure = useRef<HTMLParagraphElement>(null);
  useEffect(() => {
    // The message stands below the photo and the texts and may be out of sight on a low screen.
    // Clearing the error moves nothing.
    if (error !== undefined) failure.current?.scrollIntoView({ block: 'nearest' });
  }, [error]);
  const photo = storyPhoto(story, photoIndex);
  // Index 0 is the story's own photo and the frames follow from 1, so the number of frames is also
  // the last index. Two frames give the indexes 0 to 2, told as 1 to 3 of 3.
  const last = story.frames.length;
  return (
    <div className={styles.content}>
      <figure
        className={styles.photo}
        style={{ '--ratio': photo.ratio } as CSSProperties}
        aria-label={photo.label}
      >
        <ZvImage key={photo.fullUrl} url={photo.url} fullUrl={photo.fullUrl} height="fill" radius={24} />
      </figure>
      {last > 0 && (
        <div className={styles.photos}>
          <IconButton
            icon="arrow_back"
            label="عکس قبلی"
            busy={isOpening}
            ended={photoIndex === 0}
            data-repeats
            onClick={() => state.turnPhoto(-1)}
          />
          <span aria-live="polite">
            عکس {photoIndex + 1} از {last + 1}
          </span>
          <IconButton
            icon="arrow_forward"
            label="عکس بعدی"
            busy={isOpening}
            ended={photoIndex === last}
            data-repeats
            onClick={() => state.turnPhoto(1)}
          />
        </div>
      )}
      <h2 className={styles.title}>
        <ZvProductName text={story.title} />
      </h2>
      {story.caption && (
        <p className={styles.caption} dir={textDirection(story.caption)}>
          {zvSentence(story.caption)}
        </p>
      )}
      {story.mediaNote && (
        <p className={styles.note} dir={textDirection(story.mediaNote)}>
          {zvSentence(story.mediaNote)}
        </p>
      )}
      <p ref={failure} className={styles.error} role="status">
        {error}
      </p>
    </div>
  );
}

/**
 * `position` and `count` are those among the visible stories. They fit `move`, which passes over
 * ended ones: when only ended stories lie beyond, the button is at its end already. With a single
 * visible story there are no turning buttons.
 */
function Actions({ state, story, position, count }: OfStory & { position: number; count: number }) {
  const isOpening = useListenable(state, (shown) => shown.isOpening);
  return (
    <div className={styles.actions}>
      <Button
        variant="primary"
        wide
        icon={isOpening ? <ZvSpinner size={18} /> : 'arrow_forward'}
        iconAt="end"
        busy={isOpening}
        onClick={() => void state.open()}
      >
        {isOpening ? 'در حال باز کردن…' : story.actionLabel}
      </Button>
      {count > 1 && (
        <div className={styles.turns}>
          <Button
            variant="text"
            data-repeats
            busy={isOpening}
            ended={position === 0}
            onClick={() => state.move(-1)}
          >
            قبلی
          </Button>
          <Button
            variant="text"
            data-repeats
            busy={isOpening}
            ended={position === count - 1}
            onClick={() => state.move(1)}
          >
            بعدی
          </Button>
        </div>
      )}
    </div>
  );
}
