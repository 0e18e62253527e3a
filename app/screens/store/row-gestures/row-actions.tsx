/*
 * Supplies a catalog row with what a held finger sees: a short list of actions and a compact
 * preview of the product. The actions can be shown early, but choosing one waits for the hub's
 * completion before anything happens. The last of them opens a sheet with the fuller list of
 * product actions, and what is picked there runs after the sheet has closed.
 */
import type { AppState } from '../../../app-state/app-state.ts';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import type { PageContext } from '../../../app-state/page-context.ts';
import type { ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { ZvProductCardImage } from '../../../design/photos/product-card-image.tsx';
import { ZvPartNumber } from '../../../design/product/part-number.tsx';
import { ZvProductMetadata } from '../../../design/product/product-metadata.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import type { Product } from '../../../domain/product.ts';
import { addProductsToCart } from '../../../features/product-actions/view/add-products-to-cart.ts';
import {
  productActions,
  productComparisonAction,
  productFavoriteAction,
} from '../../../features/product-actions/view/product-actions.tsx';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import { showSheet } from '../../../toolkit/overlays/show.tsx';
import type { ProductTileProps } from '../tiles/product-tile.tsx';
import { tilePrice } from '../tiles/tile-price.tsx';
import styles from './row-actions.module.css';

type Row = Pick<ProductTileProps, 'product' | 'onOpen' | 'onSelect' | 'onModels'>;

/** What a resting finger can choose for a row. It needs no tap, and so may come before the application can act. */
export function heldActions(context: PageContext, hub: AppState, row: Row): ZvObjectAction[] {
  const { product, onOpen, onModels } = row;
  // What doesn't apply becomes `false` and is filtered out below. A variable product in stock
  // offers its models in place of the cart; any other product gets the cart entry only if it is
  // purchasable and the hub allows adding. Labels must differ from each other, because the preview
  // uses them as keys and the row finds the chosen action again by its label.
  const actions: readonly (ZvObjectAction | false)[] = [
    { label: 'مشاهدهٔ کالا', icon: 'open_in_new', onSelected: onOpen },
    hub.privateContextAllowed && productFavoriteAction(context, hub, product),
    product.type === 'variable' && product.inStock
      ? { label: 'انتخاب مدل', icon: 'layers', onSelected: onModels }
      : product.purchasable &&
        hub.canAddToCart && {
          label: 'افزودن به سبد خرید',
          icon: 'add_shopping_cart',
          onSelected: () => void addProductsToCart(context, hub, [product]),
        },
    productComparisonAction(context, hub, product),
    { label: 'گزینه‌های بیشتر', icon: 'more_horiz', onSelected: () => void showMore(context, hub, row) },
  ];
  return actions
    .filter((action) => typeof action === 'object')
    .map((action) => ({ ...action, onSelected: () => void hub.completion.then(action.onSelected) }));
}

/**
 * Reached through an action that has already waited for the hub, so the actions in the sheet
 * aren't wrapped again.
 */
async function showMore(
  context: PageContext,
  hub: AppState,
  { product, onOpen, onSelect }: Row,
): Promise<void> {
  const actions = productActions(context, hub, product, { onOpen, onSelect });
  const chosen = await showSheet<ZvObjectAction>(context.stack, {
    label: 'گزینه‌های بیشتر',
    view: (route) =>
      actions.map((action) => (
        <ListTile
          key={action.label}
          leading={action.icon}
          title={action.label}
          onPress={() => route.close(action)}
        />
      )),
  });
  // The page may have gone while the sheet was open, and then the choice is dropped. A sheet that
  // closes without a choice does nothing.
  if (context.mounted) chosen?.onSelected();
}

/** Beside the photo, in points. */
const textWidth = 176;

/** The product of a row as it is shown beside the finger that holds it. */
export function RowPreview({ product }: { product: Product }) {
  const { photoStage } = useAppState();
  const scaleText = useDeviceSettings((settings) => settings.scaleText);
  // Both conditions matter: a product may list images and still be confirmed to have no photo.
  // Without one the frame is left out altogether, rather than drawn empty.
  const hasPhoto = !product.confirmedMissingPhoto && product.images.length > 0;
  return (
    <div className={styles.preview}>
      {hasPhoto && (
        <div className={styles.photo}>
          <ZvProductCardImage product={product} photoStage={photoStage} maxHeight="fill" radius={14} />
        </div>
      )}
      <div className={styles.texts}>
        <ZvProductName text={product.cardCaption} maxLines={3} className={styles.name} />
        <ZvPartNumber product={product} />
        <ZvProductMetadata product={product} compact />
        {tilePrice({ product, room: { width: textWidth, scaleText } })}
      </div>
    </div>
  );
}
