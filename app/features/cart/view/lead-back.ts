import type { CartLine } from '../../../data/cart-line.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import type { ListPosition } from '../../../toolkit/lists/list-position.ts';
import { say } from '../../../toolkit/say.ts';

/** Whoever takes a removal back hears that, and goes on at the first line that has returned. */
export function leadBack(list: ListPosition, lines: readonly CartLine[], isWhole: boolean): void {
  // What is missing has a message of its own.
  if (isWhole)
    say(lines.length === 1 ? 'کالا به سبد این دستگاه برگشت.' : 'کالاها به سبد این دستگاه برگشتند.');
  const id = lines[0]?.product.id;
  if (id === undefined) return;
  afterFrame(() => {
    list.scrollToKey(id, { unlessVisible: true });
    afterFrame(() => {
      const name = list.element?.querySelector<HTMLElement>(`[data-product="${id}"] button`);
      name?.focus({ preventScroll: true });
    });
  });
}
