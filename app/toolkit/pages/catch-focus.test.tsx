/*
 * Removes the focused control by pressing it and checks where the focus lands, or that nothing
 * else takes it. Both tests use keys, since `catchFocus` leaves the focus alone after a pointer
 * press.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { renderPage } from './test-page.testing.tsx';

function Filters() {
  const [filters, setFilters] = useState(['موجود', 'عکس‌دار']);
  return (
    <div>
      <input aria-label="جستجو" />
      <button type="button">مرتب‌سازی</button>
      {filters.length > 0 && (
        <div>
          {filters.map((filter) => (
            <button
              key={filter}
              type="button"
              onClick={() => setFilters(filters.filter((other) => other !== filter))}
            >
              {`حذف ${filter}`}
            </button>
          ))}
        </div>
      )}
    </div>
  );
}

test('the keyboard goes on beside a button that has gone away', async () => {
  const { screen } = await renderPage(<Filters />);
  await userEvent.tab();
  await userEvent.tab();
  await userEvent.tab();
  await expect.element(screen.getByText('حذف موجود')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  // Neither container is a `list` by role, so the search takes the first button left, from the
  // innermost ancestor outwards: the inner div still holds the second filter.
  await expect.element(screen.getByText('حذف عکس‌دار')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  // Now the inner div is gone too and is skipped as not connected. The outer one offers the sort
  // button, as inputs are not among the controls looked for.
  await expect.element(screen.getByText('مرتب‌سازی')).toHaveFocus();
});

function LastButton() {
  const [isThere, setThere] = useState(true);
  if (!isThere) return <p>سبد خرید شما خالی است</p>;
  return (
    <button type="button" onClick={() => setThere(false)}>
      حذف
    </button>
  );
}

test('the keyboard is led neither into a message or bar that belongs to no page, nor onto a link that nobody sees', async () => {
  const focused: (string | null)[] = [];
  document.addEventListener('focusin', ({ target }) => focused.push((target as Element).textContent));
  const { screen } = await renderPage(<LastButton />, undefined, (pages) => (
    <>
      <div data-part="bar-link">
        <button type="button">رفتن به نوار پایین</button>
      </div>
      <div data-banner>
        <button type="button">نصب</button>
      </div>
      {pages}
      <div data-key="zv-toast-surface">
        <button type="button">بستن پیام</button>
      </div>
    </>
  ));
  await userEvent.tab();
  await expect.element(screen.getByText('حذف')).toHaveFocus();
  // Tab has put its own entry in here; what counts is what follows the removal.
  focused.length = 0;
  await userEvent.keyboard('{Enter}');
  await expect.element(screen.getByText('سبد خرید شما خالی است')).toBeVisible();
  // `catchFocus` waits through two nested `afterFrame` calls before it moves the focus, so an
  // empty list would prove nothing without some frames in between.
  for (let frame = 0; frame < 4; frame++) await new Promise(requestAnimationFrame);
  expect(focused).toEqual([]);
});
