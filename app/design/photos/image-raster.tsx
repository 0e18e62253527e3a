/*
 * Draws the pictures that a photo's state holds: the lower one, and the full one over it once it
 * is there. `ImageRaster` layers them and hands the result to `builder`, if there is one.
 * `ProtectedImageRaster` reuses it without the builder, lays the diagonal mark on top when that is
 * turned on, and puts the whole into `SecureProductPhoto`. `PhotoArea` keeps the mark and the
 * shine to the photo itself.
 */
import type { CSSProperties, ReactNode } from 'react';
import type { DecodedPicture } from '../../data/images/decoded-picture.ts';
import { classNames } from '../../toolkit/class-names.ts';
import type { PhotoFit } from './draw-picture.ts';
import styles from './image-raster.module.css';
import type { ZvImageState } from './loading/image-state.ts';
import { Picture } from './picture.tsx';
import { DiagonalPhotoMark, useDiagonalMark } from './protection/diagonal-photo-mark.tsx';
import { SecureProductPhoto } from './protection/secure-product-photo.tsx';

interface RasterProps {
  readonly state: ZvImageState;
  readonly fit: PhotoFit;
  readonly matte: boolean;
  /** Light runs over the preview while the sharp picture is on its way. */
  readonly shines: boolean;
  readonly builder: ((picture: ReactNode) => ReactNode) | undefined;
}

/** The pictures of a photo that must not be captured, unless it bears the shop's mark. */
export function ProtectedImageRaster({ builder, ...props }: RasterProps) {
  const { state, fit } = props;
  const hasMark = useDiagonalMark();
  const picture = state.full ?? state.under;
  // The builder wraps the mark together with the pictures, so a zoomed photo keeps it; for that
  // the inner raster gets no builder.
  const pictures = (
    <>
      <ImageRaster {...props} builder={undefined} />
      {hasMark && picture && (
        <PhotoArea picture={picture} fit={fit}>
          <DiagonalPhotoMark />
        </PhotoArea>
      )}
    </>
  );
  // Protection is switched off only when the mark is on and the state is complete; for a marked
  // photo that is still incomplete it stays enabled.
  return (
    <SecureProductPhoto enabled={!(hasMark && state.isComplete)} placeholder={null} className={styles.layer}>
      {builder ? builder(pictures) : pictures}
    </SecureProductPhoto>
  );
}

/** The pictures of a photo, one over the other. */
export function ImageRaster({ state, fit, matte, shines, builder }: RasterProps) {
  const { under, full, hasFull, isRevealing } = state;
  const picture = full ?? under;
  // Without a full picture or a builder the lower picture stands alone, with no layers and no
  // shine.
  if (!hasFull && !builder) return under && <Picture picture={under} fit={fit} matte={matte} />;
  const pictures = (
    <>
      <div className={classNames(styles.layer, shines && styles.dimmed)}>
        {under && <Picture picture={under} fit={fit} matte={matte} whole={hasFull} />}
        {full && (
          <Picture
            picture={full}
            fit={fit}
            matte={matte}
            whole
            className={isRevealing ? styles.appearing : undefined}
          />
        )}
      </div>
      {shines && picture && (
        <PhotoArea picture={picture} fit={fit}>
          <div className={styles.shine} />
        </PhotoArea>
      )}
    </>
  );
  return builder ? builder(pictures) : pictures;
}

/** Covers exactly what the photo covers of its box. */
function PhotoArea({
  picture,
  fit,
  children,
}: {
  picture: DecodedPicture;
  fit: PhotoFit;
  children: ReactNode;
}) {
  // A picture of 1200 by 800 gives 1.5; the cast is there because `CSSProperties` knows no custom
  // properties.
  const ratio = { '--ratio': picture.width / picture.height } as CSSProperties;
  return (
    <div className={styles.frame}>
      <div className={classNames(styles.area, styles[fit])} style={ratio}>
        {children}
      </div>
    </div>
  );
}
