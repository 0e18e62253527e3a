import { useLayoutEffect, useRef } from 'react';
import type { DecodedPicture } from '../../data/images/decoded-picture.ts';
import { classNames } from '../../toolkit/class-names.ts';
import { drawPicture, type PhotoFit, pixelsInBox } from './draw-picture.ts';
import styles from './picture-canvas.module.css';

/** One decoded picture, drawn before the frame that shows it. `whole` keeps every pixel, to be looked at closely. */
export function PictureCanvas({
  picture,
  fit,
  whole = false,
  isTransparent = false,
  className,
}: {
  picture: DecodedPicture;
  fit: PhotoFit;
  whole?: boolean;
  /** What lies below shows through; must not change. */
  isTransparent?: boolean;
  className?: string | undefined;
}) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => {
    const element = canvas.current;
    if (!element) return;
    const box = { width: element.clientWidth, height: element.clientHeight };
    drawPicture(
      element,
      picture,
      whole ? picture : pixelsInBox(picture, box, fit, devicePixelRatio),
      isTransparent,
    );
  }, [picture, fit, whole, isTransparent]);
  return <canvas ref={canvas} aria-hidden className={classNames(styles['canvas'], styles[fit], className)} />;
}
