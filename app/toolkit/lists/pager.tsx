import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { persianDigits } from '../../base/digits.ts';
import { classNames } from '../class-names.ts';
import { afterFrame } from '../frames.ts';
import { dragByMouse } from '../gestures/mouse-drag.ts';
import { PlaceScope } from '../pages/place.tsx';
import { say } from '../say.ts';
import { useListenable } from '../use-listenable.tsx';
import styles from './pager.module.css';
import { PagerPosition } from './pager-position.ts';

/** A mouse that drags the pages so far, in widths, turns to the next one. */
const turn = 0.15;

export interface PagerProps {
  readonly count: number;
  /** Draws a page. Only the one in view and its neighbours are built. */
  readonly page: (index: number, isCurrent: boolean) => ReactNode;
  /** Says which page is which when they change their places. */
  readonly keyOf?: (index: number) => string | number;
  /** Read, watched and moved by whoever made it. */
  readonly position?: PagerPosition;
  /** What a page is, for who can't see which one has come. Readers hear how many there are as well. */
  readonly nameOf?: ((index: number) => string) | undefined;
  /** Another page has come into the middle. */
  readonly onPage?: (index: number) => void;
  /** Pages that have been seen stay alive. */
  readonly keepAlive?: boolean;
  /** What turns the pages by hand, `any` a finger as well as a mouse; others do it through `position`. */
  readonly dragBy?: 'finger' | 'mouse' | 'any' | 'nobody';
  readonly className?: string;
}

/** A pager: pages side by side that fill their place, one of them in view. */
export function Pager({
  count,
  page,
  keyOf = (index) => index,
  position,
  nameOf,
  onPage,
  keepAlive = false,
  dragBy = 'finger',
  className,
}: PagerProps) {
  const [own] = useState(() => position ?? new PagerPosition());
  const pages = position ?? own;
  const pager = useRef<HTMLDivElement>(null);
  const current = useListenable(pages, ({ nearest }) => Math.max(0, Math.min(nearest, count - 1)));
  const home = useListenable(pages, (position) => position.home);
  const [seen, setSeen] = useState<ReadonlySet<string | number>>(new Set());
  // The first page is shown before its neighbours are built.
  const [reach, setReach] = useState(0);
  useEffect(() => afterFrame(() => setReach(1)), []);

  useLayoutEffect(() => {
    if (pager.current) return pages.attach(pager.current);
  }, [pages]);

  useLayoutEffect(() => {
    const element = pager.current;
    if (!element || (dragBy !== 'mouse' && dragBy !== 'any')) return;
    let from = 0;
    const begin = () => {
      from = pages.nearest;
    };
    element.addEventListener('pointerdown', begin);
    const letGo = dragByMouse(element, () => {
      const way = pages.page - from;
      void pages.animateToPage(from + (Math.abs(way) < turn ? 0 : Math.sign(way)), 190);
    });
    return () => {
      element.removeEventListener('pointerdown', begin);
      letGo();
    };
  }, [pages, dragBy]);

  const told = useRef(current);
  const tell = useEffectEvent(() => {
    onPage?.(current);
    if (nameOf) say(`${nameOf(current)}، ${persianDigits(`${current + 1} از ${count}`)}`);
  });
  useEffect(() => {
    if (told.current === current) return;
    told.current = current;
    tell();
  }, [current]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked whenever another page has come
  useLayoutEffect(() => {
    const { activeElement: focused } = document;
    // Whoever was on the last page goes on at the beginning of this one.
    if (pager.current?.contains(focused) && focused?.closest('[inert]'))
      pager.current.focus({ preventScroll: true });
  }, [current]);

  const currentKey = count > 0 ? keyOf(current) : undefined;
  if (keepAlive && currentKey !== undefined && !seen.has(currentKey)) setSeen(new Set([...seen, currentKey]));
  const built = Array.from({ length: count }, (_, index) => index).filter(
    (index) => Math.abs(index - current) <= reach || (keepAlive && seen.has(keyOf(index))),
  );
  return (
    <div ref={pager} className={classNames(styles.pager, className)} data-drag={dragBy} tabIndex={-1}>
      <Neighbours of={pages} are={`${built} ${home}`} />
      {built.map((index) => (
        <div
          key={keyOf(index)}
          className={styles.page}
          style={{ insetInlineStart: `${index * 100}%` }}
          data-near={Math.abs(index - home) <= 1 || undefined}
          inert={index !== current}
        >
          <PlaceScope
            still={index !== current}
            offstage={Math.abs(index - current) > 1}
            className={styles.content ?? ''}
          >
            {page(index, index === current)}
          </PlaceScope>
        </div>
      ))}
      <div className={styles.end} style={{ insetInlineStart: `${(count - 1) * 100}%` }} />
    </div>
  );
}

/** Stands before the pages, so that their position hears of others before one that measures itself has them laid out. */
function Neighbours({ of: pages, are }: { of: PagerPosition; are: string }) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: told whenever they are others
  useLayoutEffect(() => pages.neighboursChanged(), [pages, are]);
  return null;
}
