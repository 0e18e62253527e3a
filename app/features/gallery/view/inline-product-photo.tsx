import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { ZvImage } from '../../../design/photos/image.tsx';
import type { ProductImage } from '../../../domain/product-image.ts';
import type { ProductPhotoStage } from '../../../domain/product-photo-stage.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import styles from './inline-product-photo.module.css';
import { PhotoScene } from './photo-scene.tsx';
import { PhotoZoom } from './photo-zoom.ts';
import { watchPointers } from './watch-pointers.ts';

export interface InlineProductPhotoProps {
  readonly image: ProductImage;
  /** Its place among the photos; at another one it begins anew. */
  readonly at: number;
  readonly 'data-key'?: string;
  /** What a tap is said to do. */
  readonly label: string;
  readonly onTap: () => void;
  /** The shopper has zoomed in, or back. */
  readonly onZoomChanged: (zoomed: boolean) => void;
  /** The photo is the one in view. */
  readonly active: boolean;
  readonly showWhole: boolean;
  readonly fillBox: boolean;
  /** Stays equal as long as it is the same photo. */
  readonly retentionKey: string | undefined;
  readonly stage: ProductPhotoStage | undefined;
}

/** A photo on the page of its product: two fingers enlarge it, a tap opens the gallery. */
export function InlineProductPhoto(props: InlineProductPhotoProps) {
  const { image, label, onTap, active, showWhole, fillBox, retentionKey, stage } = props;
  const [zoom] = useState(() => new PhotoZoom());
  const isWhole = showWhole && !fillBox;
  useZoomNews(zoom, props);
  return (
    <ZvImage
      url={image.thumbnailUrl}
      fullUrl={image.url}
      extraUrls={image.renditionUrls}
      height="fill"
      fit={isWhole ? 'contain' : 'cover'}
      matte={isWhole}
      retentionKey={retentionKey}
      photoStage={stage}
      gallery
      active={active}
      rasterBuilder={(picture) => (
        <Touchable
          zoom={zoom}
          label={label}
          onTap={onTap}
          data-key={props['data-key']}
          data-photo={image.url}
        >
          {showWhole ? picture : <div className={styles.enlarged}>{picture}</div>}
        </Touchable>
      )}
    />
  );
}

/** Tells when the shopper zooms; another photo, or one that is left, begins anew in silence. */
function useZoomNews(
  zoom: PhotoZoom,
  {
    at,
    active,
    retentionKey,
    onZoomChanged,
  }: Pick<InlineProductPhotoProps, 'at' | 'active' | 'retentionKey' | 'onZoomChanged'>,
): void {
  const told = useRef(false);
  const tell = useRef(onZoomChanged);
  useLayoutEffect(() => {
    tell.current = onZoomChanged;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another photo in the same place begins anew
  useLayoutEffect(() => {
    told.current = false;
    zoom.reset();
  }, [zoom, at, active, retentionKey]);
  useEffect(() => {
    const follow = () => {
      const { zoomed } = zoom;
      if (zoomed === told.current) return;
      told.current = zoomed;
      tell.current(zoomed);
    };
    zoom.addListener(follow);
    return () => {
      zoom.removeListener(follow);
      zoom.stop();
    };
  }, [zoom]);
}

function Touchable({
  zoom,
  label,
  onTap,
  children,
  ...rest
}: {
  zoom: PhotoZoom;
  label: string;
  onTap: () => void;
  children: ReactNode;
  'data-key': string | undefined;
  'data-photo': string;
}) {
  const button = useRef<HTMLButtonElement>(null);
  const isZoomed = useListenable(zoom, ({ zoomed }) => zoomed);
  useLayoutEffect(() => {
    const element = button.current;
    if (!element) return;
    const pointers = watchPointers(element, ({ type, local, event }) => {
      const { pointerId: id, timeStamp: at, button } = event;
      if (type === 'cancel') zoom.follow({ type: 'lost', id }, { mayPan: zoom.zoomed });
      else if (type !== 'down' || button === 0)
        zoom.follow({ type, id, at, ...local }, { mayPan: zoom.zoomed });
      if (zoom.isHeld) pointers.claim();
    });
    // Two fingers are ours; one scrolls the page and turns the photos.
    const holdPage = (event: TouchEvent) => {
      if (event.touches.length > 1 && event.cancelable) event.preventDefault();
    };
    // A pinch on a trackpad.
    const pinch = (event: WheelEvent) => {
      if (!event.ctrlKey) return;
      event.preventDefault();
      const { left, top } = element.getBoundingClientRect();
      zoom.pinch(event.deltaY, { x: event.clientX - left, y: event.clientY - top });
    };
    element.addEventListener('touchstart', holdPage, { passive: false });
    element.addEventListener('wheel', pinch, { passive: false });
    return () => {
      pointers.stop();
      element.removeEventListener('touchstart', holdPage);
      element.removeEventListener('wheel', pinch);
    };
  }, [zoom]);
  return (
    <button
      ref={button}
      type="button"
      {...rest}
      className={styles.touchable}
      aria-label={label}
      data-zoomed={isZoomed || undefined}
      onClick={onTap}
    >
      <PhotoScene zoom={zoom}>{children}</PhotoScene>
    </button>
  );
}
