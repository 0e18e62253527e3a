import { type CSSProperties, type ReactNode, useLayoutEffect, useRef } from 'react';
import { classNames } from '../../../toolkit/class-names.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { watchSize } from '../../../toolkit/watch-size.ts';
import styles from './gallery-chrome.module.css';
import type { ProductGalleryState } from './product-gallery-state.ts';

/**
 * Controls that lie over the photo, and leave with all others: up with the header, down with what stands below, or
 * sideways by `side` points.
 */
export function GalleryChrome({
  state,
  header = false,
  side,
  covers,
  className,
  children,
}: {
  state: ProductGalleryState;
  header?: boolean;
  side?: number;
  /** The edge of the photo that it covers, which then has to leave free what is said about it. */
  covers?: 'head' | 'foot';
  className: string | undefined;
  children: ReactNode;
}) {
  const isHidden = useListenable(state, ({ controlsHidden }) => controlsHidden);
  const way = side === undefined ? (header ? '0 -8px' : '0 7px') : `${side}px`;
  const chrome = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = chrome.current;
    const canvas = element?.parentElement;
    if (!element || !canvas || !covers) return;
    return watchSize(element, ({ height }) => canvas.style.setProperty(`--${covers}`, `${height + 10}px`));
  }, [covers]);
  return (
    <div
      ref={chrome}
      className={classNames(styles.chrome, className)}
      style={{ '--way': way } as CSSProperties}
      data-covers={covers}
      data-hidden={isHidden || undefined}
      data-still={isHidden || undefined}
      inert={isHidden}
    >
      {children}
    </div>
  );
}
