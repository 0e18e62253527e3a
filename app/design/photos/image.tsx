import {
  memo,
  type ReactNode,
  type RefObject,
  use,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react';
import type { ProductPhotoStage } from '../../domain/product-photo-stage.ts';
import { classNames } from '../../toolkit/class-names.ts';
import { PlaceContext } from '../../toolkit/pages/place.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { watchSize } from '../../toolkit/watch-size.ts';
import { ZvImageSkeleton } from '../loading.tsx';
import type { PhotoFit } from './draw-picture.ts';
import { GalleryFeedback } from './feedback/gallery-feedback.tsx';
import { ImageFeedback } from './feedback/image-feedback.tsx';
import styles from './image.module.css';
import { ImageRaster, ProtectedImageRaster } from './image-raster.tsx';
import { useLate } from './later.tsx';
import type { GalleryImageHandle } from './loading/gallery-image-handle.ts';
import { ZvImageState } from './loading/image-state.ts';
import { ZvMissingPhotoMark } from './missing/missing-photo-mark.tsx';
import { usePhotoServices } from './photo-scope.tsx';
import { ZvProductPhotoStatus } from './product-photo-status.tsx';
import { useOwnState } from './use-own-state.tsx';

export interface ZvImageProps {
  /** The preview, or the only picture. */
  readonly url?: string | undefined;
  /** The sharp picture, shown over the preview as soon as it is there. */
  readonly fullUrl?: string | undefined;
  /** More addresses of the same photo: one that is decoded already can stand in for the preview. */
  readonly extraUrls?: readonly string[];
  /** In points; without it, as wide as there is room. */
  readonly width?: number | undefined;
  /** In points, or as high as what holds the photo. */
  readonly height?: number | 'fill' | undefined;
  readonly fit?: PhotoFit;
  /** Only the photo itself lies on white, not the box around it. */
  readonly matte?: boolean;
  /** Of the corners; that of what holds the photo when it runs to the edge. */
  readonly radius?: number | 'inherit';
  /** Names the photo: as long as it stays, the old picture does too, until the new one is there. */
  readonly retentionKey?: string | undefined;
  readonly photoStage?: ProductPhotoStage | undefined;
  readonly compactStatus?: boolean;
  /** A small view: a failure shows as a button alone. */
  readonly compactFeedback?: boolean;
  /** Without a photo there is a quiet ground with the shop's sign. */
  readonly placeholder?: boolean;
  /** Failed photos are asked for again by themselves while somebody looks. */
  readonly gallery?: boolean;
  /** A gallery photo on a product's card. */
  readonly card?: boolean;
  /** The shopper looks at this photo, not at one beside it. */
  readonly active?: boolean;
  /** Wraps the picture, without what is said about it; for zooming. */
  readonly rasterBuilder?: ((picture: ReactNode) => ReactNode) | undefined;
  /** Seen only while the phone keeps the window from being captured; gallery photos always are. */
  readonly protect?: boolean;
  readonly handle?: GalleryImageHandle | undefined;
}

const missingMarkSize = 70;
/** A photo that comes so soon has nothing stand in for it, nor a word said of it. */
const waitingMs = 240;

/** The one view for every photo of the shop: a fast preview, the sharp picture over it, and what happens in between. */
export function ZvImage({
  url,
  fullUrl,
  extraUrls = [],
  retentionKey,
  handle,
  gallery = false,
  card = false,
  active = true,
  ...look
}: ZvImageProps) {
  const { width } = look;
  const services = usePhotoServices();
  const place = use(PlaceContext);
  const box = useRef<HTMLDivElement>(null);
  const roomWidth = useRoomWidth(box, width === undefined && fullUrl !== undefined);
  const state = useOwnState(() => new ZvImageState(services, [url, fullUrl]));
  useLayoutEffect(() =>
    state.update({
      url,
      fullUrl,
      extraUrls,
      width: width ?? roomWidth(),
      retentionKey,
      gallery,
      card,
      active,
      reconnect: services.reconnect,
      handle,
      place,
      pixelRatio: devicePixelRatio,
    }),
  );
  return <Photo {...look} {...{ state, box, gallery, card, active }} />;
}

/** What only the state needs, which fetches the photo. */
type Inputs = 'url' | 'fullUrl' | 'extraUrls' | 'retentionKey' | 'handle';

interface PhotoProps extends Omit<ZvImageProps, Inputs> {
  readonly state: ZvImageState;
  readonly box: RefObject<HTMLDivElement | null>;
  readonly gallery: boolean;
  readonly card: boolean;
  readonly active: boolean;
}

/** Draws the state of a photo, once for each picture: in a list it is handed from one product to the next. */
const Photo = memo(function Photo({
  state,
  box,
  width,
  height = 160,
  fit = 'contain',
  matte = false,
  radius = 0,
  photoStage,
  compactStatus = false,
  compactFeedback = false,
  placeholder = false,
  gallery,
  card,
  active,
  rasterBuilder,
  protect = false,
}: PhotoProps) {
  const { hasAddress, hasContent, isReady, isSettled, hasFull, isSharpening, attempts } = useListenable(
    state,
    lookOf,
  );
  const isWaiting = hasAddress && !hasContent && !isSettled;
  const isLate = useLate(isWaiting, waitingMs, attempts);
  const speaks = hasAddress && !isReady && (!isWaiting || isLate);
  const hasMatte = matte && fit === 'contain';
  const ground = hasAddress || hasContent ? !hasMatte && 'white' : placeholder && 'quiet';
  const Raster = protect || (gallery && !card) ? ProtectedImageRaster : ImageRaster;
  // Most photos of a list come at once and without words: the browser has nothing to lay one over the other.
  const isPlain = Raster === ImageRaster && !rasterBuilder && !hasFull && !photoStage && !speaks;
  return (
    <div
      ref={box}
      className={classNames(styles.box, !isPlain && styles.stack)}
      data-ground={ground || undefined}
      style={{ inlineSize: width, blockSize: height === 'fill' ? '100%' : height, borderRadius: radius }}
    >
      {isLate && (
        <div role="img" aria-label="در حال بارگیری تصویر" className={styles.layer} data-key="image-skeleton">
          <ZvImageSkeleton fill={card && fit === 'cover'} />
        </div>
      )}
      {placeholder && !hasContent && (!hasAddress || isSettled) && (
        <div className={classNames(styles.layer, styles.missing)}>
          <ZvMissingPhotoMark size={Math.min(width ?? missingMarkSize, missingMarkSize)} />
        </div>
      )}
      {(hasAddress || hasContent) && (
        <Raster
          state={state}
          fit={fit}
          matte={hasMatte}
          shines={gallery && active && isSharpening}
          builder={rasterBuilder}
        />
      )}
      {speaks && gallery && active && (
        <GalleryFeedback state={state} card={card} compact={compactFeedback} isLate={isLate} />
      )}
      {speaks && !gallery && <ImageFeedback state={state} compact={compactFeedback} />}
      {photoStage && (
        <div className={styles.stage}>
          <ZvProductPhotoStatus stage={photoStage} compact={compactStatus} />
        </div>
      )}
    </div>
  );
});

/** What the drawing depends on; what is said of a photo hears the state by itself. */
function lookOf(state: ZvImageState) {
  const { hasAddress, hasContent, hasFull, isRevealing, isSharpening, isComplete, attempts } = state;
  const { phase } = state.status;
  const isReady = phase === 'ready';
  return {
    hasAddress,
    hasContent,
    hasFull,
    isRevealing,
    isSharpening,
    isComplete,
    attempts,
    under: state.under,
    full: state.full,
    isReady,
    isSettled: isReady || phase === 'failed',
  };
}

/**
 * How wide a photo without a width of its own is. The page is asked once, which has it laid out at once, and tells
 * by itself from then on.
 */
function useRoomWidth(box: RefObject<HTMLElement | null>, isNeeded: boolean): () => number | undefined {
  const known = useRef(0);
  useEffect(() => {
    if (!isNeeded || !box.current) return;
    return watchSize(box.current, ({ width }) => {
      known.current = width;
    });
  }, [box, isNeeded]);
  return useCallback(() => {
    if (!isNeeded) return undefined;
    known.current ||= box.current?.clientWidth ?? 0;
    return known.current;
  }, [box, isNeeded]);
}
