/*
 * Draws pages in a row that scrolls sideways, with a dot for each when there is more than one. A
 * ScrollPosition attached to the row tells its listener of movements, which sets the dot that is
 * shown; a mouse that lets go sends the row to the nearest page.
 */
import { Children, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { dragByMouse } from '../gestures/mouse-drag.ts';
import styles from './page-row.module.css';
import { ScrollPosition } from './scroll-position.ts';

/** Carousel in a page, with dots below that tell which of its pages is in view. */
export function PageRow({ label, height, children }: { label: string; height: number; children: ReactNode }) {
  const pages = Children.toArray(children);
  const row = useRef<HTMLDivElement>(null);
  const [position] = useState(() => new ScrollPosition('horizontal'));
  const [shown, setShown] = useState(0);
  const last = pages.length - 1;
  useLayoutEffect(() => {
    const element = row.current;
    if (!element) return;
    // With three pages and a maximal offset of 600, an offset of 200 gives 200 / 600 * 2 = 0.67,
    // so page 1. The `|| 1` avoids dividing by zero while nothing can scroll.
    const nearest = () => (last > 0 ? Math.round((position.offset / (position.maxOffset || 1)) * last) : 0);
    const follow = () => setShown(nearest());
    const detach = position.attach(element);
    const letGo = dragByMouse(element, () => {
      void position.animateTo((nearest() / (last || 1)) * position.maxOffset);
    });
    position.addListener(follow);
    return () => {
      position.removeListener(follow);
      letGo();
      detach();
    };
  }, [position, last]);
  return (
    <div>
      <section ref={row} aria-label={label} className={styles.pages} style={{ blockSize: height }}>
        {pages}
      </section>
      {last > 0 && (
        <div className={styles.dots} aria-hidden="true">
          {pages.map((_, page) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a dot is known by its place alone
            <span key={page} data-shown={page === shown || undefined} />
          ))}
        </div>
      )}
    </div>
  );
}
