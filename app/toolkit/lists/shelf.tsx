import { Children, type KeyboardEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { classNames } from '../class-names.ts';
import { dragByMouse } from '../gestures/mouse-drag.ts';
import { callOff, putOff } from '../spare-work.ts';
import { watchSize } from '../watch-size.ts';
import { followFocus } from './follow-focus.ts';
import { ScrollPosition } from './scroll-position.ts';
import styles from './shelf.module.css';

const narrowestItem = 90;
/** So many items are built at a time: they fill the screen. */
const portion = Math.ceil(screen.width / narrowestItem);

/**
 * A carousel from edge to edge of the page, scrolled by a finger, the wheel, the arrow keys, or dragged by a mouse.
 * Items far from the view are built when it comes near.
 */
export function Shelf({
  label,
  position,
  className,
  children,
}: {
  /** Names the row for screen readers. */
  label: string;
  /** Made by whoever wants the row to stand where it was left when it is drawn anew. */
  position?: ScrollPosition;
  className?: string | undefined;
  children: ReactNode;
}) {
  const [own] = useState(() => new ScrollPosition('horizontal'));
  const row = position ?? own;
  const scroller = useRef<HTMLDivElement>(null);
  const items = Children.toArray(children);
  const [built, setBuilt] = useState(row.offset > 0 ? Number.POSITIVE_INFINITY : portion);

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const detach = row.attach(element);
    const letGo = dragByMouse(element);
    return () => {
      letGo();
      detach();
    };
  }, [row]);

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const grow = () => {
      if (built < items.length && row.remaining < row.viewport && !putOff(grow)) setBuilt(built + portion);
    };
    const unwatch = watchSize(element, grow);
    if (built < items.length) row.addListener(grow);
    return () => {
      unwatch();
      row.removeListener(grow);
      callOff(grow);
    };
  }, [row, built, items.length]);

  const scrollByKey = (event: KeyboardEvent<HTMLElement>) => {
    const forward = getComputedStyle(event.currentTarget).direction === 'rtl' ? 1 : -1;
    const step = Math.min(Math.max(row.viewport / 3, 100), 240) * forward;
    const target = {
      ArrowLeft: row.offset + step,
      ArrowRight: row.offset - step,
      Home: 0,
      End: row.maxOffset,
    }[event.key];
    if (target === undefined) return;
    event.preventDefault();
    void row.animateTo(target, 180);
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div
      ref={scroller}
      role="group"
      aria-label={label}
      className={classNames(styles.shelf, className)}
      onKeyDown={scrollByKey}
      onFocus={followFocus}
    >
      <div className={styles.items}>{items.slice(0, built)}</div>
    </div>
  );
}
