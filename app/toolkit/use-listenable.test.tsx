/*
 * Tries both ways of calling `useListenable` on a cart that gives notice after every change. With
 * a selection, a mock called inside the component counts the drawings; without one, the revision
 * of the cart decides, and the text on the page is the proof.
 */
import { useLayoutEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { ChangeNotifier } from '../base/change-notifier.ts';
import { useListenable } from './use-listenable.tsx';

class Cart extends ChangeNotifier {
  count = 0;
  note = '';
  readonly lines: string[] = [];

  change(change: (cart: this) => void): void {
    change(this);
    this.notifyListeners();
  }
}

const drawn = vi.fn();

function Badge({ cart }: { cart: Cart }) {
  // Each reading makes a new array, yet [0, true] after [0, true] counts as unchanged, because the
  // members are compared and not the arrays.
  const [count, isEmpty] = useListenable(cart, (present) => [present.count, present.lines.length === 0]);
  drawn();
  return <p>{`${count} ${isEmpty}`}</p>;
}

test('a view is redrawn only when the value that it selected has changed', async () => {
  const cart = new Cart();
  const screen = await render(<Badge cart={cart} />);
  // Forgets the drawings of the first render, so that only redraws count from here on.
  drawn.mockClear();
  cart.change((present) => {
    present.note = 'گرم';
  });
  await expect.element(screen.getByText('0 true')).toBeVisible();
  expect(drawn).not.toHaveBeenCalled();
  cart.change((present) => present.count++);
  await expect.element(screen.getByText('1 true')).toBeVisible();
  // From [0, true] to [1, true] is one change and therefore one drawing; the notice about `note`
  // added none.
  expect(drawn).toHaveBeenCalledOnce();
});

function Lines({ cart }: { cart: Cart }) {
  // The same array is pushed to and keeps its identity, so only the revision can tell the view
  // that there is a new line.
  const { lines } = useListenable(cart);
  // A child's first effect comes after the drawing and before the subscription.
  useLayoutEffect(() => cart.change((present) => present.lines.push('خازن')), [cart]);
  return <p>{lines.join(' ')}</p>;
}

test('without a selection every notice redraws, also one that came before the view listened', async () => {
  const cart = new Cart();
  const screen = await render(<Lines cart={cart} />);
  await expect.element(screen.getByText('خازن')).toBeVisible();
  cart.change((present) => present.lines.push('مقاومت'));
  await expect.element(screen.getByText('خازن مقاومت')).toBeVisible();
});
