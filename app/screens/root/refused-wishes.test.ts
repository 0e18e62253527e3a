/*
 * Puts refused wishes into the hub and reads the resulting toast, which replaces the one about
 * saving and counts further refusals of the same kind.
 */
import { expect, test } from 'vitest';
import { Product } from '../../domain/product.ts';
import { RootScene } from './root-scene.testing.ts';

test('what the shop has not taken is said once, in the place of the message that it is being saved', async () => {
  const { hub, toasts, clock } = await new RootScene().open();
  const refuse = async (id: number) => {
    const product = new Product({ id, name: `برد ${id}` });
    hub.refusedWishes.add({ wish: 'favorite', product, reason: 'جا نیست.' });
    await clock.advance(0);
  };
  // Has the key that refused favorites use, hence the replacement.
  toasts.add({ text: 'در حال ذخیره علاقه‌ها…', kind: 'loading', key: 'favorite-save' });
  await refuse(7);
  expect(toasts.card).toMatchObject({ text: '«برد 7» به علاقه‌ها اضافه نشد. جا نیست.', kind: 'warning' });
  await refuse(8);
  // Two refusals give a count instead of names, with the latest reason.
  expect(toasts.card?.text).toBe('۲ کالا به علاقه‌ها اضافه نشد. جا نیست.');
});
