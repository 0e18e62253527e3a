/*
 * Draws the place of a photo that may still come, with a message, a countdown and a button to try
 * again. `PhotoAvailabilityState` does the waiting and asking; this component feeds it the current
 * inputs after each render and is drawn again when it gives notice. The measured size of the box
 * goes back into the layout, so a small compact tile drops its visible words. Once the state is
 * resolved, or the product is confirmed to have no photo, nothing is drawn.
 */
import { use, useLayoutEffect, useRef, useState } from 'react';
import type { Listenable } from '../../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../../base/clock.ts';
import { persianDecimal } from '../../../base/persian-decimal.ts';
import type { Product } from '../../../domain/product.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { useScaledText } from '../../../toolkit/device.tsx';
import { PlaceContext } from '../../../toolkit/pages/place.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { watchSize } from '../../../toolkit/watch-size.ts';
import { ZvSpinner } from '../../loading.tsx';
import { ShrunkLine } from '../../text/shrunk.tsx';
import { useOwnState } from '../use-own-state.tsx';
import { isInView } from './is-in-view.ts';
import styles from './photo-availability.module.css';
import { PhotoAvailabilityState } from './photo-availability-state.ts';

/** Stands where a photo is not available for now, and asks the shop until it is. */
export function ZvPhotoAvailability({
  product,
  reload,
  reconnect,
  compact,
  enabled,
  clock = systemClock,
}: {
  product: Product;
  /** Reads the product from the shop, past every cache. */
  reload: () => Promise<Product>;
  /** Gives notice when the live connection is back. */
  reconnect: Listenable;
  /** For product tiles. */
  compact: boolean;
  enabled: boolean;
  clock?: Clock;
}) {
  const place = use(PlaceContext);
  const box = useRef<HTMLDivElement>(null);
  const state = useListenable(useOwnState(() => new PhotoAvailabilityState(clock)));
  const line = useScaledText(12);
  const [isTiny, setTiny] = useState(false);
  // Without a dependency list this runs after every render, so the state holds the newest
  // callbacks. It does not loop: `update` moves its listeners only when `place` or `reconnect`
  // changes, and a countdown that already runs is left alone without a notice.
  useLayoutEffect(() =>
    state.update({ product, reload, reconnect, enabled, place, isInView: () => isInView(box.current) }),
  );
  const isShown = !state.isResolved && !product.confirmedMissingPhoto;
  useLayoutEffect(() => {
    // The box exists only while the card is shown, which is why `isShown` is a dependency: when
    // the card returns, the new element must be watched.
    const element = isShown && box.current;
    if (!element) return;
    return watchSize(element, () => {
      const { clientWidth, clientHeight } = element;
      // With a `line` of 12 a tile is tiny below 84 pixels of width or 96 of height. The limits
      // grow with the text size, and the full layout is never tiny.
      setTiny(compact && (clientWidth < 7 * line || clientHeight < 4 * line + 48));
    });
  }, [compact, line, isShown]);

  if (!isShown) return null;
  const message = messageOf(state, product);
  const icon = <Icon name="outlined/hide_image" size={compact ? 20 : 29} className={styles.icon} />;
  // After a refusal there is no button, because `checkNow` would do nothing then; the tiny layout
  // falls back to the icon.
  const action = state.isChecking ? (
    <span className={styles.spinner}>
      <ZvSpinner size={20} />
    </span>
  ) : state.isRefused ? null : (
    <IconButton
      variant="tonal"
      icon={<Icon name="refresh" size={21} />}
      label="تلاش دوباره برای دریافت عکس"
      data-key="photo-availability-retry"
      onClick={state.checkNow}
    />
  );
  // `remaining` is 0 during a check, while paused and in the long wait after many attempts, so the
  // countdown is left out then.
  const words = (
    <>
      <span className={styles.message}>{message}</span>
      {state.remaining > 0 && (
        <span className={styles.countdown}>تلاش بعدی {persianDecimal(state.remaining)} ثانیه</span>
      )}
    </>
  );
  return (
    <div
      ref={box}
      className={styles.box}
      data-layout={isTiny ? 'tiny' : compact ? 'compact' : 'full'}
      data-key="photo-availability"
    >
      {isTiny ? (
        <>
          <span className={styles.unseen}>{message}</span>
          {action ?? icon}
        </>
      ) : (
        <>
          {(!compact || state.isRefused) && icon}
          {compact ? (
            <ShrunkLine>
              <span className={styles.words}>{words}</span>
            </ShrunkLine>
          ) : (
            <span className={styles.words}>{words}</span>
          )}
          {action}
        </>
      )}
    </div>
  );
}

function messageOf(state: PhotoAvailabilityState, product: Product): string {
  if (state.isChecking) return 'در حال بررسی عکس…';
  if (state.isRefused) return 'عکس در دسترس نیست';
  // Once the shop has been asked, the message says that fetching failed, whatever the product's
  // photo status.
  const isKnown = state.hasAsked || product.photoStatus !== '';
  return isKnown ? 'دریافت عکس ممکن نشد' : 'عکس هنوز آماده نیست';
}
