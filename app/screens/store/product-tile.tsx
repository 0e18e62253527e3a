import type { AppState } from '../../app-state/app-state.ts';
import { ZvProductCardImage } from '../../design/photos/product-card-image.tsx';
import { ZvPrice } from '../../design/product/price.tsx';
import { ZvProductName } from '../../design/product/product-name.tsx';
import type { Product } from '../../domain/product.ts';
import { classNames } from '../../toolkit/class-names.ts';
import { Ink } from '../../toolkit/controls/ink.tsx';
import styles from './product-tile.module.css';

export interface ProductTileProps {
  readonly product: Product;
  readonly state: AppState;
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
export function ProductTile({ product, state, rowView, photos, selected, onOpen }: ProductTileProps) {
  return (
    <Ink
      className={classNames(styles['tile'], rowView && styles['row'])}
      aria-pressed={selected || undefined}
      onClick={onOpen}
    >
      {photos && (
        <span className={styles['photo']}>
          <ZvProductCardImage product={product} photoStage={state.photoStage} maxHeight="fill" radius={0} />
        </span>
      )}
      <span className={styles['texts']}>
        <ZvProductName text={product.cardCaption} maxLines={2} />
        {product.inStock && <ZvPrice product={product} />}
      </span>
    </Ink>
  );
}
