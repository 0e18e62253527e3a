import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useKeptFocus } from './use-kept-focus.tsx';

function Store({ isLocked }: { isLocked: boolean }) {
  useKeptFocus(isLocked);
  return (
    <div inert={isLocked}>
      <input aria-label="کد" />
      <input aria-label="نام" />
    </div>
  );
}

test('who comes back goes on writing where she was', async () => {
  const { rerender } = await render(<Store isLocked={false} />);
  const field = page.getByLabelText('کد');
  await userEvent.click(field);
  await rerender(<Store isLocked />);
  await expect.element(field).not.toHaveFocus();
  await rerender(<Store isLocked={false} />);
  await expect.element(field).toHaveFocus();
});
