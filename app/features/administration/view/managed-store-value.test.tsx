/*
 * Opens store values on the page stack of a test store and corrects them as a person would, a
 * title with the pointer and a rate with the keyboard. The account decides what is offered: 103
 * may edit, 101 may not. The profile is waited for before anything is opened, because the wrapper
 * appears only once the right is known, and its absence proves nothing before that.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openStore } from '../../../screens/store/store-scene.testing.tsx';
import { freshProfile } from './fresh-profile.testing.ts';
import { ManagedStoreValue } from './managed-store-value.tsx';

/**
 * The heading is drawn from the product as read here and keeps that name after a correction, so
 * the returned locator goes on finding it.
 */
async function openTitle(account: number) {
  const store = await openStore({ account });
  const { hub, stack } = store;
  await freshProfile(hub.auth);
  const { products } = await hub.repository.products(hub.query, 3);
  const product = products.at(-1);
  if (!product) throw new Error('The shop is empty');
  const changes: string[] = [];
  stack.open({
    view: () => (
      <ManagedStoreValue auth={hub.auth} productId={product.id} onChanged={() => changes.push('title')}>
        <h2>{product.name}</h2>
      </ManagedStoreValue>
    ),
  });
  return { ...store, changes, title: store.screen.getByRole('heading', { name: product.name }) };
}

test('a long press lets an administrator correct a title, after a last look at both', async () => {
  const { screen, title, changes, hub } = await openTitle(103);
  // The right button arrives as a long press, so the test needn't hold for 500 ms.
  await title.click({ button: 'right' });
  const field = screen.getByRole('textbox', { name: 'عنوان کالا' });
  const former = title.element().textContent ?? '';
  await expect.element(field).toHaveValue(former);
  await screen.getByRole('button', { name: 'بازبینی' }).click();
  await expect.element(screen.getByRole('alert')).toHaveTextContent('عنوان تغییری نکرده است.');
  await field.fill(`${former} نو`);
  await screen.getByRole('button', { name: 'بازبینی' }).click();
  const dialog = screen.getByRole('dialog', { name: 'تأیید نهایی' });
  // The dialog's text is compared as one string, in which labels, titles and buttons follow each
  // other without separators.
  const comparison = `عنوان فعلی${former}عنوان تازه${former} نو`;
  await expect.element(dialog).toHaveTextContent(`تأیید نهایی${comparison}بستناصلاحثبت تغییر`);
  await dialog.getByRole('button', { name: 'ثبت تغییر' }).click();
  await expect.element(screen.getByText('تغییر در فروشگاه تأیید شد.')).toBeVisible();
  expect(changes).toEqual(['title']);

  await title.click({ button: 'right' });
  // The heading still has the former title, so the new one in the field can't have been taken from
  // there.
  await expect.element(field).toHaveValue(`${former} نو`);
  await hub.auth.logout();
  await expect.element(screen.getByText('دسترسی این نشست تغییر کرد. پنجره را ببندید.')).toBeVisible();
  await screen.getByRole('button', { name: 'بستن' }).click();
  // The one entry is from the first correction; an editor closed without a confirmed change
  // doesn't call onChanged.
  expect(changes).toEqual(['title']);
});

test('from a rate the keyboard leads on to its date, then to the last look and back to the fields', async () => {
  const { screen, stack, hub } = await openStore({ account: 103 });
  await freshProfile(hub.auth);
  stack.open({
    view: () => (
      <ManagedStoreValue auth={hub.auth} code="USD" onChanged={() => undefined}>
        <h2>دلار</h2>
      </ManagedStoreValue>
    ),
  });
  const rate = screen.getByRole('heading', { name: 'دلار' });
  await expect.element(rate).toBeVisible();
  // The heading's parent is the element that takes the focus, and it answers Enter only when it is
  // itself the target, not for keys pressed in something inside it.
  rate.element().parentElement?.focus();
  await userEvent.keyboard('{Enter}');
  await screen.getByLabelText('نرخ هر واحد به تومان').fill('133000');
  await userEvent.keyboard('{Enter}');
  await expect.element(screen.getByLabelText('تاریخ مبنا به میلادی')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(screen.getByRole('group', { name: 'تأیید نهایی' })).toHaveFocus();
  await screen.getByRole('button', { name: 'اصلاح' }).click();
  await expect.element(screen.getByRole('group', { name: 'ویرایش نرخ USD' })).toHaveFocus();
  // Going back puts the focus on the group as a whole, so one Tab must reach its first field.
  await userEvent.tab();
  await expect.element(screen.getByLabelText('نرخ هر واحد به تومان')).toHaveFocus();
});

test('nobody else notices that a title could be corrected', async () => {
  const { screen, title } = await openTitle(101);
  await title.click({ button: 'right' });
  await expect.element(title).not.toHaveAttribute('aria-description');
  // An empty list is the expected result here, since elements() doesn't throw when nothing
  // matches.
  expect(screen.getByRole('dialog').elements()).toEqual([]);
});
