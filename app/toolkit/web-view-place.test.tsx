/*
 * Moves a faked clock between touches, to show that `WebViewPlace` counts its rest from the last
 * one and takes the page away with itself.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import type { WebView } from '../platform/platform.ts';
import { WebViewPlace } from './web-view-place.tsx';

test('the page of a bank does not come under a finger that still taps', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const hide = vi.fn();
  const show = vi.fn(() => hide);
  const screen = await render(
    <WebViewPlace view={{ show } as unknown as WebView} label="بانک" className={undefined} />,
  );
  // Each pause is shorter than the 600 ms of rest, but together they make 880 ms: a wait that
  // didn't start anew would have shown the page by now.
  for (const after of [100, 280, 500]) {
    vi.advanceTimersByTime(after);
    window.dispatchEvent(new PointerEvent('pointerdown'));
  }
  vi.advanceTimersByTime(550);
  expect(show).not.toHaveBeenCalled();
  // 550 and 100 make 650 ms since the last touch, which is past the rest.
  vi.advanceTimersByTime(100);
  expect(show).toHaveBeenCalledOnce();
  await screen.unmount();
  expect(hide).toHaveBeenCalledOnce();
});
