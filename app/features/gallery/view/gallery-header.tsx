/*
 * Shows the name of the photo with the actions that are possible for it now, and puts these beside
 * the name or in a row of their own, as the width allows. `useHeaderActions` gathers the buttons
 * from the gallery's state, the hub, the pinout and the photo actions, and `GalleryHeader`
 * measures its row and counts them. A photo and the product selected in the gallery are looked up
 * apart, since some buttons concern the one and some the other.
 */
import { type ReactElement, useLayoutEffect, useRef, useState } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { ZvObjectMenuButton } from '../../../design/objects/object-menu-button.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import { onTouchDown } from '../../../toolkit/gestures/touch-down.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { useMedia } from '../../../toolkit/use-media.tsx';
import { watchSize } from '../../../toolkit/watch-size.ts';
import { ProductFavoriteButton } from '../../product-actions/view/product-favorite-button.tsx';
import { galleryQrPreview } from '../../qr-codes/view/gallery-qr-preview.tsx';
import chrome from './gallery-chrome.module.css';
import { GalleryChrome } from './gallery-chrome.tsx';
import styles from './gallery-header.module.css';
import type { GalleryPhotoActions } from './gallery-photo-actions.tsx';
import { showPinout } from './gallery-pins.tsx';
import type { ProductGalleryState } from './product-gallery-state.ts';

interface HeaderProps {
  readonly state: ProductGalleryState;
  readonly photoActions: GalleryPhotoActions;
}

/**
 * The width reckoned for one action.
 */
const button = 48;
/** What a title needs beside the actions, with the way out. */
const titleRoom = 184;

/** Names the photo, and offers what can be done with it. */
export function GalleryHeader({ state, photoActions }: HeaderProps) {
  const { image, images, product } = useListenable(state);
  const isOpaque = useDeviceSettings((settings) => settings.highContrast);
  // Comes as a list and not as a component, because its length decides the layout below.
  const actions = useHeaderActions({ state, photoActions });
  const row = useRef<HTMLDivElement>(null);
  // Still 0 in the first drawing, which therefore takes the high form. The effect measures the row
  // before the browser paints, so that form isn't seen where there is room.
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    if (!row.current) return;
    setWidth(row.current.clientWidth);
    return watchSize(row.current, (size) => setWidth(size.width));
  }, []);
  // Five actions need 48 * 5 + 184 = 424: a row of 400 sends them below the name, one of 430 keeps
  // them beside it. The count changes with the photo, so the form can change without a new width.
  const isHigh = width < button * actions.length + titleRoom;
  // Stands in one of two places. A move between them mounts the buttons anew, and what they keep
  // in their own state is lost.
  const bar = (
    <div className={styles.actions} data-high={isHigh || undefined}>
      {actions}
    </div>
  );
  return (
    <GalleryChrome state={state} header covers="head" className={styles.place}>
      <div className={chrome.glass} data-opaque={isOpaque || undefined}>
        <div ref={row} className={styles.row}>
          <div className={styles.names}>
            <ZvProductName text={image.alt.trim() || product.name} maxLines={1} className={styles.title} />
            {images.some(({ orientationCaption }) => orientationCaption !== '') && (
              <span className={styles.caption} data-key="gallery-orientation" aria-hidden>
                {image.orientationCaption}
              </span>
            )}
          </div>
          {!isHigh && bar}
          <IconButton icon="close" label="بستن تصاویر" {...onTouchDown(state.close)} />
        </div>
        {isHigh && bar}
      </div>
    </GalleryChrome>
  );
}

/** In the order in which they stand. */
function useHeaderActions({ state, photoActions }: HeaderProps): readonly ReactElement[] {
  const hub = useAppState();
  const isWide = useMedia('(min-width: 700px)');
  // Plain reads, without listening: they stay up to date because `GalleryHeader`, which calls this
  // hook, listens to `state` and is drawn again.
  const { target, selectedPhotoOwner } = state;
  const { pinout, hasPins, showPins } = useListenable(state.pinout);
  // Lets the card button show that it is busy, also when the export was started elsewhere.
  const { exporting } = useListenable(photoActions.exports);
  // The result isn't needed. Listening makes the header draw again when the favourites change, so
  // that `favoriteLook` is asked anew.
  useListenable(photoActions.favorites);
  // A model becomes known later than its photo.
  const { owner, card } = useHub(() => ({
    owner: state.publicProduct(selectedPhotoOwner),
    card: target && state.publicProduct(target.productId),
  }));
  const feedback = () => hub.feedback('select');
  // An entry without a place now is false or undefined: below 700 points the first three after the
  // options fall away, and without a target so do sharing and reporting. The options menu reads
  // the index when it opens, whereas the share menu uses the target and card of this drawing. The
  // keys let a button stay the same while its neighbours come and go.
  const actions: (ReactElement | false | undefined)[] = [
    <ZvObjectMenuButton
      key="options"
      icon="more_vert"
      tooltip="گزینه‌های تصویر"
      actions={() => photoActions.actions(state.index)}
      onOpened={feedback}
      opener={(open) => state.setOptions(open)}
    />,
    isWide && (
      <IconButton
        key="immersive"
        {...photoActions.immersiveLook()}
        data-repeats
        onClick={state.toggleImmersive}
      />
    ),
    isWide && target && (
      <IconButton
        key="favourite photo"
        {...photoActions.favoriteLook(target)}
        data-repeats
        onClick={() => void photoActions.toggleFavorite(target)}
      />
    ),
    isWide && target && card && (
      <IconButton
        key="card"
        icon="download"
        label="دریافت کارت کالا"
        busy={exporting}
        onClick={() => void photoActions.exports.saveCard(target, card)}
      />
    ),
    hasPins && (
      <IconButton
        key="pins"
        icon="grid_on"
        label={showPins ? 'پنهان‌کردن نقشهٔ پین‌ها' : 'نمایش نقشهٔ پین‌ها'}
        data-selected={showPins || undefined}
        data-repeats
        onClick={() => state.pinout.togglePins()}
      />
    ),
    owner && <ProductFavoriteButton key="favourite product" product={owner} compact />,
    owner && galleryQrPreview(owner),
    pinout && (
      <IconButton
        key="pinout"
        icon="developer_board"
        label="پین‌های قطعه"
        onClick={() => showPinout(state, pinout)}
      />
    ),
    target && (
      <ZvObjectMenuButton
        key="share"
        icon="share"
        tooltip="اشتراک تصویر"
        actions={() => photoActions.shareActions(target, card)}
        onOpened={feedback}
      />
    ),
    target && (
      <IconButton
        key="report"
        icon="flag"
        label="گزارش اشکال تصویر"
        onClick={() => photoActions.showReport(target)}
      />
    ),
  ];
  // React would skip the empty entries by itself, but the header counts this list: left in, each
  // would claim 48 points and could push the actions below the name too early.
  return actions.filter((action) => action !== false && action !== undefined);
}
