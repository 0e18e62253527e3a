/*
 * Checks that the compact card chooses its layout by measured size and follows a later change. At
 * 60 pixels the retry button stays and the countdown is left out; at 160 the countdown appears.
 * The clock is never advanced, so the countdown keeps its first value of 5 seconds.
 */
import { expect, test } from 'vitest';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { Product } from '../../../domain/product.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { ZvPhotoAvailability } from './photo-availability-card.tsx';
import '../../theme/theme.css';

test('a tile says as much as it has room for, also when it becomes wider', async () => {
  const product = new Product({ id: 5 });
  const { screen } = await renderPage(
    <div data-testid="tile" style={{ inlineSize: 60, blockSize: 160 }}>
      <ZvPhotoAvailability
        product={product}
        reload={async () => product}
        reconnect={new ValueNotifier(0)}
        clock={new FakeClock()}
        compact
        enabled
      />
    </div>,
  );
  // A locator searches anew at each expectation, so it may be made before the text exists.
  const countdown = screen.getByText('تلاش بعدی ۵ ثانیه');
  await expect.element(screen.getByRole('button', { name: 'تلاش دوباره برای دریافت عکس' })).toBeVisible();
  await expect.element(countdown).not.toBeInTheDocument();
  (screen.getByTestId('tile').element() as HTMLElement).style.inlineSize = '160px';
  await expect.element(countdown).toBeVisible();
});
