/*
 * Draws the controls at the foot of the gallery and the arrows at its sides, all from one
 * `ProductGalleryState`. Presses go back to that state through `show` and `zoomControl`, and its
 * listeners bring the new index, count or scale here. The percentage takes a shorter way and
 * writes its text straight into the page, so a pinch needn't draw the bar with each change.
 */
import { type CSSProperties, useLayoutEffect, useRef } from 'react';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import { onTouchDown } from '../../../toolkit/gestures/touch-down.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import styles from './gallery-bottom-bar.module.css';
import chrome from './gallery-chrome.module.css';
import { GalleryChrome } from './gallery-chrome.tsx';
import type { GalleryPhotoActions } from './gallery-photo-actions.tsx';
import { PhotoThumbnail } from './photo-thumbnail.tsx';
import type { ProductGalleryState } from './product-gallery-state.ts';

interface BarProps {
  readonly state: ProductGalleryState;
  readonly photoActions: GalleryPhotoActions;
}

/** Tells which photo this is and how large, and leads to the others. */
export function GalleryBottomBar({ state, photoActions }: BarProps) {
  const { index, count } = useListenable(state, (shown) => ({
    index: shown.index,
    count: shown.images.length,
  }));
  const isOpaque = useDeviceSettings((settings) => settings.highContrast);
  // Room for 68 points a photo and 104 beside them, kept between 332 and 588: three photos would
  // need 308 and get 332, five get 444, eight would need 648 and get 588. A single photo has
  // neither position nor strip and gets 256.
  const width = count === 1 ? 256 : Math.max(332, Math.min(68 * count + 104, 588));
  return (
    <GalleryChrome state={state} covers="foot" className={styles.place}>
      <div
        className={chrome.glass}
        data-opaque={isOpaque || undefined}
        style={{ maxInlineSize: width, marginInline: 'auto' }}
      >
        <div className={styles.line}>
          {count > 1 && (
            <span className={styles.position} data-key="gallery-position">
              <span>
                {index + 1} از {count}
              </span>
              {/* Keeps the width that the longest of them needs. */}
              <span aria-hidden className={styles.widest}>
                {count} از {count}
              </span>
            </span>
          )}
          <ZoomControls state={state} />
        </div>
        {count > 1 && <ThumbnailStrip state={state} photoActions={photoActions} />}
      </div>
    </GalleryChrome>
  );
}

function ZoomControls({ state }: Pick<BarProps, 'state'>) {
  // The limits 1 and 5 are met with a little tolerance, since a computed scale may miss them by a
  // hair: 4.9995 counts as largest. A scale of 0.9 is smallest but not plain, so the percentage
  // can still be pressed there.
  const { isSmallest, isLargest, isPlain } = useListenable(state.zoom, ({ scale }) => ({
    isSmallest: scale <= 1.001,
    isLargest: scale >= 4.999,
    isPlain: Math.abs(scale - 1) <= 0.001,
  }));
  // When the step isn't possible this gives false, and spreading false adds no handler to the
  // button. The step 0 belongs to the percentage.
  const press = (step: number, isPossible: boolean) =>
    isPossible && onTouchDown(() => state.zoomControl(step));
  return (
    <>
      <IconButton icon="zoom_out" label="کوچک‌نمایی" ended={isSmallest} {...press(-0.5, !isSmallest)} />
      <button
        type="button"
        className={styles.percent}
        data-key="gallery-zoom-percentage"
        dir="ltr"
        disabled={isPlain}
        {...press(0, !isPlain)}
      >
        <Percentage state={state} />
      </button>
      <IconButton icon="zoom_in" label="بزرگ‌نمایی" ended={isLargest} {...press(0.5, !isLargest)} />
    </>
  );
}

/** Follows two fingers, which leave no time to draw the controls anew. */
function Percentage({ state: { zoom } }: Pick<BarProps, 'state'>) {
  const text = useRef<HTMLSpanElement>(null);
  // React draws the span empty and knows nothing of its text, so a later drawing doesn't overwrite
  // what is written here. A scale of 1.256 reads as 126.
  useLayoutEffect(() => {
    const show = () => {
      if (text.current) text.current.textContent = `${Math.round(zoom.scale * 100)}٪`;
    };
    // The listener hears only of changes, so the first text is written at once, before the browser
    // paints.
    show();
    zoom.addListener(show);
    return () => zoom.removeListener(show);
  }, [zoom]);
  return <span ref={text} />;
}

const thumbnailShape = { size: 60, padding: 3, radius: 10, pictureRadius: 6 };

function ThumbnailStrip({ state, photoActions }: BarProps) {
  // `names` runs parallel to `images`. As the key of its thumbnail, a name lets the element stay
  // with its photo when the list changes, so no two may be equal.
  const { images, names, index } = useListenable(state);
  return (
    <div ref={state.thumbnails.bind} className={styles.strip}>
      {images.map((image, at) => (
        <PhotoThumbnail
          key={names[at]}
          data-key={`gallery-thumbnail-${at}`}
          image={image}
          at={at}
          isCurrent={at === index}
          retentionKey={names[at]}
          photoStage={state.photoStage}
          actions={() => photoActions.actions(at, { thumbnail: true })}
          shape={thumbnailShape}
          onPress={() => state.show(at)}
        />
      ))}
    </div>
  );
}

/** The buttons at both sides, which turn to the photo beside this one. */
export function GalleryArrows({ state }: Pick<BarProps, 'state'>) {
  const { index, count } = useListenable(state, (shown) => ({
    index: shown.index,
    count: shown.images.length,
  }));
  // Stands after the hook, which has to run in every drawing, whatever the count.
  if (count < 2) return null;
  // Turns a step into a side. From left to right, the previous arrow gets `side` -7 and `--away`
  // -100%, the next one 7 and 100%; from right to left the signs are swapped, so each arrow still
  // leaves outwards.
  const sign = state.pages.rightToLeft ? 1 : -1;
  const arrow = (step: 1 | -1, label: string) => {
    // At the first or last photo the arrow stays in the page, but inert and without a handler, so
    // that its style can move it away instead of dropping it.
    const isPossible = index + step >= 0 && index + step < count;
    return (
      <GalleryChrome
        state={state}
        side={-7 * step * sign}
        className={step < 0 ? styles.previous : styles.next}
      >
        <div
          className={styles.arrow}
          style={{ '--away': `${-100 * step * sign}%` } as CSSProperties}
          data-gone={!isPossible || undefined}
          inert={!isPossible}
        >
          <IconButton
            variant="tonal"
            icon={step < 0 ? 'chevron_left' : 'chevron_right'}
            label={label}
            disabled={!isPossible}
            {...(isPossible && onTouchDown(() => state.show(index + step)))}
          />
        </div>
      </GalleryChrome>
    );
  };
  return (
    <>
      {arrow(-1, 'تصویر قبلی')}
      {arrow(1, 'تصویر بعدی')}
    </>
  );
}
