/*
 * Checks in a real browser that scrolling keys move the list after a click on a tab, while a text
 * field keeps them for itself.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { NavigationBar } from '../controls/navigation-bar.tsx';
import { renderPage } from './test-page.testing.tsx';

const tabs = [
  { value: 1, label: 'خانه', icon: 'home' },
  { value: 2, label: 'جستجو', icon: 'search' },
] as const;

/**
 * The list shows 400 of 2000 pixels, so it scrolls from 0 to 1600.
 */
function Store() {
  const [tab, setTab] = useState(1);
  return (
    <div style={{ display: 'grid', gridTemplateRows: '400px 80px' }}>
      <div data-testid="list" style={{ overflowY: 'auto' }}>
        <div style={{ blockSize: 2000 }} />
      </div>
      <NavigationBar destinations={tabs} selected={tab} onSelect={setTab} />
      <input aria-label="نام" />
    </div>
  );
}

test('the keys of a desktop scroll the page after a click on a tab, and keep their use in a field', async () => {
  document.documentElement.dataset.reducedMotion = '';
  const { screen } = await renderPage(<Store />);
  const list = screen.getByTestId('list').element();
  // Each case goes on from where the last one ended: a page is 350 pixels, so Shift and space lead
  // from 700 back to 350, and PageUp from 1600 to 1250.
  const cases = [
    ['{PageDown}', 350],
    [' ', 700],
    ['{Shift>} {/Shift}', 350],
    ['{End}', 1600],
    ['{PageUp}', 1250],
    ['{Home}', 0],
  ] as const;
  for (const [key, place] of cases) {
    // Going back to the first tab makes the second click a real change of tab in every round.
    await screen.getByText('خانه').click();
    await screen.getByText('جستجو').click();
    await userEvent.keyboard(key);
    await expect.poll(() => list.scrollTop, { message: key }).toBe(place);
  }
  await screen.getByRole('textbox').fill('الف');
  await userEvent.keyboard(' {PageDown}{End}');
  // The space went into the text, and the list stays at 0, where Home had left it.
  expect([list.scrollTop, (screen.getByRole('textbox').element() as HTMLInputElement).value]).toEqual([
    0,
    'الف ',
  ]);
});
