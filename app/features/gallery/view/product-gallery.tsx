import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import { Pager } from '../../../toolkit/lists/pager.tsx';
import { useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { useMedia } from '../../../toolkit/use-media.tsx';
import type { ProductGalleryInputs } from '../product-gallery-inputs.ts';
import { GalleryArrows, GalleryBottomBar } from './gallery-bottom-bar.tsx';
import { GalleryHeader } from './gallery-header.tsx';
import { galleryKey } from './gallery-keys.ts';
import { GalleryPhoto } from './gallery-photo.tsx';
import { useGalleryPhotoActions } from './gallery-photo-actions.tsx';
import { GalleryPins } from './gallery-pins.tsx';
import styles from './product-gallery.module.css';
import { ProductGalleryState } from './product-gallery-state.ts';

/** The photos of a product as large as the screen, one at a time: to be looked at closely, marked, shared and reported. */
export function ProductGallery(gallery: ProductGalleryInputs) {
  const hub = useAppState();
  const context = usePageContext();
  const { route } = useRoute();
  const [state] = useState(
    () => new ProductGalleryState({ gallery, hub, context, close: () => route?.close() }),
  );
  useEffect(() => state.attach(), [state]);
  const photoActions = useGalleryPhotoActions(state, context);
  const { images, names, index, immersive } = useListenable(state);
  const isZoomed = useListenable(state.zoom, ({ zoomed }) => zoomed);
  const isNarrow = useMedia('(width < 600px)');
  const isFull = isNarrow || immersive;
  // The photo that is shown may have got another place, which is to be seen in no frame.
  useLayoutEffect(() => {
    if (state.pages.nearest !== index) state.pages.jumpToPage(index);
  }, [state, index]);
  useGalleryKeys(state, () => {
    const { target } = state;
    if (target) void photoActions.toggleFavorite(target);
  });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a touch beside the gallery closes it, as Escape does
    // biome-ignore lint/a11y/useKeyWithClickEvents: as Escape does
    <div
      className={styles.room}
      onClick={({ target, currentTarget }) => target === currentTarget && route?.stack.maybePop()}
    >
      <Frame state={state} isFull={isFull}>
        <div className={styles.canvas} data-key="gallery-canvas">
          <Pager
            count={images.length}
            position={state.pages}
            keyOf={(at) => names[at] ?? at}
            nameOf={() => 'تصویر'}
            onPage={state.turned}
            keepAlive
            dragBy={isZoomed ? 'nobody' : 'mouse'}
            page={(at, isCurrent) => (
              <GalleryPhoto state={state} photoActions={photoActions} at={at} isCurrent={isCurrent} />
            )}
          />
          <GalleryPins state={state} />
          <GalleryArrows state={state} />
          <GalleryHeader state={state} photoActions={photoActions} />
          <GalleryBottomBar state={state} photoActions={photoActions} />
        </div>
      </Frame>
    </div>
  );
}

/** As large as the screen on a phone, where a finger can push it away; else with a margin. */
function Frame({
  state,
  isFull,
  children,
}: {
  state: ProductGalleryState;
  isFull: boolean;
  children: React.ReactNode;
}) {
  const frame = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const style = frame.current?.style;
    if (!style) return;
    const { hand, zoom } = state;
    const { dismissMotion } = hand;
    const follow = () => {
      const { value } = dismissMotion;
      style.translate = isFull && value !== 0 ? `0 ${value}px` : '';
      const share = Math.abs(value) / Math.max(zoom.viewport.height, 1);
      style.opacity = isFull && value !== 0 ? `${Math.max(0.3, Math.min(1 - 0.7 * share, 1))}` : '';
    };
    follow();
    dismissMotion.addListener(follow);
    return () => dismissMotion.removeListener(follow);
  }, [state, isFull]);
  return (
    <div ref={frame} className={styles.frame} data-full={isFull || undefined}>
      {children}
    </div>
  );
}

/** They work wherever the focus is, as long as nothing lies over the gallery. */
function useGalleryKeys(state: ProductGalleryState, toggleFavorite: () => void): void {
  const { route } = useRoute();
  const press = useEffectEvent((event: KeyboardEvent) => {
    state.hand.touch.followKey(event);
    if (event.type !== 'keydown' || event.defaultPrevented || route?.isCurrent === false) return;
    // Among the pins of a board they lead from one to the next.
    if (
      event.key.startsWith('Arrow') &&
      event.target instanceof Element &&
      event.target.closest('[data-arrows]')
    )
      return;
    const action = galleryKey(state, event, toggleFavorite);
    if (!action) return;
    event.preventDefault();
    action();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => press(event);
    // Before the page stack closes the gallery for Escape.
    window.addEventListener('keydown', listener, { capture: true });
    window.addEventListener('keyup', listener, { capture: true });
    return () => {
      window.removeEventListener('keydown', listener, { capture: true });
      window.removeEventListener('keyup', listener, { capture: true });
    };
  }, []);
}
