import { ZvPartNumber } from '../../../design/product/part-number.tsx';
import { ZvProductMetadata } from '../../../design/product/product-metadata.tsx';
import { ProductFavoriteButton } from '../../../features/product-actions/view/product-favorite-button.tsx';
import { ProductCodeControl } from '../../../features/product-models/view/product-code-control.tsx';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import { CatalogGridBody } from './catalog-grid-body.tsx';
import { CatalogTileMetrics } from './catalog-tile-metrics.ts';
import type { ProductTileProps } from './product-tile.tsx';
import { TileMissingPhoto, TilePhoto } from './tile-photo.tsx';
import { TilePrice } from './tile-price.tsx';
import { TilePurchase } from './tile-purchase.tsx';
import { TileCheckbox, TileSelect } from './tile-selection.tsx';
import { TileTitle } from './tile-title.tsx';

/** A cell of the product grid, exactly as high as `gridExtent` says. */
export function GridTile({
  product,
  state,
  selected,
  selecting,
  photos,
  models,
  onOpen,
  onModels,
  onOpenCode,
}: ProductTileProps) {
  const titleLines = useDeviceSettings(({ scaleText }) => CatalogTileMetrics.titleLines(scaleText));
  return (
    <CatalogGridBody
      photo={photos && <TilePhoto product={product} state={state} selecting={selecting} />}
      title={
        <TileTitle
          product={product}
          state={state}
          selected={selecting ? selected : undefined}
          maxLines={titleLines}
        />
      }
      number={(models || product.modelLabel !== '') && <ZvPartNumber product={product} />}
      metadata={
        <ZvProductMetadata
          product={product}
          compact
          codeControl={
            <ProductCodeControl
              state={state}
              product={product}
              onOpen={(model) => selecting || onOpenCode(model)}
            />
          }
        />
      }
      price={<TilePrice product={product} />}
      missingPhoto={
        !photos &&
        product.confirmedMissingPhoto && (
          <TileMissingPhoto product={product} state={state} selecting={selecting} compact />
        )
      }
      purchase={
        selecting ? (
          <TileSelect selected={selected} onPress={onOpen} />
        ) : (
          <TilePurchase product={product} state={state} onOpen={onOpen} onModels={onModels} />
        )
      }
      control={
        selecting ? (
          <TileCheckbox product={product} selected={selected} onChange={onOpen} />
        ) : (
          <ProductFavoriteButton product={product} state={state} compact />
        )
      }
    />
  );
}
