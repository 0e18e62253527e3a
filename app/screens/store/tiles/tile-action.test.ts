/*
 * Checks, case by case, what `tileAction` offers for a product, with a cart and without. Each row
 * lays its own fields over a product that is in stock and has a price.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../../base/json.ts';
import { Product } from '../../../domain/product.ts';
import { tileAction } from './tile-action.ts';

const prices = { price: '1000', currency_code: 'IRT' };
const family = { type: 'variable', variation_count: 12 };

// The columns after the name are the product's fields, the cart, and the expected `does`, `label`
// and `description`. The last row shows the order of the choices: models in stock are offered even
// where nothing can be added.
test.each<[string, JsonObject, { canAdd?: boolean; quantity?: number }, string, string, string]>([
  ['can be bought', {}, {}, 'add', 'افزودن', 'افزودن'],
  ['is in the cart', {}, { quantity: 3 }, 'open', '۳ در سبد', '۳ عدد در سبد؛ مشاهده و ویرایش محصول'],
  ['has models', family, {}, 'models', '۱۲ مدل', 'انتخاب از ۱۲ مدل'],
  ['has models that nobody counted', { type: 'variable' }, {}, 'models', 'انتخاب مدل', 'انتخاب مدل'],
  ['has models, none in stock', { ...family, is_in_stock: false }, {}, 'open', 'جزئیات', 'جزئیات'],
  ['is sold out', { is_in_stock: false }, {}, 'open', 'جزئیات', 'جزئیات'],
  ['is seen without a cart', {}, { canAdd: false, quantity: 3 }, 'open', 'مشاهده', 'مشاهده'],
  ['has models, seen without a cart', family, { canAdd: false }, 'models', '۱۲ مدل', 'انتخاب از ۱۲ مدل'],
])('a product that %s', (_, json, { canAdd = true, quantity = 0 }, does, label, description) => {
  const product = new Product({ id: 1, is_in_stock: true, prices, ...json });
  expect(tileAction(product, { canAdd, quantity })).toMatchObject({ does, label, description });
});
