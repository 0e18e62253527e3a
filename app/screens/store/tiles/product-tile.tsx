import { memo } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { ZvObjectRegion } from '../../../design/objects/object-region.tsx';
import type { Product } from '../../../domain/product.ts';
import {
  productActions,
  productComparisonAction,
} from '../../../features/product-actions/view/product-actions.tsx';
import { useProductContext } from '../../../features/product-actions/view/use-product-context.tsx';
import { CatalogRowGestures } from '../row-gestures/catalog-row-gestures.tsx';
import { heldActions, RowPreview } from '../row-gestures/row-actions.tsx';
import { GridTile } from './grid-tile.tsx';
import styles from './product-tile.module.css';
import { RowTile } from './row-tile.tsx';
import type { TileRoom } from './tile-room.ts';
import { TileSurface } from './tile-surface.tsx';

export interface ProductTileProps {
  readonly product: Product;
  readonly room: TileRoom;
  /** A row of the list, as high as its content; otherwise it fills a cell of the grid. */
  readonly rowView: boolean;
  readonly selected: boolean;
  /** The shopper is ticking products: a touch ticks this one. */
  readonly selecting: boolean;
  /** The listing shows photos. */
  readonly photos: boolean;
  /** Tiles of the listing keep a line for the model. */
  readonly models: boolean;
  /** It is the only result of a search. */
  readonly spotlight?: boolean;
  /** Opens the product, or ticks it while `selecting`. */
  readonly onOpen: () => void;
  readonly onSelect: () => void;
  /** Opens the product at its models. */
  readonly onModels: () => void;
  /** Opens a model that was chosen by its code. */
  readonly onOpenCode: (product: Product) => void;
}

/** One product in the store's lists. Kept as it is while its properties are the same objects. */
export const ProductTile = memo(function ProductTile(props: ProductTileProps) {
  const { product, rowView, selected, selecting, onOpen, onSelect } = props;
  const hub = useAppState();
  const context = useProductContext();
  const actions = () =>
    productActions(context, hub, product, { onOpen: selecting ? undefined : onOpen, onSelect });
  const surface = (
    <TileSurface
      product={product}
      selected={selected}
      onOpen={onOpen}
      actions={actions}
      feedback={hub.feedback}
    >
      {rowView ? <RowTile {...props} context={context} /> : <GridTile {...props} context={context} />}
    </TileSurface>
  );
  return (
    <ZvObjectRegion
      className={styles.tile}
      actionsBuilder={actions}
      feedback={hub.feedback}
      openOnLongPress={!rowView}
    >
      {rowView ? (
        <CatalogRowGestures
          productId={product.id}
          enabled={!selecting}
          actions={() => heldActions(context, hub, props)}
          changes={hub}
          preview={() => <RowPreview product={product} />}
          startAction={() => productComparisonAction(context, hub, product)}
          endAction={() => ({ label: 'انتخاب', icon: 'checklist', onSelected: onSelect })}
          feedback={hub.feedback}
        >
          {surface}
        </CatalogRowGestures>
      ) : (
        surface
      )}
    </ZvObjectRegion>
  );
});
