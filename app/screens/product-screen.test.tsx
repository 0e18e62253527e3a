import { expect, test } from 'vitest';
import type { Product } from '../domain/product.ts';
import { ProductScreen } from './product-screen.tsx';
import { busyMachine, openStore } from './store-scene.tsx';

test(
  'the product page on top is the one that is kept fresh, also when another has lain over it',
  async () => {
    const { screen, stack, state } = await openStore();
    const [first, second] = state.products;
    if (!first || !second) throw new Error('The sample shop is empty');
    const open = async (product: Product) => {
      stack.open({ view: () => <ProductScreen state={state} products={[product]} initialIndex={0} /> });
      await expect.element(screen.getByRole('heading', { level: 1 }).last()).toHaveTextContent(product.name);
    };
    const watched = () => state.watchedPage?.product.id;
    await open(first);
    await open(second);
    expect(watched()).toBe(second.id);
    stack.pop();
    await expect.poll(watched).toBe(first.id);
    stack.pop();
    await expect.poll(watched).toBeUndefined();
  },
  busyMachine,
);
