import { afterFrame } from '../../toolkit/frames.ts';
import type { ListPosition } from '../../toolkit/lists/list-position.ts';

/**
 * Restores the focus to the tile of this product. The page has given it back to the one that was opened, or has it itself
 * when that is gone.
 */
export function leadFocus({ element: list }: ListPosition, productId: number): void {
  afterFrame(() => {
    const tile = list?.querySelector(`[data-product="${productId}"]`);
    const page = list?.closest('[role=main]:not([inert])');
    if (!page?.contains(document.activeElement) || tile?.contains(document.activeElement)) return;
    tile?.querySelector('button')?.focus({ preventScroll: true });
  });
}
