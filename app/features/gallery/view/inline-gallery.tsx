import { type CSSProperties, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import { objectLinkActions, type ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { ZvObjectRegion } from '../../../design/objects/object-region.tsx';
import { ZvImage } from '../../../design/photos/image.tsx';
import { ZvMissingPhotoMark } from '../../../design/photos/missing/missing-photo-mark.tsx';
import { MissingProductPhoto } from '../../../design/photos/missing/missing-product-photo.tsx';
import { ZvPhotoAvailability } from '../../../design/photos/missing/photo-availability.tsx';
import { GalleryPhotoTarget } from '../../../domain/gallery-photo-target.ts';
import type { Product } from '../../../domain/product.ts';
import type { ProductImage } from '../../../domain/product-image.ts';
import type { ProductPhotoStage } from '../../../domain/product-photo-stage.ts';
import { Pager } from '../../../toolkit/lists/pager.tsx';
import { ScrollPosition } from '../../../toolkit/lists/scroll-position.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { photoAdminActions } from '../../administration/view/photo-admin-actions.tsx';
import styles from './inline-gallery.module.css';
import { InlineGalleryState, type InlinePhotos } from './inline-gallery-state.ts';
import { InlineProductPhoto } from './inline-product-photo.tsx';
import { PhotoThumbnail } from './photo-thumbnail.tsx';
import { useKeptRoom } from './use-kept-room.tsx';

export interface InlineGalleryProps extends InlinePhotos {
  /** For larger screens: the photos are shown whole. */
  readonly tablet: boolean;
  /** The height of the pane beside the texts; none where the photos stand above them. */
  readonly height: number | undefined;
  /** The page is the one in view. */
  readonly current: boolean;
  /** The shop has told of all photos; before, only the one from the list may be known. */
  readonly complete: boolean;
  /** A product whose photos may be among these, by its id. */
  readonly productFor: (id: number) => Product | undefined;
  /** Reads the photos of a product from the shop, past every cache, and then raises `generation`. */
  readonly reloadPhotos: (photoProductId: number) => Promise<void>;
  /** Reads the presented product from the shop, past every cache. */
  readonly reloadProduct: () => Promise<Product>;
  /** Shows the photos as large as the screen; `openOptions` opens what can be done with the photo as well. */
  readonly openGallery: (photos: readonly ProductImage[], index: number, openOptions: boolean) => void;
}

const highest = 480;
const thumbnailRow = 70;

/** The photos on the page of a product, or what is known of why there are none. */
export function InlineGallery(props: InlineGalleryProps) {
  const { product, photoOwner, height, current, complete, reloadProduct, photoStage } = props;
  const hub = useAppState();
  const [state] = useState(() => new InlineGalleryState(props));
  useLayoutEffect(() => state.attach(), [state]);
  useLayoutEffect(() => state.update(props));
  const images = useListenable(state, (shown) => shown.images);
  // A photo that is prepared no longer may leave the list.
  const stages = useHub(() => images.map(photoStage));
  const row = useRef<HTMLDivElement>(null);
  const hasRow = useKeptRoom(images.length >= 2 || !complete, row);
  const limit = height === undefined ? highest : Math.max(120, height - (hasRow ? thumbnailRow : 0));
  if (images.length > 0) return <Photos {...props} {...{ state, stages, limit, row, hasRow }} />;
  const { cardImage } = product;
  if (cardImage && (cardImage.thumbnailUrl || cardImage.url)) {
    return (
      <ZvImage
        url={cardImage.thumbnailUrl}
        fullUrl={cardImage.url}
        height={height === undefined ? 190 : Math.min(limit, highest)}
        fit="cover"
        radius={18}
        retentionKey={cardImage.retentionKey(photoOwner)}
        gallery
        active={current}
      />
    );
  }
  if (!product.confirmedMissingPhoto) {
    return (
      <ZvPhotoAvailability
        key={product.id}
        product={product}
        reload={reloadProduct}
        reconnect={hub.reconnectRevision}
        compact={false}
        enabled={current}
      />
    );
  }
  return (
    <>
      {height !== undefined && (
        <div className={styles.missing} style={{ blockSize: Math.max(96, Math.min(height * 0.52, 304)) }}>
          <ZvMissingPhotoMark size={92} />
        </div>
      )}
      <MissingProductPhoto key={photoOwner} productId={photoOwner} requests={hub.photoCaptureRequests} />
    </>
  );
}

interface PhotosProps extends InlineGalleryProps {
  readonly state: InlineGalleryState;
  readonly stages: readonly (ProductPhotoStage | undefined)[];
  /** How high the photo may become. */
  readonly limit: number;
  /** Where the small photos stand, if there are any. */
  readonly row: RefObject<HTMLDivElement | null>;
  readonly hasRow: boolean;
}

function Photos(props: PhotosProps) {
  const { state, stages, limit, tablet, height, row, hasRow, openGallery } = props;
  const hub = useAppState();
  const { images, names, index, zoomed } = useListenable(state);
  const menuOf = usePhotoMenu(props);
  // The photo in view may have got another place, which is to be seen in no frame.
  useLayoutEffect(() => {
    if (state.pages.nearest !== index) state.pages.jumpToPage(index);
  }, [state, index]);
  const open = (at: number) => {
    hub.feedback('select');
    openGallery(images, at, false);
  };
  return (
    <div className={styles.gallery}>
      <div
        className={styles.frame}
        data-tablet={tablet || undefined}
        style={{ '--highest': tablet && height === undefined ? undefined : `${limit}px` } as CSSProperties}
      >
        <Pager
          count={images.length}
          position={state.pages}
          keyOf={(at) => names[at] ?? at}
          nameOf={() => 'تصویر'}
          onPage={state.turned}
          dragBy={zoomed ? 'nobody' : 'any'}
          page={(at) => {
            const image = images[at];
            return (
              image && (
                <ZvObjectRegion
                  actionsBuilder={() => menuOf(at)}
                  feedback={hub.feedback}
                  className={styles.photo}
                >
                  <InlineProductPhoto
                    data-key={`pdp-inline-photo-${at}`}
                    image={image}
                    at={at}
                    label={`تصویر ${at + 1} از ${images.length}؛ بزرگ‌نمایی`}
                    onTap={() => open(at)}
                    onZoomChanged={(isZoomed) => state.photoZoomed(at, isZoomed)}
                    active={at === index}
                    showWhole={tablet}
                    fillBox={tablet}
                    retentionKey={names[at]}
                    stage={stages[at]}
                  />
                </ZvObjectRegion>
              )
            );
          }}
        />
      </div>
      {hasRow && (
        <div ref={row} className={styles.row}>
          {images.length >= 2 && <Thumbnails {...props} menuOf={menuOf} />}
        </div>
      )}
    </div>
  );
}

const thumbnailShape = { size: 58, padding: 4, radius: 12, pictureRadius: 8 };
const thumbnailStep = thumbnailShape.size + 8;

function Thumbnails({
  state,
  photoStage,
  menuOf,
}: PhotosProps & { menuOf: (at: number) => readonly ZvObjectAction[] }) {
  const hub = useAppState();
  const { images, names, index } = useListenable(state);
  const [{ row, attach }] = useState(() => {
    const row = new ScrollPosition('horizontal');
    return { row, attach: (element: HTMLElement | null) => (element ? row.attach(element) : undefined) };
  });
  useLayoutEffect(() => {
    // Where everything begins, asking how wide the row is would only have the page laid out early.
    if (index === 0 && row.offset === 0) return;
    const start = thumbnailStep * index;
    const hidden = start + thumbnailShape.size - row.viewport;
    if (start < row.offset) void row.animateTo(start, 180);
    else if (hidden > row.offset) void row.animateTo(hidden, 180);
  }, [row, index]);
  return (
    <div ref={attach} className={styles.thumbnails}>
      {images.map((image, at) => (
        <PhotoThumbnail
          key={names[at]}
          image={image}
          at={at}
          isCurrent={at === index}
          retentionKey={names[at]}
          photoStage={photoStage}
          actions={() => menuOf(at)}
          shape={thumbnailShape}
          onPress={() => {
            hub.feedback('select');
            void state.pages.animateToPage(at, 180);
          }}
        />
      ))}
    </div>
  );
}

/** What can be done with a photo, as it is at the moment when somebody asks. */
function usePhotoMenu({ state, photoOwner, product, productFor, reloadPhotos, openGallery }: PhotosProps) {
  const hub = useAppState();
  const context = usePageContext();
  return (at: number): readonly ZvObjectAction[] => {
    const image = state.images[at];
    if (!image) return [];
    const name = state.names[at];
    const isStill = () => state.isStill(at, name);
    if (!isStill()) return [];
    const target = GalleryPhotoTarget.resolve(image, photoOwner);
    const show = (openOptions: boolean) => () => {
      if (isStill()) openGallery(state.images, at, openOptions);
    };
    return [
      { label: 'نمایش تصویر', icon: 'fullscreen', onSelected: show(false) },
      { label: 'گزینه‌های تصویر', icon: 'tune', onSelected: show(true) },
      ...photoAdminActions(
        hub.auth,
        context,
        isStill,
        reloadPhotos,
        target && productFor(target.productId),
        target,
      ),
      ...(target
        ? objectLinkActions(context, target.shareUrl.toString(), image.alt.trim() || product.name)
        : []),
    ];
  };
}
