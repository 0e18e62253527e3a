/*
 * Walks through the opened store as a shopper would, finding things by role and by their Persian
 * labels. The tests follow a story to its product and back, a search into a category, and a
 * comparison until it is empty. Where a step changes the hub a moment later, they poll it before
 * going on.
 */
import { expect, test } from 'vitest';
import { openStore } from '../store-scene.testing.tsx';

test('a story leads to its product, which the shopper then finds among what she has looked at', async () => {
  const { screen, device, hub } = await openStore();
  const stories = screen.getByRole('group', { name: 'نگاه نزدیک' });
  // The name is matched by its beginning, as the rest of it differs between stories.
  await stories
    .getByRole('button', { name: /^داستان محصول/ })
    .first()
    .click();
  const viewer = screen.getByRole('dialog', { name: 'نگاه نزدیک' });
  await viewer.getByRole('button', { name: 'دیدن و خرید' }).click();
  await expect.element(screen.getByRole('heading', { level: 1 })).toBeVisible();
  // The visit may be noted after the heading is visible, and the next line needs the product to be
  // there.
  await expect.poll(() => hub.recentlyViewedProducts.length).toBe(1);
  const name = hub.recentlyViewedProducts[0]?.name ?? '';
  // The first step back leaves the product and uncovers the story viewer; the second closes the
  // viewer, so that the shelf on the home tab can be looked at.
  device.back();
  await expect.element(viewer).toBeVisible();
  device.back();
  const recent = screen.getByRole('group', { name: 'آخرین بازدیدها' });
  await expect.element(recent.getByRole('button', { name })).toBeInTheDocument();
});

test('a category is found by its name; a search goes on in it', async () => {
  const { screen, hub, goTo } = await openStore();
  await goTo('جستجو');
  await screen.getByRole('searchbox', { name: 'نام محصول، مدل یا کد کالا' }).fill('ماژول');
  // The search must have reached the hub before a category is chosen, or the last check could not
  // tell whether the choice kept it.
  await expect.poll(() => hub.query.search).toBe('ماژول');
  await screen.getByRole('button', { name: 'گزینه‌های صفحه' }).click();
  await screen.getByRole('menuitem', { name: 'دسته‌بندی محصولات' }).click();
  const sheet = screen.getByRole('dialog', { name: 'دسته‌بندی محصولات' });
  const find = (text: string) => sheet.getByRole('searchbox', { name: 'جستجو در دسته‌ها' }).fill(text);
  await find('no such thing');
  await expect.element(sheet.getByText('دسته‌ای پیدا نشد.')).toBeVisible();
  // Spaces around the word and lower case must not matter: the category that is found writes ESP32
  // in capitals.
  await find(' esp32 ');
  await sheet.getByRole('button', { name: /بردهای توسعه · \d+ کالا/ }).click();
  await expect.element(sheet).not.toBeInTheDocument();
  // The query holds just the id, so the name is looked up to see which category was chosen.
  const category = hub.categories.find(({ id }) => id === hub.query.category);
  expect([category?.name, hub.query.search]).toEqual(['برد ESP32 و ESP8266', 'ماژول']);
});

test('compared products stand side by side until the last is taken away', async () => {
  const { screen, hub, goTo } = await openStore();
  await goTo('جستجو');
  // Waits for the list to fill, since two products are taken from it next.
  await expect.poll(() => hub.products.length).toBeGreaterThan(2);
  const [first, second] = hub.products;
  for (const product of [first, second]) if (product) hub.addToComparison(product);
  await screen.getByRole('button', { name: 'منوی فروشگاه' }).click();
  await screen.getByRole('button', { name: 'مقایسه محصولات' }).click();
  const table = screen.getByRole('table');
  await expect.element(table.getByRole('button', { name: second?.name ?? '' })).toBeVisible();
  await expect.element(table.getByRole('rowheader', { name: 'ولتاژ کاری' })).toBeInTheDocument();
  // The locator is resolved again on each pass, so `first()` means whichever product is still in
  // the table.
  for (const _ of [first, second]) await table.getByRole('button', { name: 'حذف از مقایسه' }).first().click();
  await screen.getByRole('button', { name: 'دیدن محصولات' }).click();
  await expect.element(screen.getByRole('heading', { name: 'همه محصولات' })).toBeVisible();
});
