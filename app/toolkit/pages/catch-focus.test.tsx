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
  await expect.element(screen.getByText('حذف عکس‌دار')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(screen.getByText('مرتب‌سازی')).toHaveFocus();
});
