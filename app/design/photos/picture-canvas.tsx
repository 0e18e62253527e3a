import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import type { DecodedPicture } from '../../data/images/decoded-picture.ts';
import { classNames } from '../../toolkit/class-names.ts';
import { watchSize } from '../../toolkit/watch-size.ts';
import { drawPicture, type PhotoFit, pixelsInBox } from './draw-picture.ts';
import styles from './picture.module.css';

/**
 * A canvas with one decoded picture, drawn before the frame that shows it. `whole` keeps every pixel, to be looked at
 * closely.
 */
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
  const box = useRef<{ readonly width: number; readonly height: number }>(undefined);
  const draw = useEffectEvent(() => {
    const size = whole ? picture : box.current && pixelsInBox(picture, box.current, fit, devicePixelRatio);
    if (canvas.current && size) drawPicture(canvas.current, picture, size, isTransparent);
  });
  useLayoutEffect(() => {
    if (!canvas.current) return;
    return watchSize(canvas.current, (size) => {
      const isFirst = box.current === undefined;
      box.current = size;
      if (isFirst) draw();
    });
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are what is drawn
  useLayoutEffect(draw, [picture, fit, whole, isTransparent]);
  return <canvas ref={canvas} aria-hidden className={classNames(styles.picture, styles[fit], className)} />;
}
