/*
 * Checks that the bar at the head of a scroller never covers the button that has the focus. Moving
 * backwards matters, because each button then comes into view from above, where the bar lies. A
 * long title at double text size makes the bar taller.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { renderPage } from '../pages/test-page.testing.tsx';
import { TestDevice } from '../test-device.testing.ts';
import { AppBar } from './app-bar.tsx';

const places = [...Array(20).keys()];

test.each([1, 2])(
  'who goes back by keys sees what has the focus below the bar, with text of size %d',
  async (scale) => {
    const { screen } = await renderPage(
      <div style={{ blockSize: '100%', overflowY: 'auto' }}>
        <AppBar title="نشانی‌ها و اطلاعات تماس حساب شما در فروشگاه" />
        {places.map((place) => (
          <button key={place} type="button" style={{ display: 'block', blockSize: 90 }}>
            {place}
          </button>
        ))}
      </div>,
      new TestDevice({ scaleText: (points) => points * scale }),
    );
    // From the heading up to its row, and from there to the bar itself.
    const bar = screen.getByRole('heading').element().parentElement?.parentElement;
    screen.getByRole('button', { name: '19' }).element().focus();
    for (let place = 18; place >= 0; place--) {
      await userEvent.tab({ shift: true });
      const { top } = document.activeElement?.getBoundingClientRect() ?? {};
      expect(top).toBeGreaterThanOrEqual(bar?.getBoundingClientRect().bottom ?? 0);
    }
  },
);
