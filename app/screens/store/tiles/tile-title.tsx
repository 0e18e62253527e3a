/*
 * Draws a product's name as the button of its tile and adds a long press that copies the title.
 * The press is bound through a ref and reports to a callback here, which answers with haptic
 * feedback and then starts the copy without waiting for it. The caption is what is seen, while
 * assistive technology reads the full name.
 */
import { useAppState } from '../../../app-state/hub-scope.tsx';
import type { PageContext } from '../../../app-state/page-context.ts';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import type { Product } from '../../../domain/product.ts';
import { copyProductTitle } from '../../../features/product-actions/view/product-actions.tsx';
import { objectButton } from '../../../toolkit/gestures/object-press.ts';
import { usePress } from '../../../toolkit/gestures/use-press.tsx';
import styles from './tile-title.module.css';

const holdMs = 500;

/** The name on a tile. It stands for the whole tile, and a resting finger copies it. */
export function TileTitle({
  product,
  context,
  selected,
  large = false,
  maxLines,
}: {
  product: Product;
  context: PageContext;
  /** Nothing while nobody selects. */
  selected: boolean | undefined;
  large?: boolean;
  maxLines?: number;
}) {
  const hub = useAppState();
  const press = usePress<HTMLButtonElement>({ longPressMs: holdMs, fingersOnly: true }, ({ type }) => {
    // Other kinds of press end here, so that a short tap neither gives this feedback nor copies.
    if (type !== 'long press') return;
    hub.feedback('select');
    void copyProductTitle(context, product);
  });
  return (
    <button
      ref={press}
      type="button"
      {...objectButton}
      className={styles.title}
      data-large={large || undefined}
      aria-label={product.name}
      aria-pressed={selected}
    >
      {ZvProductName({ text: product.cardCaption, ...(maxLines !== undefined && { maxLines }) })}
    </button>
  );
}
