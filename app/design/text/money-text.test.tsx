/*
 * Checks in a real page that a Toman price shows a drawn sign while its text keeps the word, and
 * that this word does not disturb the scrolling around it.
 */
import { expect, test } from 'vitest';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { ZvMoneyText } from './money-text.tsx';
import '../theme/theme.css';

test('a Toman price is drawn with the sign, and read and copied with the word', async () => {
  const { screen } = await renderPage(
    <div dir="ltr" style={{ fontSize: 20 }}>
      <ZvMoneyText text="۱٬۲۵۰٬۰۰۰ تومان" currency="IRT" />
      <ZvMoneyText text="مشاهده جزئیات" currency="IRT" />
    </div>,
  );
  // Not exact, as the number is only part of the element's text.
  const price = screen.getByText('۱٬۲۵۰٬۰۰۰', { exact: false }).element();
  expect(price.textContent).toBe('۱٬۲۵۰٬۰۰۰ تومان');
  expect(getComputedStyle(price).direction).toBe('rtl');
  const sign = price.querySelector('svg')?.getBoundingClientRect();
  // The sign is as high as the 20 pixel font; its width is compared in hundredths of a pixel,
  // 22.75.
  expect([sign?.height, Math.round((sign?.width ?? 0) * 100)]).toEqual([20, 2275]);
  // Text that is no Toman amount gets no direction of its own.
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
  // The price lies below 900 pixels of filler. If its hidden word were placed against the page
  // instead of within the list, the page would grow beyond 100.
  expect(screen.getByTestId('page').element().scrollHeight).toBe(100);
});
