import { afterFrame } from '../../../toolkit/frames.ts';
import type { ListPosition } from '../../../toolkit/lists/list-position.ts';
import { say } from '../../../toolkit/say.ts';

/** After an undo: tells a screen reader, and moves the focus to the first restored line. */
export function leadBack(list: ListPosition, ids: ReadonlySet<number>): void {
  say(ids.size === 1 ? 'کالا به سبد این دستگاه برگشت.' : 'کالاها به سبد این دستگاه برگشتند.');
  const [first = 0] = ids;
  afterFrame(() => {
    list.scrollToKey(first, { unlessVisible: true });
    afterFrame(() => {
      const name = list.element?.querySelector<HTMLElement>(`[data-product="${first}"] button`);
      name?.focus({ preventScroll: true });
    });
  });
}
