/*
 * Opens two product pages over each other and closes them again, checking at each step that
 * `state.watchedPage` follows the page on top, and that a product removed meanwhile is reported on
 * its page.
 */
import { expect, test } from 'vitest';
import type { Product } from '../domain/product.ts';
import { ProductScreen } from './product-screen.tsx';
import { busyMachine, openStore } from './store-scene.tsx';

test(
  'the product page on top is kept fresh, also when another has lain over it, and tells that its product is gone',
  async () => {
    const { screen, stack, state } = await openStore();
    const [first, second] = state.products;
    if (!first || !second) throw new Error('The sample shop is empty');
    const open = async (product: Product) => {
      stack.open({ view: () => <ProductScreen state={state} products={[product]} initialIndex={0} /> });
      // The page beneath may still have its heading in the document, so the last one is taken.
      await expect.element(screen.getByRole('heading', { level: 1 }).last()).toHaveTextContent(product.name);
    };
    const watched = () => state.watchedPage?.product.id;
    await open(first);
    await open(second);
    expect(watched()).toBe(second.id);
    state['_hub'].memory.remove(second.id);
    state.notifyListeners();
    await expect.element(screen.getByText('این کالا دیگر در دسترس نیست.')).toBeVisible();
    stack.pop();
    // Polled, as the watched page need not have changed when `pop` returns.
    await expect.poll(watched).toBe(first.id);
    stack.pop();
    await expect.poll(watched).toBeUndefined();
  },
  busyMachine,
);
