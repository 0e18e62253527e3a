/*
 * Tries the cart's page in a real browser, inside the whole store: fingers, keys and clicks act on
 * the rows, and the results are read both from the page and from the hub behind it. Most steps go
 * through openCart(), which fills the cart and waits for the list; the conflict between two
 * devices starts from an account instead. Since rows stay for their exit after the hub has dropped
 * the line, the hub and the number of rows are awaited separately.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { AppState } from '../../../app-state/app-state.ts';
import { WholeAppState } from '../../../app-state/whole-app-state.testing.ts';
import { StoreException } from '../../../data/store-exception.ts';
import { StoreRepository } from '../../../data/store-repository.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { openStore } from '../../../screens/store/store-scene.testing.tsx';
import { rest, TestFinger } from '../../../toolkit/gestures/test-finger.testing.ts';
import { listen } from '../../../toolkit/heard.testing.ts';
import { rowExitMs } from './cart-rows.ts';
import { playRowExit } from './play-row-exit.ts';

/** Opens the cart with some products in it. */
async function openCart(count: number) {
  // Only the first row is awaited here, so a test that depends on the number of rows has to poll
  // for it. Fewer products than asked for come back if the shop has too few that can be bought.
  const store = await openStore();
  await store.goTo('سبد خرید');
  const products = store.hub.products.filter((product) => product.purchasable).slice(0, count);
  for (const product of products) store.hub.setQuantity(product, 1);
  const list = store.screen.getByRole('list', { name: 'سبد خرید' });
  const rows = list.getByRole('listitem');
  await expect.element(rows.first()).toBeVisible();
  return { ...store, products, rows };
}

const idsIn = (hub: AppState) => [...hub.cartLines.keys()];

test('a row that has left takes no room, nor does the gap below it', () => {
  const row = document.createElement('div');
  // With border-box the padding still keeps 12 px open at a height of 0, so the exit has to take
  // away the padding too. At rest the row measures 100 + 12 = 112.
  row.style.cssText = 'box-sizing: border-box; padding-block-end: 12px';
  row.innerHTML = '<div style="block-size: 100px"></div>';
  document.body.append(row);
  onTestFinished(() => row.remove());
  // A start two whole exits ago means that the exit is already over, so the end state can be
  // measured without waiting. The function that comes back restores the row.
  const show = playRowExit(row, 68, { startedAt: performance.now() - 2 * rowExitMs });
  expect(row.offsetHeight).toBe(0);
  show();
  expect(row.offsetHeight).toBe(112);
});

test('a finger pushes a row aside and closes it again, or sweeps the line away, and it comes back', async () => {
  const { screen, hub, products, rows } = await openCart(3);
  const ids = products.map(({ id }) => id);
  const card = rows.first().element().querySelector('[data-product]');
  const box = () => card?.getBoundingClientRect() ?? new DOMRect();
  // Measured once, before anything moves: every later touch is aimed from the card's place at
  // rest, wherever the card is by then.
  const { x, y } = box();
  const finger = new TestFinger();
  const push = async (way: number) => {
    await finger.down(x + 60, y + 40);
    await finger.move(way, 0);
    await rest(150); // lifted at rest, not flung
    await finger.up();
  };
  await push(90);
  const behind = screen.getByRole('button', { name: 'حذف از سبد' }).filter({ hasText: 'حذف از سبد' });
  // The finger went 90 px, yet the card settles 122 px aside. From now on x + 60 lies on the
  // uncovered strip, while x + 200 still meets the card.
  await expect.poll(() => Math.round(box().x - x)).toBe(122);
  await expect.element(behind).toBeVisible();
  // The card is no card now but the way back.
  await finger.down(x + 200, y + 40);
  await finger.up();
  await expect.poll(() => box().x).toBe(x);
  await expect.element(behind).not.toBeInTheDocument();
  expect(idsIn(hub)).toEqual(ids);

  // Three times as far as before, the same slow push removes the line on release, with no button
  // pressed.
  await push(270);
  const wayBack = screen.getByRole('button', { name: 'بازگردانی' });
  await expect.element(wayBack).toBeVisible();
  (wayBack.element() as HTMLElement).focus(); // the message waits for as long
  await expect.poll(() => idsIn(hub)).toEqual(ids.slice(1));
  // The hub has dropped the line already; this waits for the row's exit to end, so that the undo
  // has to bring back a row that is really gone.
  await expect.poll(() => rows.elements().length).toBe(2);
  await wayBack.click();
  expect(idsIn(hub)).toEqual(ids);
  await expect.poll(() => rows.elements().length).toBe(3);

  await push(90);
  await behind.click();
  await expect.poll(() => idsIn(hub)).toEqual(ids.slice(1));
});

test('by keys the removal of a line in the middle leads on to the next one, and taking it back to that line', async () => {
  const { screen, products, rows } = await openCart(3);
  const heard = listen();
  const next = String(products[2]?.id);
  await expect.poll(() => rows.elements().length).toBe(3);
  // Without "exact" the name would match as a part of longer ones too, such as that of the button
  // behind a swiped row.
  const remove = rows.nth(1).getByRole('button', { name: 'حذف', exact: true });
  (remove.element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  const focusedLine = () => document.activeElement?.closest<HTMLElement>('[data-product]')?.dataset.product;
  await expect.poll(focusedLine).toBe(next);
  await expect.poll(() => rows.elements().length).toBe(2);
  // Asked again once the row has left: focus that was still inside it would have been lost with
  // the element.
  expect(focusedLine()).toBe(next);
  await expect.poll(() => heard.at(-1)).toBe('کالا از سبد این دستگاه حذف شد.');
  (screen.getByRole('button', { name: 'بازگردانی' }).element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  // The undo puts the focus on the returned line, not back on the one that had it in between.
  await expect.poll(focusedLine).toBe(String(products[1]?.id));
  await expect.poll(() => heard.at(-1)).toBe('کالا به سبد این دستگاه برگشت.');
});

test('ticked lines are removed together; without any line the way leads back to the products', async () => {
  const { screen, hub, rows } = await openCart(2);
  await rows.first().click({ button: 'right' });
  const boxes = rows.getByRole('checkbox');
  await expect.element(boxes.first()).toBeChecked();
  // With one line ticked, a plain click ticks the next one instead of opening its product.
  await rows.nth(1).click({ position: { x: 100, y: 30 } });
  await expect.element(boxes.nth(1)).toBeChecked();
  await expect
    .element(screen.getByRole('button', { name: 'انتقال فهرست سبد با QR' }))
    .not.toBeInTheDocument();
  await screen.getByRole('button', { name: 'حذف انتخاب‌ها' }).click();
  await expect.element(screen.getByText('سبد خرید شما خالی است')).toBeVisible();
  await screen.getByRole('button', { name: 'دیدن محصولات' }).click();
  expect([hub.tab, hub.cartCount]).toEqual([1, 0]);
});

test('a single line that the shop no longer sells closes the way to the order, until it has left', async () => {
  const { screen, hub, host, products } = await openCart(2);
  const goOn = screen.getByRole('button', { name: 'ادامه خرید' });
  await expect.element(goOn).toBeEnabled();
  await host.network.setOnline(false); // the cart asks for nothing more
  // Loading the product is how the hub learns of the 404. The load itself still rejects, which the
  // test has to catch before it looks at the button.
  vi.spyOn(hub.repository, 'product').mockRejectedValue(new StoreException(404));
  const [{ id } = { id: 0 }] = products;
  await expect(hub.loadProduct(id)).rejects.toThrow('404');
  await expect.element(goOn).toBeDisabled();
  hub.removeCartItems(new Set([id]));
  await expect.element(goOn).toBeEnabled();
});

test('what two devices of an account disagree on is settled in the dialog', async () => {
  const { screen, hub, host, goTo } = await openStore({ account: 'new' });
  // The second device will ask for 5, so the stock must allow more than that; a product with
  // unknown stock counts as having none.
  const product = hub.products.find(({ purchasable, stockQuantity = 0 }) => purchasable && stockQuantity > 5);
  if (!product) throw new Error('The sample shop has too little of everything');
  await goTo('سبد خرید');
  hub.setQuantity(product, 1);
  // Quantity 1 must have reached the account first, as the common start from which both devices
  // depart.
  await expect.poll(() => hub.cartSyncPending).toBe(false);

  // Offline, the 2 stays on this device while the other one brings the account to 5. Were it sent
  // at once, there would be nothing to disagree on.
  await host.network.setOnline(false);
  hub.setQuantity(product, 2);
  await expect
    .element(screen.getByRole('button', { name: 'تغییرات سبد پس از اتصال هماهنگ می‌شوند.' }))
    .toBeVisible();
  // A platform of its own with the same account id makes this a second device of the same shopper.
  const second = await createBrowserTestPlatform({ account: hub.auth.accountId });
  const other = new WholeAppState(new StoreRepository(second.platform), second);
  onTestFinished(() => {
    other.repository.dispose();
    second.dispose();
  });
  await other.initialize();
  await expect.poll(() => other.cartCount).toBe(1);
  other.setQuantity(product, 5);
  await expect.poll(() => other.cartSyncPending).toBe(false);
  await host.network.setOnline(true);
  void hub.syncCart();

  await screen.getByRole('button', { name: 'تعداد بعضی کالاها نیاز به بازبینی دارد.' }).click();
  const dialog = screen.getByRole('dialog', { name: 'وضعیت سبد خرید' });
  await expect.element(dialog.getByText('این دستگاه: 2 · حساب: 5')).toBeVisible();
  await dialog.getByRole('button', { name: 'تعدادهای این دستگاه' }).click();
  await expect.element(dialog.getByText('سبد خرید به‌روز است.')).toBeVisible();
  // Keeping this device's quantities leaves 2 in the cart, and nothing waits to be sent any more.
  expect([hub.cartLines.get(product.id)?.quantity, hub.cartSyncPending]).toEqual([2, false]);
});
