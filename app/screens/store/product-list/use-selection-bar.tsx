import { type RefObject, useLayoutEffect, useRef } from 'react';
import { afterFrame } from '../../../toolkit/frames.ts';
import type { ListPosition } from '../../../toolkit/lists/list-position.ts';
import type { ProductSelection } from './product-selection.ts';

/**
 * For the bar of a selection, which takes the returned `ref`. When it comes, the product that was ticked stays in sight. When
 * it goes, whoever has ended the selection by keys goes on at the product that she ticked last.
 */
export function useSelectionBar(
  list: ListPosition,
  selection: ProductSelection,
): RefObject<HTMLDivElement | null> {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const bar = ref.current;
    let last = 0;
    const follow = () => {
      last = [...selection.ids].at(-1) ?? last;
    };
    follow();
    if (bar) keepInSight(list, last, bar);
    selection.addListener(follow);
    return () => {
      selection.removeListener(follow);
      if (!bar?.querySelector(':focus-visible')) return;
      afterFrame(() => {
        if (document.activeElement !== document.body) return;
        list.element?.querySelector<HTMLElement>(`[data-product="${last}"] button`)?.focus();
      });
    };
  }, [list, selection]);
  return ref;
}

function keepInSight(list: ListPosition, id: number, bar: HTMLElement): void {
  list.layoutChanged(); // a bar below the list has taken room from it
  const tile = list.spanOf(id);
  const isInSight =
    tile && tile.to > list.offset && tile.from < list.offset + list.viewport + bar.offsetHeight;
  // Else the bar only comes back with its tab, or another list shows what was ticked.
  if (!isInSight) return;
  const covered = list.element?.contains(bar) ? bar.offsetHeight : 0;
  if (tile.to > list.offset + list.viewport) list.scrollToKey(id, { align: 'end' });
  // The boxes to tick stand at the lower edge of a tile.
  else if (tile.to < list.offset + 2 * covered) list.scrollToKey(id, { align: covered });
}
