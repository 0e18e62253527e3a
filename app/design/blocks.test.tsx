/*
 * Renders small parts of the design into a page and judges them by what the browser makes of them:
 * boxes, computed direction, scroll height and roles. Each test renders a page of its own, so none
 * leans on another.
 */
import { expect, test } from 'vitest';
import { TestDevice } from '../toolkit/test-device.ts';
import { renderPage } from '../toolkit/test-page.tsx';
import { CurrencyFlag } from './currency-flag.tsx';
import { ZvEmpty } from './empty.tsx';
import { ZvSectionTitle } from './layout.tsx';
import { ZvMoneyText } from './text/money-text.tsx';
import './theme/theme.css';

test('a Toman price is drawn with the sign, and read and copied with the word', async () => {
  const { screen } = await renderPage(
    <div dir="ltr" style={{ fontSize: 20 }}>
      <ZvMoneyText text="۱٬۲۵۰٬۰۰۰ تومان" currency="IRT" />
      <ZvMoneyText text="مشاهده جزئیات" currency="IRT" />
    </div>,
  );
  const price = screen.getByText('۱٬۲۵۰٬۰۰۰', { exact: false }).element();
  expect(price.textContent).toBe('۱٬۲۵۰٬۰۰۰ تومان');
  expect(getComputedStyle(price).direction).toBe('rtl');
  const sign = price.querySelector('svg')?.getBoundingClientRect();
  // With texts of 20px the sign is 20px high and 22.75px wide. The width is compared in rounded
  // hundredths, hence 2275; a missing sign would give undefined and 0.
  expect([sign?.height, Math.round((sign?.width ?? 0) * 100)]).toEqual([20, 2275]);
  // Words without a price pass through the same component and must get no direction of their own.
  await expect.element(screen.getByText('مشاهده جزئیات')).not.toHaveAttribute('dir');
});

test('what is only heard scrolls with its price and never stretches the page around the list', async () => {
  const { screen } = await renderPage(
    <div data-testid="page" style={{ position: 'relative', overflow: 'hidden', blockSize: 100 }}>
      <div style={{ overflowY: 'auto', blockSize: 100 }}>
        <div style={{ blockSize: 900 }} />
        <ZvMoneyText text="۱٬۲۵۰ تومان" currency="IRT" />
      </div>
    </div>,
  );
  // `scrollHeight` counts overflow even where it is clipped. The price lies below 900px of filler,
  // so hidden text positioned against the outer box instead of the list would push this past 100.
  expect(screen.getByTestId('page').element().scrollHeight).toBe(100);
});

test.each([
  ['عنوان', 14, 'beside'],
  ['عنوان بلندی که جا را برای دکمه نمی‌گذارد', 14, 'below'],
  ['عنوان', 22, 'below'],
])('the action of «%s» with texts of %i stands %s it', async (title, shown, place) => {
  // With 22 for `shown`, 14 points become 22 and all other sizes grow by the same factor; with 14
  // nothing changes.
  const device = new TestDevice({ scaleText: (points) => (points * shown) / 14 });
  const { screen } = await renderPage(
    <ZvSectionTitle title={title} actionLabel="همه" onAction={() => undefined} />,
    device,
  );
  const heading = screen.getByRole('heading').element().getBoundingClientRect();
  const action = screen.getByRole('button').element().getBoundingClientRect();
  expect(action.top >= heading.bottom ? 'below' : 'beside').toBe(place);
  expect(action.left).toBeLessThan(heading.left + 1);
});

test('what has nothing to offer shows nothing', async () => {
  const { screen } = await renderPage(
    <>
      <ZvEmpty icon="search" title="چیزی نیست" onAction={() => undefined} />
      <CurrencyFlag code="EUR" />
      <CurrencyFlag code="USD" />
    </>,
  );
  // `onAction` alone makes no button, as `ZvEmpty` wants a label too.
  expect(screen.getByRole('button').elements()).toHaveLength(0);
  expect(screen.getByRole('img').elements()).toHaveLength(1);
  await expect.element(screen.getByRole('img', { name: 'پرچم آمریکا' })).toBeVisible();
});
