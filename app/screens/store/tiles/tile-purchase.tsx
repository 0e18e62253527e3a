import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import type { PageContext } from '../../../app-state/page-context.ts';
import { ZvCartActionTransition } from '../../../design/product/cart-action-transition.tsx';
import { ZvQuantity } from '../../../design/product/quantity.tsx';
import type { Product } from '../../../domain/product.ts';
import { addProductsToCart } from '../../../features/product-actions/view/add-products-to-cart.ts';
import { classNames } from '../../../toolkit/class-names.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { widthOfLabel } from '../../../toolkit/controls/width-of-label.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { tileAction } from './tile-action.ts';
import styles from './tile-purchase.module.css';
import { shrunkText, type TileRoom } from './tile-room.ts';

/** What the button's border and padding take of its width. */
const buttonEdges = 18;
/** Its icon and the space beside it, in sizes of the text. */
const iconWidth = 1.85;

const icons = { add: <Icon name="add" />, check: <Icon name="check" /> };
const arrow = <Icon name="chevron_left" mirror={false} />;

export interface TilePurchaseProps {
  readonly product: Product;
  readonly context: PageContext;
  readonly room: TileRoom;
  /** Of the button, in points. */
  readonly width: number;
  readonly onOpen: () => void;
  readonly onModels: () => void;
}

/** Where a tile offers to buy: a button, or how many are in the cart where there is room to change that. */
export function TilePurchase({ product, context, room, width, onOpen, onModels }: TilePurchaseProps) {
  const hub = useAppState();
  const { id, purchasable } = product;
  const { canAdd, quantity, saveState } = useHub((hub) => ({
    canAdd: hub.canAddToCart,
    quantity: hub.cartLines.get(id)?.quantity ?? 0,
    saveState: hub.cartSaveState(id),
  }));
  const inCart = canAdd && purchasable && quantity > 0;
  const mayCount = width >= (room.scaleText(14) > 21 ? 164 : 144);
  return (
    <ZvCartActionTransition productId={id} inCart={inCart} saveState={saveState}>
      {inCart && mayCount ? (
        <ZvQuantity
          expand
          quantity={quantity}
          name={product.name}
          max={product.stockQuantity}
          onChanged={(next) => void hub.setQuantity(product, next)}
        />
      ) : (
        actionButton({
          ...{ product, room, width, canAdd, quantity },
          actions: {
            // The finger sees its press answered first: on a slow phone all that a new cart changes takes a while.
            add: () => void afterFrame(() => void addProductsToCart(context, hub, [product])),
            models: onModels,
            open: onOpen,
          },
        })
      )}
    </ZvCartActionTransition>
  );
}

/** Called like all of a tile that has no state of its own. */
function actionButton({
  product,
  room,
  width,
  canAdd,
  quantity,
  actions,
}: Pick<TilePurchaseProps, 'product' | 'room' | 'width'> & {
  canAdd: boolean;
  quantity: number;
  actions: Readonly<Record<'add' | 'models' | 'open', () => void>>;
}) {
  const { does, label, shortLabel, description, icon, primary, emphasized } = tileAction(product, {
    canAdd,
    quantity,
  });
  const free = width - buttonEdges;
  const fits = widthOfLabel(label) * room.scaleText(12) <= free;
  const shown = fits ? label : (shortLabel ?? label);
  return Button({
    variant: primary ? 'primary' : 'tonal',
    'aria-label': description,
    'aria-description': product.name,
    className: classNames(
      styles.action,
      primary && styles.primary,
      emphasized && styles.emphasized,
      !icon && styles.pointing,
    ),
    style: {
      fontSize: shrunkText(room, { points: 12, ems: widthOfLabel(shown) + iconWidth, width: free }),
    },
    decisive: quantity > 0, // it comes in the place of the button that has put the product into the cart
    onClick: actions[does],
    icon: icon ? icons[icon] : arrow,
    children: shown,
  });
}
