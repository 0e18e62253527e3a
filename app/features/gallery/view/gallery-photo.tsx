/*
 * Draws one page of the gallery and passes what hands do on it to the shared gallery state.
 * Pointer news and wheel turns are caught by native listeners on the photo's element and go to
 * state.hand.touch, which decides what they mean. The zoom comes back through PhotoScene, and just
 * the current page receives it, so neighbouring pages do not move along. A held finger asks
 * photoActions for a menu.
 */
import { useLayoutEffect, useRef } from 'react';
import { useHub } from '../../../app-state/hub-scope.tsx';
import { ZvObjectRegion } from '../../../design/objects/object-region.tsx';
import { ZvImage } from '../../../design/photos/image.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import styles from './gallery-photo.module.css';
import type { GalleryPhotoActions } from './gallery-photo-actions.tsx';
import { PhotoScene } from './photo-scene.tsx';
import type { ProductGalleryState } from './product-gallery-state.ts';
import { watchPointers } from './watch-pointers.ts';

/** One photo of the large gallery, with everything that a hand can do to it. */
export function GalleryPhoto({
  state,
  photoActions,
  at,
  isCurrent,
}: {
  state: ProductGalleryState;
  photoActions: GalleryPhotoActions;
  /**
   * Counted from 0, while the spoken label counts from 1: place 0 of three photos is read as 1 of
   * 3.
   */
  at: number;
  isCurrent: boolean;
}) {
  // Takes out just what this page draws. A place without an image gives undefined here and leads
  // to the empty result further down.
  const { image, known, count, name, controlsHidden } = useListenable(state, (shown) => ({
    image: shown.images[at],
    known: shown.names[at],
    count: shown.images.length,
    name: shown.product.name,
    controlsHidden: shown.controlsHidden,
  }));
  const stage = useHub(() => image && state.photoStage(image));
  const photo = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = photo.current;
    if (!element) return;
    // The callback uses the constant that this very call fills, so watchPointers must not report
    // anything before it has returned. A pointer is claimed once follow answers that the gesture
    // belongs to the photo.
    const pointers = watchPointers(element, (news) => {
      if (state.hand.touch.follow(news)) pointers.claim();
    });
    const turnWheel = (event: WheelEvent) => {
      event.preventDefault();
      // The pager would stop the page that is turned.
      event.stopPropagation();
      // The wheel is handled in the photo's own coordinates: with clientX 150 and a left edge at
      // 30, x is 120.
      const { left, top } = element.getBoundingClientRect();
      state.hand.touch.wheel(event, { x: event.clientX - left, y: event.clientY - top });
    };
    // A finger that comes down while the pages turn does not stop them half-way.
    const region = element.parentElement;
    // Listens on the parent, so listeners on the photo itself have had the event by the time it is
    // stopped. Mouse and pen pass on as usual.
    const letTurn = (event: PointerEvent) => {
      if (event.pointerType === 'touch') event.stopPropagation();
    };
    region?.addEventListener('pointerdown', letTurn);
    // Must not be passive, or the browser would ignore preventDefault and scroll or zoom the page
    // as well.
    element.addEventListener('wheel', turnWheel, { passive: false });
    return () => {
      pointers.stop();
      region?.removeEventListener('pointerdown', letTurn);
      element.removeEventListener('wheel', turnWheel);
    };
  }, [state]);
  // Stands after the hooks, because React needs them to run in the same order on each render.
  if (!image) return null;
  const caption = image.orientationCaption && `، ${image.orientationCaption}`;
  // A click from assistive technology has a detail of 0, while one from a pointer counts at least
  // 1. Checking for 0 keeps a tap, which the gesture code already follows, from toggling the
  // controls here too.
  return (
    <ZvObjectRegion
      actionsBuilder={() => photoActions.heldActions(at)}
      feedback={state.feedback}
      className={styles.region}
    >
      <div
        ref={photo}
        className={styles.photo}
        data-key={`gallery-image-${at}`}
        data-bare={controlsHidden || undefined}
      >
        <ZvImage
          url={image.thumbnailUrl}
          fullUrl={image.url}
          extraUrls={image.renditionUrls}
          height="fill"
          matte
          retentionKey={known}
          photoStage={controlsHidden ? undefined : stage}
          gallery
          active={isCurrent}
          handle={state.handle(at)}
          rasterBuilder={(picture) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the keys belong to the gallery; this click is a screen reader's
            <div
              role="img"
              data-key={`gallery-photo-${at}`}
              data-photo={image.url}
              className={styles.picture}
              aria-label={`${image.alt.trim() || name}، تصویر ${at + 1} از ${count}${caption}`}
              aria-description={controlsHidden ? 'نمایش کنترل‌های تصویر' : 'پنهان‌کردن کنترل‌های تصویر'}
              onClick={({ detail }) => detail === 0 && state.toggleControls()}
            >
              <PhotoScene zoom={isCurrent ? state.zoom : undefined}>{picture}</PhotoScene>
            </div>
          )}
        />
      </div>
    </ZvObjectRegion>
  );
}
