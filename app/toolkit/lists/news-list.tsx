import { useContext, useEffect, useLayoutEffect, useState } from 'react';
import { PlaceContext } from '../pages/place.tsx';
import { whileSeen } from '../pages/while-seen.ts';
import { LazyList, type LazyListProps, Scroller } from './lazy-scroller.tsx';
import { ListPosition } from './list-position.ts';
import { RowsInSight } from './rows-in-sight.ts';

export interface NewsListProps<T> extends LazyListProps<T> {
  /** The shopper waits for these items: they are not news, and the list begins with the first of them. */
  readonly isAwaited: boolean;
}

/** Rows of which more arrive by themselves, the newest above the others. None of them moves under a finger. */
export function NewsList<T>({ isAwaited, items, ...props }: NewsListProps<T>) {
  const list = useContext(Scroller);
  const place = useContext(PlaceContext);
  const [rows] = useState(() => new RowsInSight<T>(list ?? new ListPosition()));

  useEffect(() => {
    const leave = whileSeen(place, () => rows.come());
    const stop = new AbortController();
    for (const name of ['pointerdown', 'keydown'])
      list?.element?.addEventListener(name, () => rows.touch(), { passive: true, signal: stop.signal });
    return () => {
      leave();
      stop.abort();
    };
  }, [rows, place, list]);

  const drawn = rows.arrange(items, props.keyOf, isAwaited);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each change of the rows
  useLayoutEffect(() => rows.settle(), [rows, drawn]);
  return <LazyList {...props} items={drawn} />;
}
