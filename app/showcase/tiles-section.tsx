/*
 * Sets finished and loading catalog tiles side by side, so that a difference in size or place
 * between the two shows at once. One sample product fills a real tile body, next to placeholders
 * with and without a photo; a second group shows the placeholders as list rows, one of them
 * squeezed into a width of 280. The grid's row height is worked out from the text scale of the
 * device, and the placeholders share one set of options.
 */
import { ZvRaisedSurface } from '../design/layout.tsx';
import { ZvImageSkeleton } from '../design/loading.tsx';
import { ZvBuyButton } from '../design/product/buy-button.tsx';
import { ZvPartNumber } from '../design/product/part-number.tsx';
import { ZvPrice } from '../design/product/price.tsx';
import { ZvProductMetadata } from '../design/product/product-metadata.tsx';
import { ZvProductName } from '../design/product/product-name.tsx';
import { CatalogGridBody } from '../screens/store/tiles/catalog-grid-body.tsx';
import { CatalogLoadingTile } from '../screens/store/tiles/catalog-loading-tile.tsx';
import { CatalogTileMetrics } from '../screens/store/tiles/catalog-tile-metrics.ts';
import { IconButton } from '../toolkit/controls/icon-button.tsx';
import { useDeviceSettings } from '../toolkit/device.tsx';
import { sampleProducts } from './sample-products.ts';
import { Specimen } from './section.tsx';

/**
 * The buy button needs a handler, but a press here must change no cart.
 */
const nothing = () => undefined;
const { sensor } = sampleProducts;

export function TilesSection() {
  // A fixed 230 plus the heights of four texts, each measured at the present text scale. If those
  // were 60, 20, 20 and 30, the sum would be 360; a larger text scale raises only the four, not
  // the 230.
  const blockSize = useDeviceSettings(
    ({ scaleText }) =>
      230 +
      CatalogTileMetrics.titleHeight(scaleText) +
      CatalogTileMetrics.modelHeight(scaleText) +
      CatalogTileMetrics.codeHeight(scaleText) +
      CatalogTileMetrics.priceHeight(scaleText),
  );
  const grid = {
    display: 'grid',
    gridTemplateColumns: 'repeat(2, minmax(0, 1fr))',
    gap: 12,
    gridAutoRows: blockSize,
  };
  // Spread before the other attributes, so one written after it wins: `models={false}` drops the
  // model while `announce` and `favorites` keep these values.
  const shown = { announce: false, models: true, favorites: true };
  return (
    <>
      <Specimen title="کاشی کالا و جای آن">
        <div style={grid}>
          <ZvRaisedSurface>
            <CatalogGridBody
              photo={<ZvImageSkeleton fill />}
              title={
                <div style={{ font: 'var(--title-small)', lineHeight: 1.45 }}>
                  <ZvProductName text={sensor.name} maxLines={4} />
                </div>
              }
              number={<ZvPartNumber product={sensor} />}
              metadata={<ZvProductMetadata product={sensor} compact />}
              price={<ZvPrice product={sensor} />}
              purchase={<ZvBuyButton label="افزودن" icon="add_shopping_cart" onPressed={nothing} />}
              control={<IconButton icon="favorite" label="علاقه‌مندی" />}
            />
          </ZvRaisedSurface>
          <CatalogLoadingTile {...shown} list={false} photos />
          <CatalogLoadingTile {...shown} list={false} photos={false} models={false} />
        </div>
      </Specimen>
      <Specimen title="ردیف در راه">
        <CatalogLoadingTile {...shown} list photos />
        <CatalogLoadingTile {...shown} list photos={false} favorites={false} />
        <div style={{ inlineSize: 280 }}>
          <CatalogLoadingTile {...shown} list photos models={false} />
        </div>
      </Specimen>
    </>
  );
}
