/*
 * Leads one labelled button through a resting mouse, keyboard focus and a held finger, and checks
 * that its name comes up for each. Timeouts are faked and moved on by hand, while mouse and keys
 * are real browser input; the touch is dispatched as bare pointer events.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { renderPage } from '../pages/test-page.testing.tsx';
import { tooltip } from './tooltip.ts';

afterEach(() => void vi.useRealTimers());

test('a control shows its name under a resting mouse, the keyboard and a held finger, which presses nothing', async () => {
  const press = vi.fn();
  const { screen, stack } = await renderPage(
    <>
      <input aria-label="جستجو" />
      <button type="button" {...tooltip('فیلتر و مرتب‌سازی')} onClick={press}>
        ≡
      </button>
    </>,
  );
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const button = screen.getByRole('button', { name: 'فیلتر و مرتب‌سازی' });
  const name = screen.getByText('فیلتر و مرتب‌سازی');
  await button.hover();
  vi.advanceTimersByTime(500);
  await expect.element(name).toBeVisible();
  await button.click();
  await expect.element(name).not.toBeInTheDocument();

  await screen.getByLabelText('جستجو').click();
  await userEvent.keyboard('{Tab}');
  vi.advanceTimersByTime(0);
  await expect.element(name).toBeVisible();
  await userEvent.keyboard('{Shift}');
  await expect.element(name).not.toBeInTheDocument();

  // The mouse click above has already called `press` once; without the reset the counts below
  // would start at one.
  press.mockClear();
  const touch = { pointerType: 'touch', bubbles: true };
  button.element().dispatchEvent(new PointerEvent('pointerdown', touch));
  vi.advanceTimersByTime(700);
  await expect.element(name).toBeVisible();
  button.element().dispatchEvent(new PointerEvent('pointerup', touch));
  const click = () => button.element().dispatchEvent(new MouseEvent('click', { bubbles: true }));
  // The click that follows a held finger must be swallowed, but just that one: the second has to
  // reach the button.
  click();
  expect(press).not.toHaveBeenCalled();
  click();
  expect(press).toHaveBeenCalledOnce();
  expect(stack.canPop).toBe(false);
});
