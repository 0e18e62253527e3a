import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { watchSize } from '../../../toolkit/watch-size.ts';
import styles from './photo-scene.module.css';
import type { PhotoZoom } from './photo-zoom.ts';

/**
 * The picture of a photo as the hand has laid it, without `zoom` as it is. It follows the fingers without a redraw.
 */
export function PhotoScene({ zoom, children }: { zoom: PhotoZoom | undefined; children: ReactNode }) {
  const scene = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = scene.current;
    if (!element || !zoom) return;
    const show = () => {
      const { scale, x, y } = zoom.transform;
      element.style.transform = scale === 1 ? '' : `translate(${x}px, ${y}px) scale(${scale})`;
    };
    show();
    zoom.addListener(show);
    const unwatch = watchSize(element, (size) => {
      zoom.viewport = size;
    });
    return () => {
      zoom.removeListener(show);
      unwatch();
      element.style.transform = '';
    };
  }, [zoom]);
  return (
    <div ref={scene} className={styles.scene}>
      {children}
    </div>
  );
}
