import { ZvConditionBadge } from '../../../design/product/condition-badge.tsx';
import { ZvPartNumber } from '../../../design/product/part-number.tsx';
import { ZvStockBadge } from '../../../design/product/stock-badge.tsx';
import { ProductFavoriteButton } from '../../../features/product-actions/view/product-favorite-button.tsx';
import { ProductCodeControl } from '../../../features/product-models/view/product-code-control.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { useScaledText } from '../../../toolkit/device.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { ProductTileProps } from './product-tile.tsx';
import styles from './row-tile.module.css';
import { TileMissingPhoto, TilePhoto } from './tile-photo.tsx';
import { TilePrice } from './tile-price.tsx';
import { TilePurchase } from './tile-purchase.tsx';
import { TileCheckbox } from './tile-selection.tsx';
import { TileTitle } from './tile-title.tsx';

/** A row of the product list, as high as its content. Its style puts everything where there is room. */
export function RowTile({
  product,
  state,
  selected,
  selecting,
  photos,
  spotlight = false,
  onOpen,
  onSelect,
  onModels,
  onOpenCode,
}: ProductTileProps) {
  const { id, condition, confirmedMissingPhoto: isPhotoMissing } = product;
  const size = useScaledText(14);
  const isLarge = size > 21;
  const inCart = useListenable(state, (hub) => hub.cartLines.has(id));
  const showsPhoto = photos && !(isLarge && isPhotoMissing);
  const hasPrivate = state.privateContextAllowed;
  // Beside the buy button where both have room, else among the texts.
  const mayMovePrice =
    size <= 18 && product.inStock && product.price !== undefined && product.currency === 'IRT' && !selecting;
  const price = product.inStock && <TilePrice product={product} />;
  return (
    <div
      className={styles.row}
      data-spotlight={spotlight || undefined}
      data-large={isLarge || undefined}
      data-price={mayMovePrice ? (inCart ? 'beside-quantity' : 'beside') : undefined}
    >
      <div className={styles.upper}>
        {showsPhoto && (
          <div className={styles.photo}>
            <TilePhoto {...{ product, state, selecting, spotlight }} />
          </div>
        )}
        <div className={styles.texts}>
          <div className={styles.head}>
            <div className={styles.title}>
              <TileTitle
                product={product}
                state={state}
                selected={selecting ? selected : undefined}
                large={spotlight}
              />
            </div>
            <ZvStockBadge product={product} compact />
          </div>
          <div className={styles.facts}>
            <ZvPartNumber product={product} shrinkWrap />
            {condition && <ZvConditionBadge condition={condition} compact />}
            <ProductCodeControl
              state={state}
              product={product}
              onOpen={(model) => selecting || onOpenCode(model)}
            />
          </div>
          {price && <div className={styles.priceBelow}>{price}</div>}
        </div>
      </div>
      {!showsPhoto && isPhotoMissing && !selecting && (
        <div className={styles.missingPhoto}>
          <TileMissingPhoto {...{ product, state, selecting }} compact={!photos} />
        </div>
      )}
      <div className={styles.bar}>
        <div
          className={classNames(
            styles.controls,
            !spotlight && showsPhoto && !selecting && hasPrivate && styles.asWideAsPhoto,
          )}
        >
          <TileCheckbox product={product} selected={selected} onChange={selecting ? onOpen : onSelect} />
          {!selecting && <ProductFavoriteButton product={product} state={state} compact />}
        </div>
        {mayMovePrice && <div className={styles.priceBeside}>{price}</div>}
        {selecting ? (
          <span className={styles.choice} data-selected={selected || undefined}>
            {selected ? 'انتخاب شد' : 'انتخاب کالا'}
          </span>
        ) : (
          <div className={styles.purchase}>
            <TilePurchase {...{ product, state, onOpen, onModels }} />
          </div>
        )}
      </div>
    </div>
  );
}
