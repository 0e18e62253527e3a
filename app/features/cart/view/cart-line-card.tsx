/*
 * Draws one line of the cart as a card and turns touches into calls on the screen state or the
 * hub. The selection is kept in `screen`, outside the card, which reads from it whether to show a
 * checkbox and whether to tick it. Changed quantities go to `hub.setQuantity`, while a quantity of
 * zero and the remove button both lead to `screen.removeRow`.
 */
import { useAppState, useHub, usePhotoStage } from '../../../app-state/hub-scope.tsx';
import { ZvProductCardImage } from '../../../design/photos/product-card-image.tsx';
import { ZvCartSaveIndicator } from '../../../design/product/cart-save-indicator.tsx';
import { ZvPrice } from '../../../design/product/price.tsx';
import { ZvProductMetadata } from '../../../design/product/product-metadata.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { ZvQuantity } from '../../../design/product/quantity.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Checkbox } from '../../../toolkit/controls/checkbox.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { Ink } from '../../../toolkit/controls/ink.tsx';
import { objectButton } from '../../../toolkit/gestures/object-press.ts';
import { usePress } from '../../../toolkit/gestures/use-press.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import styles from './cart-line-card.module.css';
import type { CartRow } from './cart-rows.ts';
import type { CartScreenState } from './cart-screen-state.ts';

const holdMs = 500;

/** A line of the cart: its product, quantity stepper and remove button. */
export function CartLineCard({
  row,
  screen,
  photos,
}: {
  /**
   * Kept whole, because `screen.removeRow` takes the row and not just the product's id.
   */
  row: CartRow;
  screen: CartScreenState;
  /** Some product in the list has a photo. */
  photos: boolean;
}) {
  const hub = useAppState();
  const { product, quantity } = row.line;
  const { id, name } = product;
  const photoStage = usePhotoStage(id);
  // The inner `hub` is the selector's own argument and hides the one above, which serves to set
  // quantities.
  const saveState = useHub((hub) => hub.cartSaveState(id));
  // With products 3 and 5 selected, card 3 gets true twice, while card 8 gets only `isSelecting`
  // and shows an empty checkbox.
  const { isSelecting, isSelected } = useListenable(screen, ({ selected }) => ({
    isSelecting: selected.size > 0,
    isSelected: selected.has(id),
  }));
  // A tap goes to `screen.press` whether or not lines are being selected; the card itself makes no
  // difference between the two.
  const press = usePress({ longPressMs: holdMs }, (news) => {
    if (news.type === 'long press') screen.select(id);
    else if (news.type === 'tap') screen.press(product);
  });
  // `undefined` leaves `data-selected` out altogether, where false would be written as text.
  // `photos` speaks for the entire list, so a product without a photo still gets its image area
  // when another has one.
  return (
    <Card ref={press} className={styles.card} data-product={id} data-selected={isSelected || undefined}>
      <div className={styles.product}>
        {isSelecting && (
          <Checkbox aria-label={`انتخاب ${name}`} checked={isSelected} onChange={() => screen.toggle(id)} />
        )}
        {photos && (
          <ZvProductCardImage
            product={product}
            photoStage={photoStage}
            maxWidth={76}
            maxHeight={76}
            radius={18}
            cover={!product.cardImage}
          />
        )}
        <div className={styles.texts}>
          <Ink {...objectButton} className={styles.name}>
            <ZvProductName text={name} />
          </Ink>
          <ZvProductMetadata product={product} compact />
          <ZvPrice product={product} />
        </div>
      </div>
      <div className={styles.actions}>
        <ZvCartSaveIndicator saveState={saveState}>
          <ZvQuantity
            quantity={quantity}
            of={id}
            name={name}
            max={product.stockQuantity}
            onChanged={(next) => {
              // Zero is not stored as a quantity: 0 removes the row, 3 is set on the product.
              if (next === 0) screen.removeRow(row);
              else hub.setQuantity(product, next);
            }}
          />
        </ZvCartSaveIndicator>
        <Button
          variant="text"
          icon={<Icon name="close" size={18} />}
          className={styles.remove}
          decisive // the next line comes up under the finger
          aria-description={name}
          data-key={`cart-remove-${id}`}
          onClick={() => screen.removeRow(row)}
        >
          حذف
        </Button>
      </div>
    </Card>
  );
}
