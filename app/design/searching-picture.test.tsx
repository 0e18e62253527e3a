/*
 * Renders the search placeholder with the real theme, since both tests depend on what the browser
 * computes: the height of the cut text, and the place of a signal when motion is reduced.
 */
import { expect, onTestFinished, test } from 'vitest';
import { renderPage } from '../toolkit/pages/test-page.testing.tsx';
import { ZvCatalogSearch } from './searching-picture.tsx';
import './theme/theme.css';

test('a long search is cut for the eye, and told whole', async () => {
  const text = 'سنسور دما و رطوبت '.repeat(12).trim();
  const { screen } = await renderPage(<ZvCatalogSearch text={text} />);
  // The status is empty until the pause is over; this assertion retries until the text is there.
  await expect.element(screen.getByRole('status')).toHaveTextContent(`در حال جست‌وجو برای ${text}`);
  // Exact, or the status, which has the same words in a longer sentence, would match as well.
  const shown = screen.getByText(text, { exact: true }).element();
  expect(shown.scrollHeight).toBeGreaterThan(shown.clientHeight);
  expect(shown.clientHeight).toBeLessThan(60);
});

test('without motion the signals stand still on their traces', async () => {
  document.documentElement.setAttribute('data-reduced-motion', '');
  // The attribute sits on the document, which outlives the test, so it is removed even after a
  // failure.
  onTestFinished(() => document.documentElement.removeAttribute('data-reduced-motion'));
  const { screen } = await renderPage(<ZvCatalogSearch text="esp32" />);
  // Matches the last polyline of each trace, its head; the first in the document is the upper left
  // one.
  const [first] = screen.container.querySelectorAll('polyline + circle + polyline + polyline');
  // The upper left trace is 27 + √(18² + 18²) + 29 points long; its signal is 0.63 of the way along.
  const offset = first && Number.parseFloat(getComputedStyle(first).strokeDashoffset);
  expect(offset).toBeCloseTo(-(56 + Math.hypot(18, 18)) * 0.63, 1);
  expect(first?.getAnimations()).toEqual([]);
});
