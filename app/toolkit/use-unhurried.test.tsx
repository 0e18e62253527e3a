/*
 * Takes one button from ready to busy and back, and compares its label and cursor with those of
 * the beginning. The lock must hold from the first moment, while the busy look may come only after
 * the delay in `useUnhurried`.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { Button } from './controls/button.tsx';
import { useUnhurried } from './use-unhurried.tsx';

function Way({ busy, onPress }: { busy: boolean; onPress: () => void }) {
  const label = useUnhurried(busy ? 'در حال بررسی…' : 'ادامه', busy);
  return (
    <Button busy={busy} onClick={onPress}>
      {label}
    </Button>
  );
}

test('a button is locked at once, and looks busy only when that takes its time', async () => {
  const press = vi.fn();
  const screen = await render(<Way busy={false} onPress={press} />);
  const button = screen.getByRole('button').element() as HTMLButtonElement;
  const look = () => [button.textContent, getComputedStyle(button).cursor];
  const ready = look();
  // A busy machine draws late: what counts is what was shown in the first moment.
  const began = performance.now();
  await screen.rerender(<Way busy onPress={press} />);
  button.click();
  const first = look();
  // 150 ms lies below the 200 ms of the delay, and the measuring began before the rerender. Within
  // that time the busy look can't be due yet; on a slower run the comparison is left out.
  if (performance.now() - began < 150) expect(first).toEqual(ready);
  expect(press).not.toHaveBeenCalled();
  // The timer is a real one, so the test polls until the label has changed.
  await expect.poll(() => look()[0]).toBe('در حال بررسی…');
  await expect.poll(() => look()[1]).not.toBe(ready[1]);
  await screen.rerender(<Way busy={false} onPress={press} />);
  // No polling on the way back: the hook returns the present look as soon as `busy` is false.
  expect(look()).toEqual(ready);
});
