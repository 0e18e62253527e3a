/*
 * Renders catalog tiles in a real layout and compares them with the sizes that
 * `CatalogTileMetrics` reckons beforehand. One test builds a tile 154 points wide for several ways
 * of scaling text, then checks its height, its text bands and its width. The other checks that a
 * loading tile announces itself only when told to.
 */
import { expect, test } from 'vitest';
import { ZvBuyButton } from '../../../design/product/buy-button.tsx';
import { ZvPartNumber } from '../../../design/product/part-number.tsx';
import { ZvPrice } from '../../../design/product/price.tsx';
import { ZvProductMetadata } from '../../../design/product/product-metadata.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { showTheme } from '../../../design/theme/show-theme.ts';
import { ZelvoraTheme } from '../../../design/theme/theme.ts';
import { ProductCondition } from '../../../domain/product-condition.ts';
import { sampleProduct } from '../../../showcase/sample-products.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { CatalogGridBody } from './catalog-grid-body.tsx';
import { CatalogLoadingTile } from './catalog-loading-tile.tsx';
import { CatalogTileMetrics as metrics } from './catalog-tile-metrics.ts';
import '../../../design/theme/theme.css';

/**
 * The name is far longer than a tile can show, so the title has to be cut to the lines that the
 * metrics allow.
 */
const product = sampleProduct(
  {
    name: 'ماژول مبدل کاهندهٔ ولتاژ قابل تنظیم با نمایشگر دیجیتال، ترمینال پیچی، محافظ جریان و پایهٔ نصب روی ریل و تابلو LM2596',
  },
  ProductCondition.highCopyChina,
);

/** As phones do it: small texts grow more than large ones. */
const gentle = (points: number) => points + Math.max(0, 12 - points / 4);

// The first four scale in proportion. `gentle` does not: it turns 12 points into 21, and adds
// nothing from 48 points on, so metrics that merely multiplied by one factor would fail here.
test.each([
  ['as designed', (points: number) => points],
  ['at 115 %', (points: number) => points * 1.15],
  ['at 130 %', (points: number) => points * 1.3],
  ['at 200 %', (points: number) => points * 2],
  ['with large texts that grow less', gentle],
])('a tile is drawn as high as was reckoned, and its texts fit: %s', async (_case, scaleText) => {
  // The device and the metrics must get the same `scaleText`, or the drawn and the reckoned
  // heights would not be comparable.
  const device = new TestDevice({ scaleText });
  showTheme(document.documentElement, ZelvoraTheme.light, device.settings);
  const { screen } = await renderPage(
    <div style={{ inlineSize: 154 }} data-testid="tile">
      <CatalogGridBody
        title={
          <div style={{ font: 'var(--title-small)', lineHeight: 1.45 }}>
            <ZvProductName text={product.name} maxLines={metrics.titleLines(scaleText)} />
          </div>
        }
        number={<ZvPartNumber product={product} />}
        metadata={<ZvProductMetadata product={product} compact />}
        metadataKey="codes"
        price={<ZvPrice product={sampleProduct({ type: 'variable' })} />}
        priceKey="price"
        purchase={<ZvBuyButton label="افزودن" icon="add" />}
        control={<div style={{ inlineSize: 48, blockSize: 48 }} />}
      />
    </div>,
    device,
  );
  const tile = screen.getByTestId('tile').element();
  const bands = [
    metrics.titleHeight(scaleText),
    metrics.modelHeight(scaleText),
    metrics.codeHeight(scaleText),
    metrics.priceHeight(scaleText),
  ];
  // What does not grow with the text: these parts add up to 97 points, whatever the scale. A
  // change of the tile's fixed spacing has to be repeated here.
  const between = 9 + 3 + 5 + 5 + 8 + 1 + 8 + 48 + 10;
  const expected = bands.reduce((sum, height) => sum + height, between);
  // Text heights may be fractions of a point, so a difference below 0.1 passes.
  expect(Math.abs(tile.getBoundingClientRect().height - expected)).toBeLessThan(0.1);
  // An element that is not found gives an empty list, which the length check below turns into a
  // failure.
  const texts = [...(tile.firstElementChild?.firstElementChild?.children ?? [])];
  expect(texts).toHaveLength(4);
  // `scrollHeight` and `clientHeight` are whole numbers, so one point of difference may be mere
  // rounding and does not count as cut text.
  expect(texts.map((band) => band.scrollHeight > band.clientHeight + 1)).toEqual([
    false,
    false,
    false,
    false,
  ]);
  // Anything that stuck out at the side would make this more than the 154 points given to the
  // tile.
  expect(tile.scrollWidth).toBe(154);
});

test('only the first tile on its way says so', async () => {
  const { screen } = await renderPage(
    [true, false].map((announce) => (
      <CatalogLoadingTile key={String(announce)} list photos models favorites announce={announce} />
    )),
  );
  // The whole list is compared: a second status would fail the test, even an empty one.
  expect(
    screen
      .getByRole('status')
      .elements()
      .map((status) => status.textContent),
  ).toEqual(['در حال دریافت محصولات']);
});
