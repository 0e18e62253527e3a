import type { CSSProperties, ReactNode } from 'react';
import { classNames } from '../../../toolkit/class-names.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import styles from './gallery-chrome.module.css';
import type { ProductGalleryState } from './product-gallery-state.ts';

/**
 * Something that lies over the photo and leaves with the controls: up with the header, down with what stands below,
 * or sideways by `side` points.
 */
export function GalleryChrome({
  state,
  header = false,
  side,
  className,
  children,
}: {
  state: ProductGalleryState;
  header?: boolean;
  side?: number;
  className: string | undefined;
  children: ReactNode;
}) {
  const isHidden = useListenable(state, ({ controlsHidden }) => controlsHidden);
  const way = side === undefined ? (header ? '0 -8px' : '0 7px') : `${side}px`;
  return (
    <div
      className={classNames(styles.chrome, className)}
      style={{ '--way': way } as CSSProperties}
      data-hidden={isHidden || undefined}
      data-still={isHidden || undefined}
      inert={isHidden}
    >
      {children}
    </div>
  );
}
