/*
 * Renders a section title, an empty state and currency flags, and checks where the title's action
 * lands and that parts with nothing to show leave no trace. Positions come from the browser's real
 * layout.
 */
import { expect, test } from 'vitest';
import { renderPage } from '../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../toolkit/test-device.testing.ts';
import { CurrencyFlag } from './currency-flag.tsx';
import { ZvEmpty } from './empty.tsx';
import { ZvSectionTitle } from './layout.tsx';
import './theme/theme.css';

test.each([
  ['عنوان', 14, 'beside'],
  ['عنوان بلندی که جا را برای دکمه نمی‌گذارد', 14, 'below'],
  ['عنوان', 22, 'below'],
])('the action of «%s» with texts of %i stands %s it', async (title, shown, place) => {
  // Scales every size by `shown` / 14, so the third case has the short title of the first and
  // differs only in larger texts.
  const device = new TestDevice({ scaleText: (points) => (points * shown) / 14 });
  const { screen } = await renderPage(
    <ZvSectionTitle title={title} actionLabel="همه" onAction={() => undefined} />,
    device,
  );
  const heading = screen.getByRole('heading').element().getBoundingClientRect();
  const action = screen.getByRole('button').element().getBoundingClientRect();
  expect(action.top >= heading.bottom ? 'below' : 'beside').toBe(place);
  // Holds in both arrangements: the action starts no further right than the heading, give or take
  // a pixel.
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
  expect(screen.getByRole('button').elements()).toHaveLength(0);
  // `EUR` has no flag and renders null, so the one image is that of `USD`.
  expect(screen.getByRole('img').elements()).toHaveLength(1);
  await expect.element(screen.getByRole('img', { name: 'پرچم آمریکا' })).toBeVisible();
});
