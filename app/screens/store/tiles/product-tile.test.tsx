/*
 * Draws `ProductTile` in a real browser and checks its size and what it does when touched, held,
 * clicked or hovered. `showTile` builds a fresh hub and product for each scene, puts the tile into
 * a cell as high as `gridExtent` reckons, and gives it callbacks that write to a log. The tests
 * then act through `screen` or a `TestFinger`, and read that log through `told`, or look at the
 * cart in the hub. One platform serves all scenes and is disposed of after the last.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { WholeAppState } from '../../../app-state/whole-app-state.testing.ts';
import type { JsonObject } from '../../../base/json.ts';
import { WorkerPictureDecoder } from '../../../data/images/picture-decoder.ts';
import { PublicImages } from '../../../data/images/public-images.ts';
import { StoreRepository } from '../../../data/store-repository.ts';
import { ZvPhotoScope } from '../../../design/photos/photo-scope.tsx';
import { showTheme } from '../../../design/theme/show-theme.ts';
import { ZelvoraTheme } from '../../../design/theme/theme.ts';
import { sampleProduct } from '../../../showcase/sample-products.ts';
import '../../../design/theme/theme.css';
import { ZvToastHost } from '../../../design/toasts/ready-toast-host.testing.ts';
import { ProductCondition } from '../../../domain/product-condition.ts';
import {
  type BrowserTestPlatform,
  createBrowserTestPlatform,
} from '../../../platform/browser-test-platform.testing.ts';
import { rest, TestFinger } from '../../../toolkit/gestures/test-finger.testing.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { ProductTile, type ProductTileProps } from './product-tile.tsx';
import { gridExtent, photoExtent } from './product-tile-metrics.ts';

let phone: BrowserTestPlatform;
beforeAll(async () => {
  phone = await createBrowserTestPlatform();
});
// The pause has to come first, or a late write would meet a platform that is already disposed of.
afterAll(async () => {
  await rest(300); // what the carts still write
  phone.dispose();
});

/**
 * Any tile property given here replaces the default of `showTile`; the four below shape the
 * product, the room and the cart instead.
 */
interface Scene extends Partial<ProductTileProps> {
  /**
   * Laid over the sample product, so a scene may also replace its stock of 5.
   */
  readonly json?: JsonObject;
  /**
   * Serves as the width of the cell and of the tile's `room` alike.
   */
  readonly width?: number;
  readonly textScale?: number;
  readonly quantity?: number;
}

/** A tile as the list draws it: in the grid as high as was reckoned. */
async function showTile({ json = {}, width = 154, textScale = 1, quantity = 0, ...props }: Scene = {}) {
  const { platform } = phone;
  const hub = new WholeAppState(new StoreRepository(platform), { platform });
  const product = sampleProduct({ stock_quantity: 5, ...json }, ProductCondition.highCopyChina);
  // A quantity that the cart refuses fails right here, instead of leaving a scene that silently
  // shows an empty cart. With the stock of 5, the scene of five pieces takes all there is.
  if (quantity > 0) expect(hub.setQuantity(product, quantity)).toBe(true);
  // The device, the height of the cell and the tile's `room` must share this function; with
  // different scales the reckoned height would not belong to the texts that are drawn.
  const scaleText = (points: number) => points * textScale;
  const device = new TestDevice({ scaleText });
  showTheme(document.documentElement, ZelvoraTheme.light, device.settings);
  const log: string[] = [];
  // `gridExtent` and the tile both read `photos` and `models` from here, so a scene that changes
  // one changes it for both.
  const shown = { photos: true, models: true, ...props };
  // A row gets no height, for it grows with its content.
  const height = props.rowView ? undefined : gridExtent(scaleText, { ...shown, cellWidth: width });
  const { screen } = await renderPage(
    <div style={{ inlineSize: width, blockSize: height }}>
      <ProductTile
        product={product}
        room={{ width, scaleText }}
        rowView={false}
        selected={false}
        selecting={false}
        onOpen={() => log.push('open')}
        onSelect={() => log.push('select')}
        onModels={() => log.push('models')}
        onOpenCode={({ sku }) => log.push(sku)}
        {...shown}
      />
    </div>,
    device,
    (pages) => (
      <ZvPhotoScope
        images={new PublicImages(platform, new WorkerPictureDecoder())}
        channels={platform.channels}
      >
        <ZvToastHost>
          <TestHub hub={hub}>{pages}</TestHub>
        </ZvToastHost>
      </ZvPhotoScope>
    ),
  );
  const tile = document.querySelector('[data-product]') as HTMLElement;
  // `told` hands over the log and empties it, so each check sees only what was called since the
  // one before.
  return { screen, hub, product, device, tile, told: () => log.splice(0) };
}

const long = {
  name: 'ماژول مبدل کاهندهٔ ولتاژ قابل تنظیم با نمایشگر دیجیتال، ترمینال پیچی، محافظ جریان و پایهٔ نصب روی ریل و تابلو LM2596',
};
/**
 * The product counts 128 models but lists only one of them, with a code of its own.
 */
const family = { type: 'variable', variation_count: 128, variations: [{ id: 9001, sku: 'B2' }] };

// Each scene strains another part of the reckoned height or width. A `textScale` of 22 / 14 makes
// 22 points out of 14; 1.15 makes 16.1.
test.each<[string, Scene]>([
  ['a long name', { json: long }],
  ['a long name in larger texts', { json: long, textScale: 1.15 }],
  ['a long name in the largest texts that a grid knows', { json: long, textScale: 22 / 14 }],
  [
    'a long Latin name',
    { json: { name: 'Raspberry Pi 4 Model B Single Board Computer with Official Power Supply' } },
  ],
  ['many models and codes', { json: family, textScale: 1.3 }],
  ['a price in dollars', { json: { prices: { currency_code: 'USD', price: '990' } } }],
  ['a price of many digits', { json: { prices: { currency_code: 'IRT', price: '123456789000' } } }],
  ['pieces in the cart', { quantity: 5, textScale: 1.3 }],
  ['no photo among products without photos', { json: { photo_status: 'none' }, photos: false }],
  ['a tick', { selecting: true, selected: true, textScale: 1.3 }],
])('a tile with %s is as high as was reckoned, and holds all of it', async (_, scene) => {
  const { tile } = await showTile(scene);
  const body = tile.firstElementChild as HTMLElement;
  const photo = body.firstElementChild as HTMLElement;
  // Two steps up: past the `div` of `ProductTile` to the cell that `showTile` gave its height.
  const cell = tile.parentElement?.parentElement as HTMLElement;
  // `offsetHeight` is rounded to a whole number while the cell may have a fraction, so they can
  // differ by less than one without any fault.
  expect(Math.abs(tile.offsetHeight - cell.getBoundingClientRect().height)).toBeLessThan(1);
  // What overflows makes the scroll size greater than the client size, so two zeros mean that
  // nothing is cut off in height or width.
  expect([body.scrollHeight - body.clientHeight, body.scrollWidth - body.clientWidth]).toEqual([0, 0]);
  // For a width of 154 the photo is reckoned at 154 × 0.82 = 126.28, above the lower bound of 124.
  // As `offsetHeight` is whole, 127 is the least that passes.
  if (scene.photos !== false) expect(photo.offsetHeight).toBeGreaterThanOrEqual(photoExtent(154));
  // Labels of buttons and prices grow smaller rather than lose a letter.
  const lines = [...tile.querySelectorAll('[role="img"][aria-label*="۰"], button:not([data-object])')];
  // Should the selector stop matching, the loop below would check nothing and still pass.
  expect(lines.length).toBeGreaterThan(1);
  for (const line of lines) {
    const room = line.getBoundingClientRect();
    // A range measures the words themselves; the box of the element would not show that they run
    // out of it. Half a pixel is allowed for rounding.
    const words = document.createRange();
    words.selectNodeContents(line);
    for (const { left, right } of words.getClientRects()) {
      expect(left).toBeGreaterThanOrEqual(room.left - 0.5);
      expect(right).toBeLessThanOrEqual(room.right + 0.5);
    }
  }
});

test('a touch opens the product, one on a control does what that says', async () => {
  const { screen, hub, product, tile, told } = await showTile();
  const finger = new TestFinger();
  const { x, y, width } = tile.getBoundingClientRect();
  // Forty pixels below the top lies the photo, away from the controls. This touch and the click on
  // the name must each call `onOpen` once.
  await finger.down(x + width / 2, y + 40);
  await finger.up();
  await screen.getByRole('button', { name: product.name }).click();
  expect(told()).toEqual(['open', 'open']);
  await screen.getByRole('button', { name: 'افزودن', exact: true }).click();
  await expect.poll(() => hub.cartLines.get(product.id)?.quantity).toBe(1);
  // Adding goes straight to the hub and calls none of the tile's callbacks.
  expect(told()).toEqual([]);
  // A tap that comes too soon was meant for the button before.
  await new Promise((resolve) => setTimeout(resolve, 350));
  // There is no room to change the quantity here: the button leads to where there is.
  await screen.getByRole('button', { name: '۱ عدد در سبد؛ مشاهده و ویرایش محصول' }).click();
  expect(told()).toEqual(['open']);
});

test('in a list, the heart and the codes say of which product they are', async () => {
  const { screen, product } = await showTile({ json: family });
  for (const name of ['افزودن به علاقه‌ها', 'مدل و کد کالا'])
    await expect.element(screen.getByRole('button', { name })).toHaveAccessibleDescription(product.name);
});

test('a finger that rests on the name copies it; elsewhere it opens the menu', async () => {
  const { screen, product, device, tile, told } = await showTile();
  const finger = new TestFinger();
  const name = screen.getByRole('button', { name: product.name }).element().getBoundingClientRect();
  await finger.down(name.x + 60, name.y + 10);
  await finger.rest(600);
  await finger.up();
  // The empty log shows that lifting the finger after the hold does not open the product as well.
  expect([device.clipboard, told()]).toEqual([product.name, []]);
  const { x, y } = tile.getBoundingClientRect();
  await finger.down(x + 60, y + 40);
  await finger.rest(600);
  await finger.up();
  await screen.getByRole('menuitem', { name: 'انتخاب چند کالا' }).click();
  // Every poll calls `told` anew and so empties the log. That works for one expected entry; two
  // that fell into different polls would never be seen together.
  await expect.poll(told).toEqual(['select']);
});

test('a row has room to change the quantity, and none for what the shopper ticks', async () => {
  // The two pieces are put into the cart before the first draw, so that `RowTile` can start with
  // the layout for counting.
  const row = await showTile({ rowView: true, width: 320, quantity: 2 });
  await row.screen.getByRole('button', { name: 'افزایش تعداد' }).click();
  await expect.poll(() => row.hub.cartLines.get(row.product.id)?.quantity).toBe(3);
  await row.screen.getByRole('checkbox').click();
  // Nothing is being ticked yet, so the checkbox calls `onSelect` and not `onOpen`.
  expect(row.told()).toEqual(['select']);
});

test('a row keeps its height when its product is put into the cart', async () => {
  const { screen } = await showTile({ rowView: true, width: 320, json: long });
  const add = screen.getByRole('button', { name: 'افزودن', exact: true });
  await expect.element(add).toBeVisible();
  // Looks the tile up each time, so the second reading does not depend on an element from before
  // the click.
  const height = () => document.querySelector<HTMLElement>('[data-product]')?.offsetHeight;
  const before = height();
  await add.click();
  await expect.element(screen.getByText('۱ در سبد')).toBeVisible();
  // `RowTile` holds on to the layout it was first drawn with, though the button now tells of the
  // piece in the cart.
  expect(height()).toBe(before);
});

test('a mouse finds the menu of a tile, and what it chooses there is done', async () => {
  const { screen, tile, told } = await showTile();
  // A locator searches only when it is used, so it may be made before the mouse is over the tile.
  const menu = screen.getByRole('button', { name: 'گزینه‌های محصول' });
  await userEvent.hover(tile);
  await menu.click();
  await screen.getByRole('menuitem', { name: 'مشاهده محصول' }).click();
  await expect.poll(told).toEqual(['open']);
});
