/*
 * Draws the words and buttons that a gallery or card lays over a photo that is not ready. A
 * compact view gets a retry icon alone; otherwise Panel measures its own place, roomOf turns that
 * size into a room, and the room decides between an icon, a short line with a button, and the full
 * caption with progress. Nothing here subscribes to the state: its fields are read while
 * rendering, so a change shows only once the parent renders the panel again.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { classNames } from '../../../toolkit/class-names.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import { watchSize } from '../../../toolkit/watch-size.ts';
import { ZvSpinner } from '../../loading.tsx';
import type { ZvImageState } from '../loading/image-state.ts';
import styles from './gallery-feedback.module.css';
import { GalleryWarning } from './gallery-warning.tsx';
import { GalleryWaitDots, ImageRetryCountdown } from './image-retry-countdown.tsx';
import { failureDetails, galleryCaption, progressText } from './image-texts.ts';

/** A card smaller than this has room for a button alone. */
const tiny = { width: 90, height: 86 };
/** One smaller than this, for few words; larger texts need more. */
const small = { width: 180, height: 178 };

/**
 * From least to most space. Only cards can be tiny, and only failed cards small; a gallery is
 * either narrow or ample.
 */
type Room = 'tiny' | 'small' | 'narrow' | 'ample';

function roomOf(
  { clientWidth: width, clientHeight: height }: Element,
  { isCard, isFailed, textScale }: { isCard: boolean; isFailed: boolean; textScale: number },
): Room {
  if (isCard && (width < tiny.width || height < tiny.height)) return 'tiny';
  // Larger texts raise this limit: at a text scale of 1.5 a failed card counts as small up to 270
  // wide, or below 267 high. The width limit itself still counts as small, the height limit does
  // not.
  const isSmall = width <= small.width * textScale || height < small.height * textScale;
  if (isCard && isFailed && isSmall) return 'small';
  // Measured without the text scale, since Panel weighs narrow and textScale together when it
  // decides about the progress line.
  return width <= small.width ? 'narrow' : 'ample';
}

/** `offersRetry`: the shopper may ask for the photo again. */
export function GalleryPanel({
  state,
  card,
  compact,
  offersRetry,
}: {
  state: ZvImageState;
  card: boolean;
  compact: boolean;
  offersRetry: boolean;
}) {
  // No check of offersRetry is needed: GalleryFeedback renders nothing for a compact view unless a
  // retry is offered.
  if (compact) return <RetryIcon state={state} />;
  return <Panel state={state} card={card} offersRetry={offersRetry} />;
}

function RetryIcon({ state }: { state: ZvImageState }) {
  return (
    <div className={styles.middle}>
      <IconButton
        variant="tonal"
        icon={<Icon name="refresh" size={17} />}
        label="تلاش مجدد برای بارگیری تصویر"
        data-key="image-retry"
        onClick={state.retryNow}
      />
    </div>
  );
}

function Panel({ state, card, offersRetry }: { state: ZvImageState; card: boolean; offersRetry: boolean }) {
  const { status, isRetried, retrySeconds, hasContent } = state;
  const isFailed = status.phase === 'failed';
  // The scale is taken from a text of size 14: if that comes out as 21, textScale is 1.5.
  const { reducedMotion, textScale } = useDeviceSettings((settings) => ({
    reducedMotion: settings.reducedMotion,
    textScale: settings.scaleText(14) / 14,
  }));
  const place = useRef<HTMLDivElement>(null);
  // Ample holds until the first size is told, so the first render uses the full layout.
  const [room, setRoom] = useState<Room>('ample');
  // The callback closes over card, isFailed and textScale, so a change of any of them has to start
  // a new watch; with the old one, a photo that fails later would still be measured as if it were
  // loading. What watchSize returns serves as the effect's cleanup.
  useLayoutEffect(() => {
    const element = place.current;
    if (!element) return;
    // Told before the panel is drawn: asked at once, a flung list would be laid out for each photo on its way.
    return watchSize(element, () => setRoom(roomOf(element, { isCard: card, isFailed, textScale })));
  }, [card, isFailed, textScale]);

  const caption = galleryCaption(status, { isRetried });
  // Only error codes get a chip: a transfer that broke off after a 200 shows the caption alone.
  // Empty details become undefined, which leaves the tooltip attribute out.
  const chip = status.status !== undefined && status.status >= 400 && (
    <bdi
      dir="ltr"
      className={styles.chip}
      data-key="gallery-http-status"
      data-tooltip={failureDetails(status) || undefined}
    >
      {status.status}
    </bdi>
  );
  // Compared with undefined and not tested for truth, so that a countdown at 0 is still drawn.
  const countdown = (isCompact: boolean): ReactNode =>
    retrySeconds !== undefined && (
      <ImageRetryCountdown seconds={retrySeconds} trailing={<GalleryWaitDots />} compact={isCompact} />
    );

  if (room === 'tiny') {
    // Every layout has a div with this ref at its root, so React keeps the same element when the
    // room changes. The watch relies on that, as its effect does not run again for a new room. The
    // place is also kept when no retry is offered, to go on being measured.
    return (
      <div ref={place} className={styles.place} data-room={room}>
        {offersRetry && <RetryIcon state={state} />}
      </div>
    );
  }
  if (room === 'small') {
    // There is no room for the caption here, so it moves into the tooltip and the label of the
    // warning. The button is unconditional because a failed card always offers a retry.
    return (
      <div ref={place} className={classNames(styles.place, styles.middle)} data-room={room}>
        <div className={classNames(styles.panel, styles.small)}>
          <div className={styles.line} data-tooltip={caption}>
            <span role="img" aria-label={caption}>
              <GalleryWarning />
            </span>
            {chip}
            {countdown(true)}
          </div>
          <Button
            variant="text"
            className={styles.smallRetry}
            data-key="image-retry"
            onClick={state.retryNow}
          >
            تلاش مجدد
          </Button>
        </div>
      </div>
    );
  }
  // Beside larger words a small photo has no room for it.
  const showsProgress = !isFailed && !(room === 'narrow' && textScale > 1);
  // A failed photo may still have a byte count, which is held back here. An empty text also leaves
  // the line out.
  const progress = showsProgress && progressText(status);
  return (
    <div ref={place} className={styles.place} data-room={room}>
      <div className={styles.panel} data-passing={!isFailed || undefined}>
        <div className={styles.line}>
          {/* A list full of photos would drown what the screen reader is saying. */}
          <div role="status" aria-live={card ? 'off' : undefined} className={styles.status}>
            {isFailed && <GalleryWarning />}
            <span className={styles.caption} data-key="gallery-image-status">
              {caption}
            </span>
            {chip}
            {!isFailed && hasContent && !reducedMotion && (
              <span className={styles.spinner}>
                <ZvSpinner size={12} />
              </span>
            )}
          </div>
          {offersRetry && (
            <Button
              variant="outlined"
              className={styles.retry}
              data-key="image-retry"
              onClick={state.retryNow}
            >
              تلاش مجدد
            </Button>
          )}
        </div>
        {progress && (
          <div className={styles.bytes} data-key="image-byte-progress">
            {progress}
          </div>
        )}
        {countdown(false)}
      </div>
    </div>
  );
}
