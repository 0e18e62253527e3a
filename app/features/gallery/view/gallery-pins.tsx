/*
 * Lays the pin diagrams over the photo and opens the full pinout in a sheet when one of them is
 * selected. The overlay listens to three sources: the pinout for what to draw, the gallery for the
 * number of photos and the zoom for the height of the viewport. The sheet works from the pinout
 * that is already loaded.
 */
import type { CSSProperties } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import type { BoardPinout } from '../../../domain/board-pinout.ts';
import type { PinoutSection } from '../../../domain/pinout-section.ts';
import { showSheet } from '../../../toolkit/overlays/sheet.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { CompactPinDiagram } from '../../pinout/view/compact-pin-diagram.tsx';
import { ProductPinout } from '../../pinout/view/product-pinout.tsx';
import { GalleryChrome } from './gallery-chrome.tsx';
import styles from './gallery-pins.module.css';
import type { ProductGalleryState } from './product-gallery-state.ts';

/** The pins of the board, over its photo. A touch on one shows all that is known of them. */
export function GalleryPins({ state }: { state: ProductGalleryState }) {
  const { showPins, pinout, hasPins } = useListenable(state.pinout);
  const hasSeveral = useListenable(state, ({ images }) => images.length > 1);
  const height = useListenable(state.zoom, ({ viewport }) => viewport.height);
  if (!showPins || !pinout || !hasPins) return null;
  // The card may take 40 percent of the viewport but never has a limit below 86 pixels: a height
  // of 800 gives 320, while 200 would give 80 and is raised to 86.
  return (
    <GalleryChrome state={state} className={styles.place}>
      <div
        className={styles.card}
        data-key="gallery-pin-grid"
        data-several={hasSeveral || undefined}
        style={{ '--highest': `${Math.max(86, 0.4 * height)}px` } as CSSProperties}
      >
        {pinout.sections.filter(hasPin).map((section) => (
          <CompactPinDiagram key={section.id} section={section} onSelect={() => showPinout(state, pinout)} />
        ))}
      </div>
    </GalleryChrome>
  );
}

/**
 * The same test as hasPins in the pinout state, so once that is true at least one section passes
 * the filter.
 */
function hasPin({ pins }: PinoutSection): boolean {
  return pins.some((pin) => pin.state === 'pin');
}

/** Shows a pinout below the photo to which it belongs. */
export function showPinout(state: ProductGalleryState, pinout: BoardPinout): void {
  // The photo may have changed to another product's since the diagram was drawn. Then nothing
  // opens and no feedback is given.
  if (pinout.productId !== state.selectedPhotoOwner) return;
  state.feedback();
  void showSheet(state.stack, {
    label: 'پین‌های قطعه',
    height: 0.78,
    view: () => <Pinout state={state} pinout={pinout} />,
  });
}

function Pinout({ state, pinout }: { state: ProductGalleryState; pinout: BoardPinout }) {
  // Answers loadPinout with the pinout at hand, so the sheet shows the same pins as the overlay
  // without asking the hub again.
  const hub = useAppState();
  return (
    <div className={styles.sheet}>
      <ProductPinout
        productId={pinout.productId}
        loadPinout={async () => pinout}
        preferences={hub.repository.preferences}
        onOpenSource={state.openResource}
      />
    </div>
  );
}
