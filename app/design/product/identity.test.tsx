/*
 * Renders the parts by which a product is recognised (name, codes, price, badges) and checks what
 * the browser makes of them. Names and long codes are judged by measured boxes, so the stylesheets
 * take part in the result; other tests compare texts, labels and the clipboard of a `TestDevice`.
 * Products come from `sampleProduct`, given the JSON fields in which a case differs. Where the
 * layout settles after the first drawing, the check polls.
 */
import { expect, test } from 'vitest';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { ProductCondition } from '../../domain/product-condition.ts';
import { sampleProduct } from '../../showcase/sample-products.ts';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import { ZvToastHost } from '../toasts/toast-host.tsx';
import { ZvConditionBadge } from './condition-badge.tsx';
import { ZvPartNumber } from './part-number.tsx';
import { ZvPrice } from './price.tsx';
import { ZvProductMetadata } from './product-metadata.tsx';
import { ZvProductName } from './product-name.tsx';
import { ZvSku } from './sku.tsx';
import '../theme/theme.css';

test('a name is laid out by its first letter, at the side where all names begin', async () => {
  const { screen } = await renderPage(
    <div data-testid="names" style={{ inlineSize: 300 }}>
      <ZvProductName text="NE555 تایمر" />
      <ZvProductName text="تایمر NE555" />
    </div>,
  );
  const names = [...screen.getByTestId('names').element().children];
  expect(names.map((name) => getComputedStyle(name).direction)).toEqual(['ltr', 'rtl']);
  // Ranges measure the letters, while the box of a name may be wider than they are. Rounding takes
  // out fractions of a pixel before the two right edges are compared.
  const ends = names.map((name) => {
    const range = document.createRange();
    range.selectNodeContents(name);
    return Math.round(range.getBoundingClientRect().right);
  });
  expect(ends[0]).toBe(ends[1]);
});

test('a code goes to the next line as a whole; one that is longer than a line is broken', async () => {
  const code = 'ESP32-DEVKIT-V1';
  const { screen } = await renderPage(
    <div data-testid="names">
      {[200, 80, 40].map((width) => (
        <div key={width} style={{ inlineSize: width, font: '14px / 20px sans-serif' }}>
          <ZvProductName text={`برد توسعه مدل ${code}`} />
        </div>
      ))}
    </div>,
  );
  const names = [...screen.getByTestId('names').element().children];
  const lines = names.map((name) => {
    const words = document.createTreeWalker(name, NodeFilter.SHOW_TEXT);
    // The loop needs no body: the walker stops on the text node that holds the code and nothing
    // else, and `currentNode` stays there for the range.
    while (words.nextNode()?.textContent !== code);
    const range = document.createRange();
    range.selectNodeContents(words.currentNode);
    // Pieces of text on the same line share their `top`, so the number of different tops is the
    // number of lines the code takes.
    return new Set([...range.getClientRects()].map(({ top }) => top)).size;
  });
  // At its hyphens, as long as its pieces fit.
  expect(lines.slice(0, 2)).toEqual([1, 2]);
  // A word that stuck out would make `scrollWidth` larger than the given width. At 40 pixels the
  // number of lines is left open, but still nothing may stick out.
  expect(names.map((name) => name.scrollWidth)).toEqual([200, 80, 40]);
  // Each line is as high as the others.
  expect(names.map((name) => name.clientHeight % 20)).toEqual([0, 0, 0]);
});

test('the dots at the end of a long name take no letter away from a code', async () => {
  // Twelve widths from 150 to 216 pixels, 6 apart, so that the line ends at different places in
  // and around the code.
  const widths = Array.from({ length: 12 }, (_, place) => 150 + place * 6);
  const { screen } = await renderPage(
    <div data-testid="names" style={{ font: '700 15px / 22px sans-serif' }}>
      {widths.map((width) => (
        <div key={width} style={{ inlineSize: width }}>
          <ZvProductName text="برد توسعه مدل ESP32CAM با کابل و آنتن" maxLines={1} />
        </div>
      ))}
    </div>,
  );
  const range = document.createRange();
  const roomsForDots = () =>
    [...screen.getByTestId('names').element().children].flatMap((name) => {
      range.selectNodeContents(name.querySelector('bdi') as Element);
      const { left, top } = name.getBoundingClientRect();
      const code = range.getBoundingClientRect();
      // This name is read from the right, so its dots stand at the left edge, and the room for
      // them is the distance from there to the code. A code that has moved to the next line, 22
      // pixels lower, is left out.
      return code.top < top + 20 ? [code.left - left] : [];
    });
  // Polled, because `ZvProductName` loads the code that pads a name after it is drawn.
  await expect.poll(() => Math.min(...roomsForDots())).toBeGreaterThan(10);
  // `Math.min` of an empty list is `Infinity`, so the check above would also pass if no code stood
  // on a first line.
  expect(roomsForDots().length).toBeGreaterThan(0);
});

test.each([
  ['its part number', { part_number: 'ESP32-WROOM-32E' }, 'پارت نامبر ESP32-WROOM-32E'],
  ['the code in its name', { part_number: '', name: 'سنسور DHT22' }, 'مدل DHT22'],
  ['neither', { part_number: '', name: 'سنسور' }, ''],
])('a product is told by %s', async (_case, json, text) => {
  const { screen } = await renderPage(
    <p data-testid="number">
      <ZvPartNumber product={sampleProduct(json)} />
    </p>,
  );
  // With neither code `ZvPartNumber` draws nothing; the paragraph then has no child, and the
  // fallback gives the empty text of the third case.
  expect(screen.getByTestId('number').element().firstElementChild?.ariaLabel ?? '').toBe(text);
});

const range = { min_amount: '900000', max_amount: '950000' };
test.each<[string, JsonObject & { prices?: JsonObject }, string]>([
  ['reduced', {}, '۱٬۰۰۰٬۰۰۰ تومان۹۰۰٬۰۰۰ تومان'],
  ['with models', { type: 'variable', prices: { price_range: range } }, 'از ۹۰۰٬۰۰۰ تومان'],
  ['sold out', { is_in_stock: false }, ''],
  ['without a price', { prices: { price: '' } }, 'مشاهده جزئیات'],
])('the price of a product %s', async (_case, json, text) => {
  // The prices of a case replace single defaults: the one without a price blanks `price` and keeps
  // the rest. By default 900000 stands below 1000000, which gives the first case its older price.
  // `prices` has to follow `...json` below, or the partial object of the case would win.
  const prices = { currency_code: 'IRT', price: '900000', regular_price: '1000000', ...json.prices };
  const { screen } = await renderPage(
    <p data-testid="price">
      <ZvPrice product={sampleProduct({ ...json, prices })} />
    </p>,
  );
  expect(screen.getByTestId('price').element().textContent).toBe(text);
});

test('a touch on a code copies it and says so, or does what the page wants instead', async () => {
  const device = new TestDevice();
  const product = sampleProduct({ id: 42, sku: 'A1' });
  let copied = 0;
  const { screen } = await renderPage(
    <ZvProductMetadata product={product} compact codes={['A1', 'B2', 'C3']} onCopy={() => copied++} />,
    device,
    (pages) => <ZvToastHost clock={new FakeClock()}>{pages}</ZvToastHost>,
  );
  await screen.getByRole('button', { name: 'کد کالا A1' }).click();
  // A1 is the product's own `sku`, so the touch goes to `onCopy` and leaves the clipboard alone.
  // B2 and C3 are not, and copy themselves.
  expect([copied, device.clipboard]).toEqual([1, undefined]);
  await screen.getByRole('button', { name: 'کد کالا B2' }).click();
  await expect.element(screen.getByRole('status')).toHaveTextContent('کد کالا کپی شد.');
  expect(device.clipboard).toBe('B2');
  device.refusesClipboard = true;
  await screen.getByRole('button', { name: 'کد کالا C3' }).click();
  await screen.getByRole('button', { name: 'بستن پیام' }).click();
  await expect.element(screen.getByRole('alert')).toHaveTextContent('کپی انجام نشد.');
  // The first code has the plain key, later ones add their index, so the keys stay different
  // within one product.
  const keys = [...document.querySelectorAll('[data-key^=product-sku]')].map((chip) =>
    chip.getAttribute('data-key'),
  );
  expect(keys).toEqual(['product-sku-42', 'product-sku-42-1', 'product-sku-42-2']);
});

test('the badges of a narrow tile grow smaller together, and come back to size with more room', async () => {
  const product = sampleProduct({}, ProductCondition.highCopyChina);
  const { screen } = await renderPage(
    <div data-testid="tile" style={{ inlineSize: 132 }}>
      <ZvProductMetadata product={product} compact />
    </div>,
  );
  const tile = screen.getByTestId('tile').element() as HTMLElement;
  const badge = screen.getByText(ProductCondition.highCopyChina.label).element();
  // How far the badge reaches out over the left edge of the tile, where a line that begins at the
  // right overflows.
  const overhang = () => tile.getBoundingClientRect().left - badge.getBoundingClientRect().left;
  await expect.poll(overhang).toBeLessThan(1);
  // Taken once the line has shrunk to fit; taken earlier, it could be the full height, and nothing
  // would be left to grow.
  const small = badge.getBoundingClientRect().height;
  tile.style.inlineSize = '300px';
  await expect.poll(() => badge.getBoundingClientRect().height).toBeGreaterThan(small);
});

test('the condition is named in both languages where there is room, and heard in one', async () => {
  const { screen } = await renderPage(
    <ZvConditionBadge condition={ProductCondition.copyChina} compact={false} />,
  );
  await expect.element(screen.getByText('Copy · China variant')).toBeVisible();
  await expect.element(screen.getByText('Copy · China variant')).toHaveAttribute('aria-hidden');
});

test('a long code leaves room for the button beside it', async () => {
  const { screen } = await renderPage(
    <div data-testid="room" style={{ display: 'flex', inlineSize: 150 }}>
      <ZvSku code="STM32F407VGT6-DISCOVERY-REV-B" />
      <button type="button" style={{ flex: 'none', inlineSize: 36 }}>
        همه
      </button>
    </div>,
  );
  // The button keeps its 36 pixels, so the code has to give way and fit into the other 114.
  expect(screen.getByTestId('room').element().scrollWidth).toBe(150);
});

test('a long code stays within the texts of a cart line', async () => {
  const { screen } = await renderPage(
    <div style={{ display: 'flex', flexDirection: 'column', alignItems: 'flex-start', inlineSize: 150 }}>
      <ZvProductMetadata product={sampleProduct({ sku: 'STM32F407VGT6-DISCOVERY-REV-B' })} compact />
    </div>,
  );
  const code = screen.getByText('STM32F407VGT6-DISCOVERY-REV-B').element();
  // `flex-start` keeps the column from stretching its children, so the width of the code depends
  // on its own limits.
  expect(code.clientWidth).toBeLessThan(150);
});
