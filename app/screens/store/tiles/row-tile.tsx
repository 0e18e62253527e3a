/*
 * Draws one product as a row: photo and texts above, a bar with the controls, price and purchase
 * control below. `layRow` first divides the room, and its answer decides the widths and whether
 * the price stands in the bar or under the texts. While `selecting`, the purchase control becomes
 * a plain label, the heart leaves its place empty, and choosing a code does nothing.
 */
import { useRef } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import type { PageContext } from '../../../app-state/page-context.ts';
import { ZvConditionBadge } from '../../../design/product/condition-badge.tsx';
import { ZvPartNumber } from '../../../design/product/part-number.tsx';
import { ZvStockBadge } from '../../../design/product/stock-badge.tsx';
import { ProductFavoriteButton } from '../../../features/product-actions/view/product-favorite-button.tsx';
import { ProductCodeControl } from '../../../features/product-models/view/product-code-control.tsx';
import type { ProductTileProps } from './product-tile.tsx';
import { layRow } from './row-layout.ts';
import styles from './row-tile.module.css';
import { TileMissingPhoto, TilePhoto } from './tile-photo.tsx';
import { tilePrice } from './tile-price.tsx';
import { TilePurchase } from './tile-purchase.tsx';
import { partNumberSize } from './tile-room.ts';
import { TileCheckbox } from './tile-selection.tsx';
import { TileTitle } from './tile-title.tsx';

/** A row of the product list, as high as its content. */
export function RowTile({
  product,
  context,
  room,
  selected,
  selecting,
  photos,
  spotlight = false,
  onOpen,
  onSelect,
  onModels,
  onOpenCode,
}: ProductTileProps & { context: PageContext }) {
  const { id, condition, confirmedMissingPhoto: isPhotoMissing } = product;
  const { privateContextAllowed } = useAppState();
  const inCart = useHub(({ cartLines }) => cartLines.has(id));
  // Counting pieces takes another layout. The row has it when it is next drawn, and not under the finger that adds.
  const drawn = useRef({ id, inCart });
  // A row that is handed another product starts afresh with that one's state. For the same product
  // the ref keeps its first value: added while on screen, it stays `false` here until the row is
  // mounted again.
  if (drawn.current.id !== id) drawn.current = { id, inCart };
  // True beyond one and a half times the normal size: a scale of 1.5 gives exactly 21 and is not
  // large yet, 22 / 14 gives 22 and is.
  const isLarge = room.scaleText(14) > 21;
  // In large texts a photo known to be missing gives up its place beside the texts, which then get
  // the full width; the notice moves to a strip of its own above the bar.
  const showsPhoto = photos && !(isLarge && isPhotoMissing);
  // Example without a photo, for an inner width of 320 and two controls: 320 - 14 - 96 leaves 210
  // for the bar. The purchase control alone gets 210 - 6 = 204; with the price beside it, each
  // gets (210 - 12) / 2 = 99.
  const layout = layRow(room, {
    spotlight,
    showsPhoto,
    controls: privateContextAllowed ? 2 : 1,
    price: product.inStock && product.price !== undefined && product.currency === 'IRT',
    quantity: drawn.current.inCart,
  });
  // The price is fitted to the place where it will stand: 99 in the bar of that example, or 320 -
  // 24 = 296 under the texts.
  const priceWidth = layout.priceBeside ? layout.purchase : layout.texts;
  const price = product.inStock && tilePrice({ product, room, width: priceWidth });
  // The checkbox begins a selection through `onSelect`, but once ticking is under way it goes
  // through `onOpen`, as a touch on the tile does.
  return (
    <div className={styles.row} data-spotlight={spotlight || undefined} data-large={isLarge || undefined}>
      <div className={styles.upper}>
        {showsPhoto && (
          <div className={styles.photo} style={layout.photo}>
            <TilePhoto {...{ product, selecting, spotlight }} />
          </div>
        )}
        <div className={styles.texts}>
          <div className={styles.head}>
            <div className={styles.title}>
              <TileTitle
                product={product}
                context={context}
                selected={selecting ? selected : undefined}
                large={spotlight}
              />
            </div>
            <ZvStockBadge product={product} compact />
          </div>
          <div className={styles.facts}>
            <ZvPartNumber
              product={product}
              shrinkWrap
              fontSize={partNumberSize(room, product.modelLabel, layout.texts)}
            />
            {condition && <ZvConditionBadge condition={condition} compact />}
            <ProductCodeControl product={product} onOpen={(model) => selecting || onOpenCode(model)} />
          </div>
          {price && !layout.priceBeside && <div className={styles.priceBelow}>{price}</div>}
        </div>
      </div>
      {!showsPhoto && isPhotoMissing && (
        <div className={styles.missingPhoto} data-over={selecting || undefined}>
          <TileMissingPhoto {...{ product, selecting }} compact={!photos} />
        </div>
      )}
      <div className={styles.bar}>
        <div className={styles.controls} style={{ inlineSize: layout.controls }}>
          <TileCheckbox product={product} selected={selected} onChange={selecting ? onOpen : onSelect} />
          {selecting ? (
            privateContextAllowed && <span className={styles.heart} />
          ) : (
            <ProductFavoriteButton product={product} compact />
          )}
        </div>
        {layout.priceBeside && <div className={styles.part}>{price}</div>}
        {selecting ? (
          <span className={styles.choice} data-selected={selected || undefined}>
            {selected ? 'انتخاب شد' : 'انتخاب کالا'}
          </span>
        ) : (
          <div className={styles.part}>
            <TilePurchase {...{ product, context, room, onOpen, onModels }} width={layout.purchase} />
          </div>
        )}
      </div>
    </div>
  );
}
