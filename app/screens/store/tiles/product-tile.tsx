import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import { useObjectRegion } from '../../../design/objects/object-region.tsx';
import type { Product } from '../../../domain/product.ts';
import { productActions } from '../../../features/product-actions/view/product-actions.tsx';
import { lazyScreen } from '../../../toolkit/pages/lazy-screen.tsx';
import { gridTile } from './grid-tile.tsx';
import styles from './product-tile.module.css';
import type { TileRoom } from './tile-room.ts';
import { useTileSurface } from './tile-surface.tsx';

/** Where products stand as rows, fetch this before they are drawn, lest the rows come after their list. */
export const ProductRow = lazyScreen(async () => (await import('./product-row.tsx')).ProductRow);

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

/** One product in the store's lists. */
export function ProductTile(props: ProductTileProps) {
  const { product, rowView, selected, selecting, onOpen, onSelect } = props;
  const hub = useAppState();
  const context = usePageContext();
  const actions = () =>
    productActions(context, hub, product, { onOpen: selecting ? undefined : onOpen, onSelect });
  const { feedback } = hub;
  const region = useObjectRegion({ actionsBuilder: actions, feedback, openOnLongPress: !rowView });
  const surface = useTileSurface({ product, selected, selecting, onOpen, actions, feedback });
  return (
    <div ref={region} className={styles.tile}>
      {rowView ? (
        <ProductRow {...props} context={context} surface={surface} />
      ) : (
        surface(gridTile({ ...props, context }))
      )}
    </div>
  );
}
