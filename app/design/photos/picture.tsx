import { useCallback } from 'react';
import type { DecodedPicture } from '../../data/images/decoded-picture.ts';
import { OpenedPicture } from '../../data/images/open-picture.ts';
import { classNames } from '../../toolkit/class-names.ts';
import type { PhotoFit } from './draw-picture.ts';
import styles from './picture.module.css';
import { PictureCanvas } from './picture-canvas.tsx';

export interface PictureProps {
  readonly picture: DecodedPicture;
  readonly fit: PhotoFit;
  /** Keeps every pixel, to be looked at closely. */
  readonly whole?: boolean;
  /** The photo lies on white, but its box does not. */
  readonly matte?: boolean;
  readonly className?: string | undefined;
}

/** One picture, as large as its box and there in the frame that first shows it. */
export function Picture(props: PictureProps) {
  const { source } = props.picture;
  if (!(source instanceof OpenedPicture)) return <PictureCanvas {...props} isTransparent={false} />;
  return <Opened {...props} image={source.image} />;
}

function Opened({
  picture,
  image,
  fit,
  matte = false,
  className,
}: PictureProps & { image: HTMLImageElement }) {
  const show = useCallback(
    (place: HTMLDivElement) => {
      // The element itself, which needs no loading any more, unless it is seen elsewhere at this moment.
      const shown = image.isConnected ? (image.cloneNode() as HTMLImageElement) : image;
      place.append(shown);
      return () => shown.remove();
    },
    [image],
  );
  return (
    <div
      ref={show}
      className={classNames(styles.picture, styles[fit], className)}
      style={matte ? { backgroundImage: whiteArea(picture) } : undefined}
    />
  );
}

/** Lies behind the picture, and nowhere else in its box. */
function whiteArea({ width, height }: DecodedPicture): string {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}"><path fill="white" d="M0 0h${width}v${height}H0z"/></svg>`;
  return `url("data:image/svg+xml,${encodeURIComponent(drawing)}")`;
}
