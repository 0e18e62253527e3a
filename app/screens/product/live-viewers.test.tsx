/*
 * Renders the viewer line in a test page and checks first which counts are shown, then when its
 * eye carries the blinking mark. The second test drives the scroll position, the device and the
 * page stack in turn, and polls the document, since the component learns of those changes through
 * observers and renders that follow later.
 */
import { expect, test } from 'vitest';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { LiveViewers } from './live-viewers.tsx';

const counts = (total: number, webViewers: number, appViewers: number) => ({
  productId: 7,
  total,
  webViewers,
  appViewers,
  sampledAt: 1,
});

test('others are counted when there are any, and only when the numbers agree', async () => {
  // The last three draw nothing: a total of 1 is below 2, 3 is not 1 + 1, and 3 + -1 does make 2
  // but holds a negative count.
  const { screen } = await renderPage(
    [counts(1234, 1200, 34), counts(2, 1, 1), counts(1, 1, 0), counts(3, 1, 1), counts(2, 3, -1)].map(
      (each) => <LiveViewers key={each.total + each.webViewers} counts={each} />,
    ),
  );
  const lines = screen.getByRole('img').elements();
  expect(lines.map((line) => line.ariaLabel)).toEqual([
    '۱٬۲۳۴ مشاهدهٔ همزمان. وب‌سایت ۱٬۲۰۰، برنامه ۳۴',
    '۲ مشاهدهٔ همزمان. وب‌سایت ۱، برنامه ۱',
  ]);
});

test('the eye blinks only while somebody sees it', async () => {
  const { screen, device, stack } = await renderPage(
    <div data-testid="page" style={{ blockSize: 300, overflow: 'auto' }}>
      <LiveViewers counts={counts(2, 1, 1)} />
      <div style={{ blockSize: 2000 }} />
    </div>,
  );
  const isBlinking = () => document.querySelector('[data-blinking]') !== null;
  await expect.poll(isBlinking).toBe(true);
  const page = screen.getByTestId('page').element();
  page.scrollTop = 500;
  await expect.poll(isBlinking).toBe(false);
  page.scrollTop = 0;
  await expect.poll(isBlinking).toBe(true);
  // Every condition is restored before the next one is taken away, so that each stop has a single
  // cause.
  device.state = 'inactive';
  await expect.poll(isBlinking).toBe(false);
  device.state = 'resumed';
  await expect.poll(isBlinking).toBe(true);
  stack.open({ view: () => 'another page' });
  await expect.poll(isBlinking).toBe(false);
  stack.pop();
  await expect.poll(isBlinking).toBe(true);
  device.change({ reducedMotion: true });
  await expect.poll(isBlinking).toBe(false);
});
